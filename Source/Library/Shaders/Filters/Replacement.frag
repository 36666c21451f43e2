// Exchanges the colour of setting 0 for that of setting 1.
#include "Common/FilterColors.glsl"

void main() {
    vec4 pixel = SourceAt(Place());
    oColor0 = Bytes(Straight(pixel)) == Bytes(Setting(0)) ? Stored(Setting(1)) : pixel;
}
