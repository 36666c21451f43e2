#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "QzBaseImage.h"

namespace qz {

// What the pixels of a PNG become, once its samples have 8 bits each.
struct PngFormat {
    int samplesPerPixel;
    int depth;                // bits of a sample in the file
    int scale;                // brings grey samples of fewer than 8 bits up to 255
    ColorFormat stored;       // the samples as a format of pixels
    ColorFormat image;        // the picture's own
    PixelConversion options;  // from the one to the other
};

// From the header and the contents of PLTE and tRNS, which may be empty. Nothing for what no PNG may have.
std::optional<PngFormat> DescribePng(int colorType, int depth, std::span<const uint8_t> palette,
                                     std::span<const uint8_t> transparency);

}  // namespace qz
