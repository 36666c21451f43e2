// Greys with a tint.
// Setting 0: what is added to red, green and blue
#include "Common/Filter.glsl"

void main() {
    vec4 pixel = SourceAt(Place());
    oColor0 = vec4(clamp(dot(pixel.rgb, vec3(0.299, 0.587, 0.114)) + Setting(0).rgb, 0.0, 1.0), pixel.a);
}
