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

// Whether luminance runs from 0 to 255, or from 16 to 235 as in movies. Both are converted by BT.601.
enum class YuvRange { Full, Video };

// What luminance and chrominance add to each channel, in units of 1/32768.
constexpr int LumaTermOf(int y, YuvRange range) { return range == YuvRange::Video ? 2 * yuvTerm::Luma(y) : y * 32768; }
struct ChromaTerms {
    int red, green, blue;
};
constexpr ChromaTerms ChromaTermsOf(int u, int v, YuvRange range) {
    using namespace yuvTerm;
    if (range == YuvRange::Video) return {2 * CrToRed(v), 2 * (CbToGreen(u) + CrToGreen(v)), 2 * CbToBlue(u)};
    return {45940 * (v - 128), -11272 * (u - 128) - 23396 * (v - 128), 58064 * (u - 128)};
}

constexpr uint32_t YuvChannel(int lumaTerm, int chromaTerm) {
    return std::min(std::max((lumaTerm + chromaTerm) >> 15, 0), 255);
}
constexpr uint32_t YuvColor(int lumaTerm, const ChromaTerms& terms) {  // without alpha
    return YuvChannel(lumaTerm, terms.red) << 16 | YuvChannel(lumaTerm, terms.green) << 8 |
           YuvChannel(lumaTerm, terms.blue);
}

// How many pixels along a side share a sample of chrominance, as a power of two: 1, 2 or 4 of them.
constexpr int ChromaShift(int pixels, int samples) { return samples == pixels ? 0 : samples == pixels / 2 ? 1 : 2; }

}  // namespace qz
