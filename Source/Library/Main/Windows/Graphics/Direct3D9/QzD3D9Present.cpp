/*
 * Brings a drawn frame to the display. A present ends the drawing under way, copies the sub back
 * buffer into the back buffer, and hands that to the swap chain; a layered window takes another
 * way and skips both. The sub back buffer is kept in `sub` and made when first needed, even in the
 * middle of a frame. For that reason its creation also takes over the picture so far, the render
 * target and the viewport. sub.surface tells whether it exists, and without it the back buffer
 * itself is the screen.
 */
#include "QzD3D9Present.h"

#include "QzD3D9BackEnd.h"
#include "QzInactiveImage.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzVerticalBlank.h"
#include "QzWindowSystem.h"

namespace qz {

using namespace win;

namespace {

// The texture may be larger than the screen, so copies out of it name the screen's rectangle and
// pass textureSize along.
struct SubBackBuffer {
    ComPtr<IDirect3DTexture9> texture;  // null when the device made only a surface
    ComPtr<IDirect3DSurface9> surface;
    SIZE textureSize;
} sub;

RECT ScreenRect() { return {0, 0, screenSettings.width, screenSettings.height}; }

// The screen's rectangle of the sub back buffer to the back buffer. `place` tells the callers apart in the log.
int StretchToBackBuffer(const RECT* destination, DWORD filter, const char16_t* place) {
    const RECT screen = ScreenRect();
    const HRESULT result = d3d9.device->StretchRect(sub.surface, &screen, d3d9.backBuffer, destination, filter);
    if (!FAILED(result)) return 0;
    return AddErrorLogFormatUtf16(u"Direct3DDevice9 StretchRect 失敗 箇所%s 戻り値 0x%08x", place, result);
}

// Scales the screen to its place in the full screen.
int D3D9_CopySubBackBuffer() {
    const RECT view = ComputeFullScreenViewRect();
    const bool smooths = fullScreenSettings.scalingFilter != SamplingFilter::Nearest;
    // A plain surface can't be drawn as a texture, so StretchRect must scale it. That call may
    // only use linear filtering when the device states it, hence the fall back to points.
    if (!sub.texture) {
        const bool canSmooth = d3d9.caps.StretchRectFilterCaps & D3DPTFILTERCAPS_MAGFLINEAR;
        return StretchToBackBuffer(&view, smooths && canSmooth ? D3DTEXF_LINEAR : D3DTEXF_POINT, u"３");
    }
    D3D9BlendStageInfo info{.stageCount = 1};
    info.stages[0] = {
        sub.texture,
        {.color = {D3DTOP_SELECTARG1, D3DTA_TEXTURE}, .alpha = {D3DTOP_SELECTARG1, D3DTA_CURRENT}, .coordinateSet = 0}};
    const D3D9TargetDetour detour(d3d9.backBuffer, D3D9TargetDetour::alone);
    return D3D9_DrawCopy({.info = info,
                          .source = ScreenRect(),
                          .textureSizes = {sub.textureSize, sub.textureSize},
                          .destination = view,
                          .filter = smooths ? SamplingFilter::Bilinear : SamplingFilter::Nearest});
}

int FillBackBuffer() {
    if (!sub.surface) return 0;
    // A null destination means the whole back buffer. Scaling to the window is left to Present, in
    // ShowBackBuffer.
    if (IsWindowedMode()) return StretchToBackBuffer(nullptr, D3DTEXF_NONE, u"１");
    if (D3D9_ShowsBackBufferAsItIs()) return StretchToBackBuffer(nullptr, D3DTEXF_NONE, u"２");
    if (D3D9_CopySubBackBuffer() == 0) return 0;
    return AddErrorLogFormatUtf16(u"サブバックバッファの内容をバックバッファへ転送する処理が失敗しました");
}

int ShowBackBuffer() {
    const HWND window = GetOutputWindowHandle();
    if (!IsWindowedMode()) return D3D9_ResultOf(d3d9.swapChain->Present(nullptr, nullptr, window, nullptr, 0));
    const RECT screen = ScreenRect(), picture = GetPictureArea();
    if (FAILED(d3d9.swapChain->Present(&screen, &picture, window, nullptr, 0))) return -1;
    // Present was given the picture's area alone, so the rest of the window has to be painted
    // separately.
    PaintWindowMargins();
    return 0;
}

int D3D9_PresentBackBuffer() {
    // The waiting batch must be drawn while the scene can still take it, so the flush comes before
    // the end of the scene.
    d3d9BackEnd.FlushDrawBatch();
    D3D9_EndSceneIfOpen();
    // There is no Present on this way that could wait for the display, so the wait is made here.
    if (GetWindowLayering() != WindowLayering::None) {
        if (screenSettings.waitsForVSync) DDraw7_WaitVerticalBlank();
        return ShowInLayeredWindow();
    }
    if (FillBackBuffer() != 0) return -1;
    // FillBackBuffer may have drawn, which can open a scene again, and Present has to come outside
    // of one.
    D3D9_EndSceneIfOpen();
    if (!d3d9.swapChain) return 0;
    if (!GetClientArea().minimized) return ShowBackBuffer();
    // Nothing is shown, but a program that runs on keeps its pace.
    if (GetRunInBackgroundFlag() && screenSettings.waitsForVSync) DDraw7_WaitVerticalBlank();
    return 0;
}

// A texture, or else a plain render target.
int CreateSubSurface() {
    // Stored even if the texture then fails. The plain render target has the screen's exact size,
    // and its copy doesn't read this field.
    const SIZE screen = GetScreenSizeSetting(), size = sub.textureSize = D3D9_FitTextureSize(screen);
    if (!FAILED(d3d9.device->CreateTexture(size.cx, size.cy, 1, D3DUSAGE_RENDERTARGET, d3d9.screenFormat,
                                           D3DPOOL_DEFAULT, sub.texture.Receive(), nullptr))) {
        if (!FAILED(sub.texture->GetSurfaceLevel(0, sub.surface.Receive()))) return 0;
        // Drops the texture too, so that a later call starts from nothing.
        sub = {};
        return AddErrorLogTextUtf16(u"サブバックバッファ用テクスチャのサーフェスアドレスの取得に失敗しました\n");
    }
    AddErrorLogFormatUtf16(u"サブバックバッファ用テクスチャの作成に失敗しました  Format:%d  SizeX:%d  SizeY:%d ",
                           static_cast<int>(d3d9.screenFormat), size.cx, size.cy);
    if (!FAILED(d3d9.device->CreateRenderTarget(screen.cx, screen.cy, d3d9.screenFormat, D3DMULTISAMPLE_NONE, 0, false,
                                                sub.surface.Receive(), nullptr))) {
        return 0;
    }
    return AddErrorLogTextUtf16(u"サブバックバッファの作成に失敗しました\n");
}

}  // namespace

int D3D9_PresentScreen() {
    if (IsInactiveImageInTheWay()) return 0;
    if (!D3D9Dev_Exists()) return -1;
    // When this fails, the screen is still the back buffer, and FillBackBuffer then has nothing to
    // copy.
    if (!D3D9_ShowsBackBufferAsItIs()) D3D9_CreateSubBackBuffer();
    return D3D9_PresentBackBuffer();
}

bool D3D9_ShowsBackBufferAsItIs() { return !IsWindowedMode() && GetFullScreenFitModeInUse() == FullScreenFit::Exact; }

int D3D9_CreateSubBackBuffer() {
    if (sub.surface) return 0;
    if (!D3D9Dev_Exists()) return -1;
    d3d9BackEnd.FlushDrawBatch();
    D3D9_EndSceneIfOpen();
    if (CreateSubSurface() != 0) return -1;

    RECT shown = ScreenRect();
    // StretchRect refuses rectangles that reach beyond a surface, and the back buffer may be
    // smaller than the screen.
    ClipRectToBounds(shown, D3D9_GetSurfaceRect(*d3d9.backBuffer));
    d3d9.device->StretchRect(d3d9.backBuffer, &shown, sub.surface, &shown, D3DTEXF_NONE);
    // A fitted copy fills only its view, so the old picture would otherwise remain in the margins.
    d3d9.device->ColorFill(d3d9.backBuffer, nullptr, 0);
    // When drawing goes to some other target, that one stays bound.
    if (d3d9State.targets[0] != d3d9.backBuffer) return 0;
    // Kept before the switch, because Direct3D 9 resets the viewport to the whole surface when
    // target 0 changes.
    RECT viewport = d3d9State.viewport;
    ClipRectToBounds(viewport, ScreenRect());
    D3D9State_SetRenderTarget(sub.surface, 0);
    return D3D9State_SetViewportRect(viewport);
}

int D3D9_EnsureFullScreenSubBackBuffer() {
    if (IsFittedFullScreen()) D3D9_CreateSubBackBuffer();
    return 0;
}

void D3D9_ReleaseSubBackBuffer() { sub = {}; }

IDirect3DSurface9* D3D9_GetScreenSurface() { return sub.surface ? sub.surface : d3d9.backBuffer; }

int D3D9_OnDrawTargetChanged() {
    if (GetDrawTarget() == frontScreen) StartRefreshTimer();
    return 0;
}

int D3D9_SetDialogBoxMode(bool on) {
    if (!D3D9Dev_Exists()) return 0;
    D3D9_EndSceneIfOpen();
    d3d9.device->SetDialogBoxMode(on);
    return 0;
}

}  // namespace qz
