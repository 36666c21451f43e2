// Makes colours of luminance and chrominance.
//   HAS_CHROMA_GRAPH   1: U and V stand in the second picture; 0: in the source, beside Y
//   ALPHA_ON_RIGHT     1: the red of the right half is the alpha of the left
// Setting 0: the channels that hold Y, U and V, from 0 for red.
// Setting 1: how many pixels share a sample of chrominance, across and down, as powers of two.
// Settings 2 to 5: the colour for Y, U and V of 0, and what each of the three adds to it.
#include "Common/Filter.glsl"

vec3 ColorAt(ivec2 place, ivec2 chromaPlace) {
    ivec3 channels = ivec3(Setting(0).xyz);
    vec4 luma = SourceAt(place);
#if HAS_CHROMA_GRAPH
    vec4 chroma = SecondAt(chromaPlace);
#else
    vec4 chroma = luma;
#endif
    vec4 color = Setting(2) + luma[channels.x] * Setting(3) + chroma[channels.y] * Setting(4) +
                 chroma[channels.z] * Setting(5);
    return clamp(color.rgb, 0.0, 1.0);
}

ivec2 HalfAcross(vec4 area) { return ivec2(int(area.z - area.x) / 2, 0); }

void main() {
    ivec2 place = Place(), chromaPlace = place >> ivec2(Setting(1).xy);
    oColor0 = vec4(ColorAt(place, chromaPlace), 1.0);
#if ALPHA_ON_RIGHT
    oColor0.a = ColorAt(place + HalfAcross(sourceArea), chromaPlace + HalfAcross(secondArea)).r;
#endif
}
