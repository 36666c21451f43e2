/*
 * Holds the plans of the three places as text and hands each to the MapMaker with a legend that
 * says which prop a character stands for. The village and the cape share one legend, while the
 * house has its own, in which some characters mean something else. All three add their chips to
 * the maker they are given, so maps that are to share a tile set need the same maker.
 */
#include "Plans.h"

namespace {

// Built at the first call and kept, so the props are painted only once for both places. A key must
// not be one of the ground characters, because GroundOf would replace that ground wherever it
// stands.
const MapMaker::Legend& Outdoors() {
    static const MapMaker::Legend legend = {
        {'T', PaintRoundTree(leaves, 1)},
        {'C', PaintRoundTree(blossoms, 2)},
        {'F', PaintFirTree()},
        {'b', PaintShrub()},
        {'r', PaintRock()},
        {'f', PaintFence()},
        {'s', PaintSignpost()},
        {'L', PaintStreetLamp()},
        {'o', PaintCask()},
        {'x', PaintCrate()},
        {'w', PaintWell()},
        {'m', PaintStall()},
        {'B', PaintRowingBoat()},
        {'1', PaintCottage(slates, redTiles)},
        {'2', PaintCottage(redTiles, {ink::darkTeal, ink::teal, ink::foam})},
        {'3', PaintCottage(timber, leaves)},
        {'4', PaintTower()},
    };
    return legend;
}

}  // namespace

Scenery MakeVillage(MapMaker& maker) {
    return maker.Make("Village", R"(
F.F.F.T.F.F.T.F.F.T.F.F.T.F.F.F.
.T.F.T.F.T.F.F.T.F.F.T.F.F.T.F.T
F.T.......T.........T.......T.F.
.F.........,...........,.....F.T
T.,.......,.........,.......,.F.
.T........C.........C..........T
F..b1....o..b2....b..x3....ob.F.
..,,,.:.,,...,,:,,....,.:.,,...T
T.....:........:........:.......
.,fff.:..L#m#########L..:.fffs..
::::::::::###########:::::::::::
::::::::::###########:::::::::::
..,.......#####w##s##.....,.....
T..."""...###########..,,.....b.
..""""""..###########.,..C..,...
.T."""".,...,.###.,.....,..,r..T
....b..xo....L###L....o........b
~~~~~~~~~~~~~~===~~~~~~~~~~~~~~~
~~~~~~~~~~~B~~===~~~~~~~~~~~~~~~
~~~~~~~~~~~~~~=====o~~~~~~~~~~~~
~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~
~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~
~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~
~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~~
)",
                      Outdoors());
}

Scenery MakeHouse(MapMaker& maker) {
    // A 'B' is a bed here but a rowing boat outdoors. The number given to PaintBackWall matches
    // the 12 tiles of the room's width in the plan, so change both together.
    const MapMaker::Legend legend = {
        {'W', PaintBackWall(12)}, {'H', PaintHearth()},      {'B', PaintBed()},  {'S', PaintShelf()},
        {'t', PaintTable()},      {'p', PaintPottedPlant()}, {'o', PaintCask()}, {'x', PaintCrate()},
    };
    return maker.Make("House", R"(

    ____________
    ____________
    W___________
    __S__H______
    __________B_
    p___%%%%%___
    _t__%%%%%___
    ____%%%%%__x
    _o________xo
          ^
)",
                      legend);
}

Scenery MakeCape(MapMaker& maker) {
    // The blank rows at the top are part of the map and push the cape down.
    return maker.Make("Cape", R"(






           .......
..F      ....,...r.
.F..    ..,.4....,.
F..b.....,...:.L...
.,.fff.L.....:..,..
::::::::::::::..""
...,..""".,....r..
T..r."""""......
.T......,...
)",
                      Outdoors());
}
