// For filters that sample linearly, and so read two or four pixels at once.
#include "Common/Filter.glsl"

vec4 Tap(vec2 position) {
    vec2 inTexture = clamp(sourceArea.xy + position, sourceArea.xy + 0.5, sourceArea.zw - 0.5);
    return textureLod(t0, inTexture / vec2(textureSize(t0, 0)), 0.0);
}
