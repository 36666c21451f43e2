#pragma once

#include <cstddef>

#include "com.h"

// Graphics cards, their monitors, and the buffers that a window shows: what "dxgi.dll" offers to Direct3D 11.
//
// A machine without a usable graphics card has no adapter. Tests make a method fail by its name, as
// "IDXGISwapChain::Present".
namespace win {

inline constexpr HRESULT DXGI_ERROR_INVALID_CALL = static_cast<HRESULT>(0x887A0001);
inline constexpr HRESULT DXGI_ERROR_NOT_FOUND = static_cast<HRESULT>(0x887A0002);
inline constexpr HRESULT DXGI_ERROR_UNSUPPORTED = static_cast<HRESULT>(0x887A0004);

// The ids are this layer's own.
inline constexpr GUID IID_IDXGIFactory{0x7D610001}, IID_IDXGIFactory1{0x7D610002}, IID_IDXGIFactory2{0x7D610003},
    IID_IDXGIFactory6{0x7D610004}, IID_IDXGIAdapter{0x7D610010}, IID_IDXGIAdapter1{0x7D610011},
    IID_IDXGIAdapter2{0x7D610012}, IID_IDXGIAdapter3{0x7D610013}, IID_IDXGIAdapter4{0x7D610014},
    IID_IDXGIOutput{0x7D610020}, IID_IDXGIOutput1{0x7D610021}, IID_IDXGIDevice1{0x7D610030};

// Channels are named from the lowest bits up.
enum DXGI_FORMAT : UINT {
    DXGI_FORMAT_UNKNOWN = 0,
    DXGI_FORMAT_R32G32B32A32_FLOAT = 2,
    DXGI_FORMAT_R32G32B32_FLOAT = 6,  // only in vertices
    DXGI_FORMAT_R16G16B16A16_FLOAT = 10,
    DXGI_FORMAT_R16G16B16A16_UNORM = 11,
    DXGI_FORMAT_R32G32_FLOAT = 16,
    DXGI_FORMAT_R8G8B8A8_UNORM = 28,
    DXGI_FORMAT_R8G8B8A8_UINT = 30,  // only in vertices
    DXGI_FORMAT_R16G16_FLOAT = 34,
    DXGI_FORMAT_R16G16_UNORM = 35,
    DXGI_FORMAT_R32_TYPELESS = 39,  // a depth texture
    DXGI_FORMAT_D32_FLOAT = 40,
    DXGI_FORMAT_R32_FLOAT = 41,
    DXGI_FORMAT_R32_UINT = 42,        // only for indices
    DXGI_FORMAT_R24G8_TYPELESS = 44,  // a depth texture
    DXGI_FORMAT_D24_UNORM_S8_UINT = 45,
    DXGI_FORMAT_R24_UNORM_X8_TYPELESS = 46,
    DXGI_FORMAT_R8G8_UNORM = 49,
    DXGI_FORMAT_R16_FLOAT = 54,
    DXGI_FORMAT_D16_UNORM = 55,
    DXGI_FORMAT_R16_UNORM = 56,
    DXGI_FORMAT_R16_UINT = 57,  // only for indices
    DXGI_FORMAT_R8_UNORM = 61,
    DXGI_FORMAT_BC1_UNORM = 71,
    DXGI_FORMAT_BC2_UNORM = 74,
    DXGI_FORMAT_BC3_UNORM = 77,
    DXGI_FORMAT_B5G6R5_UNORM = 85,
    DXGI_FORMAT_B5G5R5A1_UNORM = 86,
    DXGI_FORMAT_B8G8R8A8_UNORM = 87,
    DXGI_FORMAT_B8G8R8X8_UNORM = 88,
    DXGI_FORMAT_BC7_UNORM = 98,
    DXGI_FORMAT_BC7_UNORM_SRGB = 99,
    DXGI_FORMAT_B4G4R4A4_UNORM = 115,
};

struct DXGI_SAMPLE_DESC {
    UINT Count = 1, Quality = 0;
};

// Adapters and outputs

struct DXGI_OUTPUT_DESC {
    char16_t DeviceName[32] = {};
    RECT DesktopCoordinates;
    BOOL AttachedToDesktop = false;
    UINT Rotation = 0;
    HMONITOR Monitor = nullptr;
};

struct IDXGIOutput : IUnknown {
    virtual HRESULT GetDesc(DXGI_OUTPUT_DESC* description) = 0;
    // Returns at the next beat of a steady clock that runs at the monitor's refresh rate.
    virtual HRESULT WaitForVBlank() = 0;
};
struct IDXGIOutput1 : IDXGIOutput {};

struct DXGI_ADAPTER_DESC {
    char16_t Description[128] = {};
    size_t DedicatedVideoMemory = 0;  // in bytes; 0 when the driver doesn't tell
};

struct IDXGIAdapter : IUnknown {
    // DXGI_ERROR_NOT_FOUND behind the last output.
    virtual HRESULT EnumOutputs(UINT index, IDXGIOutput** output) = 0;
    virtual HRESULT GetDesc(DXGI_ADAPTER_DESC* description) = 0;
};
struct IDXGIAdapter1 : IDXGIAdapter {};
struct IDXGIAdapter2 : IDXGIAdapter1 {};
struct IDXGIAdapter3 : IDXGIAdapter2 {};
struct IDXGIAdapter4 : IDXGIAdapter3 {};

// Asked of an ID3D11Device.
struct IDXGIDevice1 : IUnknown {
    // With 1, a present waits until the card has finished the one before.
    virtual HRESULT SetMaximumFrameLatency(UINT frames) = 0;
};

// Swap chains

inline constexpr UINT DXGI_USAGE_SHADER_INPUT = 0x10, DXGI_USAGE_RENDER_TARGET_OUTPUT = 0x20;
inline constexpr UINT DXGI_SCALING_STRETCH = 0, DXGI_SWAP_EFFECT_DISCARD = 0;
inline constexpr UINT DXGI_SWAP_CHAIN_FLAG_ALLOW_MODE_SWITCH = 2;

struct DXGI_RATIONAL {
    UINT Numerator = 0, Denominator = 1;
};

struct DXGI_MODE_DESC {
    UINT Width = 0, Height = 0;  // 0: as the window's client area
    DXGI_RATIONAL RefreshRate;
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    UINT ScanlineOrdering = 0, Scaling = 0;
};

struct DXGI_SWAP_CHAIN_DESC {
    DXGI_MODE_DESC BufferDesc;
    DXGI_SAMPLE_DESC SampleDesc;
    UINT BufferUsage = 0, BufferCount = 0;
    HWND OutputWindow = nullptr;
    BOOL Windowed = true;
    UINT SwapEffect = DXGI_SWAP_EFFECT_DISCARD, Flags = 0;
};

struct DXGI_SWAP_CHAIN_DESC1 {
    UINT Width = 0, Height = 0;
    DXGI_FORMAT Format = DXGI_FORMAT_UNKNOWN;
    BOOL Stereo = false;
    DXGI_SAMPLE_DESC SampleDesc;
    UINT BufferUsage = 0, BufferCount = 0;
    UINT Scaling = DXGI_SCALING_STRETCH, SwapEffect = DXGI_SWAP_EFFECT_DISCARD, AlphaMode = 0, Flags = 0;
};

struct DXGI_SWAP_CHAIN_FULLSCREEN_DESC {
    DXGI_RATIONAL RefreshRate;
    UINT ScanlineOrdering = 0, Scaling = 0;
    BOOL Windowed = true;
};

struct IDXGISwapChain : IUnknown {
    // Stretches the back buffer over the window's client area, after a vertical blank unless the interval is 0.
    virtual HRESULT Present(UINT syncInterval, UINT flags) = 0;
    // Buffer 0, the back buffer, as IID_ID3D11Texture2D.
    virtual HRESULT GetBuffer(UINT index, const GUID& interfaceId, void** surface) = 0;
    // On: the monitor gets its mode nearest to the back buffer's size, and the window covers it. Off: the monitor gets
    // its own mode back. Without an output it is the monitor that holds the window.
    virtual HRESULT SetFullscreenState(BOOL fullScreen, IDXGIOutput* output) = 0;
    virtual HRESULT GetDesc(DXGI_SWAP_CHAIN_DESC* description) = 0;
    // Fails, and keeps the back buffer, while the caller still holds that or a view of it.
    virtual HRESULT ResizeBuffers(UINT count, UINT width, UINT height, DXGI_FORMAT format, UINT flags) = 0;
    // The monitor that is nearest to the window.
    virtual HRESULT GetContainingOutput(IDXGIOutput** output) = 0;
};
struct IDXGISwapChain1 : IDXGISwapChain {};

// Factories

inline constexpr UINT DXGI_MWA_NO_WINDOW_CHANGES = 1, DXGI_MWA_NO_ALT_ENTER = 2;
inline constexpr UINT DXGI_GPU_PREFERENCE_HIGH_PERFORMANCE = 2;

struct IDXGIFactory : IUnknown {
    // DXGI_ERROR_NOT_FOUND behind the last adapter.
    virtual HRESULT EnumAdapters(UINT index, IDXGIAdapter** adapter) = 0;
    virtual HRESULT MakeWindowAssociation(HWND window, UINT flags) = 0;
    // Fails for a window that has a swap chain, and for one that was made while no graphics card was wanted.
    virtual HRESULT CreateSwapChain(IUnknown* device, const DXGI_SWAP_CHAIN_DESC* description,
                                    IDXGISwapChain** swapChain) = 0;
};
struct IDXGIFactory1 : IDXGIFactory {};
struct IDXGIFactory2 : IDXGIFactory1 {
    virtual HRESULT CreateSwapChainForHwnd(IUnknown* device, HWND window, const DXGI_SWAP_CHAIN_DESC1* description,
                                           const DXGI_SWAP_CHAIN_FULLSCREEN_DESC* fullScreen, IDXGIOutput* onlyOutput,
                                           IDXGISwapChain1** swapChain) = 0;
};
struct IDXGIFactory6 : IDXGIFactory2 {
    virtual HRESULT EnumAdapterByGpuPreference(UINT index, UINT preference, const GUID& interfaceId,
                                               void** adapter) = 0;
};

// The functions of "dxgi.dll".
HRESULT CreateDXGIFactory(const GUID& interfaceId, void** factory);
HRESULT CreateDXGIFactory1(const GUID& interfaceId, void** factory);
HRESULT CreateDXGIFactory2(UINT flags, const GUID& interfaceId, void** factory);

}  // namespace win
