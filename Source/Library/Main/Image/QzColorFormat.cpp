/*
 * Describes pixel formats by the bits of their channels, and turns 8-bit channels into pixel codes
 * and back. The stock setups pass through SetMasks, some adjusting a few fields afterwards, so a
 * format that is set up again keeps at most its palette. Packing goes by the masks, but searches a
 * palette for its nearest entry and lays 8-bit channels side by side. The screen functions share
 * one flag, so a code must be unpacked under the setting that packed it.
 */
#include "QzColorFormat.h"

#include <algorithm>
#include <climits>

namespace qz {

namespace {

// Everything but the palette.
void SetMasks(ColorFormat& format, int colorBits, uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha) {
    format.block = BlockFormat::None;
    format.channelCount = format.channelBits = 0;
    format.floatChannels = false;
    format.bytesPerPixel = static_cast<uint8_t>(colorBits / 8);
    format.colorBits = static_cast<uint8_t>(colorBits);
    format.red = ColorChannel(red);
    format.green = ColorChannel(green);
    format.blue = ColorChannel(blue);
    format.alpha = ColorChannel(alpha);
    // Everything within the pixel that no channel claims: X1R5G5B5 gives 0xFFFF & ~0x7FFF =
    // 0x8000. colorBits has to be 1 to 32, as a shift by 32 is undefined.
    format.unused = ColorChannel(~uint32_t{0} >> (32 - colorBits) & ~(red | green | blue | alpha));
    format.highestPaletteIndex = 0;
}

// Scales a channel to 8 bits: 0 stays 0 and the highest value becomes 255.
int WidenToByte(const ColorChannel& channel, uint32_t code) {
    if (channel.width == 0) return 0;
    const uint64_t highest = (uint64_t{1} << channel.width) - 1;
    // The mask takes off bits beyond the lowest run, for channels with a gap. The division cuts
    // off: 16 of 31 becomes 4080 / 31 = 131.
    return static_cast<int>((channel.Of(code) & highest) * 255 / highest);
}

// The top bits of an 8-bit value, at the channel's place.
uint32_t NarrowFromByte(const ColorChannel& channel, int value) {
    if (channel.width == 0) return 0;
    const uint32_t byte = value & 0xFF;
    // 200 in the green of R5G6B5 becomes 200 >> 2 = 50, which at bit 5 is 0x640. A channel wider
    // than 8 bits gets zeros at its end.
    return (channel.width <= 8 ? byte >> (8 - channel.width) : byte << (channel.width - 8)) << channel.shift;
}

// Compares squared distances over the whole palette, whatever highestPaletteIndex says. Of equally
// near entries the lowest index wins, and an exact match ends the search.
uint32_t NearestPaletteIndex(const ColorFormat& format, int red, int green, int blue) {
    uint32_t nearest = 0;
    int least = INT_MAX;
    for (uint32_t i = 0; i < format.palette.size() && least != 0; ++i) {
        const PaletteEntry& entry = format.palette[i];
        const int distance = (entry.blue - blue) * (entry.blue - blue) + (entry.green - green) * (entry.green - green) +
                             (entry.red - red) * (entry.red - red);
        if (distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}

constexpr ColorChannel red565{0xF800}, green565{0x7E0}, blue565{0x1F};
bool screenIs565 = false;

}  // namespace

void SetupColorFormatARGB8(ColorFormat& format) { SetMasks(format, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000); }
void SetupColorFormatABGR8(ColorFormat& format) { SetMasks(format, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000); }
void SetupColorFormatXRGB8(ColorFormat& format) { SetMasks(format, 32, 0xFF0000, 0xFF00, 0xFF, 0); }
void SetupColorFormatRGB8(ColorFormat& format) { SetMasks(format, 24, 0xFF0000, 0xFF00, 0xFF, 0); }
void SetupColorFormatBGR8(ColorFormat& format) { SetMasks(format, 24, 0xFF, 0xFF00, 0xFF0000, 0); }
void SetupColorFormatR5G6B5(ColorFormat& format) { SetMasks(format, 16, 0xF800, 0x7E0, 0x1F, 0); }
void SetupColorFormatX1R5G5B5(ColorFormat& format) { SetMasks(format, 16, 0x7C00, 0x3E0, 0x1F, 0); }

void SetupColorFormatPalette(ColorFormat& format) {
    SetupColorFormatXRGB8(format);  // of an entry
    // These have to follow the XRGB8 setup, which sets 4 bytes and 32 bits. With 8 bits, no
    // channels and no blocks, HasPalette turns true.
    format.bytesPerPixel = 1;
    format.colorBits = 8;
    format.highestPaletteIndex = 255;
}

void SetupColorFormatGray(ColorFormat& format) {
    SetupColorFormatPalette(format);
    for (int i = 0; i < 256; ++i) {
        const auto level = static_cast<uint8_t>(i);
        format.palette[i] = {.blue = level, .green = level, .red = level, .alpha = 0};
    }
}

void SetupColorFormatPal8(ColorFormat& format, bool withAlpha) {
    SetupColorFormatPalette(format);
    if (withAlpha) {
        // The top byte of an entry passes from unused to alpha, which makes HasAlpha true. The
        // copy has to come before the clearing.
        format.alpha = format.unused;
        format.unused = {};
    }
    for (int i = 0; i < 256; ++i) {
        format.palette[i] = {.blue = static_cast<uint8_t>((i >> 5 & 3) * 85),
                             .green = static_cast<uint8_t>((i >> 3 & 7) * 255 / 7),
                             .red = static_cast<uint8_t>((i & 7) * 255 / 7),
                             .alpha = static_cast<uint8_t>(withAlpha ? 255 : 0)};
    }
}

void SetupColorFormatBlocks(ColorFormat& format, BlockFormat block) {
    SetupColorFormatARGB8(format);  // what blocks expand to
    format.block = block;
    format.bytesPerPixel = 0;
    // Bits per pixel: 8 bytes for 16 pixels make 4, and 16 bytes make 8. HasPalette looks at
    // `block` too, so the 8 is not taken for a palette.
    format.colorBits = block == BlockFormat::Dxt1 ? 4 : 8;
}

void SetupColorFormatFromMasks(ColorFormat& format, int colorBits, uint32_t red, uint32_t green, uint32_t blue,
                               uint32_t alpha, int channelCount, int channelBits, bool floatChannels) {
    format = {};
    // The masks and colorBits are ignored here and stay 0, so HasAlpha is false even with four
    // channels.
    if (channelCount != 0 && channelBits != 0) {
        format.channelCount = static_cast<uint8_t>(channelCount);
        format.channelBits = static_cast<uint8_t>(channelBits);
        format.floatChannels = floatChannels;
        format.bytesPerPixel = static_cast<uint8_t>(channelCount * channelBits / 8);
        return;
    }
    SetMasks(format, colorBits, red, green, blue, alpha);
}

void UpdateColorFormatUnusedMask(ColorFormat& format) {
    const uint32_t used = format.red.mask | format.green.mask | format.blue.mask | format.alpha.mask;
    format.unused = format.colorBits ? ColorChannel(~uint32_t{0} >> (32 - format.colorBits) & ~used) : ColorChannel();
}

uint32_t PackColorForFormat(const ColorFormat& format, int red, int green, int blue, int alpha) {
    if (format.channelCount != 0) {
        if (format.channelBits != 8) return 0;
        const uint32_t channels = static_cast<uint32_t>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16) |
                                  static_cast<uint32_t>(alpha & 0xFF) << 24;
        return channels & ~uint32_t{0} >> (32 - 8 * format.channelCount);
    }
    if (format.bytesPerPixel == 1) return NearestPaletteIndex(format, red, green, blue);
    return NarrowFromByte(format.red, red) | NarrowFromByte(format.green, green) | NarrowFromByte(format.blue, blue) |
           NarrowFromByte(format.alpha, alpha) | format.unused.mask;
}

// For a palette format the code is that of an entry, not an index, since the masks describe
// entries.
ColorRGBA UnpackColorForFormat(const ColorFormat& format, uint32_t code) {
    return {.red = WidenToByte(format.red, code),
            .green = WidenToByte(format.green, code),
            .blue = WidenToByte(format.blue, code),
            .alpha = WidenToByte(format.alpha, code)};
}

void SetScreenColorBits(int bits) { screenIs565 = bits == 16; }

uint32_t PackScreenColor(int red, int green, int blue) {
    if (screenIs565) {
        return NarrowFromByte(red565, red) | NarrowFromByte(green565, green) | NarrowFromByte(blue565, blue);
    }
    return 0xFF000000 | (red & 0xFF) << 16 | (green & 0xFF) << 8 | (blue & 0xFF);
}

// Narrowed bits do not come back: on a 5-6-5 screen red 200 is packed as 25 and returns as 25 *
// 255 / 31 = 205.
void UnpackScreenColor(uint32_t code, int& red, int& green, int& blue) {
    if (screenIs565) {
        red = WidenToByte(red565, code);
        green = WidenToByte(green565, code);
        blue = WidenToByte(blue565, code);
        return;
    }
    red = code >> 16 & 0xFF;
    green = code >> 8 & 0xFF;
    blue = code & 0xFF;
}

float ConvertHalfToFloat(uint16_t half) {
    if (half == 0) return 0;
    // The exponent's bias goes from 15 to 127, hence 112: 0x3C00 has exponent 15, which becomes
    // 127, or 1.0. Without the test above, 0 would become 2^-15.
    return std::bit_cast<float>((half & 0x8000u) << 16 | (half & 0x3FFu) << 13 | ((half >> 10 & 0x1Fu) + 112) << 23);
}

uint16_t ConvertFloatToHalf(float value) {
    const auto bits = std::bit_cast<uint32_t>(value);
    const int exponent = static_cast<int>(bits >> 23 & 0xFF) - 112;
    if (bits == 0 || exponent < 0) return 0;
    // -2.5 is 0xC0200000: sign 0x8000, exponent 128 - 112 = 16 and mantissa 0x100 make 0xC100. The
    // limit of 31 keeps a huge exponent out of the sign bit.
    return static_cast<uint16_t>((bits >> 16 & 0x8000) | std::min(exponent, 31) << 10 | (bits & 0x7FE000) >> 13);
}

}  // namespace qz
