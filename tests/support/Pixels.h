/*
 * Paints flat images and graphs, reads single pixels back from a draw target and compares them,
 * with colours packed the same way at both ends.
 */
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>

#include "QzGraph.h"

// Single pixels, as 0xAARRGGBB.

inline qz::BaseImage MakeImage(int width, int height, uint32_t color) {
    qz::BaseImage image;
    qz::CreateBaseImageARGB8(width, height, image);
    qz::FillBaseImage(image, color >> 16 & 0xFF, color >> 8 & 0xFF, color & 0xFF, color >> 24);
    return image;
}

inline int MakeGraph(int width, int height, uint32_t color) {
    return qz::MakeGraphFromBaseImage(MakeImage(width, height, color));
}

// Alpha is 255 where the target has none. 0 when it can't be read.
inline uint32_t PixelOf(const qz::RenderTarget& target, int x, int y) {
    qz::BaseImage view, pixel = MakeImage(1, 1, 0);
    if (qz::LockDrawTargetPixels({x, y, x + 1, y + 1}, view, &target) != 0) return 0;
    // Converting into the ARGB8 image made above gives the same packing whatever format the target
    // has.
    qz::ConvertPixelFormatRect(pixel, 0, 0, view, {0, 0, 1, 1});
    qz::UnlockDrawTargetPixels();
    return qz::GetBaseImagePixelARGB(pixel, 0, 0);
}
inline uint32_t ScreenPixel(int x, int y) { return PixelOf({qz::backScreen}, x, y); }

inline testing::AssertionResult IsNear(uint32_t color, uint32_t expected, int tolerance = 2) {
    for (const int shift : {0, 8, 16, 24}) {
        // Each channel counts by itself, as an int so that the difference can be negative: 0x01
        // against 0x03 gives -2 and passes, but 0x00FF against 0x0100 fails although the numbers
        // differ by 1.
        if (std::abs(static_cast<int>(color >> shift & 0xFF) - static_cast<int>(expected >> shift & 0xFF)) >
            tolerance) {
            return testing::AssertionFailure()
                   << (testing::Message() << std::hex << color << " instead of " << expected);
        }
    }
    return testing::AssertionSuccess();
}
