// A pixel without a texture.
#include "Common/Finish.glsl"

void main() {
    TestAlpha(vColor0.a);
    oColor0 = vec4(ColorOfKind(vColor0.rgb, vec3(1.0), vColor0.a, vColor0.a), vColor0.a);
}
