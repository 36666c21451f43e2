// One direction of a blur.
//   WEIGHTS   4, 8 or 16: one for the pixel, and the others for a pair of pixels to each side of it
// Setting 0: the direction. Settings 1 to 4: the weights.
#include "Common/FilterTaps.glsl"

void main() {
    vec2 middle = vec2(Place()) + 0.5;
    oColor0 = Setting(1).x * Tap(middle);
    for (int i = 1; i < WEIGHTS; ++i) {
        vec2 offset = (2.0 * float(i) - 0.5) * Setting(0).xy;
        oColor0 += Setting(1 + i / 4)[i % 4] * (Tap(middle + offset) + Tap(middle - offset));
    }
}
