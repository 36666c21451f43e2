/*
 * Turns ink paintings into real colours, puts them together, lights them and writes them as
 * enlarged PNG files. Drawing writes through Put, which drops what lies outside, and reads through
 * At, which clamps to the edge, so the loops need no bounds checks. Alpha is the top byte, and
 * lighting leaves it as it was.
 */
#include "Bitmap.h"

#include <png.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

#include "Output.h"

namespace {

uint32_t Channel(uint32_t color, int shift) { return color >> shift & 0xFF; }

}  // namespace

Bitmap::Bitmap(const Canvas& painting, Daytime time) : Bitmap(painting.Width(), painting.Height()) {
    std::array<uint32_t, 128> colors;
    // Looked up once for each ink, not for each pixel. An ink beyond 127 makes at() throw below.
    for (size_t ink = 0; ink < colors.size(); ++ink) colors[ink] = ColorOf(static_cast<Ink>(ink), time);
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) Put(x, y, colors.at(painting.At(x, y)));
    }
}

uint32_t Bitmap::At(int x, int y) const {
    return pixels_[std::clamp(y, 0, height_ - 1) * width_ + std::clamp(x, 0, width_ - 1)];
}

// With alpha on top, the smallest pixel reaches 0xFF000000 just when none is see-through. Needs at
// least one pixel.
bool Bitmap::IsOpaque() const { return std::ranges::min(pixels_) >= opaqueBlack; }

void Bitmap::Put(int x, int y, uint32_t color) {
    if (x >= 0 && y >= 0 && x < width_ && y < height_) pixels_[y * width_ + x] = color;
}

void Bitmap::Draw(int x, int y, const Bitmap& picture) {
    for (int v = 0; v < picture.height_; ++v) {
        for (int u = 0; u < picture.width_; ++u) {
            // Nothing is blended: a pixel with alpha above 0 replaces the one below, alpha
            // included.
            if (const uint32_t color = picture.At(u, v); color & opaqueBlack) Put(x + u, y + v, color);
        }
    }
}

void Bitmap::Lighten(int x, int y, uint32_t color, double strength) {
    const uint32_t old = At(x, y), light = Scaled(color, strength, strength, strength);
    uint32_t sum = old & opaqueBlack;
    // Added channel by channel, so 200 + 100 stops at 255 and doesn't spill into the next channel.
    for (const int shift : {0, 8, 16}) sum |= std::min(Channel(old, shift) + Channel(light, shift), 255u) << shift;
    Put(x, y, sum);
}

void Bitmap::Shine(Spot middle, int radiusX, int radiusY, uint32_t color, double strength) {
    for (int v = -radiusY; v < radiusY; ++v) {
        for (int u = -radiusX; u < radiusX; ++u) {
            // Measured from pixel centres, so both sides are alike. Halfway out near is 0.5, which
            // leaves a quarter of the strength.
            const double near = 1 - std::hypot((u + 0.5) / radiusX, (v + 0.5) / radiusY);
            if (near > 0) Lighten(middle.x + u, middle.y + v, color, strength * near * near);
        }
    }
}

Bitmap Bitmap::Cut(int x, int y, int width, int height) const {
    Bitmap part(width, height);
    part.Draw(-x, -y, *this);
    return part;
}

uint32_t Scaled(uint32_t color, double red, double green, double blue) {
    const auto scale = [&](int shift, double factor) {
        return static_cast<uint32_t>(std::clamp(Channel(color, shift) * factor, 0.0, 255.0)) << shift;
    };
    return (color & opaqueBlack) | scale(16, red) | scale(8, green) | scale(0, blue);
}

void WriteImage(const std::string& name, const Bitmap& picture, int scale) {
    const int width = picture.Width() * scale, height = picture.Height() * scale;
    // Without an alpha channel it is drawn faster.
    const bool opaque = picture.IsOpaque();
    Bytes pixels;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const uint32_t color = picture.At(x / scale, y / scale);
            // Lowest byte first gives blue, green, red and then alpha, the order that the format
            // below names.
            for (int shift = 0; shift < (opaque ? 24 : 32); shift += 8) pixels.push_back(Channel(color, shift));
        }
    }
    png_image image{.version = PNG_IMAGE_VERSION,
                    .width = static_cast<png_uint_32>(width),
                    .height = static_cast<png_uint_32>(height),
                    .format = opaque ? PNG_FORMAT_BGR : PNG_FORMAT_BGRA,
                    .flags = PNG_IMAGE_FLAG_FAST};
    // An upper bound for the buffer; the call then sets size to the bytes written.
    png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
    Bytes file(size);
    if (!png_image_write_to_memory(&image, file.data(), &size, 0, pixels.data(), 0, nullptr)) {
        throw std::runtime_error(name + ": " + image.message);
    }
    file.resize(size);
    WriteAsset(name, file);
}
