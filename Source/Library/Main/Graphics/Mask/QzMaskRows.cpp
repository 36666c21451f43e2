#include "QzMaskRows.h"

#include <algorithm>

namespace qz {

namespace {

template <class Pixel>
void CopyUnmasked(Pixel* __restrict row, const Pixel* __restrict drawn, const uint8_t* __restrict mask, int width) {
    for (int x = 0; x < width; ++x) row[x] = mask[x] == 0 ? drawn[x] : row[x];
}

}  // namespace

MaskCoverage FindMaskCoverage(const uint8_t* mask, ptrdiff_t pitch, int width, int height) {
    uint8_t highest = 0, lowest = 0xFF;
    for (int y = 0; y < height && !(highest > 0 && lowest == 0); ++y, mask += pitch) {
        for (int x = 0; x < width; ++x) {
            highest = std::max(highest, mask[x]);
            lowest = std::min(lowest, mask[x]);
        }
    }
    if (highest == 0) return MaskCoverage::Nothing;
    return lowest == 0 ? MaskCoverage::Some : MaskCoverage::Everything;
}

void CombineMaskRow(uint8_t* row, const uint8_t* mask, int width, MaskCombination combination) {
    switch (combination) {
        case MaskCombination::And:
            for (int x = 0; x < width; ++x) row[x] &= mask[x];
            break;
        case MaskCombination::Or:
            for (int x = 0; x < width; ++x) row[x] |= mask[x];
            break;
        case MaskCombination::Copy:
            std::copy_n(mask, width, row);
            break;
    }
}

void CopyUnmaskedRow(uint16_t* row, const uint16_t* drawn, const uint8_t* mask, int width) {
    CopyUnmasked(row, drawn, mask, width);
}

void CopyUnmaskedRow(uint32_t* row, const uint32_t* drawn, const uint8_t* mask, int width) {
    CopyUnmasked(row, drawn, mask, width);
}

}  // namespace qz
