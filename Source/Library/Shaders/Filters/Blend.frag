// The second picture changes the source as a layer does.
//   TYPE   a GraphBlendType, but not RgbaMix
// Setting 0: the ratio, from 0 to 1
#include "Common/FilterColors.glsl"

// Multiplies where `deciding` is dark, and screens where it is light.
vec3 MultiplyOrScreen(vec3 deciding, vec3 other) {
    return mix(2.0 * deciding * other, 1.0 - 2.0 * (1.0 - deciding) * (1.0 - other), step(0.5, deciding));
}

vec3 Combine(vec3 below, vec3 above) {
#if TYPE == 2
    return below * above;
#elif TYPE == 3
    return max(below - above, 0.0);
#elif TYPE == 4
    return min(below + above, 1.0);
#elif TYPE == 5
    return 1.0 - (1.0 - below) * (1.0 - above);
#elif TYPE == 6
    return MultiplyOrScreen(below, above);
#elif TYPE == 7
    return max(min(below / max(1.0 - above, 1e-4), 1.0), step(254.5 / 255.0, above));
#elif TYPE == 8
    return max(1.0 - (1.0 - below) * 256.0 / (max(above, 0.0) * 255.0 + 1.0), 0.0);
#elif TYPE == 9
    return min(below, above);
#elif TYPE == 10
    return max(below, above);
#elif TYPE == 11
    return pow(max(below, 1e-10), mix(2.0 * (1.0 - above), 0.5 / max(above, 0.5), step(0.5, above)));
#elif TYPE == 12
    return MultiplyOrScreen(above, below);
#elif TYPE == 13
    return below + above - 2.0 * below * above;
#else
    return above;
#endif
}

void main() {
    vec4 below = SourceColor(), above = Straight(SecondAt(Place()));
    float ratio = Setting(0).x, opacity = ratio * above.a;
#if TYPE == 14 || TYPE == 15
    float alpha = mix(below.a, 1.0, opacity);
    vec3 sum = above.rgb * opacity + below.rgb * below.a * (TYPE == 14 ? 1.0 - opacity : 1.0);
    oColor0 = Stored(vec4(min(sum / max(alpha, 1e-10), 1.0), alpha));
#elif TYPE == 16
    oColor0 = Stored(vec4(below.rgb, below.a * mix(1.0, above.a, ratio)));
#else
    oColor0 = Stored(vec4(mix(below.rgb, Combine(below.rgb, above.rgb), opacity), below.a));
#endif
}
