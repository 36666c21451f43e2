// Vertices with normals, for Lit.frag.
//   LIGHTING            0: off; 1: the first three lights are worked out here; 2: six are left to the pixels
//   LIGHT0 to LIGHT2    the type of each; 0: off
//   FOG_MODE            0 to 3
//   SHADOWS             1: shadow maps are in use
#include "Common/Constants.glsl"
#include "Common/Scene11.glsl"
#include "Common/Light.glsl"

in vec4 POSITION0, NORMAL0, COLOR0, COLOR1, TEXCOORD0;

void main() {
    vec4 inWorld = vec4(vec4(POSITION0.xyz, 1.0) * localToWorld, 1.0);
    vec3 position = inWorld * worldToView;
    gl_Position = vec4(position, 1.0) * viewToClip;
    vTexCoord0.xy = vec4(TEXCOORD0.xy, 1.0, 0.0) * textureTransform;
    vFog = Clearness(FOG_MODE, fogTerms, position.z);

#if LIGHTING == 0
    vColor0 = COLOR0;
    vColor1 = COLOR1 * materialSwitches.z;
#else
    vColor0 = mix(materialDiffuse, COLOR0, materialSwitches.x);
    vColor1 = mix(materialSpecular, COLOR1, materialSwitches.y) * materialSwitches.z;
    vec3 normal = Unit(vec4(vec4(NORMAL0.xyz, 0.0) * localToWorld, 0.0) * worldToView);
#endif

#if LIGHTING == 1
    // The pixels add the colours of the lights, because only they know of shadows.
    if (LIGHT0 != 0) vTexCoord4.xyz = Incidence(GetLight(0), LIGHT0, position, normal, materialPower);
    if (LIGHT1 != 0) vTexCoord5.xyz = Incidence(GetLight(1), LIGHT1, position, normal, materialPower);
    if (LIGHT2 != 0) vTexCoord6.xyz = Incidence(GetLight(2), LIGHT2, position, normal, materialPower);
#elif LIGHTING == 2
    vTexCoord4.xyz = position;
    vTexCoord5.xyz = normal;
#endif

#if SHADOWS
    vTexCoord1 = inWorld * worldToShadowMap[0];
    vTexCoord2 = inWorld * worldToShadowMap[1];
    vTexCoord3 = inWorld * worldToShadowMap[2];
#endif
}
