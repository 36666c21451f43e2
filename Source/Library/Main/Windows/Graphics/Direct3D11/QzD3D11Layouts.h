#pragma once

#include "QzD3D11Shaders.h"
#include "QzDeviceVertices.h"

// The forms of vertices, and the input layouts that tell the device about them.
namespace qz {

struct D3D11VertexForm {
    win::UINT stride = 0;
    win::ID3D11VertexShader* shader = nullptr;  // of the base pack
    D3D11Ptr<win::ID3D11InputLayout> layout;
};
// Both are empty while the back end is down. The stretch copy's vertices have two sets of coordinates, or eight.
const D3D11VertexForm& D3D11_GetVertexForm(VertexType type);
const D3D11VertexForm& D3D11_GetCopyVertexForm(bool eightSets);

int D3D11_CreateBaseInputLayouts();   // 0, or -1 with the reason in the log
int D3D11_ReleaseBaseInputLayouts();  // -1 without a device

// The layout of a model's vertices, made at its first use against that vertex shader of the pack. `weightSets` is 0 to
// 2, each of four bones. Null on failure.
win::ID3D11InputLayout* D3D11_CreateModelInputLayout(bool hasBump, int weightSets, D3D11ShaderPack& pack, size_t slot);
void D3D11_ReleaseModelInputLayouts();

}  // namespace qz
