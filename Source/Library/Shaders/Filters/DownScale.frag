// The average of a square of pixels.
//   DIVISOR   2, 4 or 8: its side
#include "Common/FilterTaps.glsl"

void main() {
    vec2 corner = vec2(Place() * DIVISOR);
    for (int y = 1; y < DIVISOR; y += 2) {
        for (int x = 1; x < DIVISOR; x += 2) oColor0 += Tap(corner + vec2(x, y));
    }
    oColor0 /= float(DIVISOR * DIVISOR / 4);
}
