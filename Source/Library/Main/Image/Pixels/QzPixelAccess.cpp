/*
 * Reads and writes one pixel of any format as four 8-bit channels. Formats with a channelCount go
 * channel by channel through ReadChannel and WriteChannel. The rest are loaded or stored as one
 * packed code, except that a one-byte pixel is looked up in the palette when read.
 */
#include "QzPixelAccess.h"

namespace qz {

namespace {

int ReadChannel(const ColorFormat& format, const uint8_t* pixel, int channel) {
    if (format.floatChannels) {
        // The range check keeps the cast to int defined; NaN fails both comparisons and becomes 0.
        const float value = LoadFloatChannel(format, pixel, channel) * 255;
        return value > -1e9f && value < 1e9f ? static_cast<int>(value) : 0;
    }
    return format.channelBits == 8 ? pixel[channel] : LoadChannel<uint16_t>(pixel, channel) >> 8;
}

void WriteChannel(const ColorFormat& format, uint8_t* pixel, int channel, int value) {
    if (format.floatChannels) {
        StoreFloatChannel(format, pixel, channel, static_cast<float>(value / 255.0));
    } else if (format.channelBits == 8) {
        pixel[channel] = static_cast<uint8_t>(value);
    } else {
        // 257 repeats the byte in both halves: 255 becomes 65535, and 128 becomes 32896, which
        // ReadChannel's shift turns back into 128.
        StoreChannel(pixel, channel, static_cast<uint16_t>(value * 257));
    }
}

}  // namespace

ColorRGBA ReadPixelRGBA(const ColorFormat& format, const uint8_t* pixel) {
    if (format.channelCount != 0) {
        int channels[4] = {};
        for (int i = 0; i < format.channelCount; ++i) channels[i] = ReadChannel(format, pixel, i);
        return {.red = channels[0], .green = channels[1], .blue = channels[2], .alpha = channels[3]};
    }
    if (format.bytesPerPixel == 1) {
        const PaletteEntry& entry = format.palette[*pixel];
        return {.red = entry.red, .green = entry.green, .blue = entry.blue, .alpha = entry.alpha};
    }
    return UnpackColorForFormat(format, LoadPixel(pixel, format.bytesPerPixel));
}

void WritePixelRGBA(const ColorFormat& format, uint8_t* pixel, const ColorRGBA& color) {
    if (format.channelCount == 0) {
        StorePixel(pixel, format.bytesPerPixel,
                   PackColorForFormat(format, color.red, color.green, color.blue, color.alpha));
        return;
    }
    // The loop goes by the format's count, so alpha is dropped where there are three channels.
    const int channels[4] = {color.red, color.green, color.blue, color.alpha};
    for (int i = 0; i < format.channelCount; ++i) WriteChannel(format, pixel, i, channels[i]);
}

}  // namespace qz
