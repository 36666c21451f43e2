/*
 * Shows a single back buffer in a window or on a full screen. MakeSwapChain gets a presenter for
 * the window, then the back buffer, then full screen if wanted, and hands out the chain only when
 * all of that has worked. The methods of the chain can therefore rely on both the presenter and
 * the back buffer. The stored description follows each change of size, format and mode, so GetDesc
 * tells the present state.
 */
#include "dxgi_swap_chain.h"

#include "d3d11_resources.h"
#include "dxgi_adapters.h"
#include "gpu_window.h"

namespace win::d3d11 {

namespace {

class SwapChain final : public Object<IDXGISwapChain1> {
public:
    SwapChain(const DXGI_SWAP_CHAIN_DESC& description, std::unique_ptr<gpu::Presenter> presenter)
        : description_(description), presenter_(std::move(presenter)) {}

    // A zero width or height is taken from the window, each on its own: with a client area of 800
    // by 600, a request for 0 by 720 gives 800 by 720. An unknown format keeps the current one.
    bool MakeBackBuffer(UINT width, UINT height, DXGI_FORMAT format) {
        const RECT client = presenter_->ClientArea();
        const D3D11_TEXTURE2D_DESC wanted = {
            .Width = width ? width : static_cast<UINT>(client.right),
            .Height = height ? height : static_cast<UINT>(client.bottom),
            .Format = format != DXGI_FORMAT_UNKNOWN ? format : description_.BufferDesc.Format,
            .SampleDesc = description_.SampleDesc,
            .BindFlags = D3D11_BIND_RENDER_TARGET |
                         (description_.BufferUsage & DXGI_USAGE_SHADER_INPUT ? D3D11_BIND_SHADER_RESOURCE : 0),
        };
        auto made = Texture2D::Create(wanted, nullptr);
        // The members change only after the new texture exists, so a failure leaves the old buffer
        // and its description as they were.
        if (!made) return false;
        backBuffer_ = std::move(made);
        description_.BufferDesc.Width = wanted.Width;
        description_.BufferDesc.Height = wanted.Height;
        description_.BufferDesc.Format = wanted.Format;
        return true;
    }

    bool EnterFullScreen(IDXGIOutput* output) {
        DXGI_OUTPUT_DESC chosen;
        if (output) output->GetDesc(&chosen);
        // The size of the screen mode comes from the back buffer, which must exist by now.
        const RECT all = backBuffer_->Area(0);
        const DXGI_RATIONAL rate = description_.BufferDesc.RefreshRate;
        // Whole hertz, rounded down: 60000/1001 gives 59. A denominator of zero gives 0 instead of
        // a division by zero.
        const auto frequency = static_cast<int>(rate.Denominator ? rate.Numerator / rate.Denominator : 0);
        return presenter_->EnterFullScreen({all.right, all.bottom}, frequency, chosen.Monitor);
    }

    HRESULT Present(UINT syncInterval, UINT) override {
        if (MustFail("IDXGISwapChain::Present")) return E_FAIL;
        // The whole buffer goes to the whole client area, whatever their sizes. Any interval above
        // zero counts just as waiting; 2 is no slower than 1.
        presenter_->Present(backBuffer_->SurfaceOf(0), backBuffer_->Area(0), presenter_->ClientArea(),
                            syncInterval > 0);
        return S_OK;
    }

    HRESULT GetBuffer(UINT index, const GUID& interfaceId, void** surface) override {
        *surface = nullptr;
        // Only buffer 0 can be had, even if BufferCount is higher.
        if (index > 0 || MustFail("IDXGISwapChain::GetBuffer")) return DXGI_ERROR_INVALID_CALL;
        return backBuffer_->QueryInterface(interfaceId, surface);
    }

    HRESULT SetFullscreenState(BOOL fullScreen, IDXGIOutput* output) override {
        // Full screen is tried only if the call isn't made to fail, and on failure this returns
        // before `Windowed` changes.
        if (MustFail("IDXGISwapChain::SetFullscreenState") || (fullScreen && !EnterFullScreen(output))) return E_FAIL;
        if (!fullScreen) presenter_->LeaveFullScreen();
        description_.Windowed = !fullScreen;
        return S_OK;
    }

    HRESULT GetDesc(DXGI_SWAP_CHAIN_DESC* description) override {
        *description = description_;
        return S_OK;
    }

    HRESULT ResizeBuffers(UINT count, UINT width, UINT height, DXGI_FORMAT format, UINT flags) override {
        // Release returns the count that is left, so this pair reads it without changing it. With
        // the chain's own reference alone it goes from 1 to 2 and back to 1; a program that still
        // holds the buffer makes it 2 or more.
        backBuffer_->AddRef();
        const bool isHeld = backBuffer_->Release() > 1;
        // The holder check must come before the new buffer is made. Otherwise a program could go
        // on drawing into an old buffer that is no longer shown.
        if (MustFail("IDXGISwapChain::ResizeBuffers") || isHeld || !MakeBackBuffer(width, height, format)) {
            return DXGI_ERROR_INVALID_CALL;
        }
        // A count of zero keeps the current one.
        if (count > 0) description_.BufferCount = count;
        description_.Flags = flags;
        return S_OK;
    }

    HRESULT GetContainingOutput(IDXGIOutput** output) override {
        return Create("IDXGISwapChain::GetContainingOutput", output, [&] { return MakeOutput(presenter_->Monitor()); });
    }

private:
    DXGI_SWAP_CHAIN_DESC description_;
    const std::unique_ptr<gpu::Presenter> presenter_;
    Reference<Texture2D> backBuffer_;
};

}  // namespace

Reference<IDXGISwapChain1> MakeSwapChain(const DXGI_SWAP_CHAIN_DESC& description, IDXGIOutput* output) {
    auto presenter = gpu::FindCard() ? gpu::Presenter::Create(description.OutputWindow) : nullptr;
    if (!presenter) return nullptr;
    auto chain = Make<SwapChain>(description, std::move(presenter));
    const DXGI_MODE_DESC& mode = description.BufferDesc;
    // The back buffer must come before full screen, which takes its size from it. On either
    // failure the local reference frees the chain, and the presenter with it.
    if (!chain->MakeBackBuffer(mode.Width, mode.Height, mode.Format)) return nullptr;
    if (!description.Windowed && !chain->EnterFullScreen(output)) return nullptr;
    return chain;
}

}  // namespace win::d3d11
