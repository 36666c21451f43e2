#pragma once

#include <string_view>

#include "Canvas.h"

// The tiles of the near shore: the quay's edge twice, the verge of the grass twice, and grass, which may have red or
// white flowers.
inline constexpr int tileSize = 16;
inline constexpr std::string_view tileNames = "eEvVgrw";
Canvas PaintTiles();  // side by side

Canvas PaintLamp();
Canvas PaintLantern();
Canvas PaintBarrel();
Canvas PaintBush();
