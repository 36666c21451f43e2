/*
 * Turns lights, materials, fog and shadow maps into the numbers that shaders take, and computes
 * fully bright colours for a lookup volume. The functions don't call each other, apart from the
 * volume, which gets its texels from RGBToMaxBrightness. Only the shadow terms read the draw state
 * and the device's lights.
 */
#include "QzLightTerms.h"

#include <algorithm>
#include <cmath>

#include "QzDeviceBuffers.h"

namespace qz {

LightTerms ComputeLightTerms(const LightParam& light, const Matrix& view) {
    const float outer = SinCosFloat(light.phi / 2).cosine;
    const float between = SinCosFloat(light.theta / 2).cosine - outer;
    // The direction is transformed without the view's translation, which applies only to
    // positions. If both cones are equal, the large scale stands in for a division by zero and
    // gives the cone a hard edge.
    return {.position = TransformVector(light.position, view),
            .direction = TransformVectorRotScale(light.direction, view),
            .rangeSquared = light.range * light.range,
            .outerCosine = outer,
            .coneScale = std::abs(between) < 1e-7f ? 100000 : 1 / between};
}

ColorF MultiplyColors(const ColorF& a, const ColorF& b) {
    return {a.red * b.red, a.green * b.green, a.blue * b.blue, a.alpha * b.alpha};
}

ColorF ComputeAmbientTerm(const ColorF& globalAmbient, const MaterialParam& parameters) {
    const ColorF lit = MultiplyColors(globalAmbient, parameters.ambient);
    const ColorF& own = parameters.emissive;
    return {lit.red + own.red, lit.green + own.green, lit.blue + own.blue, lit.alpha + own.alpha};
}

// The first term plus distance x the second is the linear fog factor. Start 100 and end 300 give
// 1.5 and -0.005, so distance 200 comes to 0.5.
std::array<float, 4> ComputeFogTerms(float start, float end, float density) {
    const float range = end == start ? 1e-6f : end - start;
    return {end / range, -1 / range, density, 2.7182817f};
}

ShadowTerms ComputeShadowTerms(int slot) {
    const ShadowMapRecord* map = LookupShadowMap(drawState.shadowMaps[slot]);
    if (!map) return {};
    ShadowTerms terms{MultiplyMatrices(map->view, map->projection), map->depthAdjustment, map->fadeWidth};
    // A light that the map excludes gets 0. The index is that of the device's light, not a handle.
    for (int light = 0; light < std::ssize(terms.shadedLights); ++light) {
        if (std::ranges::count(map->excludedLights, GetDeviceLightHandle(light)) > 0) terms.shadedLights[light] = 0;
    }
    return terms;
}

ColorRGBA RGBToMaxBrightness(int red, int green, int blue) {
    for (int* channel : {&red, &green, &blue}) *channel = std::min(*channel, 255);
    const int largest = std::max({red, green, blue}), smallest = std::min({red, green, blue});
    // Greys, black included, must leave here, as both divisions below would be by zero.
    if (largest == smallest) return {255, 255, 255, 255};
    const int saturation = 255 * (largest - smallest) / largest;
    // For 200, 100, 50 the saturation is 191. Red lies 0 below the largest channel, green 170 and
    // blue 255, which gives 255, 128, 64.
    const auto brighten = [&](int channel) {
        const int below = 255 - 255 * (channel - smallest) / (largest - smallest);
        return 255 - saturation * below / 255;
    };
    return {brighten(red), brighten(green), brighten(blue), 255};
}

void FillBrightnessVolume(uint8_t* texels, size_t rowPitch, size_t slicePitch) {
    for (int z = 0; z < brightnessVolumeSide; ++z) {
        for (int y = 0; y < brightnessVolumeSide; ++y) {
            // The pitches may be larger than the texels need, so the address is worked out in
            // bytes before the cast.
            auto* row = reinterpret_cast<uint32_t*>(texels + z * slicePitch + y * rowPitch);
            for (int x = 0; x < brightnessVolumeSide; ++x) {
                // Indices up to 7 stand for channels up to 14. Red 14 alone is stored as white,
                // red 16 as full red.
                const bool isBlack = std::max({x, y, z}) < 8;  // too dark to have a hue
                const ColorRGBA bright = RGBToMaxBrightness(2 * x, 2 * y, 2 * z);
                row[x] = isBlack ? 0xFFFFFFFF : MakeColorU8(bright.red, bright.green, bright.blue, 255);
            }
        }
    }
}

}  // namespace qz
