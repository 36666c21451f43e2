/*
 * Gives programs the DXGI factory, through three exported functions that differ only in the name
 * under which they can be made to fail. The factory keeps no state: it passes requests for
 * adapters to MakeAdapter and those for swap chains to MakeSwapChain. Both ways to create a swap
 * chain end in the same older form of description.
 */
#include "dxgi.h"
#include "dxgi_adapters.h"
#include "dxgi_swap_chain.h"
#include "modules.h"
#include "user.h"

// The factory, which is the way to adapters and swap chains.
namespace win {

namespace d3d11 {
namespace {

class Factory final
    : public Object<IDXGIFactory6, IID_IDXGIFactory, IID_IDXGIFactory1, IID_IDXGIFactory2, IID_IDXGIFactory6> {
public:
    // A failure that was asked for looks like the end of the list, so a program that counts
    // adapters simply stops there.
    HRESULT EnumAdapters(UINT index, IDXGIAdapter** adapter) override {
        *adapter = MustFail("IDXGIFactory::EnumAdapters") ? nullptr : MakeAdapter(index).release();
        return *adapter ? S_OK : DXGI_ERROR_NOT_FOUND;
    }

    HRESULT EnumAdapterByGpuPreference(UINT index, UINT, const GUID& interfaceId, void** adapter) override {
        *adapter = nullptr;
        // The preference is ignored, and the order is that of EnumAdapters. The local reference
        // ends with this method; the caller's own comes from QueryInterface, so an adapter without
        // the wanted interface is freed again.
        const auto found = MustFail("IDXGIFactory6::EnumAdapterByGpuPreference") ? nullptr : MakeAdapter(index);
        return found ? found->QueryInterface(interfaceId, adapter) : DXGI_ERROR_NOT_FOUND;
    }

    // This layer never acts on Alt+Enter or on changes of the window, which is all that the flags can ask for.
    HRESULT MakeWindowAssociation(HWND window, UINT) override {
        return IsWindow(window) ? S_OK : DXGI_ERROR_INVALID_CALL;
    }

    HRESULT CreateSwapChain(IUnknown* device, const DXGI_SWAP_CHAIN_DESC* description,
                            IDXGISwapChain** swapChain) override {
        // The device is only checked for null and isn't passed on. No output is named either, as
        // this older call has no parameter for one.
        return Create("IDXGIFactory::CreateSwapChain", swapChain,
                      [&] { return device ? MakeSwapChain(*description, nullptr) : nullptr; });
    }

    HRESULT CreateSwapChainForHwnd(IUnknown* device, HWND window, const DXGI_SWAP_CHAIN_DESC1* buffers,
                                   const DXGI_SWAP_CHAIN_FULLSCREEN_DESC* fullScreen, IDXGIOutput* onlyOutput,
                                   IDXGISwapChain1** swapChain) override {
        const auto mode = fullScreen ? *fullScreen : DXGI_SWAP_CHAIN_FULLSCREEN_DESC{};
        // Joins the two newer structures into the single older one. Size, format and buffers come
        // from the first; refresh rate, scaling, scanline order and the choice of window or full
        // screen come from the second.
        const DXGI_SWAP_CHAIN_DESC description = {
            .BufferDesc = {buffers->Width, buffers->Height, mode.RefreshRate, buffers->Format, mode.ScanlineOrdering,
                           mode.Scaling},
            .SampleDesc = buffers->SampleDesc,
            .BufferUsage = buffers->BufferUsage,
            .BufferCount = buffers->BufferCount,
            .OutputWindow = window,
            .Windowed = mode.Windowed,
            .SwapEffect = buffers->SwapEffect,
            .Flags = buffers->Flags,
        };
        return Create("IDXGIFactory2::CreateSwapChainForHwnd", swapChain,
                      [&] { return device ? MakeSwapChain(description, onlyOutput) : nullptr; });
    }
};

HRESULT CreateFactory(const char* function, const GUID& interfaceId, void** factory) {
    *factory = nullptr;
    // The temporary reference lasts until the end of this statement, after QueryInterface has
    // taken one for the caller. If the interface is unknown, the factory is gone when this
    // returns, and the pointer was already set to null.
    return MustFail(function) ? E_FAIL : Make<Factory>()->QueryInterface(interfaceId, factory);
}

}  // namespace
}  // namespace d3d11

HRESULT CreateDXGIFactory(const GUID& interfaceId, void** factory) {
    return d3d11::CreateFactory("CreateDXGIFactory", interfaceId, factory);
}

HRESULT CreateDXGIFactory1(const GUID& interfaceId, void** factory) {
    return d3d11::CreateFactory("CreateDXGIFactory1", interfaceId, factory);
}

// The flags are ignored, so asking for a debug factory gives the usual one.
HRESULT CreateDXGIFactory2(UINT, const GUID& interfaceId, void** factory) {
    return d3d11::CreateFactory("CreateDXGIFactory2", interfaceId, factory);
}

static const Export exports[] = {
    {"CreateDXGIFactory", CreateDXGIFactory},
    {"CreateDXGIFactory1", CreateDXGIFactory1},
    {"CreateDXGIFactory2", CreateDXGIFactory2},
};
// Without `extern`, a constant at namespace level would be visible in this file only, and other
// files couldn't link to the table.
extern const ExportTable dxgiExports{"dxgi.dll", exports};

}  // namespace win
