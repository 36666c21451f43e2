/*
 * Paints the ground pixel by pixel. For an autotile, PaintTerrain turns a place on the sheet into
 * a Texel and hands it to the painter of that terrain, which returns one colour. The painters
 * learn about the border through the depth of the Texel, so they need no code of their own for the
 * five patterns. The single tiles further down, except the doorway, take a seed for Grain instead,
 * which scatters their details.
 */
#include "Ground.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "Stage.h"

namespace {

using namespace ink;

constexpr int patternCount = 5, last = tileSide - 1;

// A pixel of an autotile.
struct Texel {
    int pattern, frame, x, y;

    // How far it lies from the border, if that is moved in from the top and from the bottom.
    double Depth(int top = 0, int bottom = 0, double rounding = 5) const {
        const double across = std::min(x, last - x), down = y < tileSide / 2 ? y - top : last - y - bottom;
        const double corner = rounding - std::hypot(rounding - across, rounding - down);
        // The order is that of the patterns on the sheet: outer corners, sides, top and bottom,
        // inner corners, inside. An outer corner drops below 0 beyond its arc: with a rounding of
        // 5, the pixel at 0, 0 gets 5 - 7.07 = -2.07. Inside, tileSide lies above the limits that
        // the painters test.
        const double depths[] = {across < rounding && down < rounding ? corner : std::min(across, down), across, down,
                                 std::hypot(across, std::max(down, 0.0)), tileSide};
        return depths[pattern];
    }
    double RaggedDepth() const { return Depth() - Grain(x / 2, y / 2, 5) / 170.0; }
};

// Grass that ends in cliffs. Beyond them the panorama shows.
Ink LandAt(const Texel& at) {
    // The lower border is moved up by 6 rows to make room for rock. On a bottom edge, row last - 6
    // has depth 0 and becomes darkLeaf, last - 5 has -1 and becomes iron, and four rows of rock
    // follow before the iron of the last row.
    const double top = at.Depth(0, 6);
    if (top >= 2.5) return grass;
    if (top >= 1) return at.y < 8 ? lightGrass : darkGrass;
    if (top >= 0) return darkLeaf;
    if (at.Depth(0, 0, 3) < 0 || at.y < 8) return none;
    const int rock = Grain((at.x + at.y / 3) / 3 % 5, at.y / 3, 8);
    return at.y == last || top > -1.5 ? iron : rock < 100 ? darkStone : rock < 200 ? stone : lightStone;
}

Ink PathAt(const Texel& at) {
    const double depth = at.RaggedDepth();
    if (depth < 1.2) return depth < 0.2 ? grass : darkGrass;
    if (depth < 2.2) return darkSand;
    return Grain(at.x / 2, at.y, 14) < 10 ? darkSand : Grain(at.x, at.y, 15) < 6 ? plaster : sand;
}

Ink CobblesAt(const Texel& at) {
    const double depth = at.Depth();
    if (depth < 1) return depth < 0 ? grass : darkGrass;
    if (depth < 3) return depth >= 2 || (at.x + at.y) % 8 == 0 ? stone : paleStone;
    // The rows of stones are shifted and wrapped at tileSide, so a stone that the right border
    // cuts goes on at the left with the same number for Grain.
    const int row = at.y / 4, along = (at.x + row * 3 + row / 2) % tileSide, u = along % 8, v = at.y % 4;
    if (v == 3 || u == 7 || (v != 1 && u == 0)) return shadedPlaster;
    return v == 0 && u < 4 ? plaster : Grain(along / 8, row, 4) < 70 ? plaster : paleStone;
}

// Under the wall of the quay.
Ink SeaAt(const Texel& at) {
    constexpr int wall = 5, swell[] = {0, 1, 2, 1};
    // `rim` counts from the border, `out` from 5 rows further down at the top. On a top edge, rows
    // 0 and 1 become the coping, 2 to 5 the wall, and row 6 is foam.
    const double rim = at.Depth(0, 0, 1), out = at.Depth(wall, 0, 1);
    if (rim < 2) return rim < 1 ? paleStone : lightStone;
    if (out < 1) return (at.x + at.y / 2 * 4) % 8 == 0 || at.y == 2 ? darkStone : stone;
    // The foam moves 2 pixels per frame. Four frames make 8, its period, so the last one leads
    // back to the first.
    if (out < 2.9) return out < 2 || (at.x + at.frame * 2) % 8 < 2 + swell[at.frame] ? foam : water;
    for (const auto [x, y, phase] : {std::array{3, 4, 0}, {11, 12, 2}}) {
        const int size = swell[(at.frame + phase) % 4], aside = std::abs(at.x - x);
        if (aside <= size + 1 && at.y == y + (aside > size)) return water;
    }
    return deepWater;
}

Ink ReedsAt(const Texel& at) {
    static const Canvas clump(R"(
HHHLHHHH
LHHlHHLH
lHGlHHlH
lGGlGllH
GlGlGlGH
GlGGGlGH
HGgGgGHH
HHgggHHH
)");
    const Ink blade = clump.At((at.x + at.y / 8 * 4) % 8, at.y % 8);
    return at.RaggedDepth() < (blade == darkGrass ? 2 : 0) ? grass : blade;
}

Ink RugAt(const Texel& at) {
    const double depth = at.Depth(0, 0, 0);
    if (depth < 5) return "rRFRr"[static_cast<int>(depth)];
    const int diamond = std::abs(at.x % 8 * 2 - 7) + std::abs(at.y % 8 * 2 - 7);
    return diamond == 2 ? lightRed : diamond == 8 ? darkRed : red;
}

// Boards that lie across, with an end here and there.
Canvas PaintBoards(int seed, Ink gap) {
    return Painted(tileSide, tileSide, [&](int x, int y) {
        if (y % 4 == 3 || x == Grain(y / 4, seed, 3) % 56) return gap;
        return y % 4 == 0 && Grain(x / 5, y, seed) < 90 ? darkSand : wood;
    });
}

}  // namespace

Canvas PaintTerrain(Terrain terrain) {
    constexpr Ink (*painters[terrainCount])(const Texel&) = {LandAt, PathAt, CobblesAt, SeaAt, ReedsAt, RugAt};
    const int frames = terrain == Terrain::Sea ? 4 : 1;
    return Painted(frames * tileSide, patternCount * tileSide, [&](int x, int y) {
        // Terrain counts from 1 and the table from 0. The painters must stand in the order of the
        // enum.
        return painters[static_cast<int>(terrain) - 1]({y / tileSide, x / tileSide, x % tileSide, y % tileSide});
    });
}

Canvas PaintTufts(int seed) {
    static const Canvas tuft(R"(
  H L
H H H
 HHH
)");
    Canvas tile(tileSide, tileSide);
    for (int i = 0; i < 2; ++i) {
        const int x = 1 + Grain(i, 1, seed) % 9, y = 1 + i * 6 + Grain(i, 2, seed) % 3;
        if (Grain(i, 3, seed) < 150) {
            tile.Stamp(x, y, tuft);
        } else {
            tile.Put(x, y + 1, lightGrass);
            tile.FillBox(x + 2, y, 1, 2, lightGrass);
        }
    }
    return tile;
}

Canvas PaintFlowerPatch(int seed) {
    static const Canvas flower(R"(
 i
iAi
 iG
GG
)");
    Canvas tile(tileSide, tileSide);
    const char petals[] = {"iqFf"[seed % 4], 0};
    // The places leave room for the shifts: the first flower stays left of column 7, the second
    // starts at column 9, and both end above row 9, where the third can begin.
    for (const auto [x, y] : {Spot{1, 1}, {9, 3}, {4, 9}}) {
        tile.Stamp(x + Grain(x, 1, seed) % 4, y + Grain(x, 2, seed) % 3, flower.Recolored("i", petals));
    }
    return tile;
}

Canvas PaintFloor(int seed) { return PaintBoards(seed, darkWood); }
Canvas PaintPier(int seed) { return PaintBoards(seed, iron).Recolored("UB", "yU").Recolored("k", "b"); }

Canvas PaintCliff(int seed) {
    return Painted(tileSide, 24, [&](int x, int y) {
        const int foot = 18 + Grain(x / 4, 0, seed) % 3, rock = Grain((x + y / 5) / 4, (y + x / 4 * 2) / 6, seed);
        if (y > foot) return y == foot + 1 || (y == foot + 3 && x % 8 < 5) ? foam : none;
        // The value falls by 6 per row, so the cliff darkens downwards: a rock of 60 is darkStone
        // at the top and iron from row 14 on, where 60 - 84 = -24.
        return rock - 6 * y < -20 || (x + y / 5) % 4 == 3 ? iron : rock - 6 * y < 90 ? darkStone : stone;
    });
}

// A mat, and daylight that fades away.
Canvas PaintDoorway() {
    Canvas tile = Painted(tileSide, tileSide, [](int x, int y) { return Dither(x, y, 2 * (last - y)) ? sand : none; });
    tile.Board(0, 0, tileSide, 7, {darkWood, straw, wood});
    for (int x = 2; x < tileSide; x += 4) tile.FillBox(x, 2, 1, 3, red);
    return tile;
}
