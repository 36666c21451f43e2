/*
 * Paints people and animals and writes their sheets, a shadow sheet and a picture of the faces.
 * The drawings hold three views side by side; Dressed puts things on the common person and colours
 * it, and cast keeps the results. From there PaintPose sets a view on its legs, PaintSheet lays
 * out such cells for walking, and PaintFaces enlarges the heads. The drawings are set up in the
 * order they stand in, so they must stay above cast.
 */
#include "Figures.h"

#include "Bitmap.h"

namespace {

using namespace ink;

constexpr int cellWidth = 18, cellHeight = 24, patterns = 3, standing = 1;

// Figures are written down from the front, from the side and from behind, with a bar between the views.
enum View { Front, Side, Back };
// With the bar a view takes viewWidth + 1 columns, so the views begin at 0, 15 and 30.
constexpr int viewWidth = 14, legHeight = 2;

// Everybody is this person in other colours, 1 to 3 for the hair and 4 to 6 for the clothes, with things put on.
const Canvas person(R"(
              |              |
              |              |
    222222    |    222222    |    222222
   22333222   |   22333322   |   22333222
  2233222222  |  2233222222  |  2233222222
 122222222221 | 122222222222 | 122222222221
 1222x22x2221 | 1222222x22x2 | 122222222221
 12xxxxxxxx21 | 122222xxxxx  | 122222222221
 12x#xxxx#x21 | 1222x2xx#xx  | 112222222211
 1xx#xxxx#xx1 | 1122xxxx#xx  | 111222222111
  xIxxxxxxIx  |  112XxxIxxx  |  1111221111
   XxxxxxxX   |   11 Xxxxx   |   11111111
    466664    |     6666     |    466664
   45566554   |    455556    |   45555554
  4455555544  |    454455    |  4455555544
  x45555554x  |    454455    |  x45555554x
   45555554   |    45xx55    |   45555554
   44444444   |    444444    |   44444444
)");

// On the same grid as the person, bars included, since Dressed stamps it without moving it.
const Canvas hoodAndLantern(R"(
       CC     |  cC          |     CC
     CCCC     |  cCCCC       |     CCCC
              |              |
              |              |
              |              |
    cccccc    |       cccccc |
  cbBBBBBBbc  |      cbBBBB  |
  cBxxBxxxBc  |      cB      |      cc
  c        c  |     Ccb      |      cc
  c        c  |    CCc       |
  c        c  |     cc       |
              |     c        |
   FFFFFFFF   |   FFFFFFF    |   FFFFFFFF
       FA     | FFA          |     AF
       FA   k | A          k |k    AF
           kjk|        Cxxkjk|jk
           kok|           kok|ok
            k |            k |k
)");

const Canvas pigtails(R"(
              |              |
              |              |
              |              |
              |              |
 RR        RR | RR           | RR        RR
BRR        RRB|BRRR          |BRR        RRB
Bb          bB|Bb            |Bb          bB
Bb          bB|Bb            |Bb          bB
B            B|BB            |B            B
b            b|bB            |b            b
              | b            |
              |              |
              |              |
              |              |
              |              |
              |              |
  ffffffffff  |   fff  fff   |  ffffffffff
  iiiiiiiiii  |   iiiiiiii   |  iiiiiiiiii
)");

// The digits are hair colours as in the person, so a beard takes the colours of its wearer's hair.
const Canvas beard(R"(
              |              |
              |              |
              |              |
              |              |
              |              |
              |              |
              |              |
   22    22   |        222   |
              |              |
  2   XX   2  |     2     XX |
  2233333322  |     2223333  |
  1223XX3221  |     122222   |
   12222221   |      12222   |
     1221     |        22    |
)");

const Canvas strawHat(R"(
              |              |
     yFFy     |     yFFy     |     yFFy
    yFFFFy    |    yFFFFy    |    yFFFFy
   BRRRRRRB   |   BRRRRRRB   |   BRRRRRRB
 yyFFFFFFFFyy | yyFFFFFFFFyy | yyFFFFFFFFyy
ByyyyyyyyyyyyB|ByyyyyyyyyyyyB|ByyyyyyyyyyyyB
              |              | BBBBBBBBBBBB
)");

const Canvas sailorsCap(R"(
              |              |
   iiiiiiii   |   iiiiiiii   |   iiiiiiii
  iiiiiiiiiT  |  iiiiiiiiii  |  iiiiiiiiiT
  TiiiFFiiTT  |  TTiiiiiiiF  |  TiiiiiiiTT
  ppppFFpppp  |  pppppppppF  |  pppppppppp
 1KKKKKKKKKK1 |       KKKKKKK|
)");

const Canvas bakersWhites(R"(
   iii iiii   |   iii iii    |   iiii iii
  iiiiiiiiiT  |  iiiiiiiii   |  iiiiiiiiiT
  iiiTiiTiiT  |  TiiTiiTiii  |  iiiTiiTiiT
   iiTiiTiT   |   TiTiiTii   |   iiTiiTiT
  TTTTTTTTTT  |  TTTTTTTTTT  |  TTTTTTTTTT
              |              |
              |              |
              |              |
              |              |
              |              |
              |              |
              |              |
              |              |
     iiii     |         i    |
     iiii     |         ii   |    iiiiii
    iiiiii    |         ii   |      ii
    iiTTii    |         ii   |     i  i
    iiiiii    |        iii   |
)");

// A whole animal but for its legs, coloured already, so it doesn't go through Dressed.
const Canvas dog(R"(
              |        B  B  |
   B      B   |       BAAAA  |   B      B
   BAAAAAAB   |       AAAAAA |   BAAAAAAB
   AAAAAAAA   | ii    AAA#Aii|   AAAAAAAA
   AA#AA#AA   |iAAi   AAiiii#|   AAAAAAAA
   AiiiiiiA   |iA     RAiiif |   BAAAAAAB
    ii##ii    | AAAAAAARRR   |    RRRRRR
    RiffiR    | AAAAAAAAiF   |    AAiiAA
    ARFFRA    | AAAAAAAiii   |    AiAiAA
    AiiiiA    | BAAiiiAAi    |    BAAAAB
)");

const Canvas cat(R"(
              |              |
   p      p   |       p   p  |   p      p
   pI    Ip   | P     pPPPp  |   pP    Pp
   PPPppPPP   |P      PPPPPP |   PPPppPPP
   PFPPPPFP   |P      PPPFPP |   PPPPPPPP
   P#PiiP#P   |P      PPP#iI |   PPPPPiPP
    PiIIiP    | PpPpPPPPiii  |    PPPpPP
    PPiiPP  P | PpPpPPPPi    |    PPPpPP
    PPiiPPPP  | PPPPPPPPi    |    PPpPPP
    PPPPPP    | pPPppPPP     |    pPPPPp
)");

struct Cast {
    const char* sheet;
    Canvas views;
    Ink feet;
    // Chooses the gait in PaintLegs, and in PaintFace a face without added eyes and smile.
    bool fourLegs = false;
};

// Later things cover earlier ones, as a cap does a beard. Digits are replaced last, so those in
// the things change too: bByRfi turns 1 into b, 3 into y and 4 into R. With fewer than six colours
// Recolored throws.
Canvas Dressed(std::string_view colors, std::initializer_list<Canvas> things = {}) {
    Canvas views = person;
    for (const Canvas& thing : things) views.Stamp(0, 0, thing);
    return views.Recolored("123456", colors);
}

// Must keep the order of Figure, whose value is the index in SheetOf and PaintFromBehind. The
// faces are laid out in this order too.
const Cast cast[figureCount] = {
    {"People/Traveller.png", Dressed("cC=cCF", {hoodAndLantern}), darkWood},
    {"People/Mina.png", Dressed("bByRfi", {pigtails}), darkRed},
    {"People/Keeper.png", Dressed("STizZF", {beard}), iron},
    {"People/Fisher.png", Dressed("asSpPO", {beard, strawHat}), iron},
    {"People/Baker.png", Dressed("rRQBAi", {bakersWhites}), darkWood},
    {"People/Boy.png", Dressed("AFigGi"), darkWood},
    {"People/Captain.png", Dressed("kbBKpF", {beard, sailorsCap}), iron},
    {"People/Dog.png", dog, white, true},
    {"People/Cat.png", cat, white, true},
};

// Seen from the side the legs part and meet; from the front and from behind they are lifted by turns.
void PaintLegs(Canvas& figure, const Cast& who, View view, int pattern) {
    // The legs start a row higher than legHeight asks, so no gap opens below a body that hops.
    // stride is -1, 0 or 1.
    const int top = figure.Height() - legHeight - 1, stride = pattern - standing;
    if (view != Side) {
        // A foot on the ground is a row longer: pattern 0 lifts the left one in the picture,
        // pattern 2 the right one.
        figure.FillBox(4, top, 2, legHeight + (stride >= 0), who.feet);
        figure.FillBox(8, top, 2, legHeight + (stride <= 0), who.feet);
    } else if (who.fourLegs) {
        // The legs are at columns 1 and 8, 2 and 7, or 3 and 6.
        figure.FillBox(2 + stride, top, 2, legHeight + 1, who.feet);
        figure.FillBox(7 - stride, top, 2, legHeight + 1, who.feet);
    } else {
        // The far leg comes first, so the near one hides it when both are at 6. In the steps they
        // are at 4 and 8 and change places.
        figure.FillBox(6 + 2 * stride, top, 3, legHeight + 1, iron);
        figure.FillBox(6 - 2 * stride, top, 3, legHeight + 1, who.feet);
    }
}

Canvas PaintPose(const Cast& who, View view, int pattern) {
    Canvas figure(viewWidth, cellHeight - 3);
    PaintLegs(figure, who, view, pattern);
    const int height = who.views.Height(), hop = pattern != standing;
    // Measured from the bottom, so low animals stand on their legs too. A person's 18 rows start
    // at row 1 when standing and at row 0 in a hop, so a taller one would lose its top.
    figure.Stamp(0, figure.Height() - legHeight - height - hop,
                 who.views.Cut(view * (viewWidth + 1), 0, viewWidth, height));
    // Framing makes 16 by 23 pixels; the cut adds a column on both sides and a row below to fill
    // the cell.
    return figure.Framed().Cut(-1, 0, cellWidth, cellHeight);
}

Canvas PaintSheet(auto paintCell) {
    Canvas sheet(patterns * cellWidth, 4 * cellHeight);
    for (int pattern = 0; pattern < patterns; ++pattern) {
        // Side views look to the right and are mirrored for the left, so the rows are front, left,
        // right and back.
        const Canvas right = paintCell(Side, pattern);
        int row = 0;
        for (const Canvas& cell : {paintCell(Front, pattern), right.Mirrored(), right, paintCell(Back, pattern)}) {
            sheet.Stamp(pattern * cellWidth, row++ * cellHeight, cell);
        }
    }
    return sheet;
}

Canvas PaintShadow(View, int) {
    Canvas cell(cellWidth, cellHeight);
    // Two ellipses 13 wide, a column apart, cover columns 2 to 15, the exact middle of an 18 wide
    // cell, which one of odd width can't meet.
    for (const int x : {8, 9}) cell.FillEllipse(x, cellHeight - 3, 6, 2, shade);
    return cell;
}

// Twice as large, with its stairs of pixels smoothed. Eyes and other lone strokes keep their corners.
Canvas Enlarged(const Canvas& small) {
    return Painted(2 * small.Width(), 2 * small.Height(), [&](int x, int y) {
        const int u = x / 2, v = y / 2, du = x % 2 * 2 - 1, dv = y % 2 * 2 - 1;
        const Ink own = small.At(u, v), beside = small.At(u + du, v);
        // A quarter of the doubled pixel takes the ink of the two neighbours at its corner if they
        // agree and the opposite ones differ from them. Around a lone pixel all four are alike, so
        // it stays square.
        const bool corner =
            beside == small.At(u, v + dv) && beside != small.At(u - du, v) && beside != small.At(u, v - dv);
        return corner ? beside : own;
    });
}

// People get finer eyes than their sheets have room for, and a smile unless a beard hides it.
Canvas PaintFace(const Cast& who) {
    static const Canvas eye(R"(
###
#i#
###
#p#
 p
)");
    static const Canvas smile(R"(
r  r
 rr
)");
    Canvas face = Enlarged(who.views.Cut(0, 0, viewWidth, 15));
    // An animal's 10 rows are 20 here, so moving them down by 10 sets them on the lower edge of
    // the 30.
    if (who.fourLegs) return face.Cut(0, -10, face.Width(), face.Height()).Framed();
    // Columns 7 to 9 and 18 to 20 are symmetric in a width of 28 and cover the person's doubled
    // eyes.
    for (const int x : {7, 18}) face.Stamp(x, 15, eye);
    // This pixel comes from column 6, row 10 of the view, where a beard has hair instead of skin.
    if (face.At(13, 21) == skin) face.Stamp(12, 21, smile);
    return face.Framed();
}

Canvas PaintFaces() {
    constexpr int side = 32;
    Canvas faces(figureCount * side, side);
    for (int i = 0; const Cast& who : cast) {
        const Canvas face = PaintFace(who);
        // A framed face is 30 by 32: a column stays free on both sides, and the lower outline
        // falls outside, so the face runs to the edge.
        faces.Stamp(i++ * side + 1, side - face.Height() + 1, face);
    }
    return faces;
}

}  // namespace

const char* SheetOf(Figure figure) { return cast[static_cast<int>(figure)].sheet; }

Canvas PaintFromBehind(Figure figure) { return PaintPose(cast[static_cast<int>(figure)], Back, standing); }

void WriteFigures() {
    for (const Cast& who : cast) {
        WriteImage(who.sheet, PaintSheet([&](View view, int pattern) { return PaintPose(who, view, pattern); }));
    }
    // Laid out like the other sheets, so a figure and its shadow have the same place in both.
    WriteImage("People/Shadow.png", PaintSheet(PaintShadow));
    WriteImage("Window/Faces.png", PaintFaces(), 3);
}
