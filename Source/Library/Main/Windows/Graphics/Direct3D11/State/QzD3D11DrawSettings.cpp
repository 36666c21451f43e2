/*
 * Translates the front end's draw settings into calls on the state cache. ApplyDefaultState puts
 * the cache into its starting state, ApplyDrawSetup brings it in line with one draw's setup, and
 * the small setters pass on transforms, fog, lights and material. Shader, blending and textures
 * are chosen together, because the pixel shader's index depends on the same settings.
 */
#include "QzD3D11Lighting.h"
#include "QzD3D11Lit.h"
#include "QzD3D11Screen.h"
#include "QzD3D11Shaders.h"
#include "QzD3D11Textures.h"

// From the front end's settings to the state cache.
namespace qz {

using namespace win;

namespace {

constexpr int clampedSamplers = 4;  // for draws that take no addressing from the settings

// Works out an index into the base pixel shaders. Without a texture there are two shaders for each
// blend kind, so kind 3 with the alpha test variant is shape + 7.
size_t FindPixelShader(const DrawSettings& settings) {
    const size_t kind = static_cast<size_t>(settings.blend.kind);
    const size_t test = D3D11_NeedsAlphaTestVariant(settings.alphaTest.mode != -1, settings.alphaTest.mode);
    if (!settings.texture) return d3d11BaseSlot::shape + 2 * kind + test;
    // Table 0 is for draws without a blend texture, so the blend graph kinds start at table 1.
    const size_t table = settings.blendTexture ? 1 + static_cast<size_t>(settings.blendGraphKind) : 0;
    // Each kind has eight variants, one for each mix of the three flags. Kind 3 in table 0 with
    // ignoreGraphColor and the alpha test variant gives graph + 24 + 4 + 1 = graph + 29.
    return d3d11BaseSlot::graph + 8 * (table * colorKindCount + kind) + 4 * settings.ignoreGraphColor +
           2 * settings.ignoreTextureAlpha + test;
}

void D3D11_SelectDrawShaderAndBlend(const DrawSettings& settings) {
    D3D11_SetDrawColorVariant(settings.ignoreGraphColor);
    const bool testsAlpha = settings.alphaTest.mode != -1;
    // A mode of -1 stands for no alpha test. It is passed on as a reference of -1 with the
    // `greater` comparison.
    D3D11State_SetAlphaTestRef(testsAlpha ? settings.alphaTest.reference : -1);
    D3D11State_SetAlphaTestFunc(testsAlpha ? settings.alphaTest.mode : comparison::greater);
    if (settings.blendTexture && settings.blendGraphKind == BlendGraphKind::Ratio) {
        // The ratio goes from 0..255 to 0..1, so 51 becomes 0.2. The wipe below scales its offset
        // in the same way but passes its gain on as it is. Other draws leave the factor colour as
        // it was.
        D3D11State_SetBlendFactorColor({1, 1, 1, settings.blendRatio / 255.0f});
    } else if (settings.blendTexture && settings.blendGraphKind == BlendGraphKind::Border) {
        D3D11State_SetBlendFactorColor({0, 0, static_cast<float>(settings.wipe.gain), settings.wipe.offset / 255.0f});
    }
    D3D11State_SetBlendState({settings.row, settings.customBlend, settings.keepDestinationAlpha});

    if (settings.texture) {
        // D3D11_ViewOf is called for the blend texture even when there is none. The span then
        // covers one view, and slot 1 is not set.
        ID3D11ShaderResourceView* const views[] = {D3D11_ViewOf(settings.texture), D3D11_ViewOf(settings.blendTexture)};
        D3D11State_SetPSResources(0, std::span(views, settings.blendTexture ? 2 : 1));
    }
    D3D11_BindShadowMaps(settings);
    D3D11State_SetPixelShader(d3d11BaseShaders.PixelShader(FindPixelShader(settings)), true);
}

void ApplyDepth(const DepthSettings& depth) {
    D3D11State_SetDepthEnable(depth.enabled);
    // Writing depth counts only together with the test. With depth off, the comparison and the
    // bias keep their last values, as nothing reads them until it is on again.
    D3D11State_SetDepthWrite(depth.enabled && depth.write);
    if (!depth.enabled) return;
    D3D11State_SetDepthFunc(depth.function);
    D3D11State_SetDepthBias(depth.bias);
}

void ApplyAddressing(bool fromSettings) {
    for (int sampler = 0; sampler < (fromSettings ? d3d11SamplerCount : clampedSamplers); ++sampler) {
        const TextureAddressUV wanted = fromSettings ? drawState.textureAddress[sampler] : TextureAddressUV();
        // With equal u and v the one mode is handed over for the sampler, and wanted.w is not
        // looked at.
        if (wanted.u == wanted.v) {
            D3D11State_SetAddressUVW(wanted.u, sampler);
        } else {
            D3D11State_SetAddress(wanted.u, wanted.v, wanted.w, sampler);
        }
    }
}

}  // namespace

// The descriptions are replaced directly in the cache, and the ApplyAll at the end hands them to
// the device. The constants' copies must exist by now, since resetting the lighting writes to
// them.
int D3D11BackEnd::ApplyDefaultState() {
    D3D11StateCache& state = d3d11State;
    state.rasterizer.description = {.CullMode = D3D11_CULL_NONE, .MultisampleEnable = true};
    state.depthStencil.description = {false, D3D11_DEPTH_WRITE_MASK_ZERO, D3D11_COMPARISON_LESS_EQUAL};
    state.blend.description = {};
    state.blendSetting = {};
    for (auto& sampler : state.samplers) sampler.description = {};
    // The sampler descriptions were just cleared, so the remembered filter and anisotropy no
    // longer describe them. Emptied, they cannot match the values set below, which are then
    // written for certain.
    state.drawMode.reset();
    state.anisotropy.reset();
    D3D11State_SetDrawMode(SamplingFilter::Nearest);
    D3D11State_SetAnisotropy(16, -1);
    D3D11State_ResetLighting();
    D3D11State_SetViewportRect({0, 0, screenSettings.width, screenSettings.height});
    D3D11_SetDrawColorVariant(false);
    D3D11_SetDrawAlphaConstant(false);
    D3D11_SetDrawFlagConstant(false);
    // The sub back buffer's target if there is one, or else the main window's back buffer.
    D3D11State_SetRenderTarget(D3D11_GetScreenSurface(), 0);
    D3D11State_SetTopology(D3D11_PRIMITIVE_TOPOLOGY_TRIANGLELIST);
    return D3D11State_ApplyAll();
}

// The descriptions and the copies of the constants have outlived the old device.
int D3D11BackEnd::ReapplyDeviceState() { return D3D11State_ApplyAll(); }

int D3D11BackEnd::ApplyDrawSetup(const DrawSetup& setup) {
    D3D11State_SetLighting(setup.lighting);
    D3D11State_SetUseVertexDiffuse(setup.vertexDiffuse);
    D3D11State_SetUseVertexSpecular(setup.vertexSpecular);
    D3D11State_SetSpecular(setup.specular);
    ApplyDepth(setup.depth);
    D3D11State_SetFillMode(setup.fill);
    D3D11State_SetFogEnable(setup.fog);
    D3D11State_SetDrawMode(setup.filter);
    D3D11State_SetAnisotropy(setup.maximumAnisotropy, -1);
    D3D11State_SetCull(setup.cull);
    ApplyAddressing(setup.addressing);
    // With keepDrawSettings the shader, blending, alpha test and textures stay as an earlier call
    // left them, while the rest of the setup still applies.
    if (!setup.keepDrawSettings) D3D11_SelectDrawShaderAndBlend(setup.settings);
    return 0;
}

int D3D11BackEnd::ApplyDrawArea(const RECT& area, const Matrix& areaMatrix) {
    // The bitwise or runs both calls whatever the first returns, and one -1 makes the whole result
    // -1. C++ does not fix which call comes first, so neither may depend on the other.
    return D3D11State_SetViewportRect(area) | D3D11State_SetDrawAreaMatrix(areaMatrix);
}

int D3D11BackEnd::SetAddColor() {
    const auto [red, green, blue] = drawState.addColor;
    return D3D11_SetAddColor(red, green, blue);
}

int D3D11BackEnd::SetFog() {
    const Fog& fog = drawState.fog;
    // As in ApplyDrawArea, a failure in one part does not keep the others from being set.
    return D3D11State_SetFogMode(fog.mode) | D3D11State_SetFogColor(fog.color) |
           D3D11State_SetFogRange(fog.start, fog.end) | D3D11State_SetFogDensity(fog.density);
}

int D3D11BackEnd::SetFogEnable(bool enable) { return D3D11State_SetFogEnable(enable); }
int D3D11BackEnd::ApplyProjection(const Matrix& projection) { return D3D11State_SetProjectionMatrix(projection); }
int D3D11BackEnd::SetWorldMatrix(const Matrix& matrix) { return D3D11State_SetWorldMatrix(matrix); }
int D3D11BackEnd::SetViewMatrix(const Matrix& matrix) { return D3D11State_SetViewMatrix(matrix); }
int D3D11BackEnd::SetMaterial(const Material& wanted) { return D3D11State_SetMaterial(wanted); }
int D3D11BackEnd::SetLight(int index, const LightParam& light) { return D3D11State_SetLight(index, light); }
int D3D11BackEnd::EnableLight(int index, bool enable) { return D3D11State_SetLightEnable(index, enable); }

// The last argument has no effect, because the constants hold a single texture transform.
int D3D11BackEnd::SetTextureMatrix(bool used, const Matrix& matrix, int) {
    return D3D11State_SetTextureTransform(used, matrix);
}

}  // namespace qz
