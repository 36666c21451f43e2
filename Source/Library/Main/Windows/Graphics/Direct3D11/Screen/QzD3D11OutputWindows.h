#pragma once

#include <map>

#include "QzD3D11Ptr.h"

// The windows that the device shows pictures in, each through a swap chain of its own. Each function returns 0, or -1
// on failure and for a slot without a window, unless it says otherwise.
namespace qz {

struct D3D11OutputWindow {
    win::HWND window = nullptr;
    bool isMainTarget = false;
    bool isFullScreen = false;      // its swap chain has the monitor to itself just now
    double scaleX = 1, scaleY = 1;  // of an extra window, on top of the main window's
    ComPtr<win::IDXGISwapChain> swapChain;
    ComPtr<win::IDXGIOutput> output;
    D3D11OwnedSurface backBuffer;
};

struct D3D11OutputWindows {
    std::map<int, D3D11OutputWindow> slots;  // slot 0 is the library's own window
    int current = 0;                         // the slot that presents go to
    win::DXGI_SAMPLE_DESC samples;           // of the back buffers and the screen's depth buffer

    D3D11OutputWindow* Find(int slot) {
        const auto found = slots.find(slot);
        return found == slots.end() ? nullptr : &found->second;
    }
};
extern D3D11OutputWindows d3d11Windows;  // written by QzD3D11OutputWindows.cpp

int D3D11_AddOutputWindow(win::HWND window, bool isMainTarget);  // gives its slot, also when it had one before
int D3D11_RemoveOutputWindow(win::HWND window, int slot = 0);    // `slot` counts only without a window
void D3D11_RemoveAllOutputWindows();

// A back buffer that was the render target is bound again afterwards.
int D3D11_ResizeOutputWindowBuffer(int slot, int width, int height);
int D3D11_RecreateOutputWindow(int slot);  // with a new swap chain, for the mode of the moment

// Takes the monitor for the library's window, or gives it back. Always 0.
int D3D11_SetFullScreenState(bool on);

}  // namespace qz
