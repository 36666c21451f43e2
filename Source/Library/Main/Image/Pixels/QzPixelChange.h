/*
 * Applies a function to each pixel of an image, with the rows shared out in bands. ChangePixels
 * splits the image and ChangeRow rewrites a row in place; a premultiplied row is first
 * unpremultiplied and afterwards multiplied by the alpha that the function left. The image must
 * have 32-bit pixels, since PixelRow merely reinterprets the bytes.
 */
#pragma once

#include <cstdint>

#include "QzBands.h"
#include "QzBaseImage.h"
#include "QzPixelMath.h"
#include "QzProcessorLoop.h"

// Pixels of ARGB8 images, and the loops of filters over them.
namespace qz {

struct Channels {
    int red, green, blue;
};
inline Channels ChannelsOf(uint32_t pixel) {
    return {static_cast<int>(pixel >> 16 & 0xFF), static_cast<int>(pixel >> 8 & 0xFF), static_cast<int>(pixel & 0xFF)};
}
// The pixel with other colours. They must lie between 0 and 255.
inline uint32_t WithChannels(uint32_t pixel, const Channels& color) {
    // Nothing is masked here: a blue of 256 would spill into green.
    return (pixel & 0xFF000000) | color.red << 16 | color.green << 8 | color.blue;
}

inline uint32_t PremultiplyPixel(uint32_t pixel) {
    const uint32_t alpha = pixel >> 24;
    const auto [red, green, blue] = ChannelsOf(pixel);
    return WithChannels(pixel, {MulDiv255(red, alpha), MulDiv255(green, alpha), MulDiv255(blue, alpha)});
}
inline uint32_t UnpremultiplyPixel(uint32_t pixel) {
    const uint8_t alpha = pixel >> 24;
    const auto [red, green, blue] = ChannelsOf(pixel);
    return WithChannels(pixel, {Unpremultiply(red, alpha), Unpremultiply(green, alpha), Unpremultiply(blue, alpha)});
}

inline uint32_t* PixelRow(const BaseImage& image, int y) { return reinterpret_cast<uint32_t*>(image.Row(y)); }
// Widened before multiplying, so that large images don't overflow an int.
inline int64_t PixelsIn(const BaseImage& image) { return int64_t{image.width} * image.height; }

template <class Change>
void ChangeRow(uint32_t* row, int width, Change change) {
    RunLoop([=] {
        for (int x = 0; x < width; ++x) row[x] = change(row[x]);
    });
}

// Replaces each pixel by the result of `change`, which always sees colours that aren't premultiplied.
template <class Change>
void ChangePixels(const BaseImage& image, bool premultiplied, Change change) {
    const int bands = CountBands(PixelsIn(image));
    WorkOnBands(bands, [&](int band) {
        // A band ends where the next one starts, so neighbours meet without gap or overlap.
        const int end = StartOfBand(image.height, band + 1, bands);
        for (int y = StartOfBand(image.height, band, bands); y < end; ++y) {
            uint32_t* row = PixelRow(image, y);
            // Both steps round down, so a channel can lose 1 even if `change` does nothing: 50 at
            // alpha 100 becomes 127, then 49.
            if (premultiplied) ChangeRow(row, image.width, UnpremultiplyPixel);
            ChangeRow(row, image.width, change);
            if (premultiplied) ChangeRow(row, image.width, PremultiplyPixel);
        }
    });
}

}  // namespace qz
