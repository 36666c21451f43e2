// The last steps of a pixel that is drawn in one of the blend modes.
//   KIND              a ColorKind: what the blend mode does to the colour before it is blended
//   ANY_ALPHA_TEST    1: the test's function is a constant; 0: it is "greater". Direct3D 9 tests by itself.
#include "Common/Constants.glsl"

// `tint` is the vertex colour of a textured pixel, and white otherwise. `vertexAlpha` is the blend parameter.
vec3 ColorOfKind(vec3 color, vec3 tint, float alpha, float vertexAlpha) {
#if KIND == 2 || KIND == 5
    color = 1.0 - color;
#endif
    color *= tint;
#if KIND == 1
    color = mix(vec3(1.0), color, alpha);
#elif KIND == 3 || KIND == 6
    color = clamp(4.0 * color, 0.0, 1.0);
#endif
#if KIND >= 4
    color *= vertexAlpha;
#endif
    return color + addColor;
}

// Compares in whole 255ths, so that an alpha that equals the reference does so on every card.
void TestAlpha(float alpha) {
#if DIRECT3D == 11
    float difference = round(clamp(alpha, 0.0, 1.0) * 255.0) - round(alphaSettings.y * 255.0);
#if ANY_ALPHA_TEST
    // One less than the function's number has a bit for each outcome that passes: less, equal, greater.
    int outcome = difference < 0.0 ? 1 : difference == 0.0 ? 2 : 4;
    if (((drawNumbers.x - 1) & outcome) == 0) discard;
#else
    if (difference <= 0.0) discard;
#endif
#endif
}
