// Spreads each channel from one range over another. The second picture is the curve of the gamma, 256 pixels long.
// Setting 0: the least and the greatest value that go in, and those that come out, from 0 to 255
#include "Common/FilterColors.glsl"

int Spread(int value) {
    ivec4 ends = ivec4(Setting(0));
    int level = value < ends.x ? 0 : value >= ends.y ? 255 : (value - ends.x) * 256 / max(ends.y - ends.x, 1);
    return ends.z + Bytes(SecondAt(ivec2(level, 0))).g * (ends.w - ends.z) / 255;
}

void main() {
    vec4 color = SourceColor();
    ivec4 bytes = Bytes(color);
    oColor0 = Stored(vec4(vec3(Spread(bytes.r), Spread(bytes.g), Spread(bytes.b)) / 255.0, color.a));
}
