#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "QzColor.h"

// How a pixel lies in memory, and the colour codes made from it.
namespace qz {

// Pixels that stand alone, or blocks of 4 x 4 of them.
enum class BlockFormat : uint8_t { None, Dxt1, Dxt2, Dxt3, Dxt4, Dxt5, Bc7, Bc7Srgb };

// The bits of one channel within a pixel or a palette entry.
struct ColorChannel {
    uint32_t mask = 0;
    uint8_t shift = 0;
    uint8_t width = 0;  // 0: the format has no such channel

    constexpr ColorChannel() = default;
    // A mask with a gap gets the width of its lowest run.
    constexpr explicit ColorChannel(uint32_t mask)
        : mask(mask),
          shift(mask ? static_cast<uint8_t>(std::countr_zero(mask)) : 0),
          width(mask ? static_cast<uint8_t>(std::countr_one(mask >> shift)) : 0) {}

    constexpr uint32_t Of(uint32_t pixel) const { return (pixel & mask) >> shift; }
    bool operator==(const ColorChannel&) const = default;
};

struct PaletteEntry {
    uint8_t blue = 0, green = 0, red = 0, alpha = 0;

    constexpr uint32_t Code() const { return uint32_t{alpha} << 24 | red << 16 | green << 8 | blue; }
    bool operator==(const PaletteEntry&) const = default;
};

// Four kinds: masks within a little-endian pixel of 2 to 4 bytes; a palette index, with the masks describing an entry;
// one to four channels one after another (red, green, blue, alpha); blocks, with the masks of what they expand to.
struct ColorFormat {
    BlockFormat block = BlockFormat::None;
    uint8_t channelCount = 0;  // 0 except in formats of channels
    uint8_t channelBits = 0;   // 8, 16 or 32
    bool floatChannels = false;
    uint8_t bytesPerPixel = 0;  // 0 for blocks
    uint8_t colorBits = 0;      // 0 for channels
    ColorChannel red, green, blue, alpha, unused;
    int highestPaletteIndex = 0;
    std::array<PaletteEntry, 256> palette{};

    bool HasPalette() const { return colorBits == 8 && channelCount == 0 && block == BlockFormat::None; }
    bool HasAlpha() const { return alpha.width != 0; }
};

// The stock formats. Only Gray and Pal8 write the palette; the others leave it as it was.
void SetupColorFormatARGB8(ColorFormat& format);
void SetupColorFormatABGR8(ColorFormat& format);
void SetupColorFormatXRGB8(ColorFormat& format);
void SetupColorFormatRGB8(ColorFormat& format);  // 3 bytes: blue, green, red
void SetupColorFormatBGR8(ColorFormat& format);  // 3 bytes: red, green, blue
void SetupColorFormatR5G6B5(ColorFormat& format);
void SetupColorFormatX1R5G5B5(ColorFormat& format);
void SetupColorFormatPalette(ColorFormat& format);
void SetupColorFormatGray(ColorFormat& format);                  // index = grey level
void SetupColorFormatPal8(ColorFormat& format, bool withAlpha);  // 3-3-2 colours

void SetupColorFormatBlocks(ColorFormat& format, BlockFormat block);  // of DXT or BC7

// Sets up any other format from scratch: of channels when their count and bits are given, else of masks.
void SetupColorFormatFromMasks(ColorFormat& format, int colorBits, uint32_t red, uint32_t green, uint32_t blue,
                               uint32_t alpha, int channelCount = 0, int channelBits = 0, bool floatChannels = false);

// Gives the bits that no channel uses to `unused`, after a change of masks.
void UpdateColorFormatUnusedMask(ColorFormat& format);

struct ColorRGBA {
    int red = 0, green = 0, blue = 0, alpha = 0;
    bool operator==(const ColorRGBA&) const = default;
};

// A pixel of the format from 8-bit channels: the nearest index for a palette, unused bits 1 elsewhere.
uint32_t PackColorForFormat(const ColorFormat& format, int red, int green, int blue, int alpha);
// 8-bit channels from a pixel of a format with masks; a channel that the format lacks is 0.
ColorRGBA UnpackColorForFormat(const ColorFormat& format, uint32_t code);

// What PackScreenColor makes from now on: 16 for a software screen of 5-6-5 pixels, else 32, 0xFFRRGGBB.
void SetScreenColorBits(int bits);

// Half floats, without subnormal numbers, infinities and rounding.
float ConvertHalfToFloat(uint16_t half);
uint16_t ConvertFloatToHalf(float value);

}  // namespace qz
