/*
 * Computes toon lighting for each vertex of a list on the processor and writes it as colours and
 * as texture coordinates into the gradations or the sphere map. LightToonVerticesD3D9 gathers the
 * lights that are on, moves each vertex into view space, sums the lights there by ComputeIncidence
 * and Sums, and stores the result in the work vertex. How strong the light is goes mostly into the
 * coordinates, so that the gradation decides the shade.
 */
#include "QzD3D9ToonLight.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "QzD3D9Lights.h"
#include "QzLightTerms.h"

namespace qz {

namespace {

constexpr int mostLights = 6;  // as many as the shaders take
constexpr float nearlyBlack = 1e-5f;

// Colours are vectors of red, green and blue here.
Vector operator+(const Vector& a, const Vector& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
Vector operator*(const Vector& a, const Vector& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
Vector operator*(const Vector& a, float factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
Vector Rgb(const ColorF& color) { return {color.red, color.green, color.blue}; }
float Largest(const Vector& color) { return std::max({color.x, color.y, color.z}); }
// The floor keeps a vector of length 0 at 0 instead of dividing by zero.
Vector Unit(const Vector& vector) { return vector * (1 / std::sqrt(std::max(DotProduct(vector, vector), 1e-30f))); }

// Packed colours have channels from 0 to 255. What is no number counts as 0.
uint32_t ToByte(float value) { return value > 0 ? static_cast<uint32_t>(std::min(value, 255.0f)) : 0; }
// Fractions are cut off, not rounded: 127.5 becomes 127.
uint32_t Pack(const Vector& color, uint32_t alpha) {
    return alpha << 24 | ToByte(color.x) << 16 | ToByte(color.y) << 8 | ToByte(color.z);
}
Vector Unpack(uint32_t color) {
    return {1.0f * (color >> 16 & 0xFF), 1.0f * (color >> 8 & 0xFF), 1.0f * (color & 0xFF)};
}

struct Light {
    LightParam parameters;
    LightTerms inView;
    Vector ambient;  // times the material's
};

struct Incidence {
    float strength = 1;  // what distance and the cone leave of the light
    float facing = 0, highlight = 0;
};

// Position, normal and light must all be in view space, where the eye is at the origin. `ray` runs
// from the light to the point, hence the minus signs below.
Incidence ComputeIncidence(const Light& light, const Vector& position, const Vector& normal, float power) {
    const LightParam& parameters = light.parameters;
    Incidence incidence;
    Vector ray = light.inView.direction;
    if (parameters.type != LightType::Directional) {
        ray = position - light.inView.position;
        const float away = std::sqrt(DotProduct(ray, ray));
        // With attenuations 1, 0 and 0.25 at distance 2 this is 1 + (0 + 0.5) * 2 = 2, so half of
        // the light is left. The floor below avoids a division by zero.
        const float weakening =
            parameters.attenuation0 + (parameters.attenuation1 + parameters.attenuation2 * away) * away;
        incidence.strength = 1 / std::max(weakening, 1e-10f);
    }
    ray = Unit(ray);
    if (parameters.type == LightType::Spot) {
        // 0 at the rim of the cone and growing inwards: with outerCosine 0.5 and coneScale 4, a
        // cosine of 0.625 leaves 0.125 * 4 = 0.5 of the light.
        const float inside = DotProduct(Unit(light.inView.direction), ray) - light.inView.outerCosine;
        incidence.strength *= std::clamp(inside * light.inView.coneScale, 0.0f, 1.0f);
    }
    incidence.facing = std::max(-DotProduct(normal, ray), 0.0f);
    // The direction from the eye plus that from the light, made unit, is the half vector turned
    // round.
    const float mirroring = -DotProduct(normal, Unit(Unit(position) + ray));
    // The test keeps pow from a negative base, and from 0 to the power 0, which would be a full
    // highlight.
    incidence.highlight = mirroring > 0 ? std::pow(mirroring, power) : 0;
    return incidence;
}

// The lights on one point, both as they arrive and whole.
struct Sums {
    Vector diffuse, ambient, specular;
    // Without distance, cone or angle, for the sphere toon, which takes its shading from
    // `intensity` alone.
    Vector wholeDiffuse, wholeAmbient;
    float intensity = 0;

    void Add(const Light& light, const Incidence& incidence) {
        const auto [strength, facing, highlight] = incidence;
        diffuse = diffuse + Rgb(light.parameters.diffuse) * (strength * facing);
        ambient = ambient + light.ambient * strength;
        specular = specular + Rgb(light.parameters.specular) * (strength * highlight);
        wholeDiffuse = wholeDiffuse + Rgb(light.parameters.diffuse);
        wholeAmbient = wholeAmbient + light.ambient;
        intensity += strength * facing;
    }
};

}  // namespace

uint32_t D3D9_PackColor(const ColorF& color) { return Pack(Rgb(color) * 255, ToByte(color.alpha * 255)); }

// Keeps the hue and drops the strength: (0.2, 0.4, 0.1) becomes (0.5, 1, 0.25).
Vector ScaleColourToUnitMax(const Vector& color) {
    const float largest = Largest(color), smallest = std::min({color.x, color.y, color.z});
    if (color.x + color.y + color.z < nearlyBlack || largest - smallest < nearlyBlack) return {1, 1, 1};
    return {color.x / largest, color.y / largest, color.z / largest};
}

// The work vertices must be up to date and `stride` no less than the size of D3D9WorkVertex.
// Positions, normals and the first set come back unchanged, so the same vertices can be lit again
// in the next draw.
void LightToonVerticesD3D9(ModelTriangleList& list, int stride, const MeshLook& look, const Matrix& world) {
    const MaterialParam& colors = look.material.parameters;
    const Matrix& view = d3d9Lights.view;
    std::array<Light, mostLights> lights;
    size_t lightCount = 0;
    for (const auto& [parameters, enabled] : std::span(d3d9Lights.lights).first(mostLights)) {
        // Lights that are on are packed together: with 0 and 2 on, they take entries 0 and 1.
        if (!enabled || !parameters) continue;
        lights[lightCount++] = {*parameters, ComputeLightTerms(*parameters, view),
                                Rgb(parameters->ambient) * Rgb(colors.ambient)};
    }
    const Vector unlit = Rgb(ComputeAmbientTerm(d3d9Lights.ambient, colors));
    const uint32_t ownDiffuse = D3D9_PackColor(colors.diffuse), ownSpecular = D3D9_PackColor(colors.specular);
    const uint32_t highlightAlpha = look.specular ? 0xFF : 0;  // without it a highlight covers nothing

    const ModelBaseMesh& mesh = *list.mesh;
    for (size_t index = 0; index < list.vertices.size(); ++index) {
        uint8_t* const place = &list.workVertices[index * stride];
        D3D9WorkVertex vertex;
        std::memcpy(&vertex, place, sizeof vertex);
        const Vector position = TransformVector(TransformVector(vertex.position, world), view);
        // Made unit again, since the matrices may scale.
        const Vector normal = Unit(TransformVectorRotScale(TransformVectorRotScale(vertex.normal, world), view));
        Sums sums;
        for (const Light& light : std::span(lights).first(lightCount)) {
            sums.Add(light, ComputeIncidence(light, position, normal, colors.power));
        }

        // The colours come from the mesh, not from the work vertex, whose own are overwritten here
        // and would be lit twice in the next draw.
        const ModelMeshVertex& source = mesh.vertices[list.meshVertices[index]];
        const uint32_t diffuse = mesh.usesVertexDiffuse ? source.diffuse : ownDiffuse;
        const Vector specular = Unpack(mesh.usesVertexSpecular ? source.specular : ownSpecular);
        if (mesh.material->type == MaterialType::SphereToon) {
            // Unpacked colours run to 255 and light terms to about 1, hence the factor. A channel
            // of 200 under diffuse light 0.5 and ambient 0.1 gives 100 + 25.5, stored as 125.
            vertex.diffuse =
                Pack(Unpack(diffuse) * sums.wholeDiffuse + (unlit + sums.wholeAmbient) * 255, diffuse >> 24);
            vertex.specular = Pack(specular * sums.specular, highlightAlpha);
            vertex.sets[toonShadeSet] = {sums.intensity, sums.intensity, 1, 1};
            // The view normal picks the place on the sphere map: x from -1 to 1 becomes 0 to 1,
            // and y is turned over, as texture rows run downwards.
            vertex.sets[toonSphereSet] = {0.5f + 0.5f * normal.x, 0.5f - 0.5f * normal.y, 1, 1};
        } else {
            vertex.diffuse = Pack(Unpack(diffuse) * ScaleColourToUnitMax(sums.diffuse), diffuse >> 24);
            vertex.specular = Pack(specular * ScaleColourToUnitMax(sums.specular), highlightAlpha);
            // A diffuse sum of (0.2, 0.4, 0.1) without ambient light tints by (0.5, 1, 0.25) above
            // and looks up the gradation at 0.4.
            const float shade = Largest(unlit + sums.ambient + sums.diffuse), highlight = Largest(sums.specular);
            vertex.sets[toonShadeSet] = {shade, shade, 1, 1};
            vertex.sets[toonHighlightSet] = {highlight, highlight, 1, 1};
        }
        std::memcpy(place, &vertex, sizeof vertex);
    }
}

}  // namespace qz
