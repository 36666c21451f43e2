// Direct3D 9's float registers.

#ifdef VERTEX_SHADER
layout(std140) uniform vb0 { vec4 vertexRegisters[256]; };

#define viewToClip mat4(vertexRegisters[2], vertexRegisters[3], vertexRegisters[4], vertexRegisters[5])
#define pixelsToClip viewToClip  // while the screen's projection is in use
#else
layout(std140) uniform pb0 { vec4 pixelRegisters[224]; };

#define factorColor pixelRegisters[5].zyxw
#define addColor pixelRegisters[22].yzw
#endif
