// The room of the keeper's house.
#include "Prop.h"

using namespace ink;

namespace {

void PaintSeaView(Canvas& wall, int x) {
    wall.FillBox(x, 11, 22, 19, darkWood);
    wall.FillBox(x + 2, 13, 18, 15, foam);
    wall.FillBox(x + 2, 23, 18, 5, water);
    wall.FillEllipse(x + 7, 17, 3, 1, white);
    wall.FillBox(x + 10, 13, 1, 15, wood);
    wall.FillBox(x + 2, 20, 18, 1, wood);
    for (int y = 0; y < 19; ++y) {
        // The curtains narrow by a pixel every three rows, from 6 to 3, where the gold band in row
        // 12 ties them. Below it they hang straight. The right one is placed by its outer edge, so
        // both stay symmetrical.
        const int width = y < 12 ? 6 - y / 3 : 3;
        wall.FillBox(x - 2, 10 + y, width, 1, y == 12 ? gold : teal);
        wall.FillBox(x + 24 - width, 10 + y, width, 1, y == 12 ? gold : darkTeal);
    }
    wall.Board(x - 2, 29, 26, 3, timber);
}

void PaintLifebuoy(Canvas& wall, int x, int y) {
    wall.FillEllipse(x, y, 7, 7, iron);
    wall.FillEllipse(x, y, 6, 6, white);
    wall.FillBox(x - 6, y - 1, 13, 3, red);
    wall.FillBox(x - 1, y - 6, 3, 13, red);
    // The hole comes last: it covers the middle of the red cross and leaves four bands on the
    // ring. Its shadedPlaster lets the wall seem to show through.
    wall.FillEllipse(x, y, 3, 3, iron);
    wall.FillEllipse(x, y, 2, 2, shadedPlaster);
}

}  // namespace

Prop PaintBackWall(int width) {
    const int length = width * tileSide;
    Canvas wall = Painted(length, 3 * tileSide, [](int x, int y) {
        if (y >= 35) return x % 6 == 0 || y > 45 ? iron : darkWood;
        // The dots stand 8 pixels apart, and every second column is moved down by 4: at x = 4 they
        // lie in rows 8, 16 and so on, at x = 12 in rows 12, 20 and so on.
        return y < 8 || (x % 8 == 4 && y % 8 == x / 8 % 2 * 4) ? shadedPlaster : plaster;
    });
    wall.Board(0, 0, length, 5, {iron, darkWood, wood});
    wall.Board(0, 34, length, 3, timber);
    PaintSeaView(wall, 9);
    PaintSeaView(wall, length - 37);
    // It covers the columns from length - 67 to length - 53, and the left curtains end at column
    // 32. On a wall of less than 100 pixels the two would overlap.
    PaintLifebuoy(wall, length - 60, 19);
    return {.painting = wall, .width = width, .depth = 3};
}

Prop PaintHearth() {
    Canvas hearth(40, 58);
    const Canvas masonry = Painted(36, 54, [](int x, int y) {
        const int along = x + y / 5 * 4;
        return y % 5 == 4 || along % 8 == 0 ? darkStone : Grain(along / 8, y / 5, 1) < 110 ? lightStone : stone;
    });
    hearth.Stamp(7, 0, masonry.Cut(0, 0, 26, 28));
    hearth.Stamp(2, 28, masonry.Cut(0, 0, 36, 27));
    hearth.FillEllipse(20, 42, 10, 7, outline);
    hearth.FillBox(10, 42, 21, 13, outline);
    hearth.Board(0, 26, 40, 4, timber);
    hearth.Board(0, 55, 40, 3, {stone, lightStone, paleStone});
    // The eleven rows start at 15 and end at 25, so the little ship stands right on the
    // mantelpiece, whose board begins at row 26.
    hearth.Stamp(14, 15, Canvas(R"(
     k
     ki
    ikii
   iikiii
  iiikRRRR
 iiiikiiiii
     k
rRRRRRRRRRRr
 rRRRRRRRRr
  rrrrrrrr
    b  b
)"));
    return {.painting = hearth.Framed(), .width = 3};
}

Prop PaintBed() {
    Canvas bed(22, 36);
    bed.Board(0, 0, 22, 9, timber);
    bed.FillBox(1, 7, 20, 10, plaster);
    bed.Board(4, 7, 14, 6, {paleStone, white, white});
    bed.Stamp(0, 16, Painted(22, 15, [](int x, int y) {
                  // Adding 2 starts the first checks right below the white hem and gives them
                  // their full four rows, from y = 2 to 5.
                  return y < 2 ? white : (x / 4 + (y + 2) / 4) % 2 ? teal : darkTeal;
              }));
    bed.Board(0, 30, 22, 5, timber);
    return {.painting = bed.Framed(), .width = 2, .depth = 2, .shadow = 13};
}

Prop PaintShelf() {
    Canvas shelf(28, 36);
    shelf.Board(0, 0, 28, 35, timber);
    for (const int y : {4, 14, 24}) {
        shelf.FillBox(2, y, 24, 8, iron);
        for (int x = 3; x < 24; x += 3) {
            // One grain decides height, gap and colour of a book. With 100 it is 5 + 1 = 6 high
            // and takes letter 33 % 6 = 3, a G. Heights from 5 to 7 fit the 8 rows of the shelf,
            // and the label in row 5 lies on even the lowest book.
            const int grain = Grain(x, y, 6), height = 5 + grain % 3;
            if (grain > 220) continue;
            shelf.FillBox(x, y + 8 - height, 2, height, "RCPGZy"[grain / 3 % 6]);
            shelf.FillBox(x, y + 5, 2, 1, plaster);
        }
    }
    return {.painting = shelf.Framed(), .width = 2, .shadow = 15};
}

Prop PaintTable() {
    Canvas table(30, 24);
    // The legs come first, since the table top has to cover their upper ends.
    for (const int x : {3, 24}) table.FillBox(x, 14, 3, 9, darkWood);
    table.Board(0, 4, 30, 13, {wood, straw, straw});
    table.Board(8, 4, 14, 15, {paleStone, white, white});
    table.Stamp(10, 0,
                Canvas(R"(
    cc
  cCCCCc
c C=CCCCcc
 cCCCCCC c
  CCCCCccc
  cCCCcc
   cccc
)")
                    .Framed());
    for (const int x : {3, 24}) table.Board(x, 8, 3, 4, {darkRed, red, white});
    return {.painting = table.Framed(), .width = 2, .shadow = 16};
}

Prop PaintPottedPlant() {
    const Canvas plant(R"(
     ll
 ll  lG  l
 GllGlG llG
  GGlGGlGG
ll GGgGG ll
GllGgGgGlGG
 GGgGgGgGG
   ggggg
  QQQQQQR
  rrrrrrr
   QRRRr
   QRRRr
   RRRrr

)");
    return {.painting = plant.Framed(), .shadow = 6};
}
