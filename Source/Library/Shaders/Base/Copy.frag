// A pixel of a plain copy.

uniform sampler2D t0;

void main() { oColor0 = Lookup(t0, vTexCoord0.xy); }
