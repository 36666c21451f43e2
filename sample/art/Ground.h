#pragma once

#include "Canvas.h"

// What the maps stand on.

// The autotiles, by their numbers in the tile set.
enum class Terrain { Land = 1, Path, Cobbles, Sea, Reeds, Rug };
inline constexpr int terrainCount = 6;
Canvas PaintTerrain(Terrain terrain);

// One tile each. Every seed gives another.
Canvas PaintTufts(int seed);
Canvas PaintFlowerPatch(int seed);
Canvas PaintFloor(int seed);
Canvas PaintPier(int seed);
Canvas PaintCliff(int seed);  // from the land's edge down to the sea, more than a tile
Canvas PaintDoorway();
