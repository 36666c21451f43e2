// A vertex of a model, for Model.frag. QzModelShaderVariants.h says what the macros mean:
//   BONE_GROUPS, BUMP, OUTLINE, LIGHTING, LIGHTS, FOG_MODE, SHADOWS
// It hands on, with all directions and the position in the space of the view:
//   vTexCoord0          two sets of coordinates
//   vTexCoord1 to 3     xyz: the point in each shadow map; w: the position's x, y and z
//   vTexCoord4          the normal
//   vTexCoord5 to 7     with BUMP the tangent and the binormal; else the incidence of each light
#include "Common/Scene.glsl"
#include "Common/Light.glsl"

in vec4 POSITION0, NORMAL0, TANGENT0, BINORMAL0, COLOR0, COLOR1, TEXCOORD0, TEXCOORD1;
in vec4 BLENDINDICES0, BLENDINDICES1, BLENDWEIGHT0, BLENDWEIGHT1;

#if BONE_GROUPS != 0
#if DIRECT3D == 11
layout(std140) uniform vb3 { vec4 boneRows[162]; };
#define BoneAt(row) mat3x4(boneRows[row], boneRows[row + 1], boneRows[row + 2])
#endif

// An index names the first of its bone's three rows.
mat3x4 BlendBones(vec4 indices, vec4 weights) {
    ivec4 rows = min(ivec4(indices + 0.5), 159);
    return weights.x * BoneAt(rows.x) + weights.y * BoneAt(rows.y) + weights.z * BoneAt(rows.z) +
           weights.w * BoneAt(rows.w);
}
#endif

vec3 TurnToView(vec4 direction, mat3x4 toWorld) {
    return Unit(vec4(vec4(direction.xyz, 0.0) * toWorld, 0.0) * worldToView);
}

void main() {
#if BONE_GROUPS == 0
    mat3x4 toWorld = localToWorld;
#elif BONE_GROUPS == 1
    mat3x4 toWorld = BlendBones(BLENDINDICES0, BLENDWEIGHT0);
#else
    mat3x4 toWorld = BlendBones(BLENDINDICES0, BLENDWEIGHT0) + BlendBones(BLENDINDICES1, BLENDWEIGHT1);
#endif
    vec3 local = POSITION0.xyz;
#if OUTLINE
    local += modelScalar.x * NORMAL0.xyz;
#endif
    vec4 inWorld = vec4(vec4(local, 1.0) * toWorld, 1.0);
    vec3 position = inWorld * worldToView;
    gl_Position = vec4(position, 1.0) * viewToClip;
    vTexCoord0 = vec4(TEXCOORD0 * textureTransform, TEXCOORD1 * textureTransform);
    vFog = Clearness(FOG_MODE, fogTerms, position.z);

    // The alpha of the specular colour tells whether there are highlights.
#if OUTLINE
    vColor0 = materialDiffuse;
#elif LIGHTING == 0
    vColor0 = COLOR0;
    vColor1 = vec4(COLOR1.rgb, 1.0) * materialSwitches.z;
#else
    vColor0 = mix(materialDiffuse, COLOR0, materialSwitches.x);
    vColor1 = vec4(mix(materialSpecular, COLOR1, materialSwitches.y).rgb, 1.0) * materialSwitches.z;
    vec3 normal = TurnToView(NORMAL0, toWorld);
    vTexCoord1.w = position.x;
    vTexCoord2.w = position.y;
    vTexCoord3.w = position.z;
    vTexCoord4.xyz = normal;
#if BUMP
    vTexCoord5.xyz = TurnToView(TANGENT0, toWorld);
    vTexCoord6.xyz = TurnToView(BINORMAL0, toWorld);
#elif LIGHTING == 1
    if (LIGHTS > 0) vTexCoord5.xyz = Incidence(GetLight(0), GetLight(0).kind.x, position, normal, materialPower);
    if (LIGHTS > 1) vTexCoord6.xyz = Incidence(GetLight(1), GetLight(1).kind.x, position, normal, materialPower);
    if (LIGHTS > 2) vTexCoord7.xyz = Incidence(GetLight(2), GetLight(2).kind.x, position, normal, materialPower);
#endif
#endif

#if SHADOWS
    vTexCoord1.xyz = (inWorld * WorldToShadowMap(0)).xyz;
    vTexCoord2.xyz = (inWorld * WorldToShadowMap(1)).xyz;
    vTexCoord3.xyz = (inWorld * WorldToShadowMap(2)).xyz;
#endif
}
