#pragma once

#include <array>

#include "QzColorFormat.h"
#include "QzD3D11Device.h"
#include "QzGraphicsTypes.h"

// What the device can do, and the formats that it keeps pixels and depths in.
namespace qz {

inline constexpr win::DXGI_FORMAT d3d11ScreenFormat = win::DXGI_FORMAT_R8G8B8A8_UNORM;

struct D3D11DepthFormat {
    win::DXGI_FORMAT texture{}, shaderView{}, depthView{};
};

struct D3D11TextureTableFormats {
    static constexpr int screenTargetCode = 49, maskCode = 50;

    std::array<win::DXGI_FORMAT, maskCode + 1> byCode{};  // the library's codes; DXGI_FORMAT_UNKNOWN: there is none
    std::array<D3D11DepthFormat, 3> depths;               // of 16, 24 and 32 bits

    const D3D11DepthFormat& Depth(int bits) const { return depths[bits <= 16 ? 0 : bits <= 24 ? 1 : 2]; }
};
extern D3D11TextureTableFormats d3d11Formats;  // written by QzD3D11Formats.cpp

// Makes the device and the main window's swap chain, then fills the table and logs it. 0, or -1 on failure.
int D3D11_SetupFormats();

DeviceAbilities D3D11_GetAbilities();

// From level 10_0 on, the first byte of a vertex's colour is blue; below, red.
inline bool D3D11_HasBgraVertexColors() { return d3d11.featureLevel >= win::D3D_FEATURE_LEVEL_10_0; }

// Null for formats of blocks, depths and vertices.
const ColorFormat* D3D11_GetDxgiColorFormat(win::DXGI_FORMAT format);

}  // namespace qz
