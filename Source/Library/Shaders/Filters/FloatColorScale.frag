// Each channel times setting 0, plus setting 1.
#include "Common/Filter.glsl"

void main() { oColor0 = SourceAt(Place()) * Setting(0) + Setting(1); }
