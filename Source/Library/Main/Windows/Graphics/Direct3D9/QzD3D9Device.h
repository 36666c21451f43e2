#pragma once

#include "QzComPtr.h"
#include "QzTypes.h"
#include "d3d9.h"

// The Direct3D 9 device, and the library and the object that it comes from. Like all of this back end it belongs to the
// main thread. Each function that returns an int returns 0, or -1 on failure, unless it says otherwise.
namespace qz {

// Everything is null while the back end is down.
struct D3D9DeviceObjects {
    win::HMODULE module = nullptr;
    ComPtr<win::IDirect3D9> object;
    win::IDirect3D9Ex* objectEx = nullptr;  // `object`, when it was made as one
    ComPtr<win::IDirect3DDevice9> device;
    ComPtr<win::IDirect3DSwapChain9> swapChain;
    ComPtr<win::IDirect3DSurface9> backBuffer;
    win::D3DFORMAT screenFormat{};  // the back buffer's

    win::UINT adapter = 0;
    win::D3DCAPS9 adapterCaps;      // as the adapter reported them before there was a device
    win::D3DCAPS9 caps;             // the device's own
    bool hardwareVertices = false;  // the card processes them, with shaders of model 2 or better
};
extern D3D9DeviceObjects d3d9;  // written by QzD3D9Device.cpp

inline bool D3D9Obj_Exists() { return d3d9.object != nullptr; }
inline bool D3D9ObjEx_Exists() { return d3d9.objectEx != nullptr; }
inline bool D3D9Dev_Exists() { return d3d9.device != nullptr; }
inline int D3D9_ResultOf(win::HRESULT result) { return win::FAILED(result) ? -1 : 0; }

int D3D9_LoadDll();
int D3D9_FreeDll();

int D3D9Obj_Create();  // the Ex object, unless the program doesn't want it or its device has failed before
int D3D9Obj_Release();

// What D3D9Dev_Create gives when the Ex object can't make a device: the caller should try again, and gets a plain
// object then.
inline constexpr int d3d9TryPlainObject = -2;
// Makes the device for the screen's mode, and clears its back buffer. In a window the screen gets the desktop's depth.
int D3D9Dev_Create();
int D3D9Dev_ReleaseDevice();

void D3D9_StoreScreenColorBits(int bits);  // 16 or 32, for new software images too

// Lowers the count and the quality of samples to what targets of the format and a depth buffer can both have. When
// `strict`, it fails instead of lowering the count.
int D3D9Obj_FitMultiSample(win::D3DFORMAT format, int& samples, win::DWORD& quality, bool strict = false);

// Makes a plain texture, or a cube map whose edge is the width.
win::HRESULT D3D9Dev_CreateAnyTexture(bool isCubeMap, SIZE size, int levels, win::DWORD usage, win::D3DFORMAT format,
                                      win::DWORD pool, ComPtr<win::IDirect3DBaseTexture9>& texture);
RECT D3D9_GetSurfaceRect(win::IDirect3DSurface9& surface);

inline bool D3D9_Can(win::DWORD primitiveCapability) { return d3d9.caps.PrimitiveMiscCaps & primitiveCapability; }
int D3D9_QueryShaderModel();          // 300, 200 or 0: what both vertex and pixel shaders reach
SIZE D3D9_FitTextureSize(SIZE size);  // the smallest size that holds `size` and that the device takes for every use
SIZE D3D9_RoundUpToPowersOfTwo(SIZE size);  // a square, where the device takes only squares

}  // namespace qz
