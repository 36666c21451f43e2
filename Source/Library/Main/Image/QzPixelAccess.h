#pragma once

#include <cstdint>
#include <cstring>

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

template <class Number>
Number LoadNumber(const uint8_t* bytes, int index = 0) {
    Number number;
    std::memcpy(&number, bytes + sizeof(Number) * index, sizeof(Number));
    return number;
}
template <class Number>
void StoreNumber(uint8_t* bytes, int index, Number number) {
    std::memcpy(bytes + sizeof(Number) * index, &number, sizeof(Number));
}

// A float channel of 16 or 32 bits.
inline float LoadFloatChannel(const ColorFormat& format, const uint8_t* pixel, int channel) {
    if (format.channelBits == 16) return ConvertHalfToFloat(LoadNumber<uint16_t>(pixel, channel));
    return LoadNumber<float>(pixel, channel);
}
inline void StoreFloatChannel(const ColorFormat& format, uint8_t* pixel, int channel, float value) {
    if (format.channelBits == 16) {
        StoreNumber(pixel, channel, ConvertFloatToHalf(value));
    } else {
        StoreNumber(pixel, channel, value);
    }
}

// Any pixel as 8-bit channels, 0 for those that the format lacks. Float channels may lie outside of 0 to 255.
ColorRGBA ReadPixelRGBA(const ColorFormat& format, const uint8_t* pixel);
// The pixel of 8-bit channels in any format of pixels.
void WritePixelRGBA(const ColorFormat& format, uint8_t* pixel, const ColorRGBA& color);

}  // namespace qz
