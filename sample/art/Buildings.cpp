// The cottages and the lighthouse, as the maps show them.
#include <cmath>

#include "Prop.h"

using namespace ink;

namespace {

constexpr int cottageWidth = 86, eaves = 44, cottageFoot = 76;

// foot is the row just below the door. The arches shrink by a pixel each and cover one another,
// which leaves thin frames of stone and iron, so the largest must come first.
void PaintDoor(Canvas& canvas, int middle, int foot) {
    const auto arch = [&](int half, Ink color) {
        canvas.FillEllipse(middle, foot - 16, half, half - 1, color);
        canvas.FillBox(middle - half, foot - 16, 2 * half + 1, 16, color);
    };
    arch(8, stone);
    arch(7, iron);
    arch(6, wood);
    for (const int x : {-3, 0, 3}) canvas.FillBox(middle + x, foot - 20, 1, 20, darkWood);
    for (const int y : {15, 6}) canvas.FillBox(middle - 6, foot - y, 5, 1, iron);
    canvas.FillBox(middle + 3, foot - 10, 2, 2, gold);
    canvas.Board(middle - 8, foot - 2, 17, 2, {stone, stone, paleStone});
}

void PaintCasement(Canvas& canvas, Spot middle, const Tones& shutters) {
    const auto [x, y] = middle;
    canvas.FillBox(x - 5, y - 5, 11, 11, darkWood);
    canvas.FillBox(x - 4, y - 4, 9, 9, slate);
    // The glints come before the white bars, which cross over them.
    canvas.Line(x - 4, y, x, y - 4, foam);
    canvas.Line(x - 1, y + 4, x + 4, y - 1, lightSlate);
    canvas.FillBox(x, y - 4, 1, 9, white);
    canvas.FillBox(x - 4, y, 9, 1, white);
    for (const int side : {-8, 6}) canvas.Board(x + side, y - 5, 3, 11, shutters);
    canvas.Board(x - 6, y + 7, 13, 3, timber);
    for (int u = -6; u <= 6; ++u) {
        // Odd columns start a row lower, for a ragged top. For -5, u & 1 is 1, where u % 2 would
        // be -1.
        canvas.FillBox(x + u, y + 5 + (u & 1), 1, 2 - (u & 1), leaf);
        // Flowers stand at -6, -3, 0, 3 and 6, pink where u is even and white where it is odd. The
        // next leaf covers the second column of a white one, which stays narrower.
        if (u % 3 == 0) canvas.FillBox(x + u, y + 4 + (u & 1), 2, 2, u & 1 ? white : pink);
    }
}

void PaintWalls(Canvas& house) {
    constexpr int left = 4, width = cottageWidth - 2 * left;
    house.FillBox(left, eaves, width, cottageFoot - eaves, plaster);
    house.FillBox(left, eaves, width, 5, shadedPlaster);
    // The posts reach down to row 70, where the stone base is stamped over their ends.
    for (const int x : {left, 30, 54, left + width - 2}) house.FillBox(x, eaves, 2, 27, darkWood);
    house.Stamp(left, cottageFoot - 6, Painted(width, 6, [](int x, int y) {
                    // A course has a light row, a plain row and a joint. Upright joints are at x =
                    // 0, 7, 14 in the first course and at 3, 10, 17 in the second.
                    return y % 3 == 2 || (x + y / 3 * 4) % 7 == 0 ? darkStone : y % 3 ? stone : lightStone;
                }));
}

void PaintRoof(Canvas& house, const Tones& tiles) {
    constexpr int ridge = 8;
    for (int y = ridge; y < eaves + 2; ++y) {
        // inset shrinks from 7 at the ridge to 0 from row 40 on, which makes the slanting sides.
        // Tiles are 6 wide and 5 high, and each row is set off by half a tile.
        const int inset = (eaves - y) / 5, row = (y - ridge) / 5, v = (y - ridge) % 5;
        for (int x = inset; x < cottageWidth - inset; ++x) {
            const int along = x + row * 3, u = along % 6;
            const bool seam = v == 4 || (v >= 2 && u == 0) || x < inset + 1 || x > cottageWidth - inset - 3;
            // Gleams get rarer downwards and to the right: the limit for Grain is 213 at the upper
            // left and below 0 at the lower right.
            const bool gleams = v == 1 && u > 1 && u < 5 && Grain(along / 6, row, 2) < 220 - row * 22 - x;
            house.Put(x, y, seam ? tiles.dark : gleams ? tiles.light : tiles.middle);
        }
    }
    house.Board(6, ridge - 2, cottageWidth - 12, 4, tiles);
    house.FillBox(1, eaves + 1, cottageWidth - 2, 1, iron);
    house.Board(63, 2, 9, 14, stones);
    house.FillBox(69, 3, 3, 13, darkStone);
    house.Board(62, 0, 11, 3, {darkStone, lightStone, paleStone});
}

// The gable over the door, with its round window.
void PaintDormer(Canvas& house, const Tones& tiles) {
    constexpr int middle = cottageWidth / 2, top = 25;
    for (int row = 0; row < 23; ++row) {
        // Strips from wide to narrow, each leaving a rim of the one before. In row 4 half is 3:
        // dark takes columns 37 to 50, light 38 to 48, wood 40 to 46 and plaster 42 to 44.
        const int half = row * 3 / 4;
        house.FillBox(middle - half - 3, top + row - 2, 2 * half + 8, 1, tiles.dark);
        house.FillBox(middle - half - 2, top + row - 2, 2 * half + 5, 1, tiles.light);
        if (half > 0) house.FillBox(middle - half, top + row - 2, 2 * half + 1, 1, darkWood);
        if (half > 2) house.FillBox(middle - half + 2, top + row - 2, 2 * half - 3, 1, plaster);
    }
    house.FillBox(middle - 17, eaves + 1, 35, 2, darkWood);
    house.FillEllipse(middle, 38, 4, 4, darkWood);
    house.FillEllipse(middle, 38, 3, 3, slate);
    house.FillBox(middle - 2, 36, 2, 2, foam);
}

// A round wall: its stripes bend, and its right side lies in shadow.
void PaintShaft(Canvas& tower, int middle, int top, int foot) {
    for (int y = top; y < foot; ++y) {
        const int half = 13 + (y - top) * 9 / (foot - top);
        for (int u = -half; u <= half; ++u) {
            const double aside = 1.0 * u / half;
            // The height above the foot, bent with the wall: the middle ends 4 rows lower than the
            // sides, where height falls below 0 and nothing is painted.
            const int height = foot - y + static_cast<int>(4 * std::sqrt(1 - aside * aside)) - 5;
            if (height < 0) continue;
            // Stones up to height 8, then bands of 18 rows: 9 to 26 white, 27 to 44 red.
            const Tones tones = height < 9              ? stones
                                : (height - 9) / 18 % 2 ? redTiles
                                                        : Tones{lightStone, plaster, white};
            // The shadow begins a quarter of the way to the right and is solid from about 0.57,
            // where the level nears 16. Further left the level isn't above 0, so Dither is false.
            const bool dark = Dither(u, y, static_cast<int>((aside - 0.25) * 50)), light = aside > -0.7 && aside < -0.3;
            tower.Put(middle + u, y, dark ? tones.dark : light ? tones.light : tones.middle);
        }
    }
}

}  // namespace

// The order counts: the roof covers the top two rows of the walls, and the dormer covers part of
// the roof.
Prop PaintCottage(const Tones& roof, const Tones& shutters) {
    constexpr Spot left{18, 57}, right{68, 57};
    Canvas house(cottageWidth, cottageFoot);
    PaintWalls(house);
    PaintRoof(house, roof);
    PaintDormer(house, roof);
    for (const Spot window : {left, right}) PaintCasement(house, window, shutters);
    PaintDoor(house, cottageWidth / 2, cottageFoot);
    return {.painting = house.Framed(), .width = 5, .depth = 3, .shadow = 46, .lights = {left, right}};
}

Prop PaintTower() {
    constexpr int middle = 23, gallery = 36, foot = 124;
    Canvas tower(2 * middle + 1, foot);
    PaintShaft(tower, middle, gallery, foot);
    tower.FillBox(middle - 10, 16, 21, 20, glass);
    tower.FillEllipse(middle, 27, 4, 6, slate);
    tower.Line(middle - 9, 25, middle - 3, 18, lightSlate);
    for (const int u : {-11, -4, 4, 11}) tower.FillBox(middle + u, 16, 1, 20, iron);
    for (int y = 0; y < 11; ++y) {
        // The root gives a dome: half is 2 in the first row and 13 in the last.
        const int half = static_cast<int>(4.2 * std::sqrt(y + 0.3));
        tower.FillBox(middle - half, 6 + y, 2 * half + 1, 1, darkRed);
        // About two thirds from the left are lit; the last row stays dark as a rim.
        if (y < 10) tower.FillBox(middle - half, 6 + y, half * 4 / 3, 1, red);
    }
    tower.FillBox(middle, 0, 1, 6, gold);
    tower.FillEllipse(middle, 4, 1, 1, gold);
    tower.Board(middle - 18, gallery, 37, 4, stones);
    tower.FillBox(middle - 18, gallery - 6, 37, 1, iron);
    // Steps of 4 lead from -18 exactly to 18, so both ends of the rail get a post.
    for (int u = -18; u <= 18; u += 4) tower.FillBox(middle + u, gallery - 6, 1, 6, iron);
    for (const int y : {50, 76}) {
        tower.FillBox(middle - 3, y, 7, 10, iron);
        tower.FillBox(middle - 2, y + 1, 5, 8, glass);
    }
    PaintDoor(tower, middle, foot);
    return {.painting = tower.Framed(), .width = 3, .depth = 2, .shadow = 28};
}
