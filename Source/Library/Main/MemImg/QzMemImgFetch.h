#pragma once

#include <cstddef>
#include <cstdint>

// Gathers source pixels of 1, 2 or 4 bytes into rows that can be drawn.
namespace qz {

// Gathers the pixels of one row at the given columns.
void FetchColumns(uint8_t* to, int pixelBytes, const uint8_t* row, const int* columns, int count);

// Positions in the source, in fractions of a pixel.
inline constexpr int texelShift = 18;
inline constexpr int64_t texelUnits = 1 << texelShift;
struct TexelLine {
    int64_t u = 0, v = 0;
    int64_t uStep = 0, vStep = 0;
};

// Gathers the pixels along a line, all of which must lie inside the source.
void FetchTexels(uint8_t* to, int pixelBytes, const uint8_t* pixels, ptrdiff_t pitch, TexelLine line, int count);

}  // namespace qz
