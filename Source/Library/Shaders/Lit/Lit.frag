// A pixel of what Lit.vert has placed, with its texture in t0.
//   INTO_SHADOW_MAP     1: only its depth is wanted
//   LIGHTING            0: off; 1: by the vertices; 2: by the pixels
//   LIGHT0 to LIGHT5    the type of each; 0: off
//   SHADOWS             1: shadow maps are in use
#include "Common/Finish.glsl"
#include "Common/Scene11.glsl"
#include "Common/Light.glsl"
#include "Common/Shadow.glsl"

uniform sampler2D t0;

void Shine(inout Illumination sum, int index, int type, vec4 ofVertices, float unshaded) {
    if (type == 0) return;
    Light light = GetLight(index);
#if LIGHTING == 2
    AddLight(sum, light, Incidence(light, type, vTexCoord4.xyz, Unit(vTexCoord5.xyz), materialPower), unshaded);
#else
    AddLight(sum, light, ofVertices.xyz, unshaded);
#endif
}

void main() {
    vec4 texel = max(texture(t0, vTexCoord0.xy), drawSwitches);
    float alpha = texel.a * vColor0.a;
    vec3 color = vColor0.rgb, highlight = vColor1.rgb;

#if LIGHTING != 0
#if SHADOWS
    vec3 unshaded = UnshadedByAll(vTexCoord1.xyz, vTexCoord2.xyz, vTexCoord3.xyz);
#else
    vec3 unshaded = vec3(1.0);
#endif
    Illumination sum = darkness;
    Shine(sum, 0, LIGHT0, vTexCoord4, unshaded.x);
    Shine(sum, 1, LIGHT1, vTexCoord5, unshaded.y);
    Shine(sum, 2, LIGHT2, vTexCoord6, unshaded.z);
    Shine(sum, 3, LIGHT3, vec4(0.0), 1.0);
    Shine(sum, 4, LIGHT4, vec4(0.0), 1.0);
    Shine(sum, 5, LIGHT5, vec4(0.0), 1.0);
    color = clamp(color * sum.diffuse + sum.ambient + ambientAndEmissive.rgb, 0.0, 1.0);
    highlight = clamp(highlight * sum.specular, 0.0, 1.0);
#endif

    TestAlpha(alpha);
#if INTO_SHADOW_MAP
    oColor0 = vec4(vec3(gl_FragCoord.z), 1.0);
#else
    color = min(ColorOfKind(texel.rgb, color, alpha, vColor0.a) + highlight, 1.0);
    oColor0 = vec4(mix(fogColor.rgb, color, vFog), alpha);
#endif
}
