#pragma once

#include <array>
#include <optional>

#include "QzGraphicsTypes.h"
#include "QzMath.h"
#include "d3d9.h"

// Every change of a Direct3D 9 device's state goes through here. A setter does nothing for an unchanged value. Else it
// draws what waits in the batch, sends the value, and sees to it that the next draw prepares itself anew.
//
// Each returns 0, or -1 on failure. While there is no device, plain values are kept for the next one, and setters of
// objects fail.
namespace qz {

inline constexpr int d3d9SamplerCount = 16, d3d9VertexSamplerCount = 4, d3d9MostStages = 8;
inline constexpr int d3d9AllSamplers = -1;  // also for all stages

struct D3D9StateCache {
    // By the numbers of Direct3D; nothing for a state that was never set.
    template <size_t last>
    using Values = std::array<std::optional<win::DWORD>, last + 1>;
    Values<win::D3DRS_BLENDOPALPHA> render;
    std::array<Values<win::D3DSAMP_MAXANISOTROPY>, d3d9SamplerCount> samplers;
    std::array<Values<win::D3DTSS_RESULTARG>, d3d9MostStages> stages;
    std::array<Matrix, d3d9MostStages> textureMatrices;
    // What all samplers have, if they agree.
    std::optional<SamplingFilter> drawMode;
    std::optional<int> maximumAnisotropy;

    // The rest is lost with the device.
    bool isSceneOpen = false;
    std::array<win::IDirect3DSurface9*, renderTargetSlots> targets{};
    win::IDirect3DSurface9* depthBuffer = nullptr;
    RECT viewport, scissor;
    std::array<win::IDirect3DBaseTexture9*, d3d9SamplerCount> textures{};
    win::IDirect3DVertexShader9* vertexShader = nullptr;
    win::IDirect3DPixelShader9* pixelShader = nullptr;
    bool ownsVertexShader = false, ownsPixelShader = false;  // the back end has chosen it for an ordinary draw
    win::IDirect3DVertexDeclaration9* declaration = nullptr;
    win::DWORD vertexFormat = 0;  // 0 while a declaration counts
    win::IDirect3DVertexBuffer9* vertexBuffer = nullptr;
    int stride = 0;
    win::IDirect3DIndexBuffer9* indexBuffer = nullptr;
};
extern D3D9StateCache d3d9State;  // written by QzD3D9State.cpp

// Any state by its number. Stages that the device doesn't have are left out.
int D3D9State_SetRenderState(win::D3DRENDERSTATETYPE state, win::DWORD value);
int D3D9State_SetStageState(int stage, win::D3DTEXTURESTAGESTATETYPE state, win::DWORD value);

int D3D9State_SetCull(CullMode mode);
int D3D9State_SetFillMode(FillMode mode);
int D3D9State_SetShadeMode(bool gouraud);
int D3D9State_SetSpecular(bool on);
int D3D9State_SetDepthEnable(bool on);
int D3D9State_SetDepthWrite(bool on);
int D3D9State_SetDepthFunc(int function);
int D3D9State_SetDepthBias(int steps);  // of the screen's depths

// Samplers. A number that is neither a sampler's nor d3d9AllSamplers fails.
int D3D9State_SetDrawMode(SamplingFilter filter);  // the three filters of all of them
int D3D9State_SetSamplerFilter(int sampler, win::D3DSAMPLERSTATETYPE which, win::DWORD filter);
int D3D9State_SetMaxAnisotropy(int value, int sampler = d3d9AllSamplers);  // kept within what the device can do
int D3D9State_SetTextureAddressU(TextureAddress mode, int sampler);
int D3D9State_SetTextureAddressV(TextureAddress mode, int sampler);
int D3D9State_SetTextureAddressW(TextureAddress mode, int sampler);
int D3D9State_SetTextureAddressUVW(const TextureAddressUV& modes, int sampler);
int D3D9State_SetTextureAddress(TextureAddress mode, int sampler);  // in all three directions
int D3D9_SetTextureAddressUV(int sampler);                          // as the draw state says

int D3D9State_SetTexture(int sampler, win::IDirect3DBaseTexture9* texture);  // the first four for vertex shaders too
int D3D9State_ClearTextures(int firstSampler = 0);
int D3D9State_SetTextureTransform(bool used, const Matrix& matrix, int stage);  // "all" are the first four
int D3D9State_ResetTexCoordIndices();  // each stage takes the set of its number

// A change of slot 0 makes the viewport the whole target. A change of the viewport or the scissor ends an open scene.
int D3D9State_SetRenderTarget(win::IDirect3DSurface9* surface, int slot);
int D3D9State_SetDepthBuffer(win::IDirect3DSurface9* surface);
int D3D9State_SetViewportRect(const RECT& area);
int D3D9State_SetScissorRect(const RECT& area);
int D3D9_ApplyDrawArea(const RECT& area);  // both; an empty area fails

// Redirects drawing to the whole of another surface for as long as it lives.
class D3D9TargetDetour {
public:
    enum OtherSlots { alone, withOtherSlots };
    D3D9TargetDetour(win::IDirect3DSurface9* surface, OtherSlots others);
    ~D3D9TargetDetour();
    D3D9TargetDetour(const D3D9TargetDetour&) = delete;
    D3D9TargetDetour& operator=(const D3D9TargetDetour&) = delete;

private:
    const std::array<win::IDirect3DSurface9*, renderTargetSlots> targets_;
    const RECT viewport_;
};

// The next ordinary draw takes away a shader that isn't the back end's own.
int D3D9State_SetVertexShader(win::IDirect3DVertexShader9* shader, bool own = false);
int D3D9State_SetPixelShader(win::IDirect3DPixelShader9* shader, bool own = false);
int D3D9State_ClearVertexShader(bool keepOwn);  // and the declaration
int D3D9State_ClearPixelShader(bool keepOwn);

// Every draw names its vertices, so these four leave the batch alone.
int D3D9State_SetFVF(win::DWORD format);
int D3D9State_SetVertexDeclaration(win::IDirect3DVertexDeclaration9* declaration);
int D3D9State_SetVertexBuffer(win::IDirect3DVertexBuffer9* buffer, int stride);
int D3D9State_SetIndexBuffer(win::IDirect3DIndexBuffer9* buffer);

void D3D9_EnsureBeginScene();
void D3D9_EndSceneIfOpen();

// Unbind an object that is about to be released. In render target slot 0 the screen takes its place.
void D3D9State_ForgetTexture(win::IDirect3DBaseTexture9* texture);
void D3D9State_ForgetSurface(win::IDirect3DSurface9* surface);

void D3D9State_AdoptDevice();   // a new one, which draws on its back buffer
void D3D9State_ForgetDevice();  // the device is about to be released

int D3D9State_ApplyDefaults();      // resets the cache to the defaults and sends it to the device
int D3D9State_SetBaseState();       // what 2D draws count on
int D3D9State_ApplyAll();           // sends every plain value and constant again
int D3D9State_ApplyAfterRestore();  // the same, with the lights and the material

}  // namespace qz
