/*
 * Paints the near shore's tiles and the separate things on the quay, each on a canvas of its own.
 * PaintTiles goes through tileNames and builds a tile from planks, grass and flowers, where later
 * strokes cover earlier ones. A tile's place in the row also serves as its seed, which is why two
 * letters of one kind give different pictures. PaintLamp and PaintBarrel are used by Outdoors.cpp
 * as well, and the street lamp there is cut by fixed rows.
 */
#include "QuayPainting.h"

#include <array>
#include <cmath>

namespace {

using namespace ink;

// Boards along the water, with gaps between them and ends here and there. `edge`: the water's side.
void PaintPlanks(Canvas& tiles, int left, int seed, bool edge) {
    // The dark rows between boards. They leave boards of 4, 4 and 5 rows, and the last gap closes
    // the tile at row 15.
    constexpr int gaps[] = {4, 9, 15};
    int top = 0;
    for (const int gap : gaps) {
        // A board ends in this tile only if the value is below 16; otherwise it runs through.
        const int end = Grain(gap, seed, 31) % 48;
        for (int x = 0; x < tileSide; ++x) {
            for (int y = top; y < gap; ++y) {
                // Six neighbouring pixels share a value, so veins become streaks; 3 * y shifts
                // them from row to row.
                const bool vein = Grain((x + 3 * y) / 6, y, seed) < 34;
                tiles.Put(left + x, y, x == end ? iron : y == top ? straw : vein ? darkWood : wood);
            }
            tiles.Put(left + x, gap, iron);
        }
        top = gap + 1;
    }
    if (!edge) return;
    // Takes the top rows off the finished boards, so that the water's side is open, and then draws
    // the edge under them. It has to follow the boards, which fill the whole tile.
    tiles.FillBox(left, 0, tileSide, 4, none);
    tiles.FillBox(left, 4, tileSide, 1, iron);
    tiles.FillBox(left, 5, tileSide, 2, paleStone);
    tiles.FillBox(left, 7, tileSide, 1, darkWood);
}

// Short grass with a few tufts, and its first blades at `top`.
void PaintGrass(Canvas& tiles, int left, int top, int seed) {
    tiles.FillBox(left, top, tileSide, tileSide - top, leaf);
    // Blades stand up to 3 pixels above the grass, so a tile that is grass from row 0 has no room
    // for them.
    for (int x = 0; x < tileSide && top > 0; ++x) {
        const int blade = Grain(x, 0, seed) % 4;
        tiles.FillBox(left + x, top - blade, 1, blade + 1, leaf);
        tiles.Put(left + x, top - blade, lightLeaf);
        if (blade < 2) tiles.Put(left + x, top + 2, darkLeaf);
    }
    for (int i = 0; i < 4; ++i) {
        // One tuft for each quarter of the tile. The offsets keep its three columns and three rows
        // inside.
        const int x = left + 1 + i % 2 * 8 + Grain(i, 1, seed) % 5, y = 2 + i / 2 * 8 + Grain(i, 2, seed) % 4;
        // Leaves out tufts that would stick out above the grass. With top at 6 the upper two go
        // and the lower two stay.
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
        // `left` goes into the grain, so the red and the white tile have their flowers at
        // different heights.
        const int y = 3 + Grain(x, left, 3) % 6;
        tiles.FillBox(left + x, y + 2, 1, 3, darkLeaf);
        tiles.FillBox(left + x - 1, y, 3, 1, petals);
        tiles.FillBox(left + x, y - 1, 1, 3, petals);
        tiles.Put(left + x, y, gold);
    }
}

void PaintBlossoms(Canvas& branch, int x, int y, int size, int seed) {
    for (int i = 0; i < size * 5; ++i) {
        const int u = Grain(i, 0, seed) % (4 * size) - 2 * size, v = Grain(i, 1, seed) % (2 * size) - size;
        // Keeps an ellipse twice as wide as high. For size 6, u = 8 and v = 4 give 32 and stay; u
        // = 10 gives 41, over 36, and is dropped.
        if (u * u / 4 + v * v > size * size) continue;
        branch.FillEllipse(x + u, y + v, 1, 1, v > size / 3 ? darkMauve : v > -size / 3 ? mauve : pink);
        if (Grain(i, 2, seed) < 60) branch.Put(x + u, y + v, white);
    }
}

}  // namespace

Canvas PaintTiles() {
    Canvas tiles(static_cast<int>(tileNames.size()) * tileSide, tileSide);
    for (int i = 0; i < static_cast<int>(tileNames.size()); ++i) {
        const int left = i * tileSide;
        const char name = tileNames[i];
        if (name == 'e' || name == 'E') {
            PaintPlanks(tiles, left, i, true);
        } else if (name == 'v' || name == 'V') {
            PaintPlanks(tiles, left, i, false);
            // The grass covers the boards from row 6 down, and its blades reach up over them.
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
    // The drawing keeps to rows 1 to 52 of 54, which leaves a row for the outline at either end.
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
        // The belly is a pixel wider on each side from row 6 to row 12, and the hoops sit on its
        // two ends.
        const int half = y > 5 && y < 13 ? 6 : 5;
        const bool hoop = y == 6 || y == 12;
        barrel.FillBox(6 - half, y, 2 * half + 1, 1, hoop ? darkStone : darkWood);
        if (!hoop) barrel.FillBox(4, y, 5, 1, wood);
    }
    barrel.FillEllipse(6, 3, 5, 2, darkWood);
    barrel.FillEllipse(6, 3, 4, 1, straw);
    barrel.Outline(outline);
    return barrel;
}

Canvas PaintBush() {
    Canvas bush(34, 20);
    // The middle heap comes last because it lies over the other two.
    for (const auto [x, y, size] : {std::array{9, 12, 8}, {23, 13, 8}, {16, 9, 8}}) {
        bush.FillEllipse(x, y, size, size - 1, darkLeaf);
        bush.FillEllipse(x + 1, y - 1, size - 2, size - 3, leaf);
        bush.FillEllipse(x + 2, y - 3, size - 5, size - 5, lightLeaf);
    }
    return bush;
}

Canvas PaintBranch() {
    constexpr int length = 110, right = 129;
    Canvas branch(right + 1, 66);
    const auto bend = [](int along) { return static_cast<int>(6 + 20 * std::sin(along * 0.016)); };
    for (int along = 0; along < length; ++along) {
        // `along` counts from the right edge to the left, while the branch thins from 4 pixels to
        // 1.
        branch.FillBox(right - along, bend(along), 2, 1 + (length - along) / 28, iron);
        // A twig that leaves the branch at 30 and drops one pixel more with each step.
        if (along > 30 && along < 60) branch.FillBox(right - along, bend(along) + along - 30, 1, 2, iron);
    }
    for (int i = 0; i < 17; ++i) {
        const int y = bend(i * 7) - 6 + Grain(i, 0, 90) % 9, size = 5 + Grain(i, 1, 90) % 4 - i / 6;
        PaintBlossoms(branch, right - 3 - i * 7, y, size, i);
    }
    // Four clumps down the twig, shrinking from 6 to 3. Seeds from 40 up keep them unlike the 17
    // on the branch.
    for (int i = 0; i < 4; ++i) PaintBlossoms(branch, 96 - i * 7, 20 + i * 8, 6 - i, 40 + i);
    return branch;
}
