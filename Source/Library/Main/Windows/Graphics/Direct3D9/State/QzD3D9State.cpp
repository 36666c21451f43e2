#include "QzD3D9State.h"

#include <algorithm>
#include <bit>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Constants.h"
#include "QzLog.h"
#include "QzRect.h"

namespace qz {

using namespace win;

D3D9StateCache d3d9State;

namespace {

D3D9StateCache& cache = d3d9State;

constexpr int baseStages = 4;  // that ordinary draws use

constexpr std::pair<D3DRENDERSTATETYPE, DWORD> defaultRenderStates[] = {
    {D3DRS_CULLMODE, D3DCULL_NONE},
    {D3DRS_FILLMODE, D3DFILL_SOLID},
    {D3DRS_SHADEMODE, D3DSHADE_FLAT},
    {D3DRS_DITHERENABLE, false},
    {D3DRS_ZENABLE, D3DZB_TRUE},
    {D3DRS_ZWRITEENABLE, false},
    {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
    {D3DRS_DEPTHBIAS, 0},
    {D3DRS_SPECULARENABLE, true},
    {D3DRS_NORMALIZENORMALS, true},
    {D3DRS_AMBIENTMATERIALSOURCE, D3DMCS_MATERIAL},
};

// Stores a value, and sends it to the device when it has changed.
template <class Value, class Send>
int Change(Value& cached, const std::type_identity_t<Value>& value, Send send) {
    return d3d9BackEnd.ChangeState(cached, value) && D3D9Dev_Exists() ? D3D9_ResultOf(send(*d3d9.device)) : 0;
}

// The same for objects, which need their device.
template <class Object, class Send>
int Bind(Object*& cached, std::type_identity_t<Object>* object, Send send) {
    return D3D9Dev_Exists() ? Change(cached, object, send) : -1;
}

int CountStages() { return std::min<int>(d3d9.caps.MaxTextureBlendStages, d3d9MostStages); }

int SetSamplerState(int sampler, D3DSAMPLERSTATETYPE state, DWORD value) {
    if (sampler < d3d9AllSamplers || sampler >= d3d9SamplerCount) return -1;
    if (sampler != d3d9AllSamplers) {
        return Change(cache.samplers[sampler][state], value,
                      [&](IDirect3DDevice9& device) { return device.SetSamplerState(sampler, state, value); });
    }
    int result = 0;
    for (int each = 0; each < d3d9SamplerCount; ++each) result |= SetSamplerState(each, state, value);
    return result;
}

int SetStageTransform(int stage, bool used, const Matrix& matrix) {
    if (stage >= CountStages()) return 0;
    D3D9State_SetStageState(stage, D3DTSS_TEXTURETRANSFORMFLAGS, used ? D3DTTFF_COUNT3 : D3DTTFF_DISABLE);
    if (!used) return 0;
    return Change(cache.textureMatrices[stage], matrix, [&](IDirect3DDevice9& device) {
        const auto sent = std::bit_cast<D3DMATRIX>(matrix);
        return device.SetTransform(D3DTS_TEXTURE0 + stage, &sent);
    });
}

// Vertex shaders take texels as they are.
void SetUpVertexSamplers() {
    for (DWORD sampler = D3DVERTEXTEXTURESAMPLER0; sampler < D3DVERTEXTEXTURESAMPLER0 + d3d9VertexSamplerCount;
         ++sampler) {
        for (const auto address : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV, D3DSAMP_ADDRESSW}) {
            d3d9.device->SetSamplerState(sampler, address, D3DTADDRESS_CLAMP);
        }
        d3d9.device->SetSamplerState(sampler, D3DSAMP_MAGFILTER, D3DTEXF_POINT);
        d3d9.device->SetSamplerState(sampler, D3DSAMP_MINFILTER, D3DTEXF_POINT);
        d3d9.device->SetSamplerState(sampler, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
    }
}

// Calls `set` with the number and the value of each state that has one.
template <class State, class Values, class Set>
void ForEachSetState(const Values& values, Set set) {
    for (size_t state = 0; state < values.size(); ++state) {
        if (values[state]) set(static_cast<State>(state), *values[state]);
    }
}

}  // namespace

int D3D9State_SetRenderState(D3DRENDERSTATETYPE state, DWORD value) {
    return Change(cache.render[state], value,
                  [&](IDirect3DDevice9& device) { return device.SetRenderState(state, value); });
}

int D3D9State_SetStageState(int stage, D3DTEXTURESTAGESTATETYPE state, DWORD value) {
    if (stage < 0 || stage >= CountStages()) return 0;
    return Change(cache.stages[stage][state], value,
                  [&](IDirect3DDevice9& device) { return device.SetTextureStageState(stage, state, value); });
}

int D3D9State_SetCull(CullMode mode) {
    const bool clockwise = mode == CullMode::Clockwise;
    return D3D9State_SetRenderState(D3DRS_CULLMODE,
                                    mode == CullMode::None ? D3DCULL_NONE : (clockwise ? D3DCULL_CW : D3DCULL_CCW));
}

int D3D9State_SetFillMode(FillMode mode) { return D3D9State_SetRenderState(D3DRS_FILLMODE, static_cast<DWORD>(mode)); }

int D3D9State_SetShadeMode(bool gouraud) {
    return D3D9State_SetRenderState(D3DRS_SHADEMODE, gouraud ? D3DSHADE_GOURAUD : D3DSHADE_FLAT);
}

int D3D9State_SetSpecular(bool on) { return D3D9State_SetRenderState(D3DRS_SPECULARENABLE, on); }
int D3D9State_SetDepthEnable(bool on) { return D3D9State_SetRenderState(D3DRS_ZENABLE, on); }
int D3D9State_SetDepthWrite(bool on) { return D3D9State_SetRenderState(D3DRS_ZWRITEENABLE, on); }
int D3D9State_SetDepthFunc(int function) { return D3D9State_SetRenderState(D3DRS_ZFUNC, function); }

int D3D9State_SetDepthBias(int steps) {
    constexpr float stepsOfScreen = 1 << 16;
    return D3D9State_SetRenderState(D3DRS_DEPTHBIAS, std::bit_cast<DWORD>(steps / stepsOfScreen));
}

int D3D9State_SetDrawMode(SamplingFilter filter) {
    if (cache.drawMode == filter) return 0;
    if (filter < SamplingFilter::Nearest || filter > SamplingFilter::Anisotropic) return -1;
    const DWORD plain = filter == SamplingFilter::Nearest ? D3DTEXF_POINT : D3DTEXF_LINEAR;
    SetSamplerState(d3d9AllSamplers, D3DSAMP_MAGFILTER, plain);
    SetSamplerState(d3d9AllSamplers, D3DSAMP_MINFILTER,
                    filter == SamplingFilter::Anisotropic ? D3DTEXF_ANISOTROPIC : plain);
    SetSamplerState(d3d9AllSamplers, D3DSAMP_MIPFILTER, plain);
    cache.drawMode = filter;
    return 0;
}

int D3D9State_SetSamplerFilter(int sampler, D3DSAMPLERSTATETYPE which, DWORD filter) {
    if (which < D3DSAMP_MAGFILTER || which > D3DSAMP_MIPFILTER) return -1;
    const int result = SetSamplerState(sampler, which, filter);
    cache.drawMode.reset();
    return result;
}

int D3D9State_SetMaxAnisotropy(int value, int sampler) {
    value = std::max(1, std::min<int>(value, d3d9.caps.MaxAnisotropy));
    if (cache.maximumAnisotropy == value) return 0;
    const int result = SetSamplerState(sampler, D3DSAMP_MAXANISOTROPY, value);
    cache.maximumAnisotropy = sampler == d3d9AllSamplers ? std::optional(value) : std::nullopt;
    return result;
}

int D3D9State_SetTextureAddressU(TextureAddress mode, int sampler) {
    return SetSamplerState(sampler, D3DSAMP_ADDRESSU, static_cast<DWORD>(mode));
}

int D3D9State_SetTextureAddressV(TextureAddress mode, int sampler) {
    return SetSamplerState(sampler, D3DSAMP_ADDRESSV, static_cast<DWORD>(mode));
}

int D3D9State_SetTextureAddressW(TextureAddress mode, int sampler) {
    return SetSamplerState(sampler, D3DSAMP_ADDRESSW, static_cast<DWORD>(mode));
}

int D3D9State_SetTextureAddressUVW(const TextureAddressUV& modes, int sampler) {
    return D3D9State_SetTextureAddressU(modes.u, sampler) | D3D9State_SetTextureAddressV(modes.v, sampler) |
           D3D9State_SetTextureAddressW(modes.w, sampler);
}

int D3D9State_SetTextureAddress(TextureAddress mode, int sampler) {
    return D3D9State_SetTextureAddressUVW({mode, mode, mode}, sampler);
}

int D3D9_SetTextureAddressUV(int sampler) {
    for (int each = 0; each < d3d9SamplerCount; ++each) {
        if (sampler != d3d9AllSamplers && sampler != each) continue;
        D3D9State_SetTextureAddressUVW(drawState.textureAddress[each], each);
    }
    return 0;
}

int D3D9State_SetTexture(int sampler, IDirect3DBaseTexture9* texture) {
    if (sampler < 0 || sampler >= d3d9SamplerCount) return -1;
    return Bind(cache.textures[sampler], texture, [&](IDirect3DDevice9& device) {
        if (sampler < d3d9VertexSamplerCount) device.SetTexture(D3DVERTEXTEXTURESAMPLER0 + sampler, texture);
        return device.SetTexture(sampler, texture);
    });
}

int D3D9State_ClearTextures(int firstSampler) {
    for (int sampler = firstSampler; sampler < d3d9SamplerCount; ++sampler) {
        if (cache.textures[sampler]) D3D9State_SetTexture(sampler, nullptr);
    }
    return 0;
}

int D3D9State_SetTextureTransform(bool used, const Matrix& matrix, int stage) {
    if (stage >= 0) return SetStageTransform(stage, used, matrix);
    for (int each = 0; each < baseStages; ++each) SetStageTransform(each, used, matrix);
    return 0;
}

int D3D9State_ResetTexCoordIndices() {
    for (int stage = 0; stage < CountStages(); ++stage) D3D9State_SetStageState(stage, D3DTSS_TEXCOORDINDEX, stage);
    return 0;
}

int D3D9State_SetRenderTarget(IDirect3DSurface9* surface, int slot) {
    if (slot < 0 || slot >= renderTargetSlots || (slot == 0 && !surface)) return -1;
    if (!surface && !cache.targets[slot]) return 0;  // the device may not even have the slot
    return Bind(cache.targets[slot], surface, [&](IDirect3DDevice9& device) {
        if (slot == 0) cache.viewport = D3D9_GetSurfaceRect(*surface);
        return device.SetRenderTarget(slot, surface);
    });
}

int D3D9State_SetDepthBuffer(IDirect3DSurface9* surface) {
    return Bind(cache.depthBuffer, surface,
                [&](IDirect3DDevice9& device) { return device.SetDepthStencilSurface(surface); });
}

int D3D9State_SetViewportRect(const RECT& area) {
    if (!D3D9Dev_Exists()) return -1;
    const RECT before = cache.viewport;
    if (!d3d9BackEnd.ChangeState(cache.viewport, area)) return 0;
    D3D9_EndSceneIfOpen();
    const D3DVIEWPORT9 viewport{static_cast<DWORD>(area.left), static_cast<DWORD>(area.top),
                                static_cast<DWORD>(Width(area)), static_cast<DWORD>(Height(area))};
    const HRESULT result = d3d9.device->SetViewport(&viewport);
    if (!FAILED(result)) return 0;
    cache.viewport = before;
    return AddErrorLogFormatUtf16(u"ビューポートのセットに失敗しました ErrorCode %x", result);
}

int D3D9State_SetScissorRect(const RECT& area) {
    if (!D3D9Dev_Exists()) return -1;
    return Change(cache.scissor, area, [&](IDirect3DDevice9& device) {
        D3D9_EndSceneIfOpen();
        return device.SetScissorRect(&area);
    });
}

int D3D9_ApplyDrawArea(const RECT& area) {
    return IsEmptyRect(area) || D3D9State_SetViewportRect(area) != 0 ? -1 : D3D9State_SetScissorRect(area);
}

D3D9TargetDetour::D3D9TargetDetour(IDirect3DSurface9* surface, OtherSlots others)
    : targets_(cache.targets), viewport_(cache.viewport) {
    for (int slot = 1; others == alone && slot < renderTargetSlots; ++slot) D3D9State_SetRenderTarget(nullptr, slot);
    D3D9State_SetRenderTarget(surface, 0);
    D3D9State_SetViewportRect(D3D9_GetSurfaceRect(*surface));
}

D3D9TargetDetour::~D3D9TargetDetour() {
    if (cache.targets != targets_) D3D9State_ClearTextures();  // one of them may be a target again
    for (int slot = 0; slot < renderTargetSlots; ++slot) D3D9State_SetRenderTarget(targets_[slot], slot);
    D3D9State_SetViewportRect(viewport_);
}

int D3D9State_SetVertexShader(IDirect3DVertexShader9* shader, bool own) {
    cache.ownsVertexShader = own;
    return Bind(cache.vertexShader, shader, [&](IDirect3DDevice9& device) { return device.SetVertexShader(shader); });
}

int D3D9State_SetPixelShader(IDirect3DPixelShader9* shader, bool own) {
    cache.ownsPixelShader = own;
    return Bind(cache.pixelShader, shader, [&](IDirect3DDevice9& device) { return device.SetPixelShader(shader); });
}

int D3D9State_ClearVertexShader(bool keepOwn) {
    if (keepOwn && cache.ownsVertexShader) return 0;
    if (cache.declaration) D3D9State_SetVertexDeclaration(nullptr);
    return cache.vertexShader ? D3D9State_SetVertexShader(nullptr) : 0;
}

int D3D9State_ClearPixelShader(bool keepOwn) {
    return cache.pixelShader && !(keepOwn && cache.ownsPixelShader) ? D3D9State_SetPixelShader(nullptr) : 0;
}

int D3D9State_SetFVF(DWORD format) {
    if (!D3D9Dev_Exists()) return -1;
    if (cache.declaration) D3D9State_SetVertexDeclaration(nullptr);
    if (std::exchange(cache.vertexFormat, format) == format || format == 0) return 0;
    return D3D9_ResultOf(d3d9.device->SetFVF(format));
}

int D3D9State_SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) {
    if (!D3D9Dev_Exists()) return -1;
    cache.vertexFormat = 0;
    if (std::exchange(cache.declaration, declaration) == declaration) return 0;
    return D3D9_ResultOf(d3d9.device->SetVertexDeclaration(declaration));
}

int D3D9State_SetVertexBuffer(IDirect3DVertexBuffer9* buffer, int stride) {
    if (!D3D9Dev_Exists()) return -1;
    if (cache.vertexBuffer == buffer && cache.stride == stride) return 0;
    cache.vertexBuffer = buffer;
    cache.stride = stride;
    return D3D9_ResultOf(d3d9.device->SetStreamSource(0, buffer, 0, stride));
}

int D3D9State_SetIndexBuffer(IDirect3DIndexBuffer9* buffer) {
    if (!D3D9Dev_Exists()) return -1;
    return std::exchange(cache.indexBuffer, buffer) == buffer ? 0 : D3D9_ResultOf(d3d9.device->SetIndices(buffer));
}

void D3D9_EnsureBeginScene() {
    if (D3D9Dev_Exists() && !std::exchange(cache.isSceneOpen, true)) d3d9.device->BeginScene();
}

void D3D9_EndSceneIfOpen() {
    if (std::exchange(cache.isSceneOpen, false)) d3d9.device->EndScene();
}

void D3D9State_ForgetTexture(IDirect3DBaseTexture9* texture) {
    for (int sampler = 0; texture && sampler < d3d9SamplerCount; ++sampler) {
        if (cache.textures[sampler] == texture) D3D9State_SetTexture(sampler, nullptr);
    }
}

void D3D9State_ForgetSurface(IDirect3DSurface9* surface) {
    if (!surface) return;
    if (cache.depthBuffer == surface) D3D9State_SetDepthBuffer(nullptr);
    for (int slot = 0; slot < renderTargetSlots; ++slot) {
        if (cache.targets[slot] == surface)
            D3D9State_SetRenderTarget(slot == 0 ? D3D9_GetScreenSurface() : nullptr, slot);
    }
}

void D3D9State_AdoptDevice() {
    cache.targets[0] = d3d9.backBuffer;
    cache.viewport = D3D9_GetSurfaceRect(*d3d9.backBuffer);
}

void D3D9State_ForgetDevice() {
    D3D9_EndSceneIfOpen();
    D3D9StateCache kept;
    kept.render = cache.render;
    kept.samplers = cache.samplers;
    kept.stages = cache.stages;
    kept.textureMatrices = cache.textureMatrices;
    cache = kept;
}

int D3D9State_ApplyDefaults() {
    if (!D3D9Dev_Exists()) return -1;
    cache.render = {};
    cache.samplers = {};
    cache.stages = {};
    cache.textureMatrices = {};
    cache.drawMode.reset();
    cache.maximumAnisotropy.reset();
    for (const auto& [state, value] : defaultRenderStates) D3D9State_SetRenderState(state, value);
    D3D9State_SetDrawMode(drawState.filter);
    D3D9State_SetMaxAnisotropy(1);
    D3D9_SetTextureAddressUV(d3d9AllSamplers);
    D3D9State_ResetLights();
    D3D9_SetAddColor();
    return D3D9State_ApplyAll();
}

int D3D9State_SetBaseState() {
    if (!D3D9Dev_Exists()) return -1;
    for (int stage = 0; const DWORD set : {0, 1, 1, 0}) {
        if (D3D9_Can(D3DPMISCCAPS_TSSARGTEMP)) D3D9State_SetStageState(stage, D3DTSS_RESULTARG, D3DTA_CURRENT);
        D3D9State_SetStageState(stage++, D3DTSS_TEXCOORDINDEX, set);
    }
    D3D9State_SetCull(CullMode::None);
    D3D9State_SetRenderState(D3DRS_DITHERENABLE, false);
    D3D9_SetNumberConstants();
    D3D9State_ClearVertexShader(false);
    D3D9State_ClearPixelShader(false);
    D3D9State_SetVertexBuffer(nullptr, 0);
    return D3D9State_SetIndexBuffer(nullptr);
}

int D3D9State_ApplyAll() {
    if (!D3D9Dev_Exists()) return -1;
    d3d9BackEnd.FlushDrawBatch();
    const bool wasReapplying = std::exchange(d3d9BackEnd.reapplying, true);
    ForEachSetState<D3DRENDERSTATETYPE>(cache.render, D3D9State_SetRenderState);
    for (int sampler = 0; sampler < d3d9SamplerCount; ++sampler) {
        ForEachSetState<D3DSAMPLERSTATETYPE>(cache.samplers[sampler],
                                             [&](auto state, DWORD value) { SetSamplerState(sampler, state, value); });
    }
    for (int stage = 0; stage < CountStages(); ++stage) {
        ForEachSetState<D3DTEXTURESTAGESTATETYPE>(
            cache.stages[stage], [&](auto state, DWORD value) { D3D9State_SetStageState(stage, state, value); });
        // Sent whether it is used or not, so that the cache tells the truth.
        const auto matrix = std::bit_cast<D3DMATRIX>(cache.textureMatrices[stage]);
        d3d9.device->SetTransform(D3DTS_TEXTURE0 + stage, &matrix);
    }
    d3d9BackEnd.reapplying = wasReapplying;
    SetUpVertexSamplers();
    D3D9State_SetBaseState();
    D3D9_ResendShaderConstants(d3d9Constants);
    return 0;
}

int D3D9State_ApplyAfterRestore() {
    if (D3D9State_ApplyAll() != 0) return -1;
    D3D9State_ResendLights();
    return 0;
}

}  // namespace qz
