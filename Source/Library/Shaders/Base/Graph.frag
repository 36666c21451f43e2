// A pixel of a graph, in t0.
//   BLEND_GRAPH     0: none; else t1 is 1: faded over the graph, 2: the rule of a wipe, 3: a mask of alpha
//   IGNORES_COLOR   1: the graph counts as white
//   IGNORES_ALPHA   1: the graph counts as opaque
#include "Common/Finish.glsl"

uniform sampler2D t0, t1;

void main() {
#if BLEND_GRAPH == 0
    vec4 texel = Lookup(t0, vTexCoord0.xy);
#else
    // The first set of coordinates belongs to the blend graph.
    vec4 texel = Lookup(t0, vTexCoord1.xy);
    vec4 blendTexel = Lookup(t1, vTexCoord0.xy);
#endif
#if BLEND_GRAPH == 1
    texel = mix(texel, blendTexel, factorColor.w);
#endif
#if IGNORES_COLOR
    texel.rgb = vec3(1.0);
#endif
#if IGNORES_ALPHA
    texel.a = 1.0;
#endif

    float alpha = texel.a * vColor0.a;
#if BLEND_GRAPH == 2
    // The factor moves the border by its w, and makes it steeper by its z.
    alpha *= clamp(clamp(blendTexel.a + factorColor.w, 0.0, 1.0) * factorColor.z, 0.0, 1.0);
#elif BLEND_GRAPH == 3
    alpha *= blendTexel.a;
#endif
    TestAlpha(alpha);
    oColor0 = vec4(ColorOfKind(texel.rgb, vColor0.rgb, alpha, vColor0.a), alpha);
}
