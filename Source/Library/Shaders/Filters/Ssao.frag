// Ambient occlusion: darkens the corners of a 3D scene. The second picture is the whole scene: its depths, and in pass 2
// its colours.
//   PASS   0: from the source's normals, in view space, to how far each pixel is occluded; 1: softens that;
//          2: tints the scene by it
// Setting 0: the place in the scene of the source's corner.
#include "Common/Filter.glsl"

#if PASS == 0
// Setting 1: the radius; the least and the greatest distance in front of a point at which the scene hides it; the
// strength. Settings 2 to 5: the projection. Settings 6 to 9: its inverse. From setting 10 on: points in a hemisphere.
const int points = 64;
uniform sampler2D t2;  // 4 x 4 angles, from -1 to 1 half turns

vec3 Project(vec3 point, int row) {
    vec4 projected = vec4(point, 1.0) * mat4(Setting(row), Setting(row + 1), Setting(row + 2), Setting(row + 3));
    return projected.xyz / (abs(projected.w) > 1e-20 ? projected.w : 1e-20);
}

vec3 SceneAt(vec2 position) {
    vec2 onScreen = position / (secondArea.zw - secondArea.xy) * 2.0 - 1.0;
    return Project(vec3(onScreen.x, -onScreen.y, SecondAt(ivec2(floor(position))).r), 6);
}

vec2 PositionOf(vec3 point) {
    vec2 onScreen = clamp(Project(point, 2).xy, -1.0, 1.0);
    return (vec2(onScreen.x, -onScreen.y) + 1.0) / 2.0 * (secondArea.zw - secondArea.xy);
}

void main() {
    vec3 normal = SourceAt(Place()).xyz * 2.0 - 1.0;
    normal = dot(normal, normal) > 0.01 ? normalize(normal) : vec3(0.0, 0.0, -1.0);
    vec3 across = normalize(cross(normal, abs(normal.y) < 0.9 ? vec3(0.0, 1.0, 0.0) : vec3(1.0, 0.0, 0.0)));
    float turn = 3.14159265 * texelFetch(t2, Place() & 3, 0).r;
    across = cos(turn) * across + sin(turn) * cross(normal, across);
    mat3 toView = Setting(1).x * mat3(across, cross(normal, across), normal);

    vec3 origin = SceneAt(Setting(0).xy + vec2(Place()) + 0.5);
    float hidden = 0.0;
    for (int i = 0; i < points; ++i) {
        vec3 point = origin + toView * Setting(10 + i).xyz;
        float lead = point.z - SceneAt(PositionOf(point)).z;
        if (lead > Setting(1).y && lead < Setting(1).z) hidden += 1.0;
    }
    oColor0 = vec4(vec3(clamp(hidden / float(points) * Setting(1).w, 0.0, 1.0)), 1.0);
}
#else
vec4 SceneAt(ivec2 place) { return SecondAt(ivec2(Setting(0).xy) + place); }

#if PASS == 1
// Setting 1: the difference in depth from which on a neighbour doesn't count.
void main() {
    ivec2 place = Place();
    float count = 0.0;
    for (int i = 0; i < 16; ++i) {
        ivec2 neighbour = place + ivec2(i % 4, i / 4) - 2;
        float weight = abs(SceneAt(neighbour).r - SceneAt(place).r) < Setting(1).x ? 1.0 : 0.0;
        oColor0 += weight * SourceAt(neighbour);
        count += weight;
    }
    oColor0 /= max(count, 1.0);
}
#else
// Setting 1: the tint and its strength.
void main() {
    oColor0 = SceneAt(Place());
    oColor0.rgb = mix(oColor0.rgb, Setting(1).rgb, clamp(SourceAt(Place()).r * Setting(1).w, 0.0, 1.0));
}
#endif
#endif
