#include "QzD3D11ModelShaders.h"

#include <algorithm>

#include "QzD3D11Handles.h"
#include "QzD3D11Layouts.h"
#include "QzD3D11Lit.h"
#include "QzLog.h"
#include "QzShadowMap.h"

namespace qz {

D3D11ShaderPack d3d11ModelShaders(shaderPack::d3d11Model, d3d11ModelShaderCount);

namespace {

constexpr int mostLightsOfVertices = 3, fogModes = 4;
constexpr int vertexForms = 6, vertexCombinations = 20, pixelCombinations = 10;

// Where the tables of the pack begin; docs/shaders.md lists their keys.
namespace table {
constexpr int specialPixels = 0, verticesForLitPixels = 2, unlitTypePixels = 554;
constexpr int shadowOutlineVertices = 572, outlineVertices = 578, shadowVertices = 602, unlitVertices = 608;
constexpr int litVertices = 632;
constexpr int shadowToonPixels = 1592, shadowSphereToonPixels = 1604, shadowPixels = 1616;
constexpr int unlitToonPixels = 1618, unlitSphereToonPixels = 1622, unlitPixels = 1626;

struct Lit {
    int toon, sphereToon, standard;
    int lightRows;
};
constexpr Lit litPixels{50, 242, 314, d3d11LightCount}, pixelsForLitVertices{1636, 1956, 2076, pixelCombinations};
}  // namespace table

// A material's keys.
struct Keys {
    explicit Keys(const ModelMaterial& material)
        : type(material.base->type),
          bump(material.base->HasBump()),
          gradation(material.diffuseGradationBlend == LayerBlend::Multiply),
          highlight(material.specularGradationBlend == LayerBlend::Add),
          sphere(material.sphereMap < 0                         ? 0
                 : material.sphereBlend == LayerBlend::Multiply ? 1
                                                                : 2 * (material.sphereBlend == LayerBlend::Add)),
          second(material.SecondTextureKey()),
          alphaTest(D3D11_NeedsAlphaTestVariant(material.testsAlpha, material.alphaFunction)) {}

    int ByType(int ofToon, int ofSphereToon, int ofOthers) const {
        return type == MaterialType::Toon ? ofToon : type == MaterialType::SphereToon ? ofSphereToon : ofOthers;
    }

    int FindLitPixels(const table::Lit& lit, int shadows, int lights) const {
        const int row = ByType(((shadows * 2 + gradation) * 2 + highlight) * 2 + bump, shadows * 3 + sphere,
                               (shadows * 5 + second) * 2 + bump);
        return ByType(lit.toon, lit.sphereToon, lit.standard) + (row * lit.lightRows + lights) * 2 + alphaTest;
    }

    MaterialType type;
    int bump, gradation, highlight, sphere, second, alphaTest;
};

int FindSpecialVertices(int weightSets, int bump) {
    return table::verticesForLitPixels + (weightSets * 2 + bump) * fogModes;
}

D3D11ModelScene ReadScene(int weightSets, bool outline) {
    const D3D11LightingState& state = d3d11Lighting;
    D3D11ModelScene scene{
        .outline = outline,
        .weightSets = weightSets,
        .specialPass = modelSettings.specialPass,
        .intoShadowMap = IsDrawingShadowMap(),
        .lighting = state.lighting,
        .prefersPixelLighting = modelSettings.perPixelLighting || CountDeviceLights() > mostLightsOfVertices,
        .shadows = std::ranges::any_of(drawState.shadowMaps, [](int map) { return map >= 0; }),
        .fog = state.fog ? state.fogMode : FogMode::None,
    };
    for (int i = 0; i < d3d11LightCount; ++i) {
        if (state.enabled[i]) scene.lights[i] = static_cast<int>(state.lights[i].type);
    }
    return scene;
}

bool BindUserShaders() {
    return (drawState.vertexShader <= 0 || D3D11State_SetVertexShaderHandle(drawState.vertexShader) == 0) &&
           (drawState.geometryShader <= 0 || D3D11State_SetGeometryShaderHandle(drawState.geometryShader) == 0) &&
           (drawState.pixelShader <= 0 || D3D11State_SetPixelShaderHandle(drawState.pixelShader) == 0);
}

bool BindShaders(const D3D11ModelSlots& slots) {
    auto* vertexShader = d3d11ModelShaders.VertexShader(slots.vertex);
    auto* pixelShader = vertexShader ? d3d11ModelShaders.PixelShader(slots.pixel) : nullptr;
    if (!pixelShader) {
        AddErrorLogFormatUtf16(u"ModelD3D11_SetupShaders で%sシェーダーの作成に失敗しました その%s",
                               vertexShader ? u"ピクセル" : u"頂点", slots.lightsPixels ? u"１" : u"２");
        return false;
    }
    D3D11State_SetVertexShader(vertexShader);
    D3D11State_ClearGeometryShader();
    D3D11State_SetPixelShader(pixelShader);
    return true;
}

}  // namespace

D3D11ModelSlots ModelD3D11_FindShaderSlots(const ModelMaterial& material, const D3D11ModelScene& scene) {
    const Keys keys(material);
    const int form = scene.weightSets * 2 + keys.bump, fog = static_cast<int>(scene.fog), test = keys.alphaTest;
    const int fogged = form * fogModes + fog;
    if (scene.outline) {
        if (scene.intoShadowMap) return {table::shadowOutlineVertices + form, table::shadowPixels + test};
        return {table::outlineVertices + fogged, table::unlitPixels + test};
    }
    if (scene.specialPass) {
        return {FindSpecialVertices(scene.weightSets, keys.bump), table::specialPixels + keys.bump, true};
    }
    if (scene.intoShadowMap) {
        return {table::shadowVertices + form,
                test + keys.ByType(table::shadowToonPixels + 2 * keys.gradation,
                                   table::shadowSphereToonPixels + 4 * keys.sphere, table::shadowPixels)};
    }
    if (material.base->IsUnlit()) {
        return {table::unlitVertices + form * fogModes,
                table::unlitTypePixels + 2 * static_cast<int>(keys.type) + test};
    }
    if (!scene.lighting) {
        return {table::unlitVertices + fogged,
                test + keys.ByType(table::unlitToonPixels + 2 * keys.gradation, table::unlitSphereToonPixels,
                                   table::unlitPixels + 2 * keys.second)};
    }

    const int shadowed = scene.shadows * vertexForms * fogModes + fogged;
    const int lights = d3d11LightCount - static_cast<int>(std::ranges::count(scene.lights, 0));
    if (scene.prefersPixelLighting && lights > 0) {
        return {table::verticesForLitPixels + shadowed, keys.FindLitPixels(table::litPixels, scene.shadows, lights - 1),
                true};
    }
    std::array<int, mostLightsOfVertices> kinds;
    std::copy_n(scene.lights.begin(), kinds.size(), kinds.begin());
    const int vertex = table::litVertices + shadowed * vertexCombinations + D3D11_NumberLightCombination(kinds);
    for (int& kind : kinds) kind -= kind >= static_cast<int>(LightType::Spot);  // a spot counts as a point light
    return {vertex,
            keys.FindLitPixels(table::pixelsForLitVertices, scene.shadows, D3D11_NumberLightCombination(kinds))};
}

bool ModelD3D11_SetupShaders(const ModelMaterial& material, int weightSets, bool outline) {
    if (!d3d11ModelShaders.Unpack()) return false;
    D3D11State_SetAlphaTestRef(material.testsAlpha ? material.alphaReference : -1);
    D3D11State_SetAlphaTestFunc(material.testsAlpha ? material.alphaFunction : comparison::greater);

    const auto bindOwn = [&] {
        return BindShaders(ModelD3D11_FindShaderSlots(material, ReadScene(weightSets, outline)));
    };
    // A program may have only one of the two. Without any, its models keep what is bound.
    const bool users = modelSettings.useUserShaders;
    const bool lacksOne = (drawState.vertexShader > 0) != (drawState.pixelShader > 0);
    if ((!users || lacksOne) && !bindOwn()) return false;
    if (users && !BindUserShaders() && !bindOwn()) return false;
    const bool bump = material.base->HasBump();
    D3D11State_SetInputLayout(
        D3D11_CreateModelInputLayout(bump, weightSets, d3d11ModelShaders, FindSpecialVertices(weightSets, bump)));
    return true;
}

}  // namespace qz
