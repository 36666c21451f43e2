#pragma once

#include <array>
#include <cstdint>

#include "QzGraphFilter.h"

// The terms that a filter's settings are turned into, after clamping. The software filters and the shaders both use
// them.
namespace qz {

inline int DivisorOf(const DownScaleFilter& filter) { return filter.divisor <= 2 ? 2 : filter.divisor <= 4 ? 4 : 8; }

struct GaussTerms {
    int pairs;                      // of pixels to each side: 3, 7 or 15
    std::array<float, 16> weights;  // of the pixel itself, and of each pair; both sides together add up to 1
};
GaussTerms TermsOf(const GaussFilter& filter);

inline constexpr int hueSextant = 256;  // hues count from red over green and blue
struct HsbTerms {
    int hueMove;           // by up to six sextants
    int saturationFactor;  // in 256ths
    int brightness;        // from -256, which is black, to 256, which is white
};
HsbTerms TermsOf(const HsbFilter& filter);

struct BrightnessScaleTerms {
    int minimum;
    int factor;  // in 4096ths
};
BrightnessScaleTerms TermsOf(const BrightnessScaleFilter& filter);

struct LevelTerms {
    int minimum, maximum, outputMinimum, outputMaximum;  // no minimum is above its maximum
};
LevelTerms TermsOf(const LevelFilter& filter);
std::array<uint8_t, 256> GammaCurveOf(const LevelFilter& filter);

std::array<float, 3> TintOf(const MonoFilter& filter);  // what it adds to red, green and blue; 1 is all
uint32_t PixelOf(const FilterColor& color);             // 0xAARRGGBB

}  // namespace qz
