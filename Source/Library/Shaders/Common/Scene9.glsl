// Direct3D 9's registers of lights, the material, fog and shadow maps, under the names of Scene11.glsl.
#include "Common/Constants.glsl"

struct Light {
    ivec4 kind;
    vec3 position;
    float rangeSquared;
    vec3 direction;
    float falloff;
    vec3 diffuse;
    float outerCosine;
    vec3 specular;
    float coneScale;
    vec4 ambient;
    vec4 attenuation;
};

#ifdef VERTEX_SHADER
#define registers vertexRegisters
const int firstOfMaterial = 11, firstOfLights = 14, firstOfLightTypes = 56;
#define fogTerms registers[10]
#else
#define registers pixelRegisters
const int firstOfMaterial = 2, firstOfLights = 32, firstOfLightTypes = 23;
#endif

#define materialDiffuse registers[firstOfMaterial]
#define materialSpecular registers[firstOfMaterial + 1]
#define materialPower registers[firstOfMaterial + 2].x
#define ambientAndEmissive registers[1]

Light GetLight(int index) {
    int first = firstOfLights + 7 * index;
    vec4 reach = registers[first + 5], cone = registers[first + 6];
    return Light(ivec4(registers[firstOfLightTypes + index / 4][index % 4]), registers[first].xyz, reach.x,
                 registers[first + 1].xyz, reach.y, registers[first + 2].rgb, cone.y, registers[first + 3].rgb, cone.z,
                 registers[first + 4], vec4(reach.zw, cone.x, 0.0));
}

#ifdef PIXEL_SHADER
// Each slot has five numbers, without regard to the borders of registers.
float ShadowNumber(int slot, int index) { return registers[18 + (5 * slot + index) / 4][(5 * slot + index) % 4]; }

vec2 GetShadowDepths(int slot) { return vec2(ShadowNumber(slot, 0), ShadowNumber(slot, 1)); }
vec3 GetShadedLights(int slot) { return vec3(ShadowNumber(slot, 2), ShadowNumber(slot, 3), ShadowNumber(slot, 4)); }
#endif
