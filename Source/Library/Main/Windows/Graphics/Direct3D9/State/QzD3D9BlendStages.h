#pragma once

#include "QzD3D9StagePrograms.h"
#include "QzD3D9State.h"
#include "QzDrawSetup.h"

// How Direct3D 9 makes a pixel and blends it: with one of the back end's pixel shaders, or with the fixed stages. Each
// function that returns an int returns 0, or -1 without a device.
namespace qz {

inline constexpr int d3d9FirstShadowMapSampler = 8;

struct D3D9StageRecord {
    win::IDirect3DBaseTexture9* texture = nullptr;
    D3D9StageStep step = {};
    bool resultToTemp = false;  // on devices that have that register
};

struct D3D9BlendStageInfo {
    AlphaTest alphaTest = {};  // mode -1: off
    BlendRow blend = {};
    win::D3DCOLOR factor = 0xFFFFFFFF;
    int stageCount = 0;
    std::array<D3D9StageRecord, d3d9SamplerCount> stages = {};
};

// For an ordinary draw. With a blend graph the stages draw, whether shaders are allowed or not.
int D3D9_ApplyBlendStages(const DrawSettings& settings, bool allowShader);

// For any other draw; the next ordinary draw sets its own again. `texturesOnly` is for a caller with a pixel shader:
// the operations and the shader stay as they are.
int D3D9State_SetBlendStageInfo(const D3D9BlendStageInfo& info, bool texturesOnly);

}  // namespace qz
