#pragma once

#include <cstddef>
#include <cstdint>

#include "QzBitMoves.h"

// The row loops of the pixel converter and the readers.
namespace qz {

void MoveBitsRow(const BitMoves& moves, uint8_t* out, int outBytes, const uint8_t* in, int inBytes, int width);

// Pixels of 5, 6 and 5 bits to opaque ones of 32. Each channel is scaled, so that white stays white.
void Widen565Row(uint8_t* out, const uint8_t* in, int width);

// Gives the pixels of a rectangle, of 1, 2 or 4 bytes each, one code.
void FillRows(uint8_t* out, ptrdiff_t pitch, int outBytes, int width, int height, uint32_t code);

// Replaces each index by its code.
void MapIndexRow(const uint32_t (&codes)[256], uint8_t* out, int outBytes, const uint8_t* in, int width);

uint8_t HighestIndex(const uint8_t* row, int width);

// The high bytes of 16-bit samples.
void KeepHighBytes(uint8_t* out, const uint8_t* in, size_t samples);

// Pixels of 1, 2, 4 or 8 bits, the first in the highest bits, to a byte each, multiplied by `scale`.
void UnpackPixelBits(uint8_t* out, const uint8_t* in, int width, int bits, int scale = 1);

}  // namespace qz
