#pragma once

#include "MapMaker.h"

// The places of the game.
Scenery MakeVillage(MapMaker& maker);
Scenery MakeHouse(MapMaker& maker);
Scenery MakeCape(MapMaker& maker);
