// Multiplies colours by their alpha.
//   DIVIDES   1: divides them by it instead
#include "Common/Filter.glsl"

void main() {
    oColor0 = SourceAt(Place());
#if DIVIDES
    oColor0.rgb = oColor0.a > 0.0 ? min(oColor0.rgb / max(oColor0.a, 1e-10), 1.0) : vec3(0.0);
#else
    oColor0.rgb *= oColor0.a;
#endif
}
