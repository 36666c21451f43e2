// Plants, and the small things of the village.
#include <cmath>

#include "Prop.h"
#include "QuayPainting.h"

using namespace ink;

namespace {

// Heaps of leaves, the upper over the lower, lit from the top left.
void PaintCrown(Canvas& canvas, Spot middle, int radiusX, int radiusY, const Tones& tones, int seed) {
    // A dark ground one pixel smaller than the crown, so that gaps between the heaps show dark
    // leaves and not the background.
    canvas.FillEllipse(middle.x, middle.y, radiusX - 1, radiusY - 1, tones.dark);
    const int rows = radiusY / 3;
    for (int row = 0; row <= rows; ++row) {
        // Runs from the lowest row up, which lets the upper heaps cover the lower. With radiusY 15
        // there are 5 rows and v takes 11, 6, 2, -2, -6, -11. radiusY must be above 3: below that
        // rows is 0, and at 3 the next line divides by zero.
        const int v = (radiusY - 4) * (rows - 2 * row) / rows;
        // Half the crown's width at this height. v reaches at most radiusY - 4, so dividing by
        // radiusY - 3 keeps the root above zero: v = 11 with radii 18 and 15 gives 5.
        const int half = static_cast<int>((radiusX - 4) * std::sqrt(1 - std::pow(v / (radiusY - 3.0), 2)));
        const int heaps = half / 3 + 1;
        for (int i = heaps; i >= 0; --i) {
            const int u = -half + 2 * half * i / heaps, x = middle.x + u,
                      y = middle.y + v + Grain(i, row, seed) % 3 - 1;
            // Brightness grows to the left and upwards, with some grain. Green crowns start 4
            // lower than the others, so they come out darker on the whole.
            const int sun = -u / 2 - v + Grain(row, i, seed) % 8 + (tones.dark == darkLeaf ? -2 : 2);
            canvas.FillEllipse(x, y, 4, 4, sun > 6 ? tones.middle : tones.dark);
            if (sun > -9) canvas.FillEllipse(x - (sun < -3), y - 1, sun < -3 ? 2 : 3, sun < -3 ? 2 : 3, tones.middle);
            if (sun > 0) canvas.FillEllipse(x - 1, y - 2, sun > 4 ? 3 : 2, sun > 4 ? 2 : 1, tones.light);
        }
    }
}

}  // namespace

Prop PaintRoundTree(const Tones& crown, int seed) {
    Canvas tree(37, 44);
    tree.FillBox(15, 26, 7, 16, darkWood);
    tree.FillBox(13, 40, 11, 2, darkWood);
    tree.FillBox(16, 34, 2, 7, wood);
    tree.FillBox(20, 26, 2, 15, iron);
    // Painted after the trunk, whose top it has to hide.
    PaintCrown(tree, {18, 17}, 18, 15, crown, seed);
    return {.painting = tree.Framed(crown.dark == darkLeaf ? outline : darkRed), .shadow = 14};
}

Prop PaintFirTree() {
    constexpr int middle = 15;
    Canvas fir(2 * middle + 1, 48);
    fir.FillBox(middle - 2, 38, 5, 8, darkWood);
    fir.FillBox(middle + 1, 38, 2, 8, iron);
    // From the widest tier at the bottom to the top one, each lying over the tier below.
    for (int tier = 3; tier >= 0; --tier) {
        const int top = tier * 8, height = 12 + tier, reach = 6 + tier * 3;
        for (int u = -reach; u <= reach; ++u) {
            // The upper edge slopes down from the tip and the hem is ragged. Adding 30 keeps the
            // remainder from going negative, as u goes down to -15. In tier 3, u = -14 gives rows
            // 36 to 38.
            const int from = top + std::abs(u) * (height - 2) / reach,
                      to = top + height + (u + 30) % 3 - std::abs(u) / 7;
            for (int y = from; y <= to; ++y) {
                // Dark wins over light: the two lowest rows and the right side, whose border
                // shifts by a pixel on odd rows.
                const bool dark = y > to - 2 || u > reach / 3 + (y & 1), light = u < 0 && y < from + 3 && (u + y) % 4;
                fir.Put(middle + u, y, dark ? darkLeaf : light ? lightLeaf : leaf);
            }
        }
    }
    return {.painting = fir.Framed(), .shadow = 12};
}

Prop PaintShrub() {
    Canvas shrub(19, 16);
    PaintCrown(shrub, {9, 8}, 8, 7, leaves, 3);
    for (const auto [x, y] : {Spot{5, 7}, {11, 4}, {13, 9}, {8, 11}}) shrub.FillBox(x, y, 2, 1, blossom);
    return {.painting = shrub.Framed(), .shadow = 9};
}

Prop PaintRock() {
    const Canvas rock(R"(
    SSSSs
  SSTTSSSss
 SSTSSSSsssa
 SSSSSssssaa
sSSSsssasaaaa
sssssssaaaGaa
asssaaaaaGlG
 aaaaaaaaaG

)");
    return {.painting = rock.Framed(), .shadow = 8};
}

Prop PaintFence() {
    Canvas fence(tileSide, 15);
    for (const int y : {3, 8}) fence.Board(0, y, tileSide, 3, timber);
    fence.FillBox(5, 0, 6, 14, iron);
    fence.Board(6, 1, 4, 12, timber);
    // This strip is the fence's shadow, as the round one stays at 0. The rails fill the tile's
    // whole width, so that neighbouring fences join.
    fence.FillBox(0, 14, tileSide, 1, shade);
    return {fence};
}

Prop PaintSignpost() {
    Canvas sign(18, 19);
    sign.FillBox(8, 0, 3, 18, darkWood);
    sign.Board(0, 2, 18, 11, {wood, straw, plaster});
    sign.FillBox(3, 5, 12, 1, darkRed);
    sign.FillBox(3, 7, 7, 1, darkWood);
    sign.FillBox(3, 9, 10, 1, darkWood);
    return {.painting = sign.Framed(), .shadow = 6};
}

Prop PaintStreetLamp() {
    Canvas post = PaintLamp().Cut(0, 0, 13, 36);
    // Puts rows 44 to 53, the lamp's foot, at row 26. That takes out 18 rows of bare post and
    // leaves the lamp 36 high. The numbers depend on the measures in PaintLamp, as does the light
    // at 6, 8, the middle of the glass.
    post.Stamp(0, 26, PaintLamp().Cut(0, 44, 13, 10));
    return {.painting = post, .shadow = 5, .lights = {{6, 8}}};
}

Prop PaintCask() { return {.painting = PaintBarrel(), .shadow = 8}; }

Prop PaintCrate() {
    Canvas crate(14, 16);
    crate.Board(0, 0, 14, 5, {wood, straw, straw});
    crate.Board(0, 5, 14, 10, timber);
    crate.FillBox(2, 7, 10, 6, darkWood);
    for (const int x : {2, 3}) crate.Line(x, 12, x + 8, 7, wood);
    return {.painting = crate.Framed(), .shadow = 9};
}

Prop PaintWell() {
    Canvas well(25, 36);
    well.FillEllipse(12, 30, 10, 5, stone);
    for (int y = 24; y < 36; ++y) {
        for (int x = 2; x < 23; ++x) {
            // Mortar lies on each third row, and the upright joints shift by 3 pixels from course
            // to course.
            const bool joint = y % 3 == 0 || (x + y / 3 * 3) % 6 == 0;
            // From row 31 down, stones go only where the ellipse has left ink, which gives the
            // wall its round foot.
            if (y < 31 || well.At(x, y) != none) well.Put(x, y, joint ? darkStone : x < 14 ? lightStone : stone);
        }
    }
    well.FillEllipse(12, 24, 10, 4, paleStone);
    well.FillEllipse(12, 24, 7, 2, glass);
    for (const int x : {3, 20}) well.FillBox(x, 8, 2, 17, darkWood);
    well.FillBox(12, 10, 1, 6, straw);
    well.Board(10, 16, 5, 4, timber);
    for (int row = 0; row < 3; ++row) well.Board(2 - row, 1 + row * 3, 21 + 2 * row, 3, slates);
    return {.painting = well.Framed(), .shadow = 14};
}

Prop PaintStall() {
    Canvas stall(46, 38);
    for (const int x : {2, 42}) stall.FillBox(x, 10, 2, 27, darkWood);
    stall.Board(1, 23, 44, 6, {darkWood, straw, straw});
    for (const int y : {29, 33}) stall.Board(2, y, 42, 4, timber);
    for (int i = 0; i < 5; ++i) {
        stall.FillEllipse(8 + i * 7, 24, 3, 2, darkWood);
        stall.FillEllipse(8 + i * 7, 23, 3, 2, i % 2 ? blossom : ginger);
        stall.FillBox(7 + i * 7, 22, 2, 1, white);
    }
    for (int x = 0; x < 46; ++x) {
        // The first and last column of a stripe hang 3 rows down and the four between them 4,
        // which rounds the flaps.
        const bool stripe = (x + 1) / 6 % 2, scallop = (x + 1) % 6 % 5 != 0;
        stall.FillBox(x, x < 2 || x > 43 ? 3 : 0, 1, 10, stripe ? white : lightRed);
        stall.FillBox(x, 10, 1, 3 + scallop, stripe ? shadedPlaster : red);
    }
    return {.painting = stall.Framed(), .width = 3, .shadow = 25};
}

Prop PaintRowingBoat() {
    Canvas boat(41, 17);
    // Hull, rim and inside are stacked from the bottom up; another order would bury the inside.
    boat.FillEllipse(20, 10, 18, 5, darkRed);
    boat.FillEllipse(20, 8, 19, 5, red);
    boat.FillEllipse(20, 6, 20, 5, plaster);
    boat.FillEllipse(20, 6, 17, 4, darkWood);
    boat.FillEllipse(20, 8, 13, 2, wood);
    for (const int x : {12, 25}) boat.FillBox(x, 3, 3, 8, straw);
    return {.painting = boat.Framed().Framed(water), .width = 2};
}
