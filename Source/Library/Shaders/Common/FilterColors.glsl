// The colours of filters. Whatever decides about a pixel is computed in whole numbers, as the processor's filters do it,
// so that every card decides alike.
//   PREMULTIPLIED   1: the pictures' colours have been multiplied by their alpha
#include "Common/Filter.glsl"

const int lumaUnit = 4096;

ivec4 Bytes(vec4 color) { return ivec4(round(clamp(color, 0.0, 1.0) * 255.0)); }
int LumaOf(vec4 color) {
    ivec4 bytes = Bytes(color);
    return 1224 * bytes.r + 2404 * bytes.g + 466 * bytes.b;
}

// From a pixel of a picture to the colour that a filter sees, and back.
#if PREMULTIPLIED
vec4 Straight(vec4 pixel) {
    ivec4 bytes = Bytes(pixel);
    return bytes.a == 0 ? vec4(0.0) : vec4(min(255 * bytes.rgb / max(bytes.a, 1), 255), bytes.a) / 255.0;
}
vec4 Stored(vec4 color) { return vec4(color.rgb * color.a, color.a); }
#else
vec4 Straight(vec4 pixel) { return pixel; }
vec4 Stored(vec4 color) { return color; }
#endif

vec4 SourceColor() { return Straight(SourceAt(Place())); }
