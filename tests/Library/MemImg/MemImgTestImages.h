#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

#include "QzGraphics.h"
#include "QzMemImg.h"

// Small pictures for the tests of the software renderer.
namespace qz {

inline uint32_t GetPixel(const MemImg& image, int x, int y) {
    uint32_t pixel = 0;
    std::memcpy(&pixel, image.Pixel(x, y), image.base->pixelBytes);
    return pixel;
}

inline void SetPixel(const MemImg& image, int x, int y, uint32_t pixel) {
    std::memcpy(image.Pixel(x, y), &pixel, image.base->pixelBytes);
}

inline MemImg MakeImage(int width, int height, const MemImgOptions& options, uint32_t pixel = 0) {
    MemImg image;
    if (MemImgCreate(image, width, height, options) == 0) MemImgFill(image, nullptr, pixel);
    return image;
}

// Draws everywhere, in full strength, without brightness.
inline void ResetDrawState(BlendMode mode = BlendMode::None, int parameter = 255, uint32_t bright = 0xFFFFFF) {
    MemImgSetDrawArea({0, 0, 1 << 20, 1 << 20});
    MemImgSetBlendMode(mode, parameter);
    MemImgSetBright(bright);
    MemImgBuildBlendGraphTable(128, 255);  // a blend image's values are the weights
}

// Each row as text: '.' for 0, and for other pixels their last digit.
inline std::vector<std::string> Rows(const MemImg& image) {
    std::vector<std::string> rows;
    for (int y = 0; y < image.height; ++y) {
        std::string row;
        for (int x = 0; x < image.width; ++x) {
            const uint32_t pixel = GetPixel(image, x, y);
            row += pixel == 0 ? '.' : static_cast<char>('0' + pixel % 10);
        }
        rows.push_back(row);
    }
    return rows;
}

// An image from such rows.
inline MemImg FromRows(const std::vector<std::string>& rows) {
    const MemImg image = MakeImage(static_cast<int>(rows[0].size()), static_cast<int>(rows.size()),
                                   {.colorType = MemImgColorType::RGB32});
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) SetPixel(image, x, y, rows[y][x] == '.' ? 0 : rows[y][x] - '0');
    }
    return image;
}

}  // namespace qz
