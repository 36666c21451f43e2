// The three shadow maps, for pixel shaders. A map holds in red the depth from 0 to 1 of what its light meets first. The
// source includes its Direct3D's GetShadowDepths and GetShadedLights first.

uniform sampler2D t8, t9, t10;

// `place` is the point in the map's clip space. An empty slot begins its shadows a whole depth behind, so it has none.
vec3 Unshaded(sampler2D map, int slot, vec3 place) {
    vec2 texel = place.xy * vec2(0.5, -0.5) + 0.5;
#if DIRECT3D == 9
    texel += 0.5 / vec2(textureSize(map, 0));  // each holds the depth at its top left corner
#endif
    float stored = textureLod(map, texel, 0.0).r;
    vec2 depths = GetShadowDepths(slot);
    float behind = clamp(place.z, 0.0, 1.0) - depths.x - stored;
    float shade = max(abs(place.x), abs(place.y)) > 1.0 ? 0.0 : clamp(behind / max(depths.y, 1e-7), 0.0, 1.0);
    return 1.0 - shade * GetShadedLights(slot);
}

// For each of the first three lights: from 1 where it shines to 0 in a shadow.
vec3 UnshadedByAll(vec3 first, vec3 second, vec3 third) {
    return Unshaded(t8, 0, first) * Unshaded(t9, 1, second) * Unshaded(t10, 2, third);
}
