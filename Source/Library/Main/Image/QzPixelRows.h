#pragma once

#include <cstdint>

// The row loops of the pixel converter.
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

}  // namespace qz
