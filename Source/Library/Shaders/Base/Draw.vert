// The vertices of all that is drawn without light.
//   IN_WORLD      1: positions lie in the world; 0: they are pixels, with a reciprocal w
//   COLORS        1 or 2
//   COORDINATES   0 to 2 sets
#include "Common/Constants.glsl"

in vec4 POSITION0, COLOR0, COLOR1, TEXCOORD0, TEXCOORD1;

#if IN_WORLD
vec4 ToClip(vec4 position) {
    vec3 inWorld = vec4(position.xyz, 1.0) * localToWorld;
    return vec4(vec4(inWorld, 1.0) * worldToView, 1.0) * viewToClip;
}

vec4 Coordinates(vec4 set) { return vec4(vec4(set.xy, 1.0, 0.0) * textureTransform, 0.0, 1.0); }
#else
vec4 ToClip(vec4 position) { return vec4(position.xyz, 1.0) * pixelsToClip / (position.w > 0.0 ? position.w : 1.0); }

vec4 Coordinates(vec4 set) { return set; }
#endif

void main() {
    gl_Position = ToClip(POSITION0);
    vColor0 = COLOR0;
    vFog = 1.0;
#if COLORS == 2
    vColor1 = COLOR1;
#endif
#if COORDINATES >= 1
    vTexCoord0 = Coordinates(TEXCOORD0);
#endif
#if COORDINATES == 2
    vTexCoord1 = Coordinates(TEXCOORD1);
#endif
}
