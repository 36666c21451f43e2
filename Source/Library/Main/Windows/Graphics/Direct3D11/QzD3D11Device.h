#pragma once

#include "QzComPtr.h"
#include "QzTypes.h"
#include "d3d11.h"

// The Direct3D 11 device, and the libraries, the factory and the adapter that it comes from. Like all of this back end
// it belongs to the main thread. Each function that returns an int returns 0, or -1 on failure.
namespace qz {

// Everything is null while the back end is down.
struct D3D11DeviceObjects {
    win::HMODULE d3d11Module = nullptr, dxgiModule = nullptr;
    ComPtr<win::IDXGIFactory> factory;
    win::IDXGIFactory2* factory2 = nullptr;  // `factory`, when it was made as one
    ComPtr<win::IDXGIFactory6> factory6;
    ComPtr<win::IDXGIAdapter> adapter;
    ComPtr<win::ID3D11Device> device;
    ComPtr<win::ID3D11DeviceContext> context;
    ComPtr<win::ID3D11DeviceContext> deferredContext;  // nothing is drawn with it
    ComPtr<win::IDXGIDevice1> dxgiDevice;
    win::D3D_FEATURE_LEVEL featureLevel{};
    int adapterIndex = 0;  // outlives the device
};
extern D3D11DeviceObjects d3d11;  // written by QzD3D11Device.cpp

// Read when the device is made.
struct D3D11DeviceOptions {
    bool multithread = false;
    win::D3D_FEATURE_LEVEL minimumFeatureLevel{};  // 0: level 11_0, or 10_0 with `warp`
    bool warp = false;                             // the system's own renderer in place of an adapter
    bool bgraSupport = false;
    bool desktopComposition = true;
};
inline D3D11DeviceOptions d3d11Options;

inline bool D3D11Dev_Exists() { return d3d11.device != nullptr; }

int D3D11_LoadD3D11Dll();
int D3D11_LoadDxgiDll(bool logs);  // frees d3d11.dll too when it fails
int D3D11_FreeD3D11Dll();
int D3D11_FreeDxgiDll(bool logs);

int D3D11_CreateDxgiFactory(bool logs);  // of the newest kind that there is
int D3D11_ReleaseDxgiFactory();

int D3D11_OpenDevice();     // on the adapter that shows the main window
int D3D11_ReleaseDevice();  // and the factory

// Lowers `samples` to what targets of the format and the screen's depth buffer can both have. When `strict`, it fails
// instead of lowering their count.
int D3D11Dev_CheckMultiSampleParam(win::DXGI_FORMAT format, win::DXGI_SAMPLE_DESC& samples, bool strict = false);

// Ends the line of the log that announced a step, and returns `succeeded`.
bool D3D11_LogOutcome(bool succeeded);

}  // namespace qz
