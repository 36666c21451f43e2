#pragma once

#include <vector>

#include "Canvas.h"
#include "Stage.h"

// A thing that stands on a map. Its painting is centred on the tiles that it blocks, and one can walk behind what rises
// above them.
struct Prop {
    Canvas painting;
    int width = 1, depth = 1;  // in tiles
    int shadow = 0;            // half the width of the round one that it casts
    std::vector<Spot> lights;  // where on the painting it shines at night
};

// Out of doors.
Prop PaintRoundTree(const Tones& crown, int seed);
Prop PaintFirTree();
Prop PaintShrub();
Prop PaintRock();
Prop PaintFence();
Prop PaintSignpost();
Prop PaintStreetLamp();
Prop PaintCask();
Prop PaintCrate();
Prop PaintWell();
Prop PaintStall();
Prop PaintRowingBoat();
Prop PaintCottage(const Tones& roof, const Tones& shutters);  // its door is in the third of five tiles
Prop PaintTower();                                            // the lighthouse; in the second of three

// In the keeper's house.
Prop PaintBackWall(int width);
Prop PaintHearth();
Prop PaintBed();
Prop PaintShelf();
Prop PaintTable();
Prop PaintPottedPlant();
