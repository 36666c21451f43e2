/*
 * Keeps a swap chain, its monitor and a back buffer with views for each output window, under a
 * slot number in d3d11Windows. Adding a window builds the swap chain and then the buffer; removing
 * one unbinds the buffer before anything is released. Resizing and recreating share one path that
 * lets go of the buffer, changes the swap chain, fetches the buffer again and binds it where it
 * was bound as a target. Slot 0 is the one that full screen and the fallback of the current window
 * refer to.
 */
#include "QzD3D11OutputWindows.h"

#include <algorithm>

#include "QzD3D11Formats.h"
#include "QzD3D11State.h"
#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

namespace qz {

using namespace win;

D3D11OutputWindows d3d11Windows;

namespace {

constexpr int maximumWindows = 256;
constexpr UINT bufferCount = 2, usualRefreshRate = 60;

// The size that the window's buffers begin with.
SIZE ChooseBufferSize(const D3D11OutputWindow& output) {
    if (!output.isMainTarget) {
        RECT client, frame;
        WinApi().GetClientRect(output.window, &client);
        WinApi().GetWindowRect(output.window, &frame);
        AddLogFormatUtf16(u"[ウインドウモード %dx%d ( %d, %d )-( %d, %d ) Not Main Target]", Width(client),
                          Height(client), frame.left, frame.top, frame.right, frame.bottom);
        return {Width(client), Height(client)};
    }
    if (!output.isFullScreen) {
        const SIZE screen = GetScreenSizeSetting();
        const RECT& client = GetClientArea().onScreen;
        AddLogFormatUtf16(u"[ウインドウモード %dx%d ( %d, %d )-( %d, %d )]", screen.cx, screen.cy, client.left,
                          client.top, client.right, client.bottom);
        return screen;
    }
    // Must run before the mode is read below.
    ChooseFullScreenDisplayMode();
    const DisplayMode& mode = fullScreenSettings.mode;
    AddLogFormatUtf16(u"[フルスクリーンモード %dx%d]", mode.width, mode.height);
    return {mode.width, mode.height};
}

DXGI_SWAP_CHAIN_DESC DescribeSwapChain(const D3D11OutputWindow& output) {
    const SIZE size = ChooseBufferSize(output);
    // A reference, so the sample count settled here stays in d3d11Windows. Fewer than two samples,
    // or a level below 10_0, resets the request before the device's check.
    DXGI_SAMPLE_DESC& samples = d3d11Windows.samples;
    if (samples.Count < 2 || d3d11.featureLevel < D3D_FEATURE_LEVEL_10_0) samples = {};
    D3D11Dev_CheckMultiSampleParam(d3d11ScreenFormat, samples);
    // The rate is a fraction over 1; a setting of 0 or less gives 60/1.
    const UINT rate = screenSettings.refreshRate > 0 ? screenSettings.refreshRate : usualRefreshRate;
    return {.BufferDesc = {static_cast<UINT>(size.cx), static_cast<UINT>(size.cy), {rate, 1}, d3d11ScreenFormat},
            .SampleDesc = samples,
            .BufferUsage = DXGI_USAGE_SHADER_INPUT | DXGI_USAGE_RENDER_TARGET_OUTPUT,
            .BufferCount = bufferCount,
            .OutputWindow = output.window,
            .Windowed = !output.isFullScreen,
            .SwapEffect = DXGI_SWAP_EFFECT_DISCARD,
            .Flags = DXGI_SWAP_CHAIN_FLAG_ALLOW_MODE_SWITCH};
}

// The newer factory takes the same description in two halves.
HRESULT CreateSwapChainForWindow(const DXGI_SWAP_CHAIN_DESC& whole, IDXGISwapChain** swapChain) {
    const DXGI_MODE_DESC& mode = whole.BufferDesc;
    const DXGI_SWAP_CHAIN_DESC1 buffers{.Width = mode.Width,
                                        .Height = mode.Height,
                                        .Format = mode.Format,
                                        .SampleDesc = whole.SampleDesc,
                                        .BufferUsage = whole.BufferUsage,
                                        .BufferCount = whole.BufferCount,
                                        .SwapEffect = whole.SwapEffect,
                                        .Flags = whole.Flags};
    const DXGI_SWAP_CHAIN_FULLSCREEN_DESC fullScreen{.RefreshRate = mode.RefreshRate, .Windowed = whole.Windowed};
    // The call wants a pointer to the derived interface, so the result goes through a local one;
    // it stays null on failure, which the caller tests.
    IDXGISwapChain1* made = nullptr;
    const HRESULT result =
        d3d11.factory2->CreateSwapChainForHwnd(d3d11.device, whole.OutputWindow, &buffers, &fullScreen, nullptr, &made);
    *swapChain = made;
    return result;
}

void D3D11_ReleaseOutputWindowBuffer(D3D11OutputWindow& output) { output.backBuffer = {}; }

void ReleaseSwapChain(D3D11OutputWindow& output) {
    // DXGI demands that a swap chain leave full screen before its last reference goes. The flag is
    // cleared even when there is no swap chain.
    if (std::exchange(output.isFullScreen, false) && output.swapChain) {
        output.swapChain->SetFullscreenState(false, nullptr);
    }
    // The views and the texture belong to the swap chain's buffer, so they go first.
    D3D11_ReleaseOutputWindowBuffer(output);
    output.output.Reset();
    output.swapChain.Reset();
}

int D3D11_CreateSwapChain(D3D11OutputWindow& output) {
    const auto fail = [&](HRESULT result) {
        ReleaseSwapChain(output);
        return AddErrorLogFormatUtf16(u"失敗 エラーコード：0x%08x", result);
    };
    // Settled before the description, which reads it for the size and for Windowed. Windows other
    // than the main target never go full screen here.
    output.isFullScreen = output.isMainTarget && IsFittedFullScreen();
    const DXGI_SWAP_CHAIN_DESC description = DescribeSwapChain(output);
    const bool isNewer = d3d11.factory2 != nullptr;
    AddLogTextUtf16(isNewer ? u"IDXGISwapChain2 を作成します.... " : u"IDXGISwapChain を作成します.... ");
    HRESULT result = isNewer ? CreateSwapChainForWindow(description, output.swapChain.Receive())
                             : d3d11.factory->CreateSwapChain(d3d11.device, &description, output.swapChain.Receive());
    // The pointer decides, not the code, since DXGI can return a status other than S_OK along with
    // a swap chain.
    if (!output.swapChain) return fail(result);
    // Keeps DXGI from answering Alt+Enter and from watching the window's messages for mode
    // changes. It needs the swap chain to exist.
    d3d11.factory->MakeWindowAssociation(output.window, DXGI_MWA_NO_WINDOW_CHANGES | DXGI_MWA_NO_ALT_ENTER);
    D3D11_LogOutcome(true);
    AddLogFormatUtf16(u"%s の戻り値：0x%08x",
                      isNewer ? u"IDXGIFactory2->CreateSwapChainForHwnd" : u"IDXGIFactory->CreateSwapChain", result);

    AddLogTextUtf16(u"IDXGIOutput を取得します.... ");
    // Kept as the monitor that D3D11_SetFullScreenState later names. Without it the new swap chain
    // is given up as well.
    result = output.swapChain->GetContainingOutput(output.output.Receive());
    if (FAILED(result)) return fail(result);
    D3D11_LogOutcome(true);
    return 0;
}

// Stops at the first failure and leaves what it has made in backBuffer; D3D11_AddOutputWindow then
// removes the whole slot.
int D3D11_SetupOutputWindowBuffer(D3D11OutputWindow& output) {
    const auto fail = [](const char16_t* what) {
        return AddErrorLogFormatUtf16(u"スワップチェインのバッファの %sに失敗しました", what);
    };
    D3D11OwnedSurface& buffer = output.backBuffer;
    void* texture = nullptr;
    if (output.swapChain->GetBuffer(0, IID_ID3D11Texture2D, &texture) != S_OK) return fail(u"ID3D11Texture2D の取得");
    buffer.texture = D3D11Ptr(static_cast<ID3D11Texture2D*>(texture));
    if (!buffer.view.Create(buffer.texture, nullptr)) return fail(u"ID3D11ShaderResourceView の作成");
    if (!buffer.target.Create(buffer.texture, nullptr)) return fail(u"ID3D11RenderTargetView の作成");
    return 0;
}

// `change` runs while nothing holds the back buffer. Whatever it leaves of a swap chain gets its buffer again.
template <class Change>
int RenewBackBuffer(int slot, Change change) {
    D3D11OutputWindow* output = d3d11Windows.Find(slot);
    if (!output) return -1;
    // ResizeBuffers fails while any reference to a back buffer remains, so the bindings and our
    // own views go before `change`. A result of 0 or more is the target slot to bind again.
    const int targetSlot = D3D11State_UnbindTexture(output->backBuffer.texture);
    D3D11_ReleaseOutputWindowBuffer(*output);
    const int result = change(*output);
    // Runs even after a failed change: a swap chain that refused the new size still needs its
    // buffer to be drawn on. The failure itself is returned at the end.
    if (!output->swapChain || D3D11_SetupOutputWindowBuffer(*output) < 0) return -1;
    if (targetSlot >= 0) D3D11State_SetRenderTarget(output->backBuffer.Borrow(), targetSlot);
    return result;
}

int FindSlot(HWND window) {
    for (const auto& [slot, output] : d3d11Windows.slots) {
        if (output.window == window) return slot;
    }
    return -1;
}

}  // namespace

int D3D11_AddOutputWindow(HWND window, bool isMainTarget) {
    // A window that is already known keeps its slot, and `isMainTarget` is then ignored.
    if (const int slot = FindSlot(window); slot >= 0) return slot;
    if (!D3D11Dev_Exists() || d3d11Windows.slots.size() >= maximumWindows) return -1;
    // The lowest free number: with 0, 1 and 3 taken, the new window gets 2.
    int slot = 0;
    while (d3d11Windows.slots.contains(slot)) ++slot;
    // The entry exists before its swap chain does, so a failure below has to remove it again.
    D3D11OutputWindow& output = d3d11Windows.slots[slot];
    output.window = window;
    output.isMainTarget = isMainTarget;
    if (D3D11_CreateSwapChain(output) == 0 && D3D11_SetupOutputWindowBuffer(output) == 0) return slot;
    D3D11_RemoveOutputWindow(nullptr, slot);
    return -1;
}

int D3D11_RemoveOutputWindow(HWND window, int slot) {
    // A window, when given, overrides the slot; an unknown one becomes -1.
    if (window) slot = FindSlot(window);
    D3D11OutputWindow* output = d3d11Windows.Find(slot);
    if (!output) return -1;
    D3D11State_UnbindTexture(output->backBuffer.texture);
    ReleaseSwapChain(*output);
    d3d11Windows.slots.erase(slot);
    // The current window must not name an erased slot.
    if (d3d11Windows.current == slot) d3d11Windows.current = 0;
    return 0;
}

void D3D11_RemoveAllOutputWindows() {
    while (!d3d11Windows.slots.empty()) D3D11_RemoveOutputWindow(nullptr, d3d11Windows.slots.begin()->first);
}

int D3D11_ResizeOutputWindowBuffer(int slot, int width, int height) {
    // ResizeBuffers would read a 0 as "take the size of the client area", so such sizes are turned
    // away before anything is unbound.
    if (width < 1 || height < 1) return -1;
    return RenewBackBuffer(slot, [&](D3D11OutputWindow& output) {
        const bool isResized = output.swapChain && !FAILED(output.swapChain->ResizeBuffers(bufferCount, width, height,
                                                                                           d3d11ScreenFormat, 0));
        return isResized ? 0 : AddErrorLogTextUtf16(u"バックバッファのサイズ変更に失敗しました\n");
    });
}

// Full screen, size and samples are all decided anew from the present settings. If that fails, the
// slot stays without a swap chain and the result is -1.
int D3D11_RecreateOutputWindow(int slot) {
    return RenewBackBuffer(slot, [](D3D11OutputWindow& output) {
        ReleaseSwapChain(output);
        return D3D11_CreateSwapChain(output);
    });
}

int D3D11_SetFullScreenState(bool on) {
    D3D11OutputWindow* output = d3d11Windows.Find(0);
    // The exchange records the new state and compares the old one in a single step, so asking for
    // the present state does nothing.
    if (!output || !output->swapChain || on == std::exchange(output->isFullScreen, on)) return 0;
    // DXGI accepts a monitor only when entering full screen; on leaving it must be null.
    output->swapChain->SetFullscreenState(on, on ? output->output.Get() : nullptr);
    return 0;
}

}  // namespace qz
