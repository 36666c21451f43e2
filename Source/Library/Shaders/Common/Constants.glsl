// The constants that the back ends send, under the same names for both Direct3Ds. A matrix is sent by its columns.

#if DIRECT3D == 11
#include "Common/Constants11.glsl"
#else
#include "Common/Constants9.glsl"
#endif
