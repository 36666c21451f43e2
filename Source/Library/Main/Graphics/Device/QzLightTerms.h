#pragma once

#include <array>
#include <optional>

#include "QzColorFormat.h"
#include "QzGraphicsLight.h"

// The numbers that shaders get for lights, fog and shadows.
namespace qz {

// A light as the camera sees it.
struct LightTerms {
    Vector position, direction;
    float rangeSquared;
    float outerCosine;  // of half the outer cone
    float coneScale;    // 1 / (the inner cone's cosine - the outer one's)
};
LightTerms ComputeLightTerms(const LightParam& light, const Matrix& view);

ColorF MultiplyColors(const ColorF& a, const ColorF& b);
// What a material shows without any light.
ColorF ComputeAmbientTerm(const ColorF& globalAmbient, const MaterialParam& parameters);

// end / (end - start), -1 / (end - start), the density and e. A range of 0 counts as a tiny one.
std::array<float, 4> ComputeFogTerms(float start, float end, float density);

// What shaders need of one of the slots for shadow maps.
struct ShadowTerms {
    std::optional<Matrix> worldToMap;  // to its clip space; nothing for an empty slot
    float depthAdjustment = 1, fadeWidth = 0;
    std::array<float, 3> shadedLights{1, 1, 1};  // 0 for those of the first three lights that shine into its shadows
};
ShadowTerms ComputeShadowTerms(int slot);

// The colour of the same hue and saturation whose largest channel is 255; white for greys. Channels above 255 count as
// 255. The result is opaque.
ColorRGBA RGBToMaxBrightness(int red, int green, int blue);

// Fills a volume texture with RGBToMaxBrightness for every second value of red (along a row), green and blue, as
// 0xFFRRGGBB. The pitches are bytes.
inline constexpr int brightnessVolumeSide = 128;
void FillBrightnessVolume(uint8_t* texels, size_t rowPitch, size_t slicePitch);

}  // namespace qz
