#pragma once

#include <cstddef>
#include <cstdint>

namespace qz {

// How much may be read and written past the end of the rows below.
constexpr size_t pngRowSlack = 16;

// Undoes the filter of a PNG row. `above` is the row before it, or zeros; `pixelBytes` is the distance to a byte's left
// neighbour. False for an unknown filter.
bool UnfilterPngRow(int filter, uint8_t* out, const uint8_t* in, const uint8_t* above, size_t bytes, int pixelBytes);

}  // namespace qz
