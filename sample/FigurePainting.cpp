/*
 * Holds the figures as character drawings and turns each into its list of outlined animation
 * frames. The walking people share one set of feet, which Walk joins to a body; the dog has two
 * complete drawings, the cat gets a second frame with its eyes closed, and the fisher has a single
 * frame.
 */
#include "FigurePainting.h"

namespace {

// Apart, together, and apart the other way.
const Canvas feet[] = {
    Canvas(R"(
 bb  bb
bb   bb
kk   kk
)"),
    Canvas(R"(
  bbbb
   bb
   kkk
)"),
    Canvas(R"(
 bb  bb
 bb   bb
 kkk  kkk
)"),
};

const Canvas traveller(R"(
     cc
   ccCCcc
  ccCCCCCc  yyy
  cCCCCxxx  y j
 ccCCx#x#x  yjj
 ccCCx#x#x  yjj
 ccCCXxxxf  y
  cFFFFFF   y
 FFcCCFCC   y
 FccCCCCCCCxx
F cCCCCCcccy
  cCCCCCCc y
  cCCCCCCc y
 ccCCCCCCc y
 cccCCcCcc y
)");

const Canvas girl(R"(
   bbbbb
  bBBBBBb
 bBBBBBBBb
 bBBBxxxBB
 bBBx#x#x
bbBBx#x#x
bBBbXxxxf
bB  fff
bb ffiff
 b ffifxx
   fffff
  fffffff
  fffffff
 fffffffff
 iiiiiiiii
)");

const Canvas elder(R"(
    yyyy
   yFFFFy
 yyyyyyyyyy
   iixxxx
  iix#x#x
  iix#x#x
   iiiiiii
  zzziiii
 zzZZZiiZ
 zZZZZZiZzx
 zZZZZZZZ b
 zZZZZZZZ b
 zzZZZZZZ b
  zZZZZZz b
  zzzzzzz b
)");

// From behind, with his legs over the water.
const Canvas fisher(R"(
     yyyyy
    yFFFFFy
  yyyyyyyyyyy
    BBBBBBB
    XBBBBBX
    PPPPPPP
   pPPPPPPPp
   pPPPPPPPpx
   pPPPPPPPpp
   pPPPPPPPp
   ppppppppp
   bbbbbbbbb
)");

const Canvas dog[] = {
    Canvas(R"(
b         bb
bb       BBBB
 b      bBB#BB
 bBBBBBBBBBBBk
  BBBBBBBffi
  BBBBBBBBi
 bB bb  Bbb
 b   b  b  b
)"),
    Canvas(R"(
          bb
 bb      BBBB
bb      bBB#BB
 bBBBBBBBBBBBk
  BBBBBBBffi
  BBBBBBBBi
   BbB  BbB
    bb   bb
)"),
};

const Canvas cat(R"(
   p   p
   pppppp
   pjpjpp
   ppfppp
   pppp
   piipp
  ppiipp
  pppppp
  pppppp
 p
 p
  p
)");

Canvas Framed(const Canvas& figure) {
    // One pixel more on each side, so that the outline has room where a figure touches its edge.
    Canvas framed(figure.Width() + 2, figure.Height() + 2);
    framed.Stamp(1, 1, figure);
    framed.Outline(ink::outline);
    return framed;
}

std::vector<Canvas> Walk(const Canvas& body, int feetX) {
    std::vector<Canvas> steps;
    // Feet apart, together, apart the other way and together again, so the list can repeat without
    // a jump.
    for (const int step : {0, 1, 2, 1}) {
        Canvas figure(16, 19);
        figure.Stamp(feetX, 16, feet[step]);
        // Stamped after the feet and overlapping them. A body of 15 rows starts at y 2 and covers
        // the feet's top row at 16; with the feet together it starts at 1, which makes the figure
        // bob. More than 16 rows would not fit.
        figure.Stamp(0, 17 - body.Height() - step % 2, body);
        steps.push_back(Framed(figure));
    }
    return steps;
}

std::vector<Canvas> Blink(const Canvas& face) {
    Canvas closed = face;
    // The cat's two eyes, the "j" inks in row 2 of its drawing; moving them there means changing
    // these numbers.
    for (const int x : {4, 6}) closed.Put(x, 2, ink::darkSlate);
    return {Framed(face), Framed(closed)};
}

}  // namespace

// The number of frames differs: four for those who walk, two for the dog and the cat, one for the
// fisher. A value outside the enumeration gives none.
std::vector<Canvas> PaintFigure(Figure figure) {
    switch (figure) {
        case Figure::Traveller:
            return Walk(traveller, 1);
        case Figure::Girl:
            return Walk(girl, 1);
        case Figure::Elder:
            return Walk(elder, 0);
        case Figure::Dog:
            return {Framed(dog[0]), Framed(dog[1])};
        case Figure::Cat:
            return Blink(cat);
        case Figure::Fisher:
            return {Framed(fisher)};
    }
    return {};
}
