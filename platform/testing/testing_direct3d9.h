#pragma once

#include <vector>

#include "d3d9types.h"

// What tests may do to Direct3D 9, beside the switches and counts of testing_graphics.h, which hold for it too.
//
// FailCall knows "Direct3DCreate9", "Direct3DCreate9Ex", "IDirect3D9::CreateDevice" and "IDirect3D9Ex::CreateDeviceEx",
// and by names like "IDirect3DDevice9::CreateTexture" every method that creates, copies or presents. The locks are
// "IDirect3DSurface9::LockRect" (of textures too), "IDirect3DVolumeTexture9::LockBox" and "IDirect3DBuffer9::Lock".
namespace win::testing {

// Each makes the card a poorer one. The layer reports it so, and refuses what such a card would.
struct Direct3D9Switches {
    int shaderModel = 3;  // with 0 there are no shaders
    int stages = 8;
    bool tempRegister = true;
    bool blendOperations = true;
    bool separateAlphaBlend = true;
    bool linearStretch = true;
    bool onlyPowersOfTwo = false;  // as the sides of a texture
    bool onlySquares = false;
    std::vector<D3DFORMAT> hiddenFormats;
};
inline Direct3D9Switches direct3D9;

// Every device that exists is lost for good. Those made later work.
void LoseDirect3D9Devices();

}  // namespace win::testing
