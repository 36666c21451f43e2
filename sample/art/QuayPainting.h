#pragma once

#include <string_view>

#include "Canvas.h"
#include "Stage.h"

// The tiles of the near shore: the quay's edge twice, the verge of the grass twice, and grass, which may have red or
// white flowers.
inline constexpr std::string_view tileNames = "eEvVgrw";
Canvas PaintTiles();  // side by side

Canvas PaintLamp();
Canvas PaintLantern();
Canvas PaintBarrel();
Canvas PaintBush();
Canvas PaintBranch();  // in blossom, from the top right corner
