#include <algorithm>
#include <array>

#include "QzBaseImage.h"
#include "QzPixelAccess.h"
#include "QzPixelChange.h"

// Expands DXT1 to DXT5 blocks of 4 x 4 pixels.
namespace qz {

namespace {

struct Color {
    uint32_t red, green, blue;
    uint32_t Code(uint32_t alpha) const { return alpha << 24 | red << 16 | green << 8 | blue; }
};

Color Endpoint(uint32_t code) {
    return {.red = (code >> 11) * 255 / 31, .green = (code >> 5 & 63) * 255 / 63, .blue = (code & 31) * 255 / 31};
}

Color Mix(const Color& a, uint32_t weightA, const Color& b, uint32_t weightB) {
    const uint32_t sum = weightA + weightB;
    return {.red = (a.red * weightA + b.red * weightB) / sum,
            .green = (a.green * weightA + b.green * weightB) / sum,
            .blue = (a.blue * weightA + b.blue * weightB) / sum};
}

using Block = std::array<uint32_t, 16>;

// `transparent`: with its colours in ascending order, the block has three colours and a hole (DXT1).
void DecodeColors(const uint8_t* data, bool transparent, Block& pixels) {
    const uint32_t code0 = LoadPixel(data, 2), code1 = LoadPixel(data + 2, 2);
    const Color color0 = Endpoint(code0), color1 = Endpoint(code1);
    std::array<uint32_t, 4> colors = {color0.Code(255), color1.Code(255)};
    if (!transparent || code0 > code1) {
        colors[2] = Mix(color0, 2, color1, 1).Code(255);
        colors[3] = Mix(color0, 1, color1, 2).Code(255);
    } else {
        const Color middle = Mix(color0, 1, color1, 1);
        colors[2] = middle.Code(255);
        colors[3] = middle.Code(0);
    }
    uint32_t indices = LoadPixel(data + 4, 4);
    for (auto& pixel : pixels) {
        pixel = colors[indices & 3];
        indices >>= 2;
    }
}

std::array<uint32_t, 8> InterpolatedAlphas(uint32_t alpha0, uint32_t alpha1) {
    std::array<uint32_t, 8> alphas = {alpha0, alpha1, 0, 0, 0, 0, 0, 255};
    const uint32_t steps = alpha0 > alpha1 ? 7 : 5;
    for (uint32_t i = 1; i < steps; ++i) alphas[i + 1] = ((steps - i) * alpha0 + i * alpha1) / steps;
    return alphas;
}

void SetAlpha(uint32_t& pixel, uint32_t alpha) { pixel = (pixel & 0xFFFFFF) | alpha << 24; }

void DecodeAlpha(BlockFormat format, const uint8_t* data, Block& pixels) {
    uint64_t bits = LoadPixel(data, 4) | uint64_t{LoadPixel(data + 4, 4)} << 32;
    if (format == BlockFormat::Dxt2 || format == BlockFormat::Dxt3) {
        for (auto& pixel : pixels) {
            SetAlpha(pixel, (bits & 15) * 17);
            bits >>= 4;
        }
        return;
    }
    const auto alphas = InterpolatedAlphas(data[0], data[1]);
    bits >>= 16;
    for (auto& pixel : pixels) {
        SetAlpha(pixel, alphas[bits & 7]);
        bits >>= 3;
    }
}

// DXT2 and DXT4 store colours multiplied by their alpha.
void DivideByAlpha(BlockFormat format, Block& pixels) {
    for (auto& pixel : pixels) {
        // DXT4 keeps the colours of what can't be seen.
        if (format == BlockFormat::Dxt2 || pixel >> 24 != 0) pixel = UnpremultiplyPixel(pixel);
    }
}

void DecodeBlock(BlockFormat format, const uint8_t* data, Block& pixels) {
    if (format == BlockFormat::Dxt1) {
        DecodeColors(data, true, pixels);
        return;
    }
    DecodeColors(data + 8, false, pixels);
    DecodeAlpha(format, data, pixels);
    if (format == BlockFormat::Dxt2 || format == BlockFormat::Dxt4) DivideByAlpha(format, pixels);
}

}  // namespace

std::optional<BaseImage> ExpandedDxtCopy(const BaseImage& image) {
    const BlockFormat block = image.format.block;
    if (block < BlockFormat::Dxt1 || block > BlockFormat::Dxt5) return std::nullopt;

    const int64_t columns = (int64_t{image.width} + 3) / 4, rows = (int64_t{image.height} + 3) / 4;
    const int faces = std::max(image.cubeFaces, 1);
    // Faces lie `height` rows apart: what the last blocks of one hold beyond that, the next face covers.
    const auto bytes = CheckedImageBytes(columns * 4, int64_t{image.height} * (faces - 1) + rows * 4, 4);
    const size_t faceSize = GetBaseImageDataSize(image) / faces;
    if (!bytes || faceSize == 0) return std::nullopt;
    BaseImage expanded{.width = image.width,
                       .height = image.height,
                       .pitch = bytes->pitch,
                       .pixels = OwnPixels(AllocLibBuffer<uint8_t>(bytes->size)),
                       .cubeFaces = image.cubeFaces};
    if (!expanded.pixels) return std::nullopt;
    SetupColorFormatARGB8(expanded.format);

    for (int face = 0; face < faces; ++face) {
        const uint8_t* data = image.pixels.get() + face * faceSize;
        uint8_t* blocks = expanded.Row(face * image.height);
        for (int64_t row = 0; row < rows; ++row, blocks += 4 * static_cast<ptrdiff_t>(bytes->pitch)) {
            for (int64_t column = 0; column < columns; ++column, data += BytesPerBlock(block)) {
                Block decoded;
                DecodeBlock(block, data, decoded);
                for (int y = 0; y < 4; ++y) {
                    std::memcpy(blocks + static_cast<ptrdiff_t>(y) * bytes->pitch + column * 16, &decoded[y * 4], 16);
                }
            }
        }
    }
    return expanded;
}

int ExpandDxtBaseImage(BaseImage& image) {
    if (image.format.block == BlockFormat::None) return 0;
    auto expanded = ExpandedDxtCopy(image);
    if (!expanded) return -1;
    image = *std::move(expanded);
    return 0;
}

}  // namespace qz
