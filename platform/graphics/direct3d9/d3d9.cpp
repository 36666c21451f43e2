/*
 * Is the entry to Direct3D 9: it answers questions about adapters, modes and formats, and opens
 * devices. Both exported functions make the same object, which differs only in a flag that is
 * handed on to each device. It is made only when a card is found, and its methods rely on that.
 * What a format can do is decided by Supports, while modes come from the desktop's monitors, with
 * the adapter number as index.
 */
#include "d3d9.h"

#include <algorithm>

#include "d3d9_abilities.h"
#include "d3d9_device.h"
#include "desktop.h"
#include "failures.h"
#include "modules.h"

namespace win {

namespace d3d9 {
namespace {

constexpr HRESULT Available(bool isAvailable) { return isAvailable ? D3D_OK : D3DERR_NOTAVAILABLE; }

// The card is there also where the desktop has no monitor.
bool IsAdapter(UINT adapter) { return adapter == 0 || adapter < Monitors().size(); }

// Any depth other than 16 bits counts as X8R8G8B8, also that of an empty mode.
D3DFORMAT FormatOf(const DEVMODEW& mode) { return mode.dmBitsPerPel == 16 ? D3DFMT_R5G6B5 : D3DFMT_X8R8G8B8; }

class Direct3D final : public Object<IDirect3D9Ex> {
public:
    explicit Direct3D(bool isEx) : isEx_(isEx) {}

    HRESULT GetAdapterIdentifier(UINT adapter, DWORD, D3DADAPTER_IDENTIFIER9* identifier) override {
        *identifier = {.Driver = "OpenGL"};
        // The card needs no null check, since MakeDirect3D makes no object without one. The name
        // is cut to leave room for the final zero.
        gpu::FindCard()->name.copy(identifier->Description, sizeof identifier->Description - 1);
        return Checked(IsAdapter(adapter));
    }

    HMONITOR GetAdapterMonitor(UINT adapter) override {
        // Null for adapter 0 when there is no monitor, although IsAdapter accepts that number.
        // Callers have to allow for it.
        return adapter < Monitors().size() ? Monitors()[adapter].get() : nullptr;
    }

    UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) override {
        const Monitor* monitor = GetAdapterMonitor(adapter);
        if (!monitor || !Supports(format, D3DUSAGE_RENDERTARGET)) return 0;
        // FormatOf yields just two formats, so for others the count is zero, even if the card can
        // draw to them: A8R8G8B8 has no modes, X8R8G8B8 may have many.
        return std::ranges::count(monitor->modes, format, FormatOf);
    }

    HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) override {
        const Monitor* monitor = GetAdapterMonitor(adapter);
        // Adapter 0 without a monitor gets an empty mode and still succeeds.
        const DEVMODEW now = monitor ? monitor->Mode() : DEVMODEW();
        *mode = {now.dmPelsWidth, now.dmPelsHeight, now.dmDisplayFrequency, FormatOf(now)};
        return Checked(IsAdapter(adapter));
    }

    HRESULT GetDeviceCaps(UINT adapter, DWORD, D3DCAPS9* capabilities) override {
        *capabilities = Capabilities();
        return Checked(IsAdapter(adapter));
    }

    HRESULT CheckDeviceFormat(UINT adapter, DWORD, D3DFORMAT, DWORD usage, DWORD, D3DFORMAT format) override {
        // Device type, adapter format and kind of resource are ignored; format and usage alone
        // decide.
        return Available(IsAdapter(adapter) && Supports(format, usage));
    }

    HRESULT CheckDepthStencilMatch(UINT adapter, DWORD, D3DFORMAT, D3DFORMAT targetFormat,
                                   D3DFORMAT depthFormat) override {
        // Each format is checked on its own, so every supported target goes with every supported
        // depth format.
        return Available(IsAdapter(adapter) && Supports(targetFormat, D3DUSAGE_RENDERTARGET) &&
                         Supports(depthFormat, D3DUSAGE_DEPTHSTENCIL));
    }

    HRESULT CheckDeviceMultiSampleType(UINT adapter, DWORD, D3DFORMAT format, BOOL, DWORD samples,
                                       DWORD* qualityLevels) override {
        // The caller doesn't say whether the format is for colours or depth, and Supports refuses
        // a format under the wrong usage, so both are tried. D3DFMT_D24X8 fails the first and can
        // pass the second.
        const bool isAvailable = IsAdapter(adapter) && (Supports(format, D3DUSAGE_RENDERTARGET, samples) ||
                                                        Supports(format, D3DUSAGE_DEPTHSTENCIL, samples));
        // The pointer may be null. There is one quality level where the samples are available,
        // else none.
        if (qualityLevels) *qualityLevels = isAvailable ? 1 : 0;
        return Available(isAvailable);
    }

    HRESULT CreateDevice(UINT adapter, DWORD, HWND focusWindow, DWORD, D3DPRESENT_PARAMETERS* parameters,
                         IDirect3DDevice9** device) override {
        return Give(Open("IDirect3D9::CreateDevice", adapter, focusWindow, *parameters), device, D3DERR_NOTAVAILABLE);
    }

    HRESULT CreateDeviceEx(UINT adapter, DWORD, HWND focusWindow, DWORD, D3DPRESENT_PARAMETERS* parameters,
                           D3DDISPLAYMODEEX*, IDirect3DDevice9Ex** device) override {
        return Give(Open("IDirect3D9Ex::CreateDeviceEx", adapter, focusWindow, *parameters), device,
                    D3DERR_NOTAVAILABLE);
    }

private:
    Reference<IDirect3DDevice9Ex> Open(const char* method, UINT adapter, HWND focusWindow,
                                       const D3DPRESENT_PARAMETERS& parameters) {
        if (MustFail(method) || !IsAdapter(adapter)) return nullptr;
        // The window in the parameters goes before the focus window, which serves only when the
        // former is null.
        const HWND window = parameters.hDeviceWindow ? parameters.hDeviceWindow : focusWindow;
        // The monitor is null here when adapter 0 has none.
        return MakeDevice(window, GetAdapterMonitor(adapter), parameters, isEx_);
    }

    const bool isEx_;
};

// Null if the call is made to fail or there is no card. The methods that use the card unchecked
// depend on this.
Reference<Direct3D> MakeDirect3D(const char* function, bool isEx) {
    return Reference<Direct3D>(!MustFail(function) && gpu::FindCard() ? new Direct3D(isEx) : nullptr);
}

}  // namespace
}  // namespace d3d9

// `release` hands the reference to the caller, who must release the object.
IDirect3D9* Direct3DCreate9(UINT) { return d3d9::MakeDirect3D("Direct3DCreate9", false).release(); }

HRESULT Direct3DCreate9Ex(UINT, IDirect3D9Ex** direct3D) {
    return d3d9::Give(d3d9::MakeDirect3D("Direct3DCreate9Ex", true), direct3D, D3DERR_NOTAVAILABLE);
}

static const Export exports[] = {{"Direct3DCreate9", Direct3DCreate9}, {"Direct3DCreate9Ex", Direct3DCreate9Ex}};
extern const ExportTable direct3D9Exports{"d3d9.dll", exports};

}  // namespace win
