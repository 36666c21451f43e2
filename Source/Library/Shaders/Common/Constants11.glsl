// Direct3D 11's constant buffers. Each member of a block is a whole number of rows.

#ifdef VERTEX_SHADER
layout(std140) uniform vb1 {
    mat4 pixelsToClip;  // the draw area's matrix
    mat4 viewToClip;
    mat3x4 worldToView;
    mat3x4 localToWorld;
    vec4 modelScalar;
    vec4 materialSwitches;  // 1 or 0: diffuse from the vertex, specular from the vertex, specular light
};

layout(std140) uniform vb2 {
    mat4 worldToShadowMap[3];
    mat2x4 textureTransform;
};

#define WorldToShadowMap(slot) worldToShadowMap[slot]
#else
layout(std140) uniform pb1 {
    vec4 factorColor;
    vec4 alphaSettings;  // whether colour is multiplied by alpha; the reference of the alpha test
    ivec4 drawNumbers;   // the function of the alpha test; the flag constant
    vec4 drawSwitches;   // 1 or 0: the texture's red, green, blue and alpha are ignored
    vec4 addColorRow;
};

#define addColor addColorRow.rgb
#define multipliesByAlpha alphaSettings.x
#endif
