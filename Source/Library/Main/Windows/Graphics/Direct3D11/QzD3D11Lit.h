#pragma once

#include <span>

#include "QzD3D11Shaders.h"
#include "QzDrawSetup.h"

// The shaders for vertices with normals, and the shadow maps that they and the models look into.
namespace qz {

extern D3D11ShaderPack d3d11LitShaders;  // some 15 MB, so it is unpacked at the first draw that needs it

// Numbers a combination of lights: the index of `kinds` among all non-increasing sequences of its length, in
// lexicographic order. Kinds count from 0. Gives 0 for a sequence that increases anywhere.
int D3D11_NumberLightCombination(std::span<const int> kinds);

// Binds the vertex and pixel shader for the prepared draw and the lights that are on. False, with the reason in the
// log, when it can't.
bool D3D11_SelectLit3DShaders();

// Copy the front end's three shadow map slots into the constants.
void D3D11_UploadShadowMapParams();
void D3D11_UploadShadowMapMatrices();
void D3D11_BindShadowMaps(const DrawSettings& settings);  // as the textures 8 to 10

}  // namespace qz
