/*
 * Starts and stops the Direct3D 9 back end and answers questions about the device. A start loads
 * the libraries, creates a device, trying other screen modes if need be, chooses formats, measures
 * how the back buffer is best read, and makes the depth buffer; shaders, the sub back buffer and
 * the pooled objects follow. What is found out for one device is kept in `running` and cleared
 * with it. Any failure in the device's part releases everything and puts the asked screen mode
 * back. Stopping goes further than releasing, as it also drops what would outlast a change of
 * device.
 */
#include "QzD3D9Start.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "QzD3D9BackEnd.h"
#include "QzD3D9Constants.h"
#include "QzD3D9Declarations.h"
#include "QzD3D9Formats.h"
#include "QzD3D9Pools.h"
#include "QzGraph.h"
#include "QzLightTerms.h"
#include "QzLog.h"
#include "QzVerticalBlank.h"
#include "QzWindowSystem.h"

namespace qz {

using namespace win;

namespace {

using SurfacePtr = ComPtr<IDirect3DSurface9>;

constexpr SIZE fallbackScreens[] = {{800, 600}, {1024, 768}};
constexpr int unstatedTextureLimit = 256;
constexpr int lockTestRounds = 3, lockTestSide = 256;

// Belongs to one device. ReleaseDeviceAndLibrary resets it as a whole, so a new field needs no
// cleanup of its own if its default value stands for nothing.
struct Running {
    std::u16string deviceName;
    bool prefersBackBufferLock = false;
    SurfacePtr zBuffer;
    SIZE zBufferSize;
    ComPtr<IDirect3DVolumeTexture9> brightness;
    bool isBrightnessFilled = false;
} running;

int TextureLimit(DWORD stated) { return stated > 0 ? static_cast<int>(stated) : unstatedTextureLimit; }

// For the screen as it is; else for one of 32 bits, and then for larger ones.
int CreateDeviceForSomeScreen() {
    int result = D3D9Dev_Create();
    // Only -1 leads to another try. d3d9TryPlainObject goes straight back to StartDevice, which
    // has to create the Direct3D object anew.
    if (result != -1) return result;
    D3D9_StoreScreenColorBits(32);
    result = D3D9Dev_Create();
    for (const SIZE size : fallbackScreens) {
        // Tested before the mode is changed, so a success with 32 bits, or with 800 by 600, keeps
        // the mode it was reached with.
        if (result != -1) break;
        StoreScreenMode({size.cx, size.cy, screenSettings.colorBits, screenSettings.refreshRate});
        result = D3D9Dev_Create();
    }
    return result;
}

void ReadDeviceName() {
    D3DADAPTER_IDENTIFIER9 identifier;
    d3d9.object->GetAdapterIdentifier(0, 0, &identifier);
    const auto widen = [](std::string_view ascii) { return std::u16string(ascii.begin(), ascii.end()); };
    running.deviceName = widen(identifier.Description);
    AddLogFormatUtf16(u"Driver:%s  Description:%s", widen(identifier.Driver).c_str(), running.deviceName.c_str());
}

void LogCapabilities() {
    const D3DCAPS9& caps = d3d9.caps;
    AddLogFormatUtf16(u"一度に描画できるプリミティブの最大数:%d", caps.MaxPrimitiveCount);
    AddLogFormatUtf16(u"対応している最大頂点インデックス:%d", caps.MaxVertexIndex);
    AddLogFormatUtf16(u"同時にレンダリングできるバッファの数:%d", D3D9_GetAbilities().renderTargets);
    AddLogFormatUtf16(u"最大テクスチャサイズ　幅:%d 高さ:%d", TextureLimit(caps.MaxTextureWidth),
                      TextureLimit(caps.MaxTextureHeight));
    AddLogFormatUtf16(u"テクスチャステージテンポラリレジスタ：%s",
                      D3D9_Can(D3DPMISCCAPS_TSSARGTEMP) ? u"使用可" : u"使用不可");
    AddLogFormatUtf16(u"減算合成のハードウェア対応：%s",
                      D3D9_Can(D3DPMISCCAPS_BLENDOP) ? u"ネイティブ" : u"エミュレート");
    // When vertices are processed in software, d3d9.caps states the emulated version, and the
    // card's own is in adapterCaps.
    const D3DCAPS9& card = d3d9.hardwareVertices ? caps : d3d9.adapterCaps;
    // The low 16 bits hold the version, major before minor: 0xFFFE0300 is logged as 300.
    AddLogFormatUtf16(u"ハードウェア頂点シェーダーバージョンコード：%x", card.VertexShaderVersion & 0xFFFF);
    if (d3d9.hardwareVertices) {
        AddLogTextUtf16(u"エミュレーション頂点シェーダーバージョンコード：エミュレーション無し\n");
    } else {
        AddLogFormatUtf16(u"エミュレーション頂点シェーダーバージョンコード：%x", caps.VertexShaderVersion & 0xFFFF);
    }
    AddLogFormatUtf16(u"ピクセルシェーダーバージョンコード：%x", caps.PixelShaderVersion & 0xFFFF);
}

// The nanoseconds that it takes to bring a corner of the back buffer into memory, by a lock or through a copy.
std::optional<uint64_t> TimeBackBufferRead(int side, bool throughCopy) {
    const ColorFormat* format = D3D9_GetFormatColorFormat(d3d9.screenFormat);
    if (!format) return std::nullopt;
    const size_t rowBytes = static_cast<size_t>(side) * format->bytesPerPixel;
    // Allocated before the clock starts, so that its cost falls on neither way. For 256 pixels of
    // 4 bytes it has 262144 bytes.
    std::vector<uint8_t> pixels(rowBytes * side);
    const RECT corner{0, 0, side, side};

    const uint64_t start = GetPerfCounterValue();
    SurfacePtr target, copy;
    IDirect3DDevice9& device = *d3d9.device;
    // GetRenderTargetData copies whole surfaces of equal size and format into system memory, so
    // the corner first goes to a target of its own size. Creating both surfaces is part of the
    // measured time.
    if (throughCopy &&
        (FAILED(device.CreateRenderTarget(side, side, d3d9.screenFormat, 0, 0, false, target.Receive(), nullptr)) ||
         FAILED(device.CreateOffscreenPlainSurface(side, side, d3d9.screenFormat, D3DPOOL_SYSTEMMEM, copy.Receive(),
                                                   nullptr)) ||
         FAILED(device.StretchRect(d3d9.backBuffer, &corner, target, nullptr, D3DTEXF_NONE)) ||
         FAILED(device.GetRenderTargetData(target, copy)))) {
        return std::nullopt;
    }
    IDirect3DSurface9& read = throughCopy ? *copy : *d3d9.backBuffer;
    D3DLOCKED_RECT locked;
    // Fails on a back buffer that was not created lockable, and the caller then gets no time.
    if (FAILED(read.LockRect(&locked, &corner, D3DLOCK_READONLY))) return std::nullopt;
    for (int y = 0; y < side; ++y) {
        // Row by row, because the pitch may be larger than the bytes of a row.
        std::memcpy(&pixels[y * rowBytes], static_cast<const uint8_t*>(locked.pBits) + y * locked.Pitch, rowBytes);
    }
    read.UnlockRect();
    return PerfCountToNanoseconds(GetPerfCounterValue() - start);
}

void TestBackBufferLock() {
    // The corner must lie within the screen. With a height of 200, a side of 256 is halved to 128.
    int side = lockTestSide;
    while (side > std::min(screenSettings.width, screenSettings.height)) side /= 2;
    std::optional<uint64_t> byLock, byCopy;
    for (int round = 0; round < lockTestRounds; ++round) {  // the first ones warm the driver up
        // Each round overwrites the one before, so the decision rests on the last pair of times.
        byLock = TimeBackBufferRead(side, false);
        byCopy = TimeBackBufferRead(side, true);
    }
    // A lock must have worked and be strictly faster; equal times favour the copy.
    running.prefersBackBufferLock = byLock && byCopy && *byLock < *byCopy;
    if (!byLock || !byCopy) {
        AddLogTextUtf16(u"バックバッファはロックできません\n");
        return;
    }
    // The log takes an int, so times above 2147483647 nanoseconds, about two seconds, are shown as
    // that.
    const auto shown = [](uint64_t time) { return static_cast<int>(std::min<uint64_t>(time, INT32_MAX)); };
    AddLogFormatUtf16(u"バックバッファロック転送の時間:%dnsec  一時的な描画可能バッファを使用した転送の時間:%dnsec",
                      shown(*byLock), shown(*byCopy));
    AddLogTextUtf16(running.prefersBackBufferLock ? u"バックバッファロックを使用します\n"
                                                  : u"バックバッファロックを使用しません\n");
}

// 0, -1 or d3d9TryPlainObject.
int D3D9_OpenDevice() {
    if (const int result = CreateDeviceForSomeScreen(); result != 0) return result;
    DDraw7_MeasureRefresh();
    D3D9State_AdoptDevice();
    AddLogTextUtf16(u"成功\n");
    ReadDeviceName();
    // Must precede D3D9_CreateZBuffer, which takes its depth format from the table.
    if (D3D9_ChooseFormats() != 0) return -1;
    LogCapabilities();
    TestBackBufferLock();
    return 0;
}

int D3D9_CreateZBuffer() {
    AddLogTextUtf16(u"Ｚバッファを作成します.... ");
    // A 640 by 480 screen gets 1024 by 512. Direct3D 9 wants a depth buffer at least as large as
    // the target it is used with.
    const SIZE size = running.zBufferSize = D3D9_RoundUpToPowersOfTwo(GetScreenSizeSetting());
    if (FAILED(d3d9.device->CreateDepthStencilSurface(size.cx, size.cy, d3d9Formats.Depth(16), D3DMULTISAMPLE_NONE, 0,
                                                      true, running.zBuffer.Receive(), nullptr))) {
        return AddErrorLogTextUtf16(u"Ｚバッファの作成に失敗しました\n");
    }
    D3D9State_SetDepthBuffer(running.zBuffer);
    // Clear works on the bound depth buffer, so the binding comes first. A depth of 1 is the
    // farthest, so the first things drawn aren't hidden.
    d3d9.device->Clear(0, nullptr, D3DCLEAR_ZBUFFER, 0, 1, 0);
    return AddLogTextUtf16(u"成功\n");
}

// UpdateTexture needs a source and a destination of the same size and format, which holds because
// both are made here and differ only in their pool.
bool CreateVolume(DWORD pool, ComPtr<IDirect3DVolumeTexture9>& volume) {
    constexpr int side = brightnessVolumeSide;
    return !FAILED(
        d3d9.device->CreateVolumeTexture(side, side, side, 1, 0, D3DFMT_X8R8G8B8, pool, volume.Receive(), nullptr));
}

int LogVolumeFailure(std::u16string_view what) {
    return AddErrorLogTextUtf16(u"RGBカラーを輝度を最大にしたRGB値に変換するための" + std::u16string(what) +
                                u"に失敗しました\n");
}

// Only models read it, so it stays empty until one does.
int D3D9_CreateBrightnessVolume() {
    return CreateVolume(D3DPOOL_DEFAULT, running.brightness) ? 0 : LogVolumeFailure(u"ボリュームテクスチャの作成");
}

// A volume in the default pool can't be locked without dynamic usage, so the colours are written
// to one in system memory and copied over. The source is released on return.
int UploadBrightnessVolume() {
    ComPtr<IDirect3DVolumeTexture9> source;
    D3DLOCKED_BOX locked;
    if (!CreateVolume(D3DPOOL_SYSTEMMEM, source)) return LogVolumeFailure(u"転送元用ボリュームテクスチャの作成");
    if (FAILED(source->LockBox(0, &locked, nullptr, 0)))
        return LogVolumeFailure(u"転送元用ボリュームテクスチャのロック");
    // Rows and slices may be padded, so the filling has to step by both pitches.
    FillBrightnessVolume(static_cast<uint8_t*>(locked.pBits), locked.RowPitch, locked.SlicePitch);
    source->UnlockBox(0);
    return D3D9_ResultOf(d3d9.device->UpdateTexture(source, running.brightness));
}

int StartDevice() {
    if (D3D9_LoadDll() != 0 || DDraw7_Init() != 0) return -1;
    // Starts with this value to enter the loop, which goes round again as long as opening the
    // device asks for a plain object.
    int result = d3d9TryPlainObject;
    while (result == d3d9TryPlainObject) result = D3D9Obj_Create() == 0 ? D3D9_OpenDevice() : -1;
    return result == 0 ? D3D9_CreateZBuffer() : -1;
}

// Goes from the users to the used: the recorded state, the device's own resources, the device, the
// object, then the libraries. It also runs after a start that stopped halfway, when some of these
// don't exist yet.
void ReleaseDeviceAndLibrary() {
    D3D9State_ForgetDevice();
    running = {};
    D3D9Dev_ReleaseDevice();
    D3D9Obj_Release();
    DDraw7_Release();
    D3D9_FreeDll();
}

// Draws a circle, and looks whether its widest row covers the pixels that it should. Leaves the background there.
bool IsTestCircleInPlace() {
    // The row runs from x 4 to 27 at y 16, and its first pixel is the background that the others
    // are compared with. The circle may begin at 6 and must reach 26, so 5 has to be empty and 26
    // drawn.
    constexpr POINT center{16, 16};
    constexpr int radius = 10;
    constexpr RECT area{4, 5, 28, 28}, row{area.left, center.y, area.right, center.y + 1};
    const ColorRGBA& background = drawState.background;
    D3D9_ClearDrawTarget(&area);
    // Red lies at least 128 from the background's, so the circle stands out on any colour: 100 is
    // met with 255, and 200 with 0.
    d3d9BackEnd.DrawCircle(center, radius, PackScreenColor(background.red < 128 ? 255 : 0, 255, 255), true);

    BaseImage view;
    bool isInPlace = true;  // for all that is known, when the screen can't be read
    if (LockDrawTargetPixels(row, view) == 0) {
        const auto isDrawn = [&](int x) {
            // The mask leaves alpha out of the comparison.
            return ((GetBaseImagePixelARGB(view, x - row.left, 0) ^ GetBaseImagePixelARGB(view, 0, 0)) & 0xFFFFFF) != 0;
        };
        isInPlace = !isDrawn(center.x - radius - 1) && isDrawn(center.x + radius);
        UnlockDrawTargetPixels();
    }
    D3D9_ClearDrawTarget(&area);
    return isInPlace;
}

}  // namespace

int D3D9_StartGraphics() {
    D3D9_InitShaderConstantSet(d3d9Constants);
    if (D3D9_StartBackEnd() != 0) return -1;
    return D3D9_SetShaderConstantUseMask(d3d9Constants, d3d9OwnConstantsMask);
}

int D3D9_StartBackEnd() {
    // Read before the start, since CreateDeviceForSomeScreen may store other sizes and colour
    // depths. When one of those works, it stays in force.
    const DisplayMode asked = ReadScreenMode();
    if (StartDevice() != 0) {
        ReleaseDeviceAndLibrary();
        StoreScreenMode(asked);
        D3D9_StoreScreenColorBits(asked.colorBits);
        return -1;
    }
    D3D9_LoadBaseShaders();
    if (D3D9_UsesShaders()) {
        D3D9_CreateVertexDeclarations();
        // A failure is logged but doesn't stop the start; D3D9_GetBrightnessVolume then returns
        // null.
        D3D9_CreateBrightnessVolume();
    }
    // With shaders it is made even for an exact full screen, where presenting alone would not ask
    // for it.
    if (D3D9_UsesShaders() || !D3D9_ShowsBackBufferAsItIs()) D3D9_CreateSubBackBuffer();
    // Needs the new device. It refills the entries that D3D9_ReleaseAll emptied, so indices lent
    // before a restart find objects again.
    D3D9_RecreatePooledObjects();
    // Multiplying by white costs a shader nothing, and a change of colour then ends no batch.
    d3d9BackEnd.traits.alwaysModulates = D3D9_UsesShaders();
    return 0;
}

// What was made from the device is released ahead of the device itself. The pools lose their
// objects but keep their entries, and the shader archive stays, so D3D9_StartBackEnd can follow.
void D3D9_ReleaseAll() {
    D3D9_UnlockDrawTarget();
    D3D9_ReleasePooledObjects();
    D3D9_ReleaseVertexDeclarations();
    D3D9_ReleaseShaders();
    RestoreDesktopMode();
    D3D9_ReleaseSubBackBuffer();
    ReleaseDeviceAndLibrary();
    ForgetDisplays();
}

int D3D9_StopBackEnd() {
    D3D9_ReleaseAll();
    // Removes the entries too, those in use included, so no index outlives a stop.
    D3D9_ReleaseSysMemPools();
    D3D9_ReleaseShaderArchive();
    return 0;
}

int D3D9_CheckDeviceLost() {
    if (!graphicsSystem.running) return 0;
    D3D9_EndSceneIfOpen();
    // A lost device and one that is ready for a reset both give something other than D3D_OK, so
    // both lead to the restoring, as does a missing device.
    return D3D9Dev_Exists() && d3d9.device->TestCooperativeLevel() == D3D_OK ? 0 : RestoreGraphicsDevice();
}

DeviceAbilities D3D9_GetAbilities() {
    const D3DCAPS9& caps = d3d9.caps;
    return {.shaders = D3D9_UsesShaders(),
            .subtracts = D3D9_Can(D3DPMISCCAPS_BLENDOP),
            .pixelCentersAligned = false,
            .renderTargets = std::clamp(static_cast<int>(caps.NumSimultaneousRTs), 1, renderTargetSlots),
            .maximumTextureSize = std::min(TextureLimit(caps.MaxTextureWidth), TextureLimit(caps.MaxTextureHeight)),
            .anyTextureSize =
                !(caps.TextureCaps & D3DPTEXTURECAPS_POW2) || (caps.TextureCaps & D3DPTEXTURECAPS_NONPOW2CONDITIONAL),
            .squareTextures = (caps.TextureCaps & D3DPTEXTURECAPS_SQUAREONLY) != 0,
            .apiName = u"DirectX 9",
            .deviceName = running.deviceName};
}

bool D3D9_PrefersBackBufferLock() { return running.prefersBackBufferLock; }

// Draws with one offset after the other and keeps the first that puts the test circle in place, or
// 0 if none does. When the screen can't be read, the test passes at once and -0.5 stays.
int D3D9_CalibratePixelCentre() {
    float& offset = d3d9BackEnd.traits.pixelCenterOffset;
    for (const float tried : {-0.5f, -0.1f}) {
        offset = tried;
        if (IsTestCircleInPlace()) return 0;
    }
    offset = 0;
    return 0;
}

D3D9ScreenDepth D3D9_GetZBuffer() { return {running.zBuffer, running.zBufferSize}; }

IDirect3DVolumeTexture9* D3D9_GetBrightnessVolume() {
    // The volume is filled at the first request. The flag is set before the upload, so a failure
    // isn't tried again: the volume is dropped, and later calls return null until a new device is
    // started.
    if (running.brightness && !std::exchange(running.isBrightnessFilled, true) && UploadBrightnessVolume() != 0) {
        running.brightness.Reset();
    }
    return running.brightness;
}

}  // namespace qz
