#pragma once

#include <cstddef>
#include <cstdint>

#include "QzMask.h"

// Loops over rows of mask bytes, of which 0 lets a pixel be drawn on.
namespace qz {

enum class MaskCoverage { Nothing, Some, Everything };
// How much of a rectangle is protected.
MaskCoverage FindMaskCoverage(const uint8_t* mask, ptrdiff_t pitch, int width, int height);

void CombineMaskRow(uint8_t* row, const uint8_t* mask, int width, MaskCombination combination);

// Copies the pixels that may be drawn on.
void CopyUnmaskedRow(uint16_t* row, const uint16_t* drawn, const uint8_t* mask, int width);
void CopyUnmaskedRow(uint32_t* row, const uint32_t* drawn, const uint8_t* mask, int width);

}  // namespace qz
