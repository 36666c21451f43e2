#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

// Arithmetic on 8-bit channels that pixel loops share. All of it rounds down.
namespace qz {

constexpr uint8_t ClampByte(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

// value * alpha / 255: a colour channel multiplied by its alpha.
constexpr uint8_t MulDiv255(unsigned value, unsigned alpha) { return static_cast<uint8_t>(value * alpha / 255); }

// [alpha][value]: 255 * value / alpha, at most 255; 0 for alpha 0.
extern const std::array<std::array<uint8_t, 256>, 256> unpremultiplyTable;
inline uint8_t Unpremultiply(uint8_t value, uint8_t alpha) { return unpremultiplyTable[alpha][value]; }

// Terms of the ITU-R BT.601 limited-range conversion in units of 1/16384: a colour is ClampByte(sum of terms >> 14).
namespace yuvTerm {
constexpr int Luma(int y) { return 19070 * (y - 16); }
constexpr int CrToRed(int cr) { return 26148 * (cr - 128); }
constexpr int CrToGreen(int cr) { return -13320 * (cr - 128); }
constexpr int CbToBlue(int cb) { return 33062 * (cb - 128); }
constexpr int CbToGreen(int cb) { return -6406 * (cb - 128); }
}  // namespace yuvTerm

// The full-range conversion of BT.601: what chrominance adds to each channel, in units of 1/32768.
struct ChromaTerms {
    int red, green, blue;
};
constexpr ChromaTerms ChromaTermsOf(int u, int v) {
    return {45940 * (v - 128), -11272 * (u - 128) - 23396 * (v - 128), 58064 * (u - 128)};
}
constexpr uint8_t YuvChannel(int luma, int term) { return ClampByte((luma * 32768 + term) >> 15); }
constexpr uint32_t YuvColor(int luma, const ChromaTerms& terms) {  // without alpha
    return YuvChannel(luma, terms.red) << 16 | YuvChannel(luma, terms.green) << 8 | YuvChannel(luma, terms.blue);
}

}  // namespace qz
