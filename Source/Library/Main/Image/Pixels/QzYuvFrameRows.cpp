#include <cstring>

#include "QzPixelMath.h"
#include "QzYuvFrame.h"

// Turns the YUV frames of movies into colours, or into planes for a device.
namespace qz {

namespace {

// Where one kind of sample lies in a frame.
struct Samples {
    ptrdiff_t start, pitch, step;
    const uint8_t* Row(std::span<const uint8_t> frame, ptrdiff_t y) const { return frame.data() + start + y * pitch; }
};

struct FrameMap {
    Samples y, u, v;
    int pixelsAcross, pixelsDown;  // that share their chroma
    size_t size;
};

FrameMap MapFrame(YuvLayout layout, ptrdiff_t width, ptrdiff_t height) {
    const ptrdiff_t pixels = width * height, row = 2 * width, half = width / 2, quarter = half * (height / 2);
    const Samples luma{0, width, 1};
    const auto packed = [&](ptrdiff_t y, ptrdiff_t u, ptrdiff_t v) {
        return FrameMap{{y, row, 2}, {u, row, 4}, {v, row, 4}, 2, 1, static_cast<size_t>(row * height)};
    };
    switch (layout) {
        case YuvLayout::Yuy2:
            return packed(0, 1, 3);
        case YuvLayout::Uyvy:
            return packed(1, 0, 2);
        case YuvLayout::Yvyu:
            return packed(0, 3, 1);
        case YuvLayout::Nv12:
            return {luma,
                    {pixels, width, 2},
                    {pixels + 1, width, 2},
                    2,
                    2,
                    static_cast<size_t>(pixels + width * (height / 2))};
        case YuvLayout::Nv11:
            return {luma, {pixels, half, 2}, {pixels + 1, half, 2}, 4, 1, static_cast<size_t>(pixels + half * height)};
        default:
            return {
                luma, {pixels + quarter, half, 1}, {pixels, half, 1}, 2, 2, static_cast<size_t>(pixels + 2 * quarter)};
    }
}

bool HoldsFrame(std::span<const uint8_t> frame, int width, int height, const FrameMap& map) {
    return width > 0 && height > 0 && frame.size() >= map.size;
}

}  // namespace

int YuvFrameToImage(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, BaseImage& image) {
    const FrameMap map = MapFrame(layout, width, height);
    if (!HoldsFrame(frame, width, height, map)) return -1;
    if (image.format.bytesPerPixel != 4 || image.width < width || image.height < height) return -1;
    for (int row = 0; row < height / map.pixelsDown * map.pixelsDown; ++row) {
        const uint8_t* y = map.y.Row(frame, row);
        const uint8_t* u = map.u.Row(frame, row / map.pixelsDown);
        const uint8_t* v = map.v.Row(frame, row / map.pixelsDown);
        uint8_t* out = image.Row(row);
        for (int group = 0; group < width / map.pixelsAcross; ++group, u += map.u.step, v += map.v.step) {
            const ChromaTerms terms = ChromaTermsOf(*u, *v);
            for (int i = 0; i < map.pixelsAcross; ++i, y += map.y.step, out += 4) {
                const uint32_t color = 0xFF000000 | YuvColor(*y, terms);
                std::memcpy(out, &color, 4);
            }
        }
    }
    return 0;
}

int YuvFrameToPlanes(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, uint8_t* luma,
                     uint8_t* chroma) {
    const FrameMap map = MapFrame(layout, width, height);
    if (!HoldsFrame(frame, width, height, map)) return -1;
    for (int row = 0; row < height; ++row, luma += width) {
        const uint8_t* y = map.y.Row(frame, row);
        for (int x = 0; x < width; ++x) luma[x] = y[x * map.y.step];
    }
    const int chromaPitch = width * 2 / map.pixelsAcross;
    for (int row = 0; row < height / map.pixelsDown; ++row, chroma += chromaPitch) {
        const uint8_t *u = map.u.Row(frame, row), *v = map.v.Row(frame, row);
        for (int pair = 0; pair < width / map.pixelsAcross; ++pair) {
            chroma[2 * pair] = u[pair * map.u.step];
            chroma[2 * pair + 1] = v[pair * map.v.step];
        }
    }
    return 0;
}

}  // namespace qz
