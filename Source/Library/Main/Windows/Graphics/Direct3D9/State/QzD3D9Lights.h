#pragma once

#include <array>
#include <optional>

#include "QzGraphicsLight.h"

// Matrices, lights, the material and fog on a Direct3D 9 device. Each goes both to the fixed pipeline and to the
// registers of the shaders. The setters follow the rules of QzD3D9State.h.
namespace qz {

inline constexpr int d3d9CachedLights = 256;

struct D3D9LightCache {
    struct Light {
        std::optional<LightParam> parameters;
        bool enabled = false;
    };
    std::array<Light, d3d9CachedLights> lights;
    Material material;
    ColorF ambient;
    Matrix view = identityMatrix;
    Fog fog;
    bool lighting = false;
    bool diffuseFromVertex = false, specularFromVertex = false;
};
extern D3D9LightCache d3d9Lights;  // written by QzD3D9Lights.cpp

int D3D9State_SetWorldMatrix(const Matrix& matrix);
int D3D9State_SetViewMatrix(const Matrix& matrix);
int D3D9_ApplyProjectionMatrix(const Matrix& matrix);

int D3D9State_SetLighting(bool on);
// Shaders see the first few lights. Those beyond the cache only go to the device, and are lost with it.
int D3D9State_SetLight(int index, const LightParam& light);
int D3D9State_SetLightEnable(int index, bool on);
int D3D9State_SetAmbient(uint32_t color);  // 0xAARRGGBB
int D3D9State_SetMaterial(const Material& wanted);
int D3D9State_SetDiffuseFromVertex(bool fromVertex);  // instead of from the material
int D3D9State_SetSpecularFromVertex(bool fromVertex);

int D3D9State_SetFogEnable(bool on);
int D3D9State_SetFogVertexMode(FogMode mode);
int D3D9State_SetFogColor(uint32_t color);
int D3D9State_SetFogStartEnd(float start, float end);
int D3D9State_SetFogDensity(float density);
int D3D9_SetFog(const Fog& fog);  // all of it but whether it is on

// For the shaders, from the maps in the draw state's slots.
int D3D9_SetShadowMapParams();
int D3D9_SetShadowMapMatrices();
int D3D9_RefreshShadowMapUse();  // both

void D3D9State_ResetLights();   // to the defaults, with the device's own material
void D3D9State_ResendLights();  // and the material, to a new device

}  // namespace qz
