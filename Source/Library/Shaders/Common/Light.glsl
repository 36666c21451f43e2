// Light as the fixed pipeline of Direct3D 9 has it, in the space of the view, and fog. The source includes its
// Direct3D's `Light` first.

const int pointLight = 1, spotLight = 2, directionalLight = 3;

vec3 Unit(vec3 vector) { return vector * inversesqrt(max(dot(vector, vector), 1e-30)); }
float Power(float base, float exponent) { return base > 0.0 ? pow(base, exponent) : 0.0; }

// How much of a light's ambient, diffuse and specular colour a point gets. The normal is a unit long.
vec3 Incidence(Light light, int type, vec3 position, vec3 normal, float power) {
    vec3 toLight = type == directionalLight ? -light.direction : light.position - position;
    float awaySquared = dot(toLight, toLight), strength = 1.0;
    toLight = Unit(toLight);
    if (type != directionalLight) {
        float weakening = max(dot(light.attenuation.xyz, vec3(1.0, sqrt(awaySquared), awaySquared)), 1e-10);
        strength = awaySquared <= light.rangeSquared ? 1.0 / weakening : 0.0;
    }
    if (type == spotLight) {
        float inside = (dot(-toLight, Unit(light.direction)) - light.outerCosine) * light.coneScale;
        strength *= Power(min(inside, 1.0), light.falloff);
    }
    float facing = dot(normal, toLight);
    float highlight = Power(dot(normal, Unit(toLight - Unit(position))), power);
    return strength * (facing > 0.0 ? vec3(1.0, facing, highlight) : vec3(1.0, 0.0, 0.0));
}

// The sum of the lights on a point.
struct Illumination {
    vec3 ambient, diffuse, specular;
};
const Illumination darkness = Illumination(vec3(0.0), vec3(0.0), vec3(0.0));

// `unshaded` is 0 in a shadow, which leaves only the ambient colour.
void AddLight(inout Illumination sum, Light light, vec3 incidence, float unshaded) {
    sum.ambient += incidence.x * light.ambient.rgb;
    sum.diffuse += unshaded * incidence.y * light.diffuse;
    sum.specular += unshaded * incidence.z * light.specular;
}

// From 1, clear, to 0, all fog. Modes: 0 none, 1 exponential, 2 its square, 3 linear.
float Clearness(int mode, vec4 terms, float depth) {
    float thickness = abs(depth) * terms.z;
    float clearness = mode == 1 ? exp(-thickness) : mode == 2 ? exp(-thickness * thickness)
                    : mode == 3 ? terms.x + abs(depth) * terms.y : 1.0;
    return clamp(clearness, 0.0, 1.0);
}
