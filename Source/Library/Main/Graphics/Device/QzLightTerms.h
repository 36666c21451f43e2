#pragma once

#include <array>

#include "QzColorFormat.h"
#include "QzGraphicsLight.h"

// The numbers that shaders get for lights and fog.
namespace qz {

// A light as the camera sees it.
struct LightTerms {
    Vector position, direction;
    float rangeSquared;
    float outerCosine;  // of half the outer cone
    float coneScale;    // takes a cosine less that one to 1 at the inner cone
};
LightTerms ComputeLightTerms(const LightParam& light, const Matrix& view);

ColorF MultiplyColors(const ColorF& a, const ColorF& b);
// What a material shows without any light.
ColorF ComputeAmbientTerm(const ColorF& globalAmbient, const MaterialParam& parameters);

// end / (end - start), -1 / (end - start), the density and e. A range of 0 counts as a tiny one.
std::array<float, 4> ComputeFogTerms(float start, float end, float density);

// The colour of the same hue and saturation whose largest channel is 255; white for greys. Channels above 255 count as
// 255. The result is opaque.
ColorRGBA RGBToMaxBrightness(int red, int green, int blue);

}  // namespace qz
