// What the shaders of filters and blends share. They read the source in t0, and some a second picture in t1. A place is
// a pixel of a picture, counted from its top left corner, wherever that lies in the texture. `oColor0` begins at 0, so
// that a filter can add to it.

#if DIRECT3D == 11
layout(std140) uniform pb3 { vec4 filterRows[80]; };
#else
layout(std140) uniform pb0 { vec4 filterRows[80]; };
#endif

// The texels of the two pictures: left, top, right and bottom. The filter's own constants follow.
#define sourceArea filterRows[0]
#define secondArea filterRows[1]
#define Setting(row) filterRows[2 + (row)]

uniform sampler2D t0, t1;

// The place that is being drawn. The coordinates run over the source pixel for pixel, also for a filter that scales.
ivec2 Place() { return ivec2(floor(vTexCoord0.xy * vec2(textureSize(t0, 0)) - sourceArea.xy)); }

// Past its edges a picture goes on with the pixels of the edge.
ivec2 TexelOf(ivec2 place, vec4 area) { return clamp(ivec2(area.xy) + place, ivec2(area.xy), ivec2(area.zw) - 1); }
vec4 SourceAt(ivec2 place) { return texelFetch(t0, TexelOf(place, sourceArea), 0); }
vec4 SecondAt(ivec2 place) { return texelFetch(t1, TexelOf(place, secondArea), 0); }
