#pragma once

#include <cstdint>
#include <optional>

#include "QzBaseImage.h"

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

// How to convert pixels, or the entries of a palette, by moving their bits; nothing when a channel has to be scaled. Of
// the options, only those for the transparent colour are supported.
std::optional<BitMoves> PlanBitMoves(const ColorFormat& target, const ColorFormat& source,
                                     const PixelConversion& options);

// Whether these are the formats of a 16-bit screen and of the filters that work on it, for Widen565Row.
bool Widens565(const ColorFormat& target, const ColorFormat& source);

}  // namespace qz
