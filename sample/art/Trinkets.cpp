/*
 * Paints the small pictures of the game and writes them as PNG files. WriteTrinkets is the way in:
 * it takes canvases that are written down as text or worked out by the painters above it, and
 * passes each to WriteImage with its path. Things that move go through Flickering, which repeats
 * three pictures in four rows. The text pictures are cut by fixed widths, so their columns and the
 * numbers in the calls must change together.
 */
#include "Trinkets.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Bitmap.h"

namespace {

using namespace ink;

// In the order of their numbers, with a bar between them.
constexpr int iconSide = 9, iconCount = 5;
// Each icon takes nine columns and a bar, so the next starts ten further on. One column too many
// would shift the icons after it.
const Canvas icons(R"(
   BBB   |         |         |         |    F
   =i=   |         |         | ff   ff |    F
   = =   |  PPPP  P|FFF      |fqqf ffff|   FiF
  =AAA=  | PO#OOPPP|F FFFFFFF|fqfffffff|FFFFiFFFF
 =AFAAA= |POOOOOOP |F FAAAFAF|ffffffffR| FFFFFFA
 =AFAAA= | iiiiiPPP|AAA   A A| ffffffR |  FFFFA
 =AAAAB= |  iiii  P|         |  ffffR  |  FFAFA
 =AAABB= |         |         |   ffR   | FFA AAA
  =====  |         |         |    R    | A     A
)");

// A frame of three by three cells, from its top left corner.
Canvas Unfolded(const Canvas& corner) {
    const int side = 3 * corner.Width();
    // Counts from the nearer side and stops at the corner's last pixel, which so fills edges and
    // middle. With a corner of 3, places 0 to 8 read 0, 1, 2, 2, 2, 2, 2, 1, 0. The width serves
    // for both directions, so corners must be square.
    const auto fold = [&](int at) { return std::min({at, side - 1 - at, corner.Width() - 1}); };
    return Painted(side, side, [&](int x, int y) { return corner.At(fold(x), fold(y)); });
}

const Canvas windowCorner(R"(
  #####
 #yyyyy
#yFFKKK
#yFKKdd
#yKKdKK
#yKdKKK
#yKdKKK
)");

const Canvas cursorCorner(R"(
 CC
Ccc
Ccc
)");

// It bobs.
Canvas PaintWaitCursor() {
    const Canvas arrow(R"(
FFFFFFF
 FFFFA
  FFA
   A
)");
    Canvas frames(7, 6 * 7);
    // Six frames below each other, 7 rows apart. The arrow has 4 rows and drops by 2 at most, so
    // it stays within its frame.
    for (int frame = 0; const int drop : {0, 0, 1, 2, 2, 1}) frames.Stamp(0, frame++ * 7 + drop, arrow);
    return frames;
}

const Canvas shutChest(R"(
 RFRRRRRRRRFR
RQFQQQQQQQQFQR
RRFRRRRRRRRFRR
RRFRRRRRRRRFRR
rrArrrrrrrrArr
kkkkkkFFkkkkkk
RRFRRRFARRRFRR
RRFRRRkkRRRFRR
RRARRRRRRRRARR
rrArrrrrrrrArr

)");

const Canvas openChest(R"(
 RFRRRRRRRRFR
RQFQQQQQQQQFQR
RrrrrrrrrrrrrR
RrbbbbbbbbbbrR
RrbbbbbbbbbbrR
FFFFFFFFFFFFFF
F############F
F#kkkkkkkkkk#F
FFFFFFFFFFFFFF
RRFRRRFARRRFRR
RRARRRRRRRRARR
rrArrrrrrrrArr

)");

const Canvas skyLantern(R"(
  JJJJ
 JJooJJ
JJooooJJ
JooooooJ
JoojjooJ
 JojjoJ
 JojjoJ
  Jjjo
)");

// Three pictures each, side by side.
const Canvas gull(R"(
 p         p |             |
 Si       iS |             |
  ii     ii  |  Siii iiiS  |    ii ii
   iii iii   |pS   iii   Sp|  iiiiiiiii
     iii     |      A      | Si   A   iS
      A      |             | p         p
)");

// Five columns a picture, which is the width that Flying gets for it.
const Canvas butterfly(R"(
ii ii|     |
iFkFi|iikii| iki
 iki |FFkFF| FkF
 i i | i i |
)");

// A sheet that shows the same three pictures in all four directions.
Canvas Flickering(int width, int height, auto paint) {
    Canvas sheet(3 * width, 4 * height);
    // `paint` gets the column and not the row, which makes the four directions alike. Its canvas
    // should measure width by height, or it will not match its cell.
    for (int cell = 0; cell < 12; ++cell) sheet.Stamp(cell % 3 * width, cell / 3 * height, paint(cell % 3));
    return sheet;
}

// High enough over its tile to seem in the air.
Canvas Flying(const Canvas& pictures, int width) {
    constexpr int height = 20;
    // Steps over the bar after each picture. The cut is far taller than the text, and the empty
    // rows below are what lifts the animal off the ground.
    return Flickering(width, height, [&](int frame) { return pictures.Cut(frame * (width + 1), 0, width, height); });
}

Canvas PaintFire(int frame) {
    Canvas fire(17, 16);
    for (int u = -6; u <= 6; ++u) {
        // Tallest in the middle. Neighbouring columns share a grain, and the frame changes it, so
        // the flames flicker.
        const int height = 11 - std::abs(u) - Grain(u / 2, frame, 7) % 4;
        fire.FillBox(8 + u, 11 - height, 1, height, red);
        fire.FillBox(8 + u, 13 - height, 1, height - 2, ginger);
        // Red, ginger and gold all end at row 10. With height 9 they start at rows 2, 4 and 7; at
        // 5 or less nothing remains for the gold.
        fire.FillBox(8 + u, 16 - height, 1, height - 5, gold);
    }
    fire.Board(1, 10, 15, 2, timber);
    return fire;
}

// A travellers' book on a stand, with sparks over it.
Canvas PaintBook(int frame) {
    const Canvas stand(R"(
 iiiii  iiiii
iiSSSiTTiSSSii
iiiiiiTTiiiiii
iiSSSiTTiSSiii
iiiiiiTTiiiiii
cCCCCCRRCCCCCc
 bBBBBRRBBBBb
     bRBb
     bBBb
     bBBb
     bBBb
   bBBBBBBb
)");
    Canvas book(16, 26);
    book.Stamp(0, 11, stand.Framed());
    for (int i = 0; const auto [x, y] : {Spot{3, 7}, {8, 3}, {12, 8}}) {
        // The three sparks are one step apart, so each frame has one of size 0, 1 and 2, and the
        // third frame leads back to the first.
        const int size = (frame + i++) % 3;
        book.FillBox(x - size, y, 2 * size + 1, 1, gold);
        book.FillBox(x, y - size, 1, 2 * size + 1, gold);
        book.Put(x, y, white);
    }
    return book;
}

// To be added to what it falls on.
Bitmap PaintGlow() {
    constexpr int radius = 24;
    // Black adds nothing, so the corners outside the light leave the ground as it is.
    Bitmap glow(2 * radius, 2 * radius, opaqueBlack);
    glow.Shine({radius, radius}, radius, radius, 0xFFA040, 1);
    return glow;
}

// Banks that meet themselves at all four edges.
Bitmap PaintFog() {
    Bitmap fog(stageWidth, stageHeight);
    for (int y = 0; y < stageHeight; ++y) {
        for (int x = 0; x < stageWidth; ++x) {
            const double u = 2 * std::numbers::pi * x / stageWidth, v = 2 * std::numbers::pi * y / stageHeight;
            // u and v go once round over the stage, and they enter only in whole multiples. A
            // factor such as 1.5 would leave a seam at the edge.
            const double bank =
                std::sin(3 * v + 1.3 * std::sin(u)) + 0.7 * std::sin(2 * u - 4 * v + 1) + 0.4 * std::sin(3 * u + 7 * v);
            // The bank goes into the alpha, over one pale colour. Without the clamp a bank below
            // about -0.86 would make a negative number, which has no defined value as unsigned.
            fog.Put(x, y, static_cast<uint32_t>(std::clamp(60 + 70 * bank, 0.0, 255.0)) << 24 | 0xF0F0FF);
        }
    }
    return fog;
}

// Diamonds that grow, from the left to the right.
Bitmap PaintDiamonds() {
    Bitmap rule(stageWidth, stageHeight);
    for (int y = 0; y < stageHeight; ++y) {
        for (int x = 0; x < stageWidth; ++x) {
            // Up to 140 for the distance from the middle of a 20-pixel cell, and up to 114 for the
            // way to the right. Together they stay below 256, so the product in the next line is a
            // clean grey.
            const int late = 7 * (std::abs(x % 20 - 10) + std::abs(y % 20 - 10)) + x * 115 / stageWidth;
            rule.Put(x, y, opaqueBlack | late * 0x010101);
        }
    }
    return rule;
}

}  // namespace

void WriteTrinkets() {
    for (int i = 0; i < iconCount; ++i) {
        // The cut leaves the bar out. File numbers start at 1, and the two zeros before them suit
        // up to nine icons.
        const Canvas icon = icons.Cut(i * (iconSide + 1), 0, iconSide, iconSide).Framed();
        WriteImage("BasicData/icon00" + std::to_string(i + 1) + ".png", icon);
    }
    WriteImage("Window/Frame.png", Unfolded(windowCorner));
    WriteImage("Window/Cursor.png", Unfolded(cursorCorner));
    WriteImage("Window/Wait.png", PaintWaitCursor());
    WriteImage("Things/ShutChest$.png", shutChest.Framed());
    WriteImage("Things/OpenChest$.png", openChest.Framed());
    WriteImage("Things/Fire.png", Flickering(17, 16, PaintFire));
    WriteImage("Things/Book.png", Flickering(16, 26, PaintBook));
    WriteImage("Things/Gull.png", Flying(gull, 13));
    WriteImage("Things/Butterfly.png", Flying(butterfly, 5));
    // Its inks shine by themselves, and here they take their night colours.
    WriteImage("Pictures/Lantern.png", {skyLantern, Daytime::Night});
    // The text opens with a line break, as the raw strings above do.
    WriteImage("Pictures/Petal.png", Canvas("\nIq\nIIq\n I\n"));
    WriteImage("Pictures/Glow.png", PaintGlow());
    WriteImage("Pictures/Fog.png", PaintFog());
    WriteImage("Pictures/Diamonds.png", PaintDiamonds());
}
