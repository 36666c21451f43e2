#pragma once

#include <cstdint>
#include <cstring>

#include "QzByteReader.h"
#include "QzColorFormat.h"

// Single pixels in memory, at any address.
namespace qz {

constexpr int BytesPerBlock(BlockFormat block) { return block == BlockFormat::Dxt1 ? 8 : 16; }

// A little-endian value of `bytes` bytes.
inline uint32_t LoadPixel(const uint8_t* pixel, int bytes) {
    uint32_t code = 0;
    for (int i = 0; i < bytes; ++i) code |= uint32_t{pixel[i]} << (8 * i);
    return code;
}
inline void StorePixel(uint8_t* pixel, int bytes, uint32_t code) {
    for (int i = 0; i < bytes; ++i) pixel[i] = static_cast<uint8_t>(code >> (8 * i));
}

// A channel of 16 or 32 bits, by its place in the pixel.
template <class Number>
Number LoadChannel(const uint8_t* pixel, int channel) {
    return LoadNumber<Number>(pixel + sizeof(Number) * channel);
}
template <class Number>
void StoreChannel(uint8_t* pixel, int channel, Number value) {
    std::memcpy(pixel + sizeof(Number) * channel, &value, sizeof value);
}

// A float channel of 16 or 32 bits.
inline float LoadFloatChannel(const ColorFormat& format, const uint8_t* pixel, int channel) {
    if (format.channelBits == 16) return ConvertHalfToFloat(LoadChannel<uint16_t>(pixel, channel));
    return LoadChannel<float>(pixel, channel);
}
inline void StoreFloatChannel(const ColorFormat& format, uint8_t* pixel, int channel, float value) {
    if (format.channelBits == 16) {
        StoreChannel(pixel, channel, ConvertFloatToHalf(value));
    } else {
        StoreChannel(pixel, channel, value);
    }
}

// Any pixel as 8-bit channels, 0 for those that the format lacks. Float channels may lie outside of 0 to 255.
ColorRGBA ReadPixelRGBA(const ColorFormat& format, const uint8_t* pixel);
// The pixel of 8-bit channels in any format of pixels.
void WritePixelRGBA(const ColorFormat& format, uint8_t* pixel, const ColorRGBA& color);

}  // namespace qz
