/*
 * Loads d3d9.dll, makes the Direct3D object from it and then the device with its swap chain and
 * back buffer, and keeps them all in the global d3d9. The order is D3D9_LoadDll, D3D9Obj_Create,
 * D3D9Dev_Create, and the releases go the other way round. When an Ex object can't make a device,
 * D3D9Dev_Create returns d3d9TryPlainObject and the caller starts again from D3D9Obj_Create. The
 * remaining functions answer from the object, the device and its capabilities which sample counts,
 * texture sizes and shader model can be used.
 */
#include "QzD3D9Device.h"

#include <algorithm>
#include <bit>
#include <optional>

#include "QzColorRecords.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsStart.h"
#include "QzLog.h"
#include "QzWindowSystem.h"
#include "modules.h"

namespace qz {

using namespace win;

D3D9DeviceObjects d3d9;

namespace {

constexpr int emptyFrames = 3;  // that a new device shows first

template <class Function>
Function* FindFunction(const char* name) {
    // Null when the DLL doesn't export the name, as with Direct3DCreate9Ex on a Windows older than
    // Vista, so callers check before they call.
    return reinterpret_cast<Function*>(GetProcAddress(d3d9.module, name));
}

int ShaderModelOf(const D3DCAPS9& caps) {
    // The high word only marks the kind of shader and is masked off. The weaker of the two
    // decides: vertex shaders 3.0 with pixel shaders 2.0 give 0x200, and so 200.
    const DWORD version = std::min(caps.VertexShaderVersion & 0xFFFF, caps.PixelShaderVersion & 0xFFFF);
    return version >= 0x300 ? 300 : version >= 0x200 ? 200 : 0;
}

// The adapter of the display that the program has chosen, or else the first.
UINT FindAdapter() {
    const HMONITOR monitor = GetTargetDisplay().monitor;
    for (int adapter = 0; adapter < GetDisplayCount(); ++adapter) {
        if (d3d9.object->GetAdapterMonitor(adapter) == monitor) return adapter;
    }
    return 0;
}

std::optional<D3DPRESENT_PARAMETERS> ChooseFullScreenParameters() {
    // Has to come first, because it settles fullScreenSettings.mode, which the lines below read.
    ChooseFullScreenDisplayMode();
    const DisplayMode& mode = fullScreenSettings.mode;
    D3DFORMAT format = D3DFMT_X8R8G8B8;
    if (mode.colorBits == 16) {
        // A 16-bit mode uses 5-6-5 when the adapter lists any display mode in it, and 5-5-5
        // otherwise.
        format = d3d9.object->GetAdapterModeCount(d3d9.adapter, D3DFMT_R5G6B5) > 0 ? D3DFMT_R5G6B5 : D3DFMT_X1R5G5B5;
    } else if (mode.colorBits != 32) {
        AddErrorLogTextUtf16(u"非対応のバックバッファービット深度が指定されました\n");
        return std::nullopt;
    }
    AddLogFormatUtf16(u"画面解像度を %u x %u  リフレッシュレートを %dHz に変更します", mode.width, mode.height,
                      mode.refreshRate);
    EnableDesktopComposition(false);
    if (WinApi().DwmEnableComposition) AddLogTextUtf16(u"Desktop Window Manager を無効にしました\n");
    // Windowed is left at 0, which asks for exclusive full screen.
    return D3DPRESENT_PARAMETERS{.BackBufferWidth = static_cast<UINT>(mode.width),
                                 .BackBufferHeight = static_cast<UINT>(mode.height),
                                 .BackBufferFormat = format,
                                 .SwapEffect = D3DSWAPEFFECT_DISCARD,
                                 .FullScreen_RefreshRateInHz = static_cast<UINT>(mode.refreshRate)};
}

// Also for a window without a frame that covers the display.
D3DPRESENT_PARAMETERS ChooseWindowParameters() {
    SIZE size = GetScreenSizeSetting();
    // Not windowed means the frameless window that covers the display here, so its size comes from
    // the display mode and not from the program's screen size.
    if (!IsWindowedMode()) {
        ChooseFullScreenDisplayMode();
        size = {fullScreenSettings.mode.width, fullScreenSettings.mode.height};
    }
    D3DDISPLAYMODE desktop;
    d3d9.object->GetAdapterDisplayMode(0, &desktop);
    const D3DFORMAT format = desktop.Format;
    // Only these desktop formats change the stored colour depth; with any other it stays as it
    // was.
    if (format == D3DFMT_X8R8G8B8) D3D9_StoreScreenColorBits(32);
    if (format == D3DFMT_R5G6B5 || format == D3DFMT_X1R5G5B5 || format == D3DFMT_A1R5G5B5)
        D3D9_StoreScreenColorBits(16);
    EnableDesktopComposition(true);
    // The COPY swap effect keeps the back buffer's contents after a Present and allows only one
    // back buffer, which is the count that D3D9Dev_Create sets.
    return {.BackBufferWidth = static_cast<UINT>(size.cx),
            .BackBufferHeight = static_cast<UINT>(size.cy),
            .BackBufferFormat = format,
            .SwapEffect = D3DSWAPEFFECT_COPY,
            .Windowed = true};
}

// The parameters come by value because Direct3D may write into them while it tries; a second
// attempt then still starts from what the caller chose.
bool TryDevice(D3DPRESENT_PARAMETERS parameters, DWORD behavior) {
    const HWND window = GetMainWindowHandle();
    if (!d3d9.objectEx) {
        return !FAILED(d3d9.object->CreateDevice(d3d9.adapter, D3DDEVTYPE_HAL, window, behavior, &parameters,
                                                 d3d9.device.Receive()));
    }
    D3DDISPLAYMODEEX mode{.Width = parameters.BackBufferWidth,
                          .Height = parameters.BackBufferHeight,
                          .RefreshRate = parameters.FullScreen_RefreshRateInHz,
                          .Format = parameters.BackBufferFormat,
                          .ScanLineOrdering = D3DSCANLINEORDERING_PROGRESSIVE};
    IDirect3DDevice9Ex* device = nullptr;
    // The Ex call takes a display mode for full screen but requires null for a window.
    if (FAILED(d3d9.objectEx->CreateDeviceEx(d3d9.adapter, D3DDEVTYPE_HAL, window, behavior, &parameters,
                                             parameters.Windowed ? nullptr : &mode, &device))) {
        return false;
    }
    // Lets only one frame wait in the queue instead of the default of three, so the picture lags
    // less behind the input. The method exists only on the Ex interface, hence the separate
    // pointer, whose reference d3d9.device takes over on the next line.
    device->SetMaximumFrameLatency(1);
    *d3d9.device.Receive() = device;
    return true;
}

// With the card's processing of vertices, or else with the processor's.
int CreateDevice(const D3DPRESENT_PARAMETERS& parameters) {
    d3d9.object->GetDeviceCaps(d3d9.adapter, D3DDEVTYPE_HAL, &d3d9.adapterCaps);
    d3d9.hardwareVertices = ShaderModelOf(d3d9.adapterCaps) >= 200;
    AddLogTextUtf16(d3d9.objectEx ? u"IDirect3DDevice9Ex オブジェクトを取得します.... "
                                  : u"IDirect3DDevice9 オブジェクトを取得します.... ");
    if (TryDevice(parameters,
                  d3d9.hardwareVertices ? D3DCREATE_MIXED_VERTEXPROCESSING : D3DCREATE_SOFTWARE_VERTEXPROCESSING)) {
        return AddLogTextUtf16(u"ハードウエア頂点演算を使用します\n");
    }
    // Corrected before the second attempt, because D3D9_UsesVertexBuffers later relies on it.
    d3d9.hardwareVertices = false;
    if (TryDevice(parameters, D3DCREATE_SOFTWARE_VERTEXPROCESSING)) {
        return AddLogTextUtf16(u"ソフトウエア頂点演算を使用します\n");
    }
    if (!d3d9.objectEx) return AddErrorLogTextUtf16(u"Direct3DDevice9 の作成に失敗しました\n");
    // Makes the next D3D9Obj_Create go for the plain object; without it the caller's retry would
    // end here again.
    GiveUpDirect3D9Extended();
    AddErrorLogTextUtf16(u"Direct3DDevice9Ex の作成に失敗しました\n");
    return d3d9TryPlainObject;
}

void ShowEmptyFrames() {
    // Where the picture is fitted into the display, its margins are black.
    const bool fillsDisplay = IsWindowedMode() || GetFullScreenFitModeInUse() == FullScreenFit::Exact;
    // An empty ColorRGBA gives the black for the margins.
    const auto [red, green, blue, alpha] = fillsDisplay ? drawState.background : ColorRGBA{};
    const auto clear = [color = MakeColorU8(red, green, blue, alpha)] {
        d3d9.device->Clear(0, nullptr, D3DCLEAR_TARGET, color, 1, 0);
    };
    for (int frame = 0; frame < emptyFrames; ++frame) {
        clear();
        d3d9.device->Present(nullptr, nullptr, GetOutputWindowHandle(), nullptr);
    }
    // After a Present with the DISCARD effect the back buffer's contents are undefined, so one
    // more clear leaves it in a known state for the first drawing.
    clear();
}

}  // namespace

int D3D9_LoadDll() {
    // A second call keeps the handle it has, so the single FreeLibrary in D3D9_FreeDll balances
    // the load.
    if (!d3d9.module) d3d9.module = LoadLibraryW(u"d3d9.dll");
    return d3d9.module ? 0 : AddErrorLogTextUtf16(u"d3d9.dll の読み込みに失敗しました\n");
}

int D3D9_FreeDll() {
    if (!d3d9.module) return 0;
    AddLogTextUtf16(u"d3d9.dll の解放 1\n");
    FreeLibrary(std::exchange(d3d9.module, nullptr));
    return 0;
}

int D3D9Obj_Create() {
    D3D9Obj_Release();
    if (graphicsSystem.direct3D9Extended) {
        AddLogTextUtf16(u"IDirect3D9Ex オブジェクトを取得します.... ");
        const auto create = FindFunction<decltype(Direct3DCreate9Ex)>("Direct3DCreate9Ex");
        // Both members point to the same object, but only `object` owns the reference; objectEx
        // merely borrows it to reach the Ex methods.
        if (create && !FAILED(create(D3D_SDK_VERSION, &d3d9.objectEx))) *d3d9.object.Receive() = d3d9.objectEx;
    }
    // Reached without an object when Ex isn't wanted, isn't exported or has failed, and the plain
    // interface is then the last resort.
    if (!D3D9Obj_Exists()) {
        AddLogTextUtf16(u"IDirect3D9 オブジェクトを取得します.... ");
        const auto create = FindFunction<decltype(Direct3DCreate9)>("Direct3DCreate9");
        if (!create) return AddErrorLogTextUtf16(u"Direct3DCreate9 APIのアドレス取得に失敗しました\n");
        *d3d9.object.Receive() = create(D3D_SDK_VERSION);
        if (!D3D9Obj_Exists()) return AddErrorLogTextUtf16(u"IDirect3D9 オブジェクトの取得に失敗しました\n");
    }
    return AddLogTextUtf16(u"成功\n");
}

int D3D9Obj_Release() {
    // Only forgotten, not released, since the reference belongs to `object`.
    d3d9.objectEx = nullptr;
    d3d9.object.Reset();
    return 0;
}

int D3D9Dev_Create() {
    d3d9.adapter = FindAdapter();
    auto parameters = IsFittedFullScreen() ? ChooseFullScreenParameters() : ChooseWindowParameters();
    // Empty only for a full-screen colour depth other than 16 or 32 bits; the reason is in the log
    // already.
    if (!parameters) return -1;
    parameters->BackBufferCount = 1;
    parameters->hDeviceWindow = GetOutputWindowHandle();
    // Without this flag the back buffer couldn't be locked for direct access by the processor.
    parameters->Flags = D3DPRESENTFLAG_LOCKABLE_BACKBUFFER;
    parameters->PresentationInterval =
        screenSettings.waitsForVSync ? D3DPRESENT_INTERVAL_ONE : D3DPRESENT_INTERVAL_IMMEDIATE;
    // Passes the code on unchanged, so that the caller can tell d3d9TryPlainObject from a plain
    // -1.
    if (const int result = CreateDevice(*parameters); result != 0) return result;

    ShowEmptyFrames();
    d3d9.device->GetDeviceCaps(&d3d9.caps);
    d3d9.device->GetSwapChain(0, d3d9.swapChain.Receive());
    if (FAILED(d3d9.device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, d3d9.backBuffer.Receive()))) {
        // Leaves no half-made device behind, so D3D9Dev_Exists is false after this failure.
        D3D9Dev_ReleaseDevice();
        return -1;
    }
    D3DSURFACE_DESC backBuffer;
    d3d9.backBuffer->GetDesc(&backBuffer);
    // The checks in QzD3D9Formats.cpp ask what goes together with this format, so formats can be
    // chosen only after this point.
    d3d9.screenFormat = backBuffer.Format;
    return 0;
}

int D3D9Dev_ReleaseDevice() {
    // The back buffer and the swap chain belong to the device, so they are let go before it.
    d3d9.backBuffer.Reset();
    d3d9.swapChain.Reset();
    if (d3d9.device) AddLogTextUtf16(u"Direct3DDevice9 の解放 2\n");
    d3d9.device.Reset();
    return 0;
}

void D3D9_StoreScreenColorBits(int bits) {
    DisplayMode mode = ReadScreenMode();
    mode.colorBits = bits;
    StoreScreenMode(mode);
    MemImgSetDefaultColorType(bits == 16 ? MemImgColorType::RGB16 : MemImgColorType::RGB32);
}

int D3D9Obj_FitMultiSample(D3DFORMAT format, int& samples, DWORD& quality, bool strict) {
    const DWORD wanted = std::exchange(quality, 0);
    DWORD fewestLevels = UINT32_MAX;
    for (const D3DFORMAT checked : {format, D3DFMT_D16}) {
        DWORD levels = 0;
        while (samples > 0 && FAILED(d3d9.object->CheckDeviceMultiSampleType(
                                  0, D3DDEVTYPE_HAL, checked, !IsFittedFullScreen(), samples, &levels))) {
            if (strict) return -1;
            --samples;
        }
        fewestLevels = std::min(fewestLevels, levels);
    }
    // The device reports how many quality levels there are, and they count from 0: with 2 levels a
    // wanted quality of 3 becomes 1. Without samples the quality stays 0.
    if (samples > 0 && fewestLevels > 0) quality = std::min(wanted, fewestLevels - 1);
    return 0;
}

// Each create call wants a pointer of its own interface type, so the result is received in one of
// two and then stored as the base type. When creation fails both are null, and so is the texture.
HRESULT D3D9Dev_CreateAnyTexture(bool isCubeMap, SIZE size, int levels, DWORD usage, D3DFORMAT format, DWORD pool,
                                 ComPtr<IDirect3DBaseTexture9>& texture) {
    IDirect3DCubeTexture9* cube = nullptr;
    IDirect3DTexture9* plain = nullptr;
    const HRESULT result =
        isCubeMap ? d3d9.device->CreateCubeTexture(size.cx, levels, usage, format, pool, &cube, nullptr)
                  : d3d9.device->CreateTexture(size.cx, size.cy, levels, usage, format, pool, &plain, nullptr);
    *texture.Receive() = isCubeMap ? static_cast<IDirect3DBaseTexture9*>(cube) : plain;
    return result;
}

RECT D3D9_GetSurfaceRect(IDirect3DSurface9& surface) {
    D3DSURFACE_DESC description;
    surface.GetDesc(&description);
    return {0, 0, static_cast<int>(description.Width), static_cast<int>(description.Height)};
}

// The capabilities are filled in only with a device, so without one the answer is 0.
int D3D9_QueryShaderModel() { return D3D9Dev_Exists() ? ShaderModelOf(d3d9.caps) : 0; }

SIZE D3D9_FitTextureSize(SIZE size) {
    // On a device that takes only squares and powers of two, 300 x 200 first becomes 300 x 300 and
    // then 512 x 512. With neither limit the size comes back unchanged.
    if (d3d9.caps.TextureCaps & D3DPTEXTURECAPS_SQUAREONLY) size.cx = size.cy = std::max(size.cx, size.cy);
    return d3d9.caps.TextureCaps & D3DPTEXTURECAPS_POW2 ? D3D9_RoundUpToPowersOfTwo(size) : size;
}

SIZE D3D9_RoundUpToPowersOfTwo(SIZE size) {
    if (d3d9.caps.TextureCaps & D3DPTEXTURECAPS_SQUAREONLY) size.cx = size.cy = std::max(size.cx, size.cy);
    // A side that is a power of two already stays: 256 gives 256, 257 gives 512, and 0 gives 1.
    // The cast is needed because std::bit_ceil takes only unsigned types.
    const auto roundUp = [](int side) { return static_cast<int>(std::bit_ceil(static_cast<unsigned>(side))); };
    return {roundUp(size.cx), roundUp(size.cy)};
}

}  // namespace qz
