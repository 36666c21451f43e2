#pragma once

#include <cstddef>
#include <cstdint>

// The row loops of the pixel converter and the readers.
namespace qz {

// A conversion between pixels of 2 to 4 bytes that only moves bits: no channel gains precision.
struct BitMoves {
    struct Move {
        uint32_t mask = 0;  // of the source
        uint8_t left = 0, right = 0;
    };
    Move moves[4];
    uint32_t set = 0;  // bits that every result has
    // `alpha` is added to the result unless the source's bits under `keyMask` are the key.
    uint32_t keyMask = 0, key = 1, alpha = 0;
};
void MoveBitsRow(const BitMoves& moves, uint8_t* out, int outBytes, const uint8_t* in, int inBytes, int width);

// Replaces each index by its code.
void MapIndexRow(const uint32_t (&codes)[256], uint8_t* out, int outBytes, const uint8_t* in, int width);

uint8_t HighestIndex(const uint8_t* row, int width);

// The high bytes of 16-bit samples.
void KeepHighBytes(uint8_t* out, const uint8_t* in, size_t samples);

// Pixels of 1, 2, 4 or 8 bits, the first in the highest bits, to a byte each, multiplied by `scale`.
void UnpackPixelBits(uint8_t* out, const uint8_t* in, int width, int bits, int scale = 1);

}  // namespace qz
