// A pixel of what Model.vert has placed. QzModelShaderVariants.h says what the macros mean:
//   OUTPUT, TOON, LIGHTING, LIGHTS, SHADOWS, BUMP, HIGHLIGHTS, SECOND_TEXTURE, GRADATION_MULTIPLIES, HIGHLIGHT_ADDS,
//   SPHERE, ANY_ALPHA_TEST
// The formulas are those of the stages and the toon light with which Direct3D 9 draws a model without shaders.
#define KIND 0
#include "Common/Finish.glsl"
#include "Common/Scene.glsl"
#include "Common/Light.glsl"
#include "Common/Shadow.glsl"

uniform sampler2D t0, t1, t2, t7;  // diffuse, normals, specular, the second diffuse
uniform sampler2D t3, t4, t5;      // of a toon: the gradations of diffuse and of specular light, the sphere
uniform sampler3D t6;              // each colour at its brightest

vec3 SurfaceNormal() {
    vec3 normal = Unit(vTexCoord4.xyz);
#if BUMP
    vec3 turned = 2.0 * texture(t1, vTexCoord0.xy).xyz - 1.0;
    normal = Unit(mat3(Unit(vTexCoord5.xyz), Unit(vTexCoord6.xyz), normal) * turned);
#endif
    return normal;
}

// Toon 2 takes a light's colours whole, and leaves it to `intensity` how much of it arrives.
Illumination SumLights(vec3 normal, out float intensity) {
    vec4 unshaded = vec4(1.0);
#if SHADOWS
    unshaded.xyz = UnshadedByAll(vTexCoord1.xyz, vTexCoord2.xyz, vTexCoord3.xyz);
#endif
    Illumination sum = darkness;
    intensity = 0.0;
    for (int i = 0; i < LIGHTS; ++i) {
        Light light = GetLight(i);
        // Toon 2 has no variant for BUMP, so it can't tell what the vertices have handed on.
#if LIGHTING == 2 || BUMP || TOON == 2
        vec3 position = vec3(vTexCoord1.w, vTexCoord2.w, vTexCoord3.w);
        vec3 incidence = Incidence(light, light.kind.x, position, normal, materialPower);
#else
        vec3 incidence = (i == 0 ? vTexCoord5 : i == 1 ? vTexCoord6 : vTexCoord7).xyz;
#endif
        float shining = unshaded[min(i, 3)];
        intensity += shining * incidence.y;
#if TOON == 2
        AddLight(sum, light, vec3(1.0, 1.0, shining * incidence.z), 1.0);
#else
        AddLight(sum, light, incidence, shining);
#endif
    }
    return sum;
}

float Largest(vec3 color) { return max(color.r, max(color.g, color.b)); }

// The volume has a texel for every second value of 255.
vec3 Brightest(vec3 color) {
    vec3 found = textureLod(t6, (color / max(Largest(color), 1.0) * 127.5 + 0.5) / 128.0, 0.0).rgb;
    return DIRECT3D == 11 ? found.bgr : found;
}

// Reads between the middles of the outer texels only, because the sampler may wrap.
vec4 Grade(sampler2D gradation, float level) {
    vec2 margin = 0.5 / vec2(max(textureSize(gradation, 0), 1));
    return textureLod(gradation, clamp(vec2(level), margin, 1.0 - margin), 0.0);
}

vec3 AddSecondTexture(vec3 color) {
#if SECOND_TEXTURE == 0
    return color;
#else
    vec4 second = texture(t7, vTexCoord0.zw);
    if (SECOND_TEXTURE == 1) return mix(color, second.rgb, second.a);
    return min(SECOND_TEXTURE == 2 ? color + second.rgb : color * second.rgb * (SECOND_TEXTURE == 4 ? 2.0 : 1.0), 1.0);
#endif
}

vec3 Shade(vec3 texel) {
    vec4 gloss = HIGHLIGHTS == 0 ? vec4(0.0) : vColor1;
#if HIGHLIGHTS == 2
    gloss.rgb *= texture(t2, vTexCoord0.xy).rgb;
#endif
    vec3 normal = SurfaceNormal();
    float intensity = 1.0;
#if LIGHTING == 0
    Illumination sum = Illumination(vec3(0.0), vec3(1.0), vec3(1.0));
#else
    Illumination sum = SumLights(normal, intensity);
    sum.ambient += ambientAndEmissive.rgb;
#endif

#if TOON == 1
    vec3 color = texel * clamp(vColor0.rgb, 0.0, 1.0) * Brightest(sum.diffuse);
    vec4 shade = Grade(t3, Largest(sum.ambient + sum.diffuse));
    color = GRADATION_MULTIPLIES != 0 ? color * shade.rgb : mix(color, shade.rgb, shade.a);
#if LIGHTING != 0
    vec4 highlight = Grade(t4, Largest(sum.specular)) * gloss * vec4(Brightest(sum.specular), 1.0);
    color = HIGHLIGHT_ADDS != 0 ? color + highlight.rgb : mix(color, highlight.rgb, highlight.a);
#endif
    return color;
#else
    vec3 color = texel * clamp(vColor0.rgb * sum.diffuse + sum.ambient, 0.0, 1.0);
#if TOON == 2
#if SPHERE != 0
    vec3 sphere = texture(t5, normal.xy * vec2(0.5, -0.5) + 0.5).rgb;
    color = SPHERE == 1 ? color * sphere : min(color + sphere, 1.0);
#endif
    color *= Grade(t3, intensity).rgb;
#else
    color = AddSecondTexture(color);
#endif
    return color + gloss.rgb * sum.specular;
#endif
}

void main() {
#if OUTPUT == 2
    oColor0 = vec4(0.5 * SurfaceNormal() + 0.5, 1.0);
#else
    vec4 texel = texture(t0, vTexCoord0.xy);
    float alpha = texel.a * clamp(vColor0.a, 0.0, 1.0) * factorColor.a;
#if OUTPUT == 1
    vec3 color = vec3(gl_FragCoord.z);
#else
    vec3 color = clamp(min(Shade(texel.rgb), 1.0) + addColor, 0.0, 1.0) * mix(1.0, alpha, multipliesByAlpha);
#if DIRECT3D == 11
    color = mix(fogColor.rgb, color, vFog);
#endif
#endif
    TestAlpha(alpha);
    oColor0 = vec4(color, alpha);
#endif
}
