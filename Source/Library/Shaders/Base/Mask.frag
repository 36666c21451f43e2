// Copies what was drawn, in t0, where the mask in t1 is 0.
//   CHANNEL    of the mask: 0 to 3 for red, green, blue and alpha
//   REVERSED   1: where it isn't 0

uniform sampler2D t0, t1;

void main() {
    oColor0 = Lookup(t0, vTexCoord0.xy);
    bool isMasked = Lookup(t1, vTexCoord1.xy)[CHANNEL] > 0.5 / 255.0;
    if (isMasked != bool(REVERSED)) discard;
}
