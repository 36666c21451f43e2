/*
 * Paints the still picture of the bay, with the village hill on the left and the lighthouse cape
 * on the right, and separately the sails of the mill. A LandPainter fills one Land as it goes:
 * shapes are drawn straight onto its canvas, and PaintWindow also adds each pane to the list
 * beside it. Nothing is sorted, so the order of the calls in Paint and of the rows in houses
 * decides what covers what. Positions are fixed pixels that depend on one another, such as the
 * feet of the houses and the top of the quay, so moving one part means checking its neighbours.
 */
#include "VillagePainting.h"

#include <algorithm>
#include <cmath>

namespace {

using namespace ink;

// The walls fill the rows from base - wall to base - 1, and the roof comes on top. At width 17 the
// door takes columns 7 to 10 and the right pane starts at column 11; a narrower house would get
// its door over glass that is already in the list of windows.
struct House {
    int x, base;
    int width, wall, roof;  // the last two are heights
    Tones tiles;
    bool gable;  // turned to us
};
// No base is greater than 138, the first row of the quay, which is painted afterwards and would
// cover the foot of a lower house. The house at x = -8 starts beyond the left edge, so its left
// pane enters the list with x = -5.
constexpr House houses[] = {
    {58, 100, 17, 7, 8, timber, false},    {90, 110, 18, 8, 9, slates, true},     {4, 112, 20, 8, 9, redTiles, false},
    {108, 120, 20, 8, 9, redTiles, false}, {34, 118, 17, 8, 10, slates, true},    {56, 122, 21, 8, 9, redTiles, false},
    {-8, 134, 22, 10, 11, slates, false},  {16, 136, 19, 11, 11, redTiles, true}, {36, 137, 26, 10, 10, timber, false},
    {84, 134, 19, 10, 11, redTiles, true}, {104, 137, 25, 10, 10, slates, false}, {130, 138, 18, 9, 10, redTiles, true},
};

class LandPainter {
public:
    // Call it once for each painter, since a second call would add all panes to the list again.
    // The hill has to come first because it fills whole columns, and the cape has to come before
    // the lighthouse, whose foot is set into it.
    Land Paint() {
        PaintHill();
        PaintMill();
        PaintChurch(73, 116);
        for (const House& house : houses) PaintHouse(house);
        for (const int x : {14, 66, 75, 82, 151, 159}) PaintTree(x, 137, 4 + x % 2);
        PaintShore();
        PaintCape();
        PaintLighthouse();
        return land_;
    }

private:
    // The row of the ridge in column x. The power keeps the ridge flat around x = 24 and lets it
    // fall ever more steeply further out: at 24 away is 0, which gives 139 - 51 = 88 before the
    // sine, and at 171 it is nearly 1, so little is taken from 139. The sine adds bumps of up to
    // two rows.
    static int HillTop(int x) {
        const double away = std::abs(x - 24) / 148.0;
        return static_cast<int>(139 - 51 * (1 - std::pow(away, 2.6)) - 2 * std::sin(x * 0.19));
    }

    void PaintHill() {
        for (int x = 0; x < 172; ++x) {
            for (int y = HillTop(x); y < horizon + 2; ++y) {
                const int depth = y - HillTop(x);
                const bool shaded = Grain(x / 3, y / 2, 4) < 46, sunny = Dither(x, y, depth < 2 ? 12 : 3);
                canvas_.Put(x, y, shaded ? darkLeaf : sunny ? lightLeaf : leaf);
            }
        }
        for (int i = 0; i < 30; ++i) {
            const int x = 2 + i * 5;
            // The foot is measured from the ridge in the same column, so the plants follow the
            // hill if its shape is changed.
            const int base = HillTop(x) + 4 + Grain(i, 1, 9) % 16;
            if (Grain(i, 3, 9) < 110) {
                PaintFir(x, base, 9 + Grain(i, 2, 9) % 7);
            } else {
                PaintTree(x, base, 3 + Grain(i, 2, 9) % 3);
            }
        }
    }

    void PaintTree(int x, int base, int size) {
        canvas_.FillBox(x, base - 2, 1, 3, iron);
        canvas_.FillEllipse(x, base - 2 - size, size, size, darkLeaf);
        canvas_.FillEllipse(x + 1, base - 3 - size, size - 1, size - 1, leaf);
        canvas_.FillEllipse(x + 2, base - 4 - size, size / 2, size / 2, lightLeaf);
    }

    void PaintFir(int x, int base, int height) {
        canvas_.FillBox(x, base - 2, 1, 3, iron);
        for (int y = 0; y < height; ++y) {
            // Every four rows make a tier that starts wide, narrows, and is one pixel wider on
            // each side than the tier above: for y from 0 to 7, half is 1, 1, 0, 0, 2, 2, 1, 1.
            const int half = (y + 2) % 4 / 2 + y / 4;
            canvas_.FillBox(x - half, base - 2 - height + y, 2 * half + 1, 1, darkLeaf);
            canvas_.FillBox(x + 1, base - 2 - height + y, half, 1, y % 4 == 1 ? lightLeaf : leaf);
        }
    }

    // The list gets the glass alone, without the frame that lies one pixel around it.
    void PaintWindow(int x, int y, int width, int height) {
        canvas_.FillBox(x - 1, y - 1, width + 2, height + 2, iron);
        canvas_.FillBox(x, y, width, height, glass);
        land_.windows.push_back({x, y, width, height});
    }

    void PaintHouse(const House& house) {
        const int left = house.x, right = left + house.width, middle = left + house.width / 2;
        const int top = house.base - house.wall;
        canvas_.FillBox(left, top, house.width, house.wall, plaster);
        canvas_.FillBox(left, top, house.width / 3, house.wall, shadedPlaster);
        canvas_.FillBox(left, house.base - 2, house.width, 2, stone);
        canvas_.FillBox(left, top, 1, house.wall, darkWood);
        canvas_.FillBox(right - 1, top, 1, house.wall, darkWood);
        if (house.gable) {
            PaintGable(middle, top, house.width / 2, house.roof, house.tiles);
        } else {
            PaintRoof(left, top, house.width, house.roof, house.tiles);
        }
        PaintWindow(left + 3, top + 3, 3, 3);
        PaintWindow(right - 6, top + 3, 3, 3);
        canvas_.FillBox(middle - 1, house.base - 6, 4, 6, darkWood);
        canvas_.FillBox(middle - 1, house.base - 6, 1, 6, iron);
    }

    // The slope ends one row below foot and two pixels beyond the walls: in the last row, height +
    // 1, the division gives exactly halfWidth + 2. PaintHouse adds its windows afterwards, and
    // their frames start at foot + 2, just clear of this.
    void PaintGable(int middle, int foot, int halfWidth, int height, const Tones& tiles) {
        for (int row = 0; row < height + 2; ++row) {
            const int y = foot - height + row, half = (halfWidth + 2) * row / (height + 1);
            canvas_.FillBox(middle - half, y, half, 1, shadedPlaster);
            canvas_.FillBox(middle, y, half + 1, 1, plaster);
            canvas_.FillBox(middle - half - 1, y, 3, 1, tiles.dark);
            canvas_.FillBox(middle + half - 1, y, 3, 1, row % 3 ? tiles.middle : tiles.light);
        }
        canvas_.FillBox(middle - halfWidth + 2, foot, 2 * halfWidth - 3, 1, darkWood);
        PaintWindow(middle - 1, foot - height / 2, 2, 3);
    }

    void PaintRoof(int left, int foot, int width, int height, const Tones& tiles) {
        for (int row = 0; row < height; ++row) {
            // The roof is drawn in at the ridge and hangs over at the eaves: with height 8, slant
            // is 2 in row 0, 0 in row 4 and -2 in row 7.
            const int slant = (height - row) / 2 - 2;
            for (int x = left + slant; x < left + width - slant; ++x) {
                // Every third row is a dark seam with a gap at each fourth pixel, and the gaps
                // move by two from one seam to the next.
                const bool seam = row % 3 == 2 && (x + row / 3 * 2) % 4;
                canvas_.Put(x, foot - height + row, row == 0 ? tiles.light : seam ? tiles.dark : tiles.middle);
            }
        }
        canvas_.FillBox(left - 2, foot, width + 4, 1, tiles.dark);
        canvas_.FillBox(left + width - 7, foot - height - 3, 3, 5, stone);  // the chimney
        canvas_.FillBox(left + width - 7, foot - height - 3, 1, 5, darkStone);
    }

    void PaintChurch(int x, int base) {
        canvas_.FillBox(x, base - 34, 12, 34, paleStone);
        canvas_.FillBox(x, base - 34, 5, 34, lightStone);
        for (int y = 0; y < 20; ++y) {
            // In the last row half is 19 * 8 / 20 = 7, so the spire stands out one pixel on both
            // sides of the tower, which is 12 wide.
            const int half = y * 8 / 20;
            canvas_.FillBox(x + 6 - half, base - 54 + y, half, 1, darkSlate);
            canvas_.FillBox(x + 6, base - 54 + y, half, 1, y % 4 ? slate : lightSlate);
        }
        canvas_.FillBox(x + 5, base - 58, 1, 5, gold);
        canvas_.FillBox(x - 1, base - 20, 14, 1, darkStone);
        canvas_.FillEllipse(x + 6, base - 27, 3, 3, iron);
        canvas_.FillEllipse(x + 6, base - 27, 2, 2, white);
        canvas_.FillBox(x + 6, base - 28, 1, 2, iron);
        canvas_.FillBox(x + 6, base - 27, 2, 1, iron);
        PaintWindow(x + 5, base - 16, 2, 5);
    }

    void PaintMill() {
        const auto [x, top] = millAxis;
        for (int y = 0; y < 28; ++y) {
            // The tower widens by a pixel on each side every 7 rows, from 11 pixels at the top to
            // 17 at the foot.
            const int half = 5 + y / 7;
            canvas_.FillBox(x - half, top + y, 2 * half + 1, 1, plaster);
            canvas_.FillBox(x - half, top + y, half - 1, 1, shadedPlaster);
            if (y % 9 == 8) canvas_.FillBox(x - half, top + y, 2 * half + 1, 1, wood);
        }
        canvas_.FillEllipse(x, top - 1, 7, 6, darkRed);
        canvas_.FillEllipse(x + 1, top - 2, 5, 4, red);
        canvas_.FillBox(x - 7, top + 2, 15, 1, iron);
        canvas_.FillBox(x - 6, top + 3, 13, 3, plaster);
        canvas_.FillBox(x - 6, top + 3, 5, 3, shadedPlaster);
        PaintWindow(x - 1, top + 11, 3, 4);
        canvas_.FillBox(x - 2, top + 21, 5, 7, darkWood);
    }

    void PaintShore() {
        for (int x = 0; x < 166; ++x) {
            const int top = x < 150 ? 138 : 138 + (x - 150) / 6;
            for (int y = top; y < 143; ++y) {
                // Even rows are joints all along. In the odd rows between them an upright joint
                // comes every 6 pixels, moved by 3 from course to course, as in a wall.
                const bool joint = (x + y / 2 * 3) % 6 == 0 || y % 2 == 0;
                canvas_.Put(x, y, y == top ? paleStone : joint ? darkStone : stone);
            }
        }
    }

    void PaintCape() {
        for (int x = 244; x < stageWidth; ++x) {
            // The root makes the cliff steep at the water: 6 pixels in, it has already risen by 12
            // of its 25 rows. From x = 270 on the clamp holds rise at 1, which gives the level
            // ground for the lighthouse.
            const double rise = std::clamp((x - 244) / 26.0, 0.0, 1.0);
            const int top = static_cast<int>(143 - 25 * std::sqrt(rise) - 2 * std::sin(x * 0.4));
            for (int y = top; y < 144; ++y) {
                const int grain = Grain((x + y / 3) / 3, y / 4, 12);
                Ink ink = grain < 90 ? darkStone : grain < 190 ? stone : lightStone;
                if (y < top + 4 + grain / 80) ink = Dither(x, y, 7) ? lightLeaf : leaf;
                canvas_.Put(x, y, ink);
            }
        }
    }

    void PaintLighthouse() {
        const auto [x, light] = beacon;
        for (int y = 0; y < 40; ++y) {
            const int half = 4 + y / 12;
            const bool stripe = y / 8 % 2;
            canvas_.FillBox(x - half, light + 4 + y, 2 * half + 1, 1, stripe ? red : white);
            canvas_.FillBox(x + 2, light + 4 + y, half - 1, 1, stripe ? darkRed : lightStone);
        }
        canvas_.FillBox(x - 6, light + 3, 13, 2, iron);
        // The lantern is painted directly and not by PaintWindow, so its glass is not in the list
        // of windows.
        canvas_.FillBox(x - 3, light - 3, 7, 6, glass);
        canvas_.FillBox(x, light - 3, 1, 6, iron);
        canvas_.FillEllipse(x, light - 4, 4, 3, darkRed);
        canvas_.FillBox(x - 5, light - 3, 11, 1, iron);
        canvas_.FillBox(x, light - 10, 1, 3, iron);
        PaintWindow(x - 1, light + 14, 2, 3);
        canvas_.FillBox(x + 8, light + 32, 16, 11, plaster);
        for (int y = 0; y < 7; ++y) {
            canvas_.FillBox(x + 7 + y / 2, light + 32 - y, 18 - y / 2 * 2, 1, y % 3 ? red : darkRed);
        }
        PaintWindow(x + 12, light + 35, 3, 3);
        PaintWindow(x + 18, light + 35, 3, 3);
    }

    // The canvas is a reference into land_ of the same object. A copied painter would still paint
    // on the canvas of the first.
    Land land_;
    Canvas& canvas_ = land_.painting;
};

}  // namespace

Land PaintLand() { return LandPainter().Paint(); }

Canvas PaintSails() {
    constexpr int middle = 24;
    Canvas sails(2 * middle + 1, 2 * middle + 1);
    // Paints a pixel and its three quarter turns around the middle. As these are turns and not
    // mirror images, the cloth lies on the same side of every arm, seen along the arm.
    const auto putOnEach = [&](int aside, int out, Ink color) {
        sails.Put(middle + aside, middle - out, color);
        sails.Put(middle + out, middle + aside, color);
        sails.Put(middle - aside, middle + out, color);
        sails.Put(middle - out, middle - aside, color);
    };
    // The arms end at 23, so a border of one pixel stays unpainted. The cloth starts at 7, and its
    // cross bars are at 7, 11, 15, 19 and 23.
    for (int out = 2; out < middle; ++out) {
        putOnEach(0, out, iron);
        for (int aside = 1; aside < 5 && out > 6; ++aside) {
            putOnEach(aside, out, out % 4 == 3 || aside == 4 ? darkWood : plaster);
        }
    }
    sails.FillEllipse(middle, middle, 2, 2, darkWood);
    return sails;
}
