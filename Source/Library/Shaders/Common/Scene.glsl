// The constants of lights, the material, fog and shadow maps, under the same names for both Direct3Ds.
#include "Common/Constants.glsl"

#if DIRECT3D == 11
#include "Common/Scene11.glsl"
#else
#include "Common/Scene9.glsl"
#endif
