#include "QzD3D11BackEnd.h"

#include "QzD3D11Draw.h"
#include "QzD3D11Formats.h"
#include "QzD3D11Layouts.h"
#include "QzD3D11Lighting.h"
#include "QzD3D11OutputWindows.h"
#include "QzD3D11Screen.h"
#include "QzD3D11StretchCopy.h"
#include "QzD3D11Targets.h"

// The start and the end of the back end.
namespace qz {

D3D11BackEnd d3d11BackEnd;

namespace {

bool D3D11_StartBackEnd() {
    if (D3D11_LoadD3D11Dll() < 0 || D3D11_LoadDxgiDll(true) < 0 || D3D11_SetupFormats() < 0 ||
        D3D11_CreateCommonVertexBuffer() < 0 || D3D11_CreateBaseShaders() < 0 ||
        D3D11_CreateShaderConstantBuffers() < 0 || D3D11_CreateBaseInputLayouts() < 0) {
        return false;
    }
    D3D11_CreateMaxBrightnessVolume();  // only models would miss it
    if (D3D11_InitStretchCopy() < 0 || D3D11_CreateDepthBuffer() < 0) return false;
    // Made later, it would copy the picture of the back buffer, and a multisampled one can't be copied.
    const bool needsSubBackBuffer = IsFittedFullScreen() || d3d11Windows.samples.Count > 1;
    return !needsSubBackBuffer || D3D11_SetupSubBackBuffer() == 0;
}

void D3D11_ReleaseAll() {
    D3D11_TermStretchCopy();
    D3D11State_ReleaseObjects();
    D3D11_ReleaseDrawBuffers();
    D3D11_ReleaseBaseInputLayouts();
    D3D11_ReleaseModelInputLayouts();
    D3D11_ReleaseBaseShaders();
    D3D11_ReleaseShaderConstantBuffers();
    D3D11_SetFullScreenState(false);
    D3D11_ReleaseStagingTexture();
    D3D11_ReleaseDepthBuffer();
    D3D11_ReleaseSubBackBuffer();
    D3D11_ReleaseMaxBrightnessVolume();
    D3D11_RemoveAllOutputWindows();
    D3D11_ReleaseDevice();
    D3D11_FreeD3D11Dll();
    D3D11_FreeDxgiDll(true);
    D3D11_DumpObjectCounts();
    d3d11State.bound = {};
}

}  // namespace

int D3D11BackEnd::Start() {
    if (D3D11_StartBackEnd()) {
        traits.redFirst = !D3D11_HasBgraVertexColors();
        return 0;
    }
    // Running graphics may try again, and then need the constants as they were.
    if (graphicsSystem.running) {
        ReleaseDevice();
    } else {
        End();
    }
    return -1;
}

int D3D11BackEnd::CompleteStartup() {
    D3D11State_ApplyAll();
    return ClearDrawTarget(nullptr);
}

void D3D11BackEnd::ReleaseDevice() { D3D11_ReleaseAll(); }

int D3D11BackEnd::End() {
    D3D11_ReleaseAll();
    D3D11_ReleaseShaderCode();
    D3D11_FreeShaderConstants();
    return 0;
}

DeviceAbilities D3D11BackEnd::Abilities() const { return D3D11_GetAbilities(); }

int D3D11BackEnd::QueryShaderModel() const {
    if (d3d11.featureLevel >= win::D3D_FEATURE_LEVEL_11_0) return 500;
    return d3d11.featureLevel >= win::D3D_FEATURE_LEVEL_10_0 ? 400 : 200;
}

bool D3D11BackEnd::SetFullScreenState(bool on) { return D3D11_SetFullScreenState(on) == 0; }

}  // namespace qz
