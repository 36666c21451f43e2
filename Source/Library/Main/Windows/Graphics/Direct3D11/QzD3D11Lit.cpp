/*
 * Picks shaders for lit vertices by turning the draw's settings into slot numbers of one large
 * pack, and copies the shadow maps' terms, matrices and views to where shaders read them.
 * FindSlots does the arithmetic, with D3D11_NumberLightCombination giving each set of lights a
 * dense index. D3D11_SelectLit3DShaders binds the result only when both shaders exist.
 */
#include "QzD3D11Lit.h"

#include <algorithm>
#include <array>
#include <functional>

#include "QzD3D11Lighting.h"
#include "QzD3D11Textures.h"
#include "QzGraph.h"
#include "QzLightTerms.h"
#include "QzLog.h"
#include "QzShadowMap.h"

namespace qz {

D3D11ShaderPack d3d11LitShaders(shaderPack::d3d11Lit, d3d11LitShaderCount);

namespace {

constexpr int firstShadowMapSlot = 8;
constexpr int mostLightsOfVertices = 3;

struct Slots {
    int vertex, pixel;
};

// docs/shaders.md lists the groups of the pack.
Slots FindSlots(const DrawSettings& settings) {
    const D3D11LightingState& state = d3d11Lighting;
    const int test = D3D11_NeedsAlphaTestVariant(settings.alphaTest.mode != -1, settings.alphaTest.mode);
    if (IsDrawingShadowMap()) return {2360, 2526 + test};
    const int fog = state.fog ? static_cast<int>(state.fogMode) : 0;
    const auto finished = [&](int lights) {
        // The alpha test varies fastest, then the blend kind, then the lights. Light number 1 with
        // blend kind 0 and the test on gives 2 * colorKindCount + 1.
        return (lights * colorKindCount + static_cast<int>(settings.blend.kind)) * 2 + test;
    };
    if (!state.lighting) return {2362 + fog, 2528 + finished(0)};

    const int shadows = std::ranges::any_of(settings.shadowMaps, std::identity());
    std::array<int, d3d11LightCount> kinds;
    // A light that is off counts as kind 0.
    for (size_t i = 0; i < kinds.size(); ++i) kinds[i] = state.enabled[i] ? static_cast<int>(state.lights[i].type) : 0;
    // In a non-increasing sequence, a fourth light that is on means more than three. The vertex
    // slot then depends on fog and shadows alone, and the lights go into the pixel slot.
    if (kinds[mostLightsOfVertices] != 0) {
        return {fog + 4 * shadows, 8 + finished(D3D11_NumberLightCombination(kinds) + 84 * shadows)};
    }
    const auto first = std::span(kinds).first(mostLightsOfVertices);
    // Light number 5 with fog 2 and shadows gives 2366 + 5 + 20 * 6 = 2491. This must precede the
    // loop below, which changes the kinds it numbers.
    const int vertex = 2366 + D3D11_NumberLightCombination(first) + 20 * (fog + 4 * shadows);
    for (int& kind : first) kind -= kind >= static_cast<int>(LightType::Spot);  // a spot counts as a point light
    return {vertex, 2542 + finished(D3D11_NumberLightCombination(first) + 10 * shadows)};
}

}  // namespace

int D3D11_NumberLightCombination(std::span<const int> kinds) {
    if (!std::ranges::is_sorted(kinds, std::greater())) return 0;
    int number = 0;
    for (int place = 0; place < std::ssize(kinds); ++place) {
        // Counts the earlier rows that agree up to this place and have only smaller kinds from here on.
        const int length = static_cast<int>(kinds.size()) - place;
        int rows = kinds[place] > 0;
        // Each step multiplies before it divides, which leaves no remainder. For {2, 1, 0} the
        // places add 4, 1 and 0, so the number is 5, after 000, 100, 110, 111 and 200.
        for (int kind = 1; kind < kinds[place]; ++kind) rows = rows * (length + kind) / kind;
        number += rows;
    }
    return number;
}

bool D3D11_SelectLit3DShaders() {
    if (!d3d11LitShaders.Unpack()) return false;
    const DrawSettings& settings = d3d11BackEnd.Setup().settings;
    // A draw without a texture samples the white graph, so the slots needn't depend on whether
    // there is one.
    if (!settings.texture) {
        win::ID3D11ShaderResourceView* const white = D3D11_ViewOf(FindSurface({.graph = GetWhiteGraph()}).texture);
        D3D11State_SetPSResources(0, {&white, 1});
    }
    D3D11_SetDrawAlphaConstant(settings.ignoreTextureAlpha);

    const Slots slots = FindSlots(settings);
    // The pixel shader is asked for only when the vertex shader exists, which lets the log tell
    // which one failed.
    auto* vertexShader = d3d11LitShaders.VertexShader(slots.vertex);
    auto* pixelShader = vertexShader ? d3d11LitShaders.PixelShader(slots.pixel) : nullptr;
    if (!pixelShader) {
        AddErrorLogFormatUtf16(u"D3D11_SelectLit3DShaders で%sシェーダーの作成に失敗しました",
                               vertexShader ? u"ピクセル" : u"頂点");
        return false;
    }
    D3D11State_SetVertexShader(vertexShader);
    D3D11State_ClearGeometryShader();
    D3D11State_SetPixelShader(pixelShader);
    return true;
}

void D3D11_UploadShadowMapParams() {
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        const ShadowTerms terms = ComputeShadowTerms(slot);
        auto& map = d3d11Constants.pixelShadow.Write().maps[slot];
        map.depthAdjustment = terms.depthAdjustment;
        map.gradation = terms.fadeWidth;
        std::ranges::copy(terms.shadedLights, map.shadowsLight);
    }
}

void D3D11_UploadShadowMapMatrices() {
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        // A slot without a matrix gets the identity, so none from an earlier map remains.
        d3d11Constants.vertexShadow.Write().shadowMaps[slot] =
            ComputeShadowTerms(slot).worldToMap.value_or(identityMatrix);
    }
}

void D3D11_BindShadowMaps(const DrawSettings& settings) {
    std::array<win::ID3D11ShaderResourceView*, shadowMapSlots> views;
    for (int slot = 0; slot < shadowMapSlots; ++slot) {
        views[slot] = D3D11_ViewOf(settings.shadowMaps[slot]);
        // The null view stays in the array and is bound below, which clears that texture slot; its
        // sampler is left alone.
        if (!views[slot]) continue;
        D3D11State_SetAddressUVW(TextureAddress::Clamp, firstShadowMapSlot + slot);
        D3D11State_SetSamplerFilter(win::D3D11_FILTER_MIN_MAG_MIP_LINEAR, firstShadowMapSlot + slot);
    }
    D3D11State_SetPSResources(firstShadowMapSlot, views);
}

int D3D11BackEnd::RefreshShadowMaps() {
    if (!D3D11Dev_Exists()) return -1;
    D3D11_UploadShadowMapParams();
    D3D11_UploadShadowMapMatrices();
    // Marked last, when parameters and matrices are both in place.
    MarkStateChanged();
    return 0;
}

}  // namespace qz
