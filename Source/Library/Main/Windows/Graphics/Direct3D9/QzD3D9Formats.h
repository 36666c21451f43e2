#pragma once

#include <array>

#include "QzColorFormat.h"
#include "d3d9types.h"

// The formats that a Direct3D 9 device keeps pixels and depths in.
namespace qz {

// A format for each of the library's indices; D3DFMT_UNKNOWN where the device has none.
struct D3D9FormatTable {
    static constexpr int targetWithAlpha = 37, shadowMap = 42, floatShadowMap = 43;
    static constexpr int screenTarget = 49, maskImage = 50, firstDepth = 51;

    std::array<win::D3DFORMAT, firstDepth + 3> byIndex{};

    win::D3DFORMAT Depth(int bits) const { return byIndex[firstDepth + (bits <= 16 ? 0 : bits <= 24 ? 1 : 2)]; }
};
extern D3D9FormatTable d3d9Formats;  // written by QzD3D9Formats.cpp

// Fills the table for the new device, and logs it. -1 when the device has no format for one kind of ordinary pictures.
int D3D9_ChooseFormats();

// Whether the device has textures of the format for a D3DUSAGE, or for plain pictures with 0.
bool D3D9_CheckTextureFormat(win::D3DFORMAT format, win::DWORD usage);
// 0 when depth buffers of the format go with the screen, else -1.
int D3D9_CheckDepthFormat(win::D3DFORMAT format);

// Null for formats of blocks and depths.
const ColorFormat* D3D9_GetFormatColorFormat(win::D3DFORMAT format);
// The same, and for formats of blocks too.
const ColorFormat* D3D9_GetTextureColorFormat(win::D3DFORMAT format);

}  // namespace qz
