// The negative.
#include "Common/FilterColors.glsl"

void main() {
    vec4 color = SourceColor();
    oColor0 = Stored(vec4(1.0 - color.rgb, color.a));
}
