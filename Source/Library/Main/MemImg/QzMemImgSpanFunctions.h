#pragma once

#include <cstddef>
#include <cstdint>

// The pixel arithmetic of the software renderer: one family of functions that combine rows of source pixels, or one
// colour, with the destination pixels below them.
namespace qz {

enum class SpanOperation : uint8_t { Copy, Move, MoveToProduct, Multiply, Add, Subtract };
inline constexpr size_t spanOperationCount = 6;

// What holds for all pixels of one draw.
struct SpanSettings {
    uint32_t inverted = 0;    // bits that are inverted in the source's colours
    bool brightened = false;  // whether `bright` counts
    uint8_t bright[3] = {};   // what the source's blue, green and red are multiplied by
    uint8_t parameter = 0;    // the strength of the operation; Copy and Multiply ignore it
    // A source with alpha leaves out its pixels of alpha 0 and draws those of 255 unweighed. Any other source leaves
    // out its pixels of the colour `key`.
    bool transparent = false;
    uint32_t key = 0;
    bool drawsEmpty = false;  // pixels of alpha 0 are drawn even when `transparent` is set
    bool solid = false;       // there is no source, and every pixel is `color`, without alpha
    uint32_t color = 0;
};

// A rectangle of the destination, and the source pixels that are drawn onto it.
struct SpanRows {
    uint8_t* destination = nullptr;
    ptrdiff_t destinationPitch = 0;
    const uint8_t* source = nullptr;
    ptrdiff_t sourcePitch = 0;
    const uint8_t* weights = nullptr;  // if any, one byte a pixel that scales the effect once more
    ptrdiff_t weightPitch = 0;
    int width = 0;
    int height = 1;
};

using SpanFunction = void (*)(const SpanSettings& settings, const SpanRows& rows);

struct SpanFunctionSet {
    // By operation, by whether the source has alpha, and by whether there is brightness, inversion or a weight.
    SpanFunction rgb16[spanOperationCount][2][2], rgb32[spanOperationCount][2][2];
};
// The plain set runs on every processor. The others give the same results faster, on processors that have their
// instructions.
extern const SpanFunctionSet plainSpanFunctions;
extern const SpanFunctionSet avx2SpanFunctions;
extern const SpanFunctionSet avx512SpanFunctions;

}  // namespace qz
