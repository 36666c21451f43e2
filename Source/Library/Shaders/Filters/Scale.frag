// Scales by weighing the pixels around a position.
//   RADIUS   2: by the Catmull-Rom spline; 3: by the Lanczos window
// Setting 0: the pixels of the source for each of the destination, across and down
#include "Common/Filter.glsl"

float Weight(float offset) {
    float x = abs(offset);
#if RADIUS == 2
    return x < 1.0 ? (1.5 * x - 2.5) * x * x + 1.0 : ((2.5 - 0.5 * x) * x - 4.0) * x + 2.0;
#else
    float angle = 3.14159265 * max(x, 0.01);  // cards are too inexact with the sine of less
    return x < 0.01 ? 1.0 : 3.0 * sin(angle) * sin(angle / 3.0) / (angle * angle);
#endif
}

void main() {
    vec2 position = (vec2(Place()) + 0.5) * Setting(0).xy - 0.5, before = floor(position), past = position - before;
    float total = 0.0;
    for (int y = 1 - RADIUS; y <= RADIUS; ++y) {
        for (int x = 1 - RADIUS; x <= RADIUS; ++x) {
            float weight = Weight(float(x) - past.x) * Weight(float(y) - past.y);
            oColor0 += weight * SourceAt(ivec2(before) + ivec2(x, y));
            total += weight;
        }
    }
    oColor0 /= total;
}
