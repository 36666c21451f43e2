/*
 * Keeps the screen's picture on a texture of its own, the sub back buffer, and brings it to the
 * current output window at each present. A present makes that texture if it is missing, draws the
 * pending batch, fits the window's back buffer to its client area, stretches the picture onto it,
 * presents the swap chain and applies the cached state again. The depth buffer made here follows
 * the screen's size and sample count. Surfaces are unbound from the state cache before they are
 * released.
 */
#include "QzD3D11Screen.h"

#include <algorithm>

#include "QzD3D11Formats.h"
#include "QzD3D11OutputWindows.h"
#include "QzD3D11StretchCopy.h"
#include "QzD3D11Targets.h"
#include "QzD3D11Textures.h"
#include "QzLog.h"
#include "QzMath.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

namespace qz {

using namespace win;

namespace {

// Empty until D3D11_SetupSubBackBuffer succeeds. A texture in it is the sign that the picture no
// longer lives in the main window's back buffer.
D3D11OwnedSurface subBackBuffer;
D3D11Ptr<ID3D11Texture2D> multisampled;  // where there is one, the sub back buffer's target draws on it
struct DepthBuffer {
    D3D11Ptr<ID3D11Texture2D> texture;
    D3D11Ptr<ID3D11DepthStencilView> view;
} depthBuffer;

RECT WholeScreen() { return {0, 0, screenSettings.width, screenSettings.height}; }

// Empty for a minimised window.
RECT FindClientArea(const D3D11OutputWindow& output) {
    RECT client = GetClientArea().onScreen;
    if (!output.isMainTarget) WinApi().GetClientRect(output.window, &client);
    // Moved to the origin, so that it compares with a back buffer's area, and its right and bottom
    // are the width and height.
    return {0, 0, Width(client), Height(client)};
}

// In windowed mode an extra window shows the screen at the main window's scale times its own: a
// width of 640 at 1.5 and 2 gives 1920. The result can be larger than the back buffer, which is
// why the copy is cut afterwards.
RECT FindPictureArea(const D3D11OutputWindow& output) {
    if (output.isMainTarget || !IsWindowedMode()) return GetPictureArea();
    double x = 1, y = 1;
    GetWindowScale(&x, &y);
    return {0, 0, TruncateToInt(screenSettings.width * x * output.scaleX),
            TruncateToInt(screenSettings.height * y * output.scaleY)};
}

// Takes what lies beyond `limit` off the end of a stretched copy.
void CutEnd(LONG& sourceEnd, LONG& destinationEnd, LONG limit) {
    if (destinationEnd <= limit) return;
    // The source loses the same share as the destination. With a source of 640, a destination of
    // 1280 and a limit of 960, 320 * 640 / 1280 = 160 goes, which leaves 480. The product is
    // worked out in 64 bits, as it may not fit in a LONG.
    sourceEnd -= static_cast<LONG>(int64_t{destinationEnd - limit} * sourceEnd / destinationEnd);
    destinationEnd = limit;
}

void StretchOntoBackBuffer(const D3D11OutputWindow& output) {
    const D3D11Surface backBuffer = output.backBuffer.Borrow();
    const RECT whole = backBuffer.Area();
    RECT source = WholeScreen(), destination = FindPictureArea(output);
    CutEnd(source.right, destination.right, whole.right);
    CutEnd(source.bottom, destination.bottom, whole.bottom);
    // The copy fills just the destination, so without this the borders around it would keep what
    // an earlier present left there.
    if (destination != whole) D3D11_ClearSurface(backBuffer, drawState.background);
    // The copy reads the texture that shaders see, so a multisampled picture has to reach it
    // first.
    D3D11_ResolveScreen();
    D3D11_StretchCopy({.source = subBackBuffer.Borrow(),
                       .sourceArea = source,
                       .destination = backBuffer,
                       .destinationArea = destination,
                       .linear = fullScreenSettings.scalingFilter == SamplingFilter::Bilinear});
}

int Show(const D3D11OutputWindow& output) {
    const bool waits = GetVSyncWait();
    if (GetWindowLayering() != WindowLayering::None) {
        // A layered window is not shown through the swap chain's Present, so the wait for the
        // vertical blank is made here.
        if (waits) output.output->WaitForVBlank();
        return ShowInLayeredWindow();
    }
    // Without the sub back buffer the picture was drawn on the back buffer itself, and there is
    // nothing to copy. In the present, `waits` turns into a sync interval of 1 or 0.
    if (subBackBuffer.texture) StretchOntoBackBuffer(output);
    // The present of a minimised window waits for the vertical blank all the same.
    return FAILED(output.swapChain->Present(waits, 0)) ? -1 : 0;
}

int D3D11_PresentScreen() {
    if (!D3D11Dev_Exists()) return -1;
    // The result is not needed: after a failure the screen is still the main window's back buffer,
    // and the present goes on with that.
    D3D11_SetupSubBackBuffer();
    // The setup flushes just when it makes the texture. At later presents the pending draws reach
    // the picture here, before it is copied.
    d3d11BackEnd.FlushDrawBatch();
    const int slot = d3d11Windows.current;
    const D3D11OutputWindow* output = d3d11Windows.Find(slot);
    // A missing or closed window means that there is nothing to show, which does not count as a
    // failure.
    if (!output || !output->swapChain || !WinApi().IsWindow(output->window)) return 0;

    // Without the sub back buffer, a new back buffer would lose the picture.
    const RECT client = FindClientArea(*output);
    if (!IsEmptyRect(client) && client != output->backBuffer.Borrow().Area() && subBackBuffer.texture) {
        D3D11_ResizeOutputWindowBuffer(slot, client.right, client.bottom);
    }
    // Looked at after the resize, which can leave the window without a target.
    if (!output->backBuffer.target || Show(*output) < 0) return -1;
    return D3D11State_ApplyAll();
}

}  // namespace

// Everything is made in locals and moved into place at the end, so a failure on the way leaves the
// screen where it was, on the main window's back buffer.
int D3D11_SetupSubBackBuffer() {
    if (subBackBuffer.texture) return 0;
    const D3D11OutputWindow* main = d3d11Windows.Find(0);
    if (!main) return -1;
    // Pending draws belong to the old screen and must be on it before its picture is copied.
    d3d11BackEnd.FlushDrawBatch();

    const D3D11_TEXTURE2D_DESC description =
        D3D11_DescribeTexture(screenSettings.width, screenSettings.height, d3d11ScreenFormat,
                              D3D11_BIND_SHADER_RESOURCE | D3D11_BIND_RENDER_TARGET);
    const auto fail = [&](const char16_t* what) { return D3D11_LogTextureFailure(what, description); };
    D3D11OwnedSurface made;
    if (!made.texture.Create(&description, nullptr)) return fail(u"サブバックバッファ用テクスチャ");
    D3D11_TEXTURE2D_DESC drawnOn = description;
    drawnOn.SampleDesc = d3d11Windows.samples;
    D3D11Ptr<ID3D11Texture2D> samples;
    // With a sample count of 1 this stays empty, and the target below draws straight on the
    // texture that shaders see.
    if (drawnOn.SampleDesc.Count > 1 && !samples.Create(&drawnOn, nullptr))
        return fail(u"サブバックバッファ用テクスチャ");
    if (!made.target.Create(samples ? samples : made.texture, nullptr)) {
        return fail(u"サブバックバッファ用レンダーターゲットビュー");
    }
    if (!made.view.Create(made.texture, nullptr)) return fail(u"サブバックバッファ用シェーダーリソースビュー");
    subBackBuffer = std::move(made);
    multisampled = std::move(samples);

    const D3D11Surface backBuffer = main->backBuffer.Borrow();
    if (!backBuffer.target) return 0;
    RECT common = WholeScreen();
    // The picture moves over unscaled, as far as both surfaces reach: a screen of 1920x1080 and a
    // back buffer of 1280x720 share 1280x720.
    ClipRectToBounds(common, backBuffer.Area());
    if (!multisampled) D3D11_StretchCopy({backBuffer, common, subBackBuffer.Borrow(), common});
    D3D11_ClearSurface(backBuffer, {});
    // Where the back buffer was bound as a render target, the screen takes over the same slot.
    // Otherwise later draws would still go to the back buffer, and the next present would cover
    // them.
    const int slot = D3D11State_UnbindTexture(backBuffer.texture);
    return slot < 0 ? 0 : D3D11State_SetRenderTarget(D3D11_GetScreenSurface(), slot);
}

int D3D11_ReleaseSubBackBuffer() {
    D3D11State_UnbindTexture(subBackBuffer.texture);
    D3D11State_UnbindTexture(multisampled);
    subBackBuffer = {};
    multisampled = {};
    return 0;
}

D3D11Surface D3D11_GetScreenSurface() {
    // Draws go to the multisampled texture while the view shows the resolved one, so whoever reads
    // the view calls D3D11_ResolveScreen first.
    if (multisampled) return {multisampled, subBackBuffer.view, subBackBuffer.target};
    const D3D11OutputWindow* main = d3d11Windows.Find(0);
    return subBackBuffer.texture || !main ? subBackBuffer.Borrow() : main->backBuffer.Borrow();
}

void D3D11_ResolveScreen() {
    if (multisampled) d3d11.context->ResolveSubresource(subBackBuffer.texture, 0, multisampled, 0, d3d11ScreenFormat);
}

int D3D11_CreateDepthBuffer() {
    if (!D3D11Dev_Exists()) return -1;
    D3D11_ReleaseDepthBuffer();
    AddLogTextUtf16(u"深度バッファを作成します.... ");
    const D3D11DepthFormat& format = d3d11Formats.Depth(16);
    D3D11_TEXTURE2D_DESC description =
        D3D11_DescribeTexture(screenSettings.width, screenSettings.height, format.texture, D3D11_BIND_DEPTH_STENCIL);
    // Direct3D 11 wants the same sample description in a depth buffer and in the render target
    // bound with it.
    description.SampleDesc = d3d11Windows.samples;
    if (!depthBuffer.texture.Create(&description, nullptr)) {
        return AddErrorLogTextUtf16(u"深度バッファ用 Texture2D の作成に失敗しました\n");
    }
    depthBuffer.view = D3D11_CreateDepthView(depthBuffer.texture, format, 0);
    if (!depthBuffer.view) return AddErrorLogTextUtf16(u"深度バッファ用 DepthStencilView の作成に失敗しました\n");
    D3D11State_SetDepthTarget(D3D11_GetScreenDepthBuffer());
    D3D11_LogOutcome(true);
    return 0;
}

void D3D11_ReleaseDepthBuffer() {
    D3D11State_UnbindTexture(depthBuffer.texture);
    depthBuffer = {};
}

D3D11DepthTarget D3D11_GetScreenDepthBuffer() { return {depthBuffer.texture, depthBuffer.view}; }

int D3D11BackEnd::ScreenFlip() { return D3D11_PresentScreen(); }

int D3D11BackEnd::PrepareFrontScreenPresent() {
    // In this mode the picture moves to the sub back buffer ahead of the present; in the others
    // D3D11_PresentScreen sees to it.
    if (IsFittedFullScreen()) D3D11_SetupSubBackBuffer();
    return 0;
}

int D3D11BackEnd::AfterDrawTargetChange() { return GetDrawTarget() == frontScreen ? StartRefreshTimer() : 0; }

}  // namespace qz
