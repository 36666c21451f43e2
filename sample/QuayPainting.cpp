/*
 * Paints the tiles of the near shore and the things that stand on it, all in inks, so that each
 * painting serves every time of the day. PaintTiles puts the tiles side by side in the order of
 * tileNames, and builds each from planks, grass and flowers, where later layers cover earlier
 * ones. Irregular details come from Grain with the tile's number as seed, so two tiles of a kind
 * differ.
 */
#include "QuayPainting.h"

#include <array>

namespace {

using namespace ink;

// Boards along the water, with gaps between them and ends here and there. `edge`: the water's side.
void PaintPlanks(Canvas& tiles, int left, int seed, bool edge) {
    constexpr int gaps[] = {4, 9, 15};
    int top = 0;
    for (const int gap : gaps) {
        // Only an end from 0 to 15 falls inside the tile; with the others the board runs through.
        const int end = Grain(gap, seed, 31) % 48;
        for (int x = 0; x < tileSize; ++x) {
            for (int y = top; y < gap; ++y) {
                // Dividing by 6 makes streaks of six pixels, and 3 * y shifts them by half a
                // streak from row to row.
                const bool vein = Grain((x + 3 * y) / 6, y, seed) < 34;
                tiles.Put(left + x, y, x == end ? iron : y == top ? straw : vein ? darkWood : wood);
            }
            tiles.Put(left + x, gap, iron);
        }
        top = gap + 1;
    }
    if (!edge) return;
    // The first board gives way to the quay's edge: its rows become `none`, which has no alpha, so
    // the water drawn before shows there.
    tiles.FillBox(left, 0, tileSize, 4, none);
    tiles.FillBox(left, 4, tileSize, 1, iron);
    tiles.FillBox(left, 5, tileSize, 2, paleStone);
    tiles.FillBox(left, 7, tileSize, 1, darkWood);
}

// Short grass with a few tufts, and its first blades at `top`.
void PaintGrass(Canvas& tiles, int left, int top, int seed) {
    tiles.FillBox(left, top, tileSize, tileSize - top, leaf);
    // Blades stand up only where the grass begins inside the tile. They rise up to 3 pixels above
    // `top`, so it must be 0 or at least 3.
    for (int x = 0; x < tileSize && top > 0; ++x) {
        const int blade = Grain(x, 0, seed) % 4;
        tiles.FillBox(left + x, top - blade, 1, blade + 1, leaf);
        tiles.Put(left + x, top - blade, lightLeaf);
        if (blade < 2) tiles.Put(left + x, top + 2, darkLeaf);
    }
    for (int i = 0; i < 4; ++i) {
        // One tuft in each quarter of the tile, placed so that all its blades stay inside: x from
        // 1 to 13, y from 2 to 13.
        const int x = left + 1 + i % 2 * 8 + Grain(i, 1, seed) % 5, y = 2 + i / 2 * 8 + Grain(i, 2, seed) % 4;
        // Skips tufts that would reach above the grass. With `top` at 6 the upper two go, and the
        // lower two, at row 10 or below, stay.
        if (y - 2 < top) continue;
        const Ink blades = i % 3 == 0 ? lightLeaf : darkLeaf;
        tiles.Put(x, y, blades);
        tiles.Put(x - 1, y - 1, blades);
        tiles.Put(x + 1, y - 1, blades);
        tiles.Put(x + 1, y - 2, blades);
    }
}

void PaintFlowers(Canvas& tiles, int left, Ink petals) {
    for (const int x : {3, 8, 13}) {
        const int y = 3 + Grain(x, left, 3) % 6;
        tiles.FillBox(left + x, y + 2, 1, 3, darkLeaf);
        tiles.FillBox(left + x - 1, y, 3, 1, petals);
        tiles.FillBox(left + x, y - 1, 1, 3, petals);
        // Comes last, since both strokes of the cross run through the middle.
        tiles.Put(left + x, y, gold);
    }
}

}  // namespace

Canvas PaintTiles() {
    Canvas tiles(static_cast<int>(tileNames.size()) * tileSize, tileSize);
    for (int i = 0; i < static_cast<int>(tileNames.size()); ++i) {
        // The position in tileNames is also the tile's place in the row, and Quay::DrawGround
        // finds it by the same index.
        const int left = i * tileSize;
        const char name = tileNames[i];
        if (name == 'e' || name == 'E') {
            PaintPlanks(tiles, left, i, true);
        } else if (name == 'v' || name == 'V') {
            // The planks fill the whole tile first, so that they show between the blades of the
            // verge.
            PaintPlanks(tiles, left, i, false);
            PaintGrass(tiles, left, 6, i);
        } else {
            PaintGrass(tiles, left, 0, i);
            if (name == 'r') PaintFlowers(tiles, left, pink);
            if (name == 'w') PaintFlowers(tiles, left, white);
        }
    }
    return tiles;
}

Canvas PaintLamp() {
    Canvas post(13, 54);
    post.FillBox(6, 12, 1, 40, iron);
    post.FillBox(5, 46, 3, 7, iron);
    post.FillBox(4, 51, 5, 2, iron);
    post.FillBox(4, 14, 5, 1, iron);
    post.FillBox(3, 12, 7, 1, iron);
    post.FillBox(4, 5, 5, 7, lamp);
    post.FillBox(3, 4, 7, 1, iron);
    post.FillBox(4, 2, 5, 2, iron);
    post.Put(6, 1, iron);
    // Comes after all the parts, to run round the whole lamp. They keep to rows 1 to 52 of 54,
    // which leaves it room above and below.
    post.Outline(outline);
    return post;
}

Canvas PaintLantern() {
    return Canvas(R"(
  kkk
 JJJJJ
JJoooJJ
JooooJJ
JooooJJ
JJoooJJ
 JJJJJ
  kkk
   y
)");
}

Canvas PaintBarrel() {
    Canvas barrel(14, 17);
    for (int y = 3; y < 15; ++y) {
        // The belly is 13 pixels wide and the ends 11, with a hoop on the first and last row of
        // the belly.
        const int half = y > 5 && y < 13 ? 6 : 5;
        const bool hoop = y == 6 || y == 12;
        barrel.FillBox(6 - half, y, 2 * half + 1, 1, hoop ? darkStone : darkWood);
        if (!hoop) barrel.FillBox(4, y, 5, 1, wood);
    }
    // The lid covers the top rows of the staves, so it has to follow them.
    barrel.FillEllipse(6, 3, 5, 2, darkWood);
    barrel.FillEllipse(6, 3, 4, 1, straw);
    barrel.Outline(outline);
    return barrel;
}

Canvas PaintBush() {
    Canvas bush(34, 20);
    // The middle clump comes last and lies over the other two. In each, the lighter ellipses are
    // smaller and shifted up and to the right, as if lit from there.
    for (const auto [x, y, size] : {std::array{9, 12, 8}, {23, 13, 8}, {16, 9, 8}}) {
        bush.FillEllipse(x, y, size, size - 1, darkLeaf);
        bush.FillEllipse(x + 1, y - 1, size - 2, size - 3, leaf);
        bush.FillEllipse(x + 2, y - 3, size - 5, size - 5, lightLeaf);
    }
    return bush;
}
