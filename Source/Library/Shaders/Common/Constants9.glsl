// Direct3D 9's float registers.

#ifdef VERTEX_SHADER
layout(std140) uniform vb0 { vec4 vertexRegisters[256]; };

#define viewToClip mat4(vertexRegisters[2], vertexRegisters[3], vertexRegisters[4], vertexRegisters[5])
#define pixelsToClip viewToClip  // while the screen's projection is in use
#define RowsFrom(first) vertexRegisters[first], vertexRegisters[first + 1], vertexRegisters[first + 2]
#define worldToView mat3x4(RowsFrom(6))
#define localToWorld mat3x4(RowsFrom(94))
#define modelScalar vertexRegisters[42]
#define materialSwitches vec4(vertexRegisters[43].xy, 1.0, 0.0)  // the pixel shader knows whether there are highlights
#define textureTransform mat2x4(vertexRegisters[88], vertexRegisters[89])
#define WorldToShadowMap(slot) mat4(RowsFrom(44 + 4 * slot), vertexRegisters[47 + 4 * slot])
#define BoneAt(row) mat3x4(RowsFrom(94 + row))
#else
layout(std140) uniform pb0 { vec4 pixelRegisters[224]; };

#define factorColor pixelRegisters[5].zyxw
#define addColor pixelRegisters[22].yzw
#define multipliesByAlpha pixelRegisters[22].x
#endif
