#include "FigurePainting.h"

namespace {

// Feet apart, together, apart the other way, together.
const Canvas legs[] = {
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
    Canvas(R"(
  bbbb
   bb
   kkk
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

const Canvas cat[] = {
    Canvas(R"(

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
)"),
    Canvas(R"(

   p   p
   pppppp
   pppppp
   ppfppp
   pppp
   piipp
  ppiipp
  pppppp
  pppppp
  p
   p
  p
)"),
};

Canvas Framed(const Canvas& figure) {
    Canvas framed(figure.Width() + 2, figure.Height() + 2);
    framed.Stamp(1, 1, figure);
    framed.Outline(ink::outline);
    return framed;
}

std::vector<Canvas> Walk(const Canvas& body, int legsX) {
    std::vector<Canvas> steps;
    for (int step = 0; step < 4; ++step) {
        Canvas figure(16, 19);
        figure.Stamp(legsX - 1, 16, legs[step]);
        figure.Stamp(0, 17 - body.Height() - step % 2, body);
        steps.push_back(Framed(figure));
    }
    return steps;
}

}  // namespace

std::vector<Canvas> PaintFigure(Figure figure) {
    switch (figure) {
        case Figure::Traveller:
            return Walk(traveller, 2);
        case Figure::Girl:
            return Walk(girl, 2);
        case Figure::Elder:
            return Walk(elder, 1);
        case Figure::Dog:
            return {Framed(dog[0]), Framed(dog[1])};
        case Figure::Cat:
            return {Framed(cat[0]), Framed(cat[1])};
        case Figure::Fisher:
            return {Framed(fisher)};
    }
    return {};
}
