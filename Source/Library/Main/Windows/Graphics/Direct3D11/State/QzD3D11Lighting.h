#pragma once

#include "QzD3D11State.h"
#include "QzGraphicsLight.h"

// The part of the state cache that becomes constants of 3D drawing: matrices, lights, the material and fog. Its setters
// follow the rule of QzD3D11State.h.
namespace qz {

struct D3D11LightingState {
    bool lighting = true;
    std::array<LightParam, d3d11LightCount> lights;
    std::array<bool, d3d11LightCount> enabled{};
    ColorF globalAmbient;
    Material material;
    Matrix view = identityMatrix;

    bool fog = false;
    FogMode fogMode = FogMode::None;
    float fogStart = 0, fogEnd = 1, fogDensity = 1;

    bool transformsTextures = false;
};
extern D3D11LightingState d3d11Lighting;  // written by QzD3D11Lighting.cpp

void D3D11State_ResetLighting();  // all of it, and its constants

// These neither compare nor draw the batch.
int D3D11State_SetDrawAreaMatrix(const Matrix& matrix);
int D3D11State_SetProjectionMatrix(const Matrix& matrix);
int D3D11State_SetViewMatrix(const Matrix& matrix);
int D3D11State_SetWorldMatrix(const Matrix& matrix);

int D3D11State_SetModelScalar(float value);
int D3D11State_SetTextureTransform(bool used, const Matrix& matrix);

int D3D11State_SetLighting(bool enable);
int D3D11State_SetLight(int slot, const LightParam& light);
int D3D11State_SetLightEnable(int slot, bool enable);
int D3D11State_SetMaterial(const Material& material);
int D3D11State_SetSpecular(bool enable);
int D3D11State_SetUseVertexDiffuse(bool use);  // in place of the material's
int D3D11State_SetUseVertexSpecular(bool use);

int D3D11State_SetFogEnable(bool enable);
int D3D11State_SetFogMode(FogMode mode);
int D3D11State_SetFogColor(uint32_t color);  // 0xRRGGBB
int D3D11State_SetFogRange(float start, float end);
int D3D11State_SetFogDensity(float density);

// A volume that takes a colour to the same hue at full brightness, with red and blue exchanged.
int D3D11_CreateMaxBrightnessVolume();  // 0, or -1 with the reason in the log
void D3D11_ReleaseMaxBrightnessVolume();
win::ID3D11ShaderResourceView* D3D11_GetMaxBrightnessVolume();  // fills it at the first call; null when there is none

}  // namespace qz
