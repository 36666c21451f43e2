#pragma once

#include <cstdint>

#include "QzBaseImage.h"

namespace qz {

// The transparent colour as a pixel of a format; for a palette, the entry nearest to it.
uint32_t TransparentCode(const ColorFormat& format, uint32_t color);

// Converts between any two formats of pixels, one pixel after the other, with every option.
class GeneralConversion {
public:
    GeneralConversion(const ColorFormat& target, const ColorFormat& source, const PixelConversion& options);

    // `alphaIn`: the alpha image at the row's first pixel, or null. `row` counts from the rectangle's top.
    void ConvertRow(uint8_t* out, const uint8_t* in, const uint8_t* alphaIn, int width, int row);

private:
    // A channel on its way from one width to another.
    struct Scale {
        ColorChannel from, to;
        uint32_t carried = 0;  // what dithering has dropped so far
        uint32_t Convert(uint32_t code, DitherMode dither, int threshold);
    };

    bool IsSkipped(const uint8_t* pixel, uint32_t code) const;
    uint32_t AlphaOf(uint32_t code, const uint8_t* alphaPixel, int threshold);
    uint32_t PackedPixel(uint32_t code, const uint8_t* alphaPixel, int threshold);
    void WriteChannels(uint8_t* out, const uint8_t* in, uint32_t code) const;

    ColorFormat target_;
    const ColorFormat& source_;
    const PixelConversion& options_;
    ColorFormat code_;  // the masks of a source pixel once it is read
    uint32_t colorMask_;
    uint32_t transparentCode_;
    Scale red_, green_, blue_, alpha_;
};

}  // namespace qz
