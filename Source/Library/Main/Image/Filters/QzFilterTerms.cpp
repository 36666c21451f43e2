#include "QzFilterTerms.h"

#include <algorithm>
#include <cmath>

#include "QzPixelChange.h"

namespace qz {

GaussTerms TermsOf(const GaussFilter& filter) {
    GaussTerms terms{.pairs = filter.pixelWidth <= 8 ? 3 : filter.pixelWidth <= 16 ? 7 : 15, .weights = {1}};
    if (filter.strength <= 0) return terms;
    const float strength = filter.strength / 100.0f;
    float total = 1;
    for (int i = 1; i <= terms.pairs; ++i) {
        terms.weights[i] = std::exp(i * i * -0.5f / strength);
        total += 2 * terms.weights[i];
    }
    for (float& weight : terms.weights) weight /= total;
    return terms;
}

HsbTerms TermsOf(const HsbFilter& filter) {
    const float leastTurn = filter.hueChange == HueChange::Turn ? -0.5f : 0.0f;
    const float turn = std::clamp(filter.hue / 360.0f, leastTurn, leastTurn + 1);
    const float moreSaturation = std::clamp(filter.saturation / 255.0f, -1.0f, 1.0f);
    return {.hueMove = static_cast<int>(turn * (6 * hueSextant)),
            .saturationFactor = 256 + static_cast<int>(moreSaturation * (moreSaturation > 0 ? 5 * 256 : 256)),
            .brightness = static_cast<int>(std::clamp(filter.brightness / 255.0f, -1.0f, 1.0f) * 256)};
}

BrightnessScaleTerms TermsOf(const BrightnessScaleFilter& filter) {
    const int minimum = std::clamp(filter.minimum, 0, 254), maximum = std::clamp(filter.maximum, 1, 255);
    return {minimum, (255 << 12) / (maximum == minimum ? 1 : maximum - minimum)};
}

LevelTerms TermsOf(const LevelFilter& filter) {
    const uint8_t maximum = ClampByte(filter.maximum), outputMaximum = ClampByte(filter.outputMaximum);
    return {std::min(ClampByte(filter.minimum), maximum), maximum,
            std::min(ClampByte(filter.outputMinimum), outputMaximum), outputMaximum};
}

std::array<uint8_t, 256> GammaCurveOf(const LevelFilter& filter) {
    const double exponent = 1 / std::max(filter.gamma / 100.0, 0.001);
    std::array<uint8_t, 256> curve;
    for (int level = 0; level < 256; ++level) {
        curve[level] = static_cast<uint8_t>(static_cast<float>(std::pow(level / 255.0, exponent) * 255));
    }
    return curve;
}

std::array<float, 3> TintOf(const MonoFilter& filter) {
    const float cb = std::clamp(filter.cb / 510.0f, -0.5f, 0.5f), cr = std::clamp(filter.cr / 510.0f, -0.5f, 0.5f);
    return {cr * 1.402f, -cb * 0.34414f - cr * 0.71414f, cb * 1.772f};
}

uint32_t PixelOf(const FilterColor& color) {
    int red, green, blue;
    UnpackScreenColor(color.color, red, green, blue);
    return WithChannels(ClampByte(color.alpha) << 24, {red, green, blue});
}

}  // namespace qz
