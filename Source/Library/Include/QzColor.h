#pragma once

#include <cstdint>

// The colour argument of drawing calls, from 8-bit channels.
namespace qz {

uint32_t PackScreenColor(int red, int green, int blue);
void UnpackScreenColor(uint32_t color, int& red, int& green, int& blue);

}  // namespace qz
