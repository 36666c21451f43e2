/*
 * Turns a PNG's header fields and colour tables into the formats and options that a conversion of
 * its pixels needs. DescribePng first refuses combinations of depth and colour type that PNG
 * doesn't have, then fills in the stored format, the picture's format and a transparent colour, if
 * there is one. The result holds copies, so the tables may go once it returns.
 */
#include "QzPngFormat.h"

namespace qz {

namespace {

enum ColorType { Grey = 0, Rgb = 2, Palette = 3, GreyAlpha = 4, RgbAlpha = 6 };

ColorFormat PaletteFormat(std::span<const uint8_t> colors, std::span<const uint8_t> alphas) {
    ColorFormat format;
    SetupColorFormatPal8(format, !alphas.empty());
    const size_t count = colors.size() / 3;
    // The caller has made sure of at least one colour, so this is 0 or more: 16 colours give 15.
    format.highestPaletteIndex = static_cast<int>(count) - 1;
    for (size_t i = 0; i < count; ++i) {
        format.palette[i].red = colors[3 * i];
        format.palette[i].green = colors[3 * i + 1];
        format.palette[i].blue = colors[3 * i + 2];
    }
    for (size_t i = 0; i < alphas.size(); ++i) format.palette[i].alpha = alphas[i];
    return format;
}

}  // namespace

std::optional<PngFormat> DescribePng(int colorType, int depth, std::span<const uint8_t> palette,
                                     std::span<const uint8_t> transparency) {
    if (depth != 1 && depth != 2 && depth != 4 && depth != 8 && depth != 16) return std::nullopt;
    const bool canBePacked = colorType == Grey || colorType == Palette;
    if ((depth < 8 && !canBePacked) || (depth == 16 && colorType == Palette)) return std::nullopt;

    PngFormat png{.samplesPerPixel = 1, .depth = depth, .scale = 1, .stored = {}, .image = {}, .options = {}};
    const auto setKey = [&](size_t samples) {
        // Of each sample only the byte that reaches the picture is compared.
        if (transparency.empty()) return true;
        if (transparency.size() < 2 * samples) return false;
        uint32_t key = 0;
        // The table has two bytes for a sample, high byte first. With 8 bits, 00 12 00 34 00 56
        // becomes the key 0x123456.
        for (size_t i = 0; i < samples; ++i) key = key << 8 | transparency[2 * i + (depth == 16 ? 0 : 1)];
        png.options = {.transparentColorToAlpha = true, .transparentColor = key};
        return true;
    };

    SetupColorFormatARGB8(png.image);
    switch (colorType) {
        case Grey:
            if (!setKey(1)) return std::nullopt;
            // Gives 255, 85 and 17 for 1, 2 and 4 bits, so that the largest sample becomes 255.
            if (depth < 8) png.scale = 255 / ((1 << depth) - 1);
            // The key must match samples that are already scaled and spread over three channels: 2
            // of 2 bits becomes 170, and the key 0xAAAAAA.
            png.options.transparentColor *= png.scale * 0x10101;
            SetupColorFormatGray(png.stored);
            if (transparency.empty()) png.image = png.stored;
            return png;
        case Rgb:
            if (!setKey(3)) return std::nullopt;
            png.samplesPerPixel = 3;
            SetupColorFormatBGR8(png.stored);
            if (transparency.empty()) SetupColorFormatRGB8(png.image);
            return png;
        case Palette:
            // A sample can't pick more than 256 colours, and PaletteFormat relies on these limits
            // when it fills the table.
            if (palette.size() < 3 || palette.size() > 3 * 256 || transparency.size() > 256) return std::nullopt;
            png.stored = png.image = PaletteFormat(palette, transparency);
            return png;
        case GreyAlpha:
            png.samplesPerPixel = 2;
            // Red, green and blue share the low byte, which is the grey one, and alpha is the byte
            // after it.
            SetupColorFormatFromMasks(png.stored, 16, 0xFF, 0xFF, 0xFF, 0xFF00);
            return png;
        case RgbAlpha:
            png.samplesPerPixel = 4;
            SetupColorFormatABGR8(png.stored);
            return png;
        default:
            return std::nullopt;
    }
}

}  // namespace qz
