#pragma once

#include "QzD3D11Lighting.h"
#include "QzD3D11Shaders.h"
#include "QzModelTypes.h"

// The choice of the shaders that a list of a model is drawn with.
namespace qz {

extern D3D11ShaderPack d3d11ModelShaders;  // unpacked at the first draw of a model

// What the choice depends on, beside the material.
struct D3D11ModelScene {
    bool outline = false;
    int weightSets = 0;
    bool specialPass = false, intoShadowMap = false;
    bool lighting = false, prefersPixelLighting = false, shadows = false;
    std::array<int, d3d11LightCount> lights{};  // the LightType of each; 0: off
    FogMode fog = FogMode::None;
};

struct D3D11ModelSlots {
    int vertex, pixel;
    bool lightsPixels = false;
};
D3D11ModelSlots ModelD3D11_FindShaderSlots(const ModelMaterial& material, const D3D11ModelScene& scene);

// Binds the shaders and the input layout, and sets the alpha test. False when the list can't be drawn.
bool ModelD3D11_SetupShaders(const ModelMaterial& material, int weightSets, bool outline);

}  // namespace qz
