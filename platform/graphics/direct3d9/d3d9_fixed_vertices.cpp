// Transformation, light and fog, as GLSL. Light and fog are computed in view space.
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <string>

#include "d3d9_fixed.h"
#include "d3d9_surfaces.h"

namespace win::d3d9 {

namespace {

using Key = FixedVertices::Key;
using Row = std::array<float, 4>;

// The 8 in `lights[8]` of `sourceText` has to follow a change here.
constexpr int mostLights = 8;
constexpr float tinyRange = 1e-5F;  // of fog or of a cone's edge, in place of none

// These records lie in memory as `sourceText` declares them. A D3DMATRIX arrives there transposed, so it stands left of
// its vector.
struct Placement {
    D3DMATRIX toClip, toView, normalToView;
    Row fog;  // its end, 1 / its range, its density
};
// Seven vectors of 16 bytes make 112, so an array of these has the same stride in C++ and under
// std140 without padding.
struct Light {
    D3DCOLORVALUE diffuse, specular, ambient;
    Row position;     // w is 1; or for a directional light the way to it, and 0
    Row direction;    // of a spot; w is 1 for one
    Row attenuation;  // w is the range
    Row cone;         // the cosine of the outer half angle, 1 / the difference to that of the inner, the falloff
};
// The material's ambient colour stands ahead of its specular one here, unlike in Light, and the
// shader's block has the same order. `power`, `lightCount` and `unused` fill one vector, so that
// `lights` starts at a multiple of 16.
struct Lighting {
    D3DCOLORVALUE diffuse, ambient, specular, emissive;
    gpu::Color ambientLight;
    float power;
    int32_t lightCount, unused[2];
    Light lights[mostLights];
};
// Apply writes the three parts one by one at their offsets, so that a part which the shader won't
// use can be left out.
struct VertexConstants {
    Placement placement;
    std::array<D3DMATRIX, stageCount> textureMatrices;
    Lighting lighting;
};

// WriteShader puts the names in capitals in front as #defines and finishes `main`, which is left
// open here. A vertex in pixels carries 1 / w in POSITION0.w: with 0.5 the division turns a w of 1
// into 2, which the card's own division takes back while it interpolates with perspective. A light
// whose position has a w of 0 shines the same way on each vertex and isn't weakened by distance.
constexpr std::string_view sourceText = R"(
struct Light { vec4 diffuse, specular, ambient, position, direction, attenuation, cone; };
layout(std140) uniform vb3 {
    mat4 toClip, toView, normalToView;
    vec4 fog;
    mat4 textureMatrices[8];
    vec4 materialDiffuse, materialAmbient, materialSpecular, materialEmissive, ambientLight;
    float power;
    int lightCount;
    Light lights[8];
};
in vec4 POSITION0, NORMAL0, COLOR0, COLOR1;
in vec4 TEXCOORD0, TEXCOORD1, TEXCOORD2, TEXCOORD3, TEXCOORD4, TEXCOORD5, TEXCOORD6, TEXCOORD7;

vec3 Unit(vec3 vector) { return vector * inversesqrt(max(dot(vector, vector), 1e-30)); }
float Power(float base, float exponent) { return base > 0.0 ? pow(base, exponent) : 0.0; }
vec4 FromSource(int source, vec4 ofMaterial) { return source == 1 ? vColor0 : source == 2 ? vColor1 : ofMaterial; }

void Shine(vec3 position) {
    vec3 normal = HAS_NORMAL ? mat3(normalToView) * NORMAL0.xyz : vec3(0.0);
    if (NORMALIZES) normal = Unit(normal);
    vec3 ambient = ambientLight.rgb, diffuse = vec3(0.0), specular = vec3(0.0);
    for (int i = 0; i < lightCount; ++i) {
        vec3 toLight = lights[i].position.xyz - position * lights[i].position.w;
        float away = length(toLight), strength = 1.0;
        toLight = Unit(toLight);
        if (lights[i].position.w > 0.0) {
            float weakening = max(dot(lights[i].attenuation.xyz, vec3(1.0, away, away * away)), 1e-10);
            strength = away <= lights[i].attenuation.w ? 1.0 / weakening : 0.0;
        }
        if (lights[i].direction.w > 0.0) {
            float inside = (dot(-toLight, lights[i].direction.xyz) - lights[i].cone.x) * lights[i].cone.y;
            strength *= Power(min(inside, 1.0), lights[i].cone.z);
        }
        float facing = dot(normal, toLight);
        ambient += strength * lights[i].ambient.rgb;
        if (facing > 0.0) {
            diffuse += strength * facing * lights[i].diffuse.rgb;
            specular += strength * Power(dot(normal, Unit(toLight - Unit(position))), power) * lights[i].specular.rgb;
        }
    }
    vec4 color = FromSource(DIFFUSE_SOURCE, materialDiffuse);
    color.rgb = color.rgb * diffuse + FromSource(AMBIENT_SOURCE, materialAmbient).rgb * ambient + materialEmissive.rgb;
    if (HAS_HIGHLIGHTS) vColor1.rgb = clamp(FromSource(SPECULAR_SOURCE, materialSpecular).rgb * specular, 0.0, 1.0);
    vColor0 = clamp(color, 0.0, 1.0);
}

float Clearness(float depth) {
    float thickness = depth * fog.z;
    if (FOG_MODE == 1) return exp(-thickness);
    if (FOG_MODE == 2) return exp(-thickness * thickness);
    return FOG_MODE == 3 ? (fog.x - depth) * fog.y : 1.0;
}

void main() {
    vec4 position = vec4(POSITION0.xyz, 1.0);
    vec3 inView = (toView * position).xyz;
    gl_Position = toClip * position;
    if (IS_IN_PIXELS && POSITION0.w > 0.0) gl_Position /= POSITION0.w;
    vColor0 = HAS_DIFFUSE ? COLOR0 : vec4(1.0);
    vColor1 = HAS_SPECULAR ? COLOR1 : vec4(0.0);
    if (IS_LIT) Shine(inView);
    vFog = clamp(Clearness(abs(inView.z)), 0.0, 1.0);
)";

// What has no influence stays 0, so that states which differ only there share a shader.
Key MakeKey(const Settings& settings, const VertexFormat& format, bool feedsStages) {
    const auto& render = settings.render;
    Key key{.isInPixels = format.isInPixels, .hasColor = format.hasColor};
    // Vertices in pixels bring finished colours, so the lighting state doesn't count for them.
    if (!format.isInPixels && render[D3DRS_LIGHTING]) {
        // The material stands in for a colour that the vertex lacks.
        const auto source = [&](D3DRENDERSTATETYPE state) -> uint8_t {
            // D3DMCS_MATERIAL is 0, so the subtraction wraps round to the greatest DWORD and fails
            // the test of the size. D3DMCS_COLOR2 gives 1, the index of the second colour.
            const DWORD color = render[state] - D3DMCS_COLOR1;
            return color < format.hasColor.size() && format.hasColor[color] ? render[state] : D3DMCS_MATERIAL;
        };
        key.isLit = true;
        key.hasNormal = format.hasNormal;
        key.normalizes = render[D3DRS_NORMALIZENORMALS];
        key.hasHighlights = render[D3DRS_SPECULARENABLE];
        key.diffuseSource = source(D3DRS_DIFFUSEMATERIALSOURCE);
        key.ambientSource = source(D3DRS_AMBIENTMATERIALSOURCE);
        if (key.hasHighlights) key.specularSource = source(D3DRS_SPECULARMATERIALSOURCE);
    }
    // The number goes into the text as FOG_MODE, where 1 is exponential, 2 squared exponential and
    // 3 linear. With 0 Clearness gives 1, which means no fog.
    if (!format.isInPixels && render[D3DRS_FOGENABLE]) key.fogMode = render[D3DRS_FOGVERTEXMODE];
    for (uint8_t i = 0; i < stageCount; ++i) {
        const auto& stage = settings.stages[i];
        // The disabled stage that ends the stages in FixedPixels ends this loop as well. Without
        // `feedsStages` no stage counts, and output i is simply set i.
        if (feedsStages && stage[D3DTSS_COLOROP] == D3DTOP_DISABLE) break;
        const uint8_t set = feedsStages ? stage[D3DTSS_TEXCOORDINDEX] % stageCount : i;
        // The output keeps a size of 0, and WriteShader then writes nothing to its vTexCoord.
        if (format.coordinateSizes[set] == 0) continue;
        key.outputs[i] = {set, format.coordinateSizes[set],
                          !format.isInPixels && stage[D3DTSS_TEXTURETRANSFORMFLAGS] != D3DTTFF_DISABLE};
    }
    return key;
}

std::string WriteShader(const Key& key) {
    using std::to_string;
    std::string text = "// vertex FixedVertices\n";
    for (const auto& [name, isOn] : {std::pair{"IS_IN_PIXELS", key.isInPixels},
                                     {"IS_LIT", key.isLit},
                                     {"HAS_NORMAL", key.hasNormal},
                                     {"NORMALIZES", key.normalizes},
                                     {"HAS_HIGHLIGHTS", key.hasHighlights},
                                     {"HAS_DIFFUSE", key.hasColor[0]},
                                     {"HAS_SPECULAR", key.hasColor[1]}}) {
        text += std::string("#define ") + name + (isOn ? " true\n" : " false\n");
    }
    for (const auto& [name, number] : {std::pair{"DIFFUSE_SOURCE ", key.diffuseSource},
                                       {"AMBIENT_SOURCE ", key.ambientSource},
                                       {"SPECULAR_SOURCE ", key.specularSource},
                                       {"FOG_MODE ", key.fogMode}}) {
        text += std::string("#define ") + name + to_string(number) + "\n";
    }
    text += sourceText;
    // For its matrix, a set is filled up with a 1 and then zeros.
    constexpr const char* fillings[] = {nullptr, ".x, 1.0, 0.0, 0.0", ".xy, 1.0, 0.0", ".xyz, 1.0", ""};
    for (DWORD i = 0; i < stageCount; ++i) {
        const Key::Output& output = key.outputs[i];
        if (output.size == 0) continue;
        // The matrix goes by the stage, the coordinates by the set. Stage 1 with a set 0 of two
        // numbers gives `vTexCoord1 = textureMatrices[1] * vec4(TEXCOORD0.xy, 1.0, 0.0);`, where
        // the 1 makes the matrix's third row a shift. The null in `fillings` isn't reached, as a
        // size of 0 has been skipped.
        std::string value = "TEXCOORD" + to_string(output.set);
        if (output.isTransformed)
            value = "textureMatrices[" + to_string(i) + "] * vec4(" + value + fillings[output.size] + ")";
        text += "vTexCoord" + to_string(i) + " = " + value + ";\n";
    }
    return text + "}\n";
}

// Multiplies a row by the matrix, as Direct3D does. A shift lies in the matrix's last row, so the
// vector's fourth number decides whether it counts: 1 for a point, 0 for a direction.
Row Transform(const Row& vector, const D3DMATRIX& matrix) {
    Row result = {};
    for (int column = 0; column < 4; ++column) {
        for (int row = 0; row < 4; ++row) result[column] += vector[row] * matrix.m[row][column];
    }
    return result;
}

// The first matrix acts first, as each of its rows is sent through the second.
D3DMATRIX Multiply(const D3DMATRIX& first, const D3DMATRIX& second) {
    D3DMATRIX product;
    for (int row = 0; row < 4; ++row) std::ranges::copy(Transform(std::to_array(first.m[row]), second), product.m[row]);
    return product;
}

// The transposed inverse of its 3 x 3 part, which keeps normals upright on a surface that is stretched.
D3DMATRIX ForNormals(const D3DMATRIX& matrix) {
    // Going round modulo 3 gives a cofactor its sign without a factor of -1. For row 0 and column
    // 1 this is m[1][2] * m[2][0] - m[1][0] * m[2][2].
    const auto cofactor = [&](int row, int column) {
        const auto at = [&](int down, int right) { return matrix.m[(row + down) % 3][(column + right) % 3]; };
        return at(1, 1) * at(2, 2) - at(1, 2) * at(2, 1);
    };
    float determinant = 0;
    for (int column = 0; column < 3; ++column) determinant += matrix.m[0][column] * cofactor(0, column);
    D3DMATRIX result;
    // Cofactors over the determinant are already the transposed inverse, so rows and columns
    // aren't swapped. A stretch by 2 along x gives 0.5, 1 and 1 on the diagonal. A matrix that
    // flattens space has a determinant of 0 and is divided by 1 instead.
    for (int i = 0; i < 9; ++i) result.m[i / 3][i % 3] = cofactor(i / 3, i % 3) / (determinant != 0 ? determinant : 1);
    return result;
}

// Maps the viewport to the range from -1 to 1 with y turned over, and leaves depth alone. With 800
// x 600 at 0, 0 the pixel 400, 300 becomes 400 * 0.0025 - 1 = 0 and 1 - 300 / 300 = 0. The
// remaining members stay zero, as light and fog are off for such vertices.
Placement PlaceInPixels(const RECT& viewport) {
    const float x = 2.0F / gpu::Width(viewport), y = -2.0F / gpu::Height(viewport);
    return {
        .toClip = {{{x, 0, 0, 0}, {0, y, 0, 0}, {0, 0, 1, 0}, {-1 - viewport.left * x, 1 - viewport.top * y, 0, 1}}}};
}

Placement PlaceInWorld(const Settings& settings) {
    // World comes before view. The product is kept apart from the projection because light,
    // normals and fog need view space.
    const D3DMATRIX toView = Multiply(settings.world, settings.view);
    // With fog from 50 to 100 the factor is 1 / 50, so a depth of 75 gives (100 - 75) * 0.02 =
    // 0.5. If start and end are equal, `tinyRange` makes the fog a hard edge at that depth.
    const float end = settings.RenderFloat(D3DRS_FOGEND), range = end - settings.RenderFloat(D3DRS_FOGSTART);
    return {Multiply(toView, settings.projection),
            toView,
            ForNormals(toView),
            {end, 1 / (range != 0 ? range : tinyRange), settings.RenderFloat(D3DRS_FOGDENSITY)}};
}

// Lights are given in world space, so only the view applies to them and not the world matrix.
Light InView(const D3DLIGHT9& light, const D3DMATRIX& view) {
    auto [x, y, z, w] = Transform({light.Direction.x, light.Direction.y, light.Direction.z, 0}, view);
    // The lower bound keeps a direction of zero length from causing a division by zero.
    const float length = std::max(std::hypot(x, y, z), tinyRange);
    Row position = Transform({light.Position.x, light.Position.y, light.Position.z, 1}, view);
    // The shader multiplies the vertex's position by this number, so it has to be exactly 1 even
    // if the view yields another.
    position[3] = 1;
    // Phi and Theta are whole angles, hence the halves. With 90 and 60 degrees the cosines are
    // 0.707 and 0.866 and the factor is 1 / 0.159, about 6.3; a cosine halfway between them then
    // gives 0.5 before the falloff is applied.
    const float outer = std::cos(light.Phi / 2), inner = std::cos(light.Theta / 2);
    return {.diffuse = light.Diffuse,
            .specular = light.Specular,
            .ambient = light.Ambient,
            .position = light.Type == D3DLIGHT_DIRECTIONAL ? Row{-x, -y, -z, 0} : position,
            .direction = {x / length, y / length, z / length, light.Type == D3DLIGHT_SPOT ? 1.0F : 0.0F},
            .attenuation = {light.Attenuation0, light.Attenuation1, light.Attenuation2, light.Range},
            .cone = {outer, 1 / std::max(inner - outer, tinyRange), light.Falloff}};
}

Lighting MakeLighting(const Settings& settings) {
    const D3DMATERIAL9& material = settings.material;
    // Members that aren't listed start as zero, which the count of lights below relies on.
    Lighting lighting{material.Diffuse,
                      material.Ambient,
                      material.Specular,
                      material.Emissive,
                      ToColor(settings.render[D3DRS_AMBIENT]),
                      material.Power};
    // The map runs by rising index, so with nine lights enabled the one with the highest index
    // finds no place.
    for (const auto& [index, each] : settings.lights) {
        if (each.enabled && lighting.lightCount < mostLights)
            lighting.lights[lighting.lightCount++] = InView(each.light, settings.view);
    }
    return lighting;
}

}  // namespace

// For vertices in pixels the viewport has to be in the state before this call, and the buffer at
// `layerConstantSlot` has to be there in any case. Shaders are kept by key, while the placement is
// written on each call.
void FixedVertices::Apply(const Settings& settings, const VertexFormat& format, bool feedsStages, gpu::State& state) {
    const auto [place, isNew] = shaders_.try_emplace(MakeKey(settings, format, feedsStages));
    const Key& key = place->first;
    // A null from Create stays in the map too, so a text that failed isn't compiled again.
    if (isNew) place->second = gpu::Shader::Create(gpu::Stage::Vertex, WriteShader(key));
    state.vertexShader = place->second;

    // The size comes from the argument's type, so what is passed has to have the type of the
    // member at that offset.
    const auto write = [&](size_t offset, const auto& part) {
        state.vertexConstants[layerConstantSlot]->Write(offset, &part, sizeof part);
    };
    write(offsetof(VertexConstants, placement),
          key.isInPixels ? PlaceInPixels(state.viewport.area) : PlaceInWorld(settings));
    // MakeKey never marks coordinates as transformed for vertices in pixels, so their shader
    // doesn't read the matrices and old ones may stay.
    if (!key.isInPixels) write(offsetof(VertexConstants, textureMatrices), settings.textureMatrices);
    if (key.isLit) write(offsetof(VertexConstants, lighting), MakeLighting(settings));
}

// One buffer has room for all three parts, as Apply writes at offsets from its start.
std::shared_ptr<gpu::Buffer> MakeVertexConstants() { return gpu::Buffer::Create(sizeof(VertexConstants)); }

}  // namespace win::d3d9
