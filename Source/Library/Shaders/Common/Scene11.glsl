// Direct3D 11's constants of lights, the material, fog and shadow maps. Lights stand in the space of the view.

struct Light {
    ivec4 kind;         // x: the type
    vec3 position;
    float rangeSquared;
    vec3 direction;
    float falloff;
    vec3 diffuse;
    float outerCosine;  // of half the angle of a spot's outer cone
    vec3 specular;
    float coneScale;    // 1 / (the inner cone's cosine - the outer one's)
    vec4 ambient;       // times the material's
    vec4 attenuation;
};

#ifdef VERTEX_SHADER
#define SCENE_BLOCK vb0
#define scene vertexScene
#else
#define SCENE_BLOCK pb0
#define scene pixelScene
#endif
layout(std140) uniform SCENE_BLOCK {
    Light lights[6];
    vec4 diffuse, specular, unlit;
    float power;
    vec4 fog, mist;
} scene;

#define materialDiffuse scene.diffuse
#define materialSpecular scene.specular
#define materialPower scene.power
#define ambientAndEmissive scene.unlit
#define fogTerms scene.fog  // end / (end - start), -1 / (end - start), the density
#define fogColor scene.mist

Light GetLight(int index) { return scene.lights[index]; }

#ifdef PIXEL_SHADER
layout(std140) uniform pb2 { vec4 shadowRows[6]; };

// How far behind the stored depth a shadow begins, and over what depth it fades in.
vec2 GetShadowDepths(int slot) { return shadowRows[2 * slot].xy; }
// For each of the first three lights: 1 when the map's shadows keep it out.
vec3 GetShadedLights(int slot) { return vec3(shadowRows[2 * slot].zw, shadowRows[2 * slot + 1].x); }
#endif
