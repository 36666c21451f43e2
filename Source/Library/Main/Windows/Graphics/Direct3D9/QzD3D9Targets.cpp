/*
 * Binds, clears, fills, copies and reads the surfaces that drawing goes to, the screen among them.
 * Binding, clearing, copying and reading find their Direct3D surface through D3D9_GetTargetSurface
 * and call FinishDrawing before they touch it, so that the draws still in the batch come first. A
 * read ends either in the back buffer itself or in a pooled copy in system memory, and openLock
 * remembers which until D3D9_UnlockDrawTarget gives it back. There is one openLock, so a new lock
 * first ends the previous one.
 */
#include "QzD3D9Targets.h"

#include "QzD3D9BackEnd.h"
#include "QzD3D9Formats.h"
#include "QzD3D9Pools.h"
#include "QzGraph.h"
#include "QzLog.h"
#include "QzRect.h"

namespace qz {

using namespace win;

namespace {

struct OpenLock {
    IDirect3DSurface9* surface = nullptr;
    int poolIndex = -1;  // -1: the surface is the back buffer
} openLock;

// Targets are changed, copied and read between scenes.
void FinishDrawing() {
    // The batch goes first, because its draw calls belong in the scene that the next call ends.
    d3d9BackEnd.FlushDrawBatch();
    D3D9_EndSceneIfOpen();
}

// Direct3D 9 wants a depth buffer at least as large as the target. For a 640x480 target, a 512x512
// depth graph is passed over, since 512 is less than 640; the target's own buffer is next, then
// the screen's if it is large enough. Null means that drawing goes on without a depth buffer.
IDirect3DSurface9* ChooseDepthBuffer() {
    const D3D9TextureRecord* target = D3D9_RecordOf(d3d9BackEnd.BoundSurface().texture);
    const D3D9ScreenDepth screen = D3D9_GetZBuffer();
    if (maskScreen.active) return screen.surface;

    const SIZE needed = target ? target->description.size : GetScreenSizeSetting();
    const auto holdsTarget = [&](SIZE size) { return size.cx >= needed.cx && size.cy >= needed.cy; };
    // A bound texture with no graph behind the draw target counts as a shadow map, and that
    // doesn't borrow from the depth graph.
    const bool isShadowMap = target && !LookupGraph(GetDrawTarget());
    const GraphRecord* lender = isShadowMap ? nullptr : LookupGraph(drawState.depthGraph);
    // A result of 0 for a graph that isn't null proves that it has a texture with a depth surface,
    // so the lookups after it can be dereferenced.
    if (lender && D3D9_CheckDrawTargetDepth(lender) == 0 && holdsTarget(D3D9_FindTexture(*lender)->description.size)) {
        return D3D9_FindTexture(*lender)->depth;
    }
    if (target && target->depth) return target->depth;
    return holdsTarget(screen.size) ? screen.surface : nullptr;
}

// Brings the rectangle into a pooled surface, by way of a render target of its size. Gives its index, or -1.
int CopyToSystemMemory(IDirect3DSurface9* source, const RECT& area, D3DFORMAT format) {
    // GetRenderTargetData copies whole surfaces of equal size and format and takes no multisampled
    // source. StretchRect therefore cuts the area out first. On success the caller owns the pool
    // index and must release it.
    ComPtr<IDirect3DSurface9> target;
    if (FAILED(d3d9.device->CreateRenderTarget(Width(area), Height(area), format, D3DMULTISAMPLE_NONE, 0, false,
                                               target.Receive(), nullptr))) {
        return AddErrorLogTextUtf16(u"バックバッファロック用描画可能サーフェスの作成に失敗しました\n");
    }
    const int index = D3D9_GetSysMemSurface(Width(area), Height(area), format);
    if (index < 0) return AddErrorLogTextUtf16(u"バックバッファロック用システムメモリサーフェスの作成に失敗しました\n");
    if (!FAILED(d3d9.device->StretchRect(source, &area, target, nullptr, D3DTEXF_NONE)) &&
        !FAILED(d3d9.device->GetRenderTargetData(target, D3D9_PooledSurface(index)))) {
        return index;
    }
    D3D9_ReleaseSysMemSurface(index);
    return -1;
}

// The surface's own format, if the render target that it is read through can have that.
D3DFORMAT ChooseFormatToRead(const Surface& surface) {
    if (!surface.texture) return d3d9.screenFormat;
    const D3D9TextureDescription& description = D3D9_RecordOf(surface.texture)->description;
    const bool keeps = description.isRenderTarget || D3D9_CheckTextureFormat(description.format, D3DUSAGE_RENDERTARGET);
    // StretchRect converts the colors on the way. The view must then be described by this format
    // and not by the texture's.
    return keeps ? description.format : d3d9Formats.byIndex[D3D9FormatTable::targetWithAlpha];
}

}  // namespace

IDirect3DSurface9* D3D9_GetTargetSurface(const Surface& surface) {
    if (!surface.texture) return D3D9_GetScreenSurface();
    return D3D9_RecordOf(surface.texture)->Target(surface.face, surface.mipLevel);
}

int D3D9_SetRenderTargetSlot(int slot, const Surface* surface) {
    IDirect3DSurface9* target = surface ? D3D9_GetTargetSurface(*surface) : nullptr;
    // Tested before anything is flushed or unbound, so a refused call leaves the bindings as they
    // were.
    if (surface && (!target || (slot > 0 && !D3D9_UsesShaders()))) return -1;
    FinishDrawing();
    D3D9State_ClearTextures();  // none may be read while it is drawn on
    return D3D9State_SetRenderTarget(target, slot);
}

int D3D9_ResolveMultisample(const Surface& surface) {
    const D3D9TextureRecord* texture = D3D9_RecordOf(surface.texture);
    // Without samples the picture is already up to date, so this is a success. Batched draws
    // aren't flushed here; the caller has to do that for them to be in the result.
    if (!texture || !texture->multisample) return 0;
    IDirect3DSurface9* picture = texture->Picture(surface.face, surface.mipLevel);
    if (!picture) return -1;
    return D3D9_ResultOf(d3d9.device->StretchRect(texture->multisample, nullptr, picture, nullptr, D3DTEXF_NONE));
}

int D3D9_RestoreDrawTargetDepthBuffer() { return D3D9Dev_Exists() ? D3D9State_SetDepthBuffer(ChooseDepthBuffer()) : 0; }

int D3D9_CheckDrawTargetDepth(const GraphRecord* graph) {
    if (!graph) return 0;
    const D3D9TextureRecord* texture = D3D9_FindTexture(*graph);
    return texture && texture->depth ? 0 : -1;
}

int D3D9_ClearDrawTarget(const RECT* area) {
    if (!D3D9Dev_Exists()) return 0;
    if (IsDrawTargetLost()) return -1;
    FinishDrawing();
    IDirect3DSurface9* target = D3D9_GetTargetSurface(FindSurface(drawState.targets[0]));
    if (!target) return -1;
    // Has to stay a named variable, so that it lasts beyond the Clear below.
    const D3D9TargetDetour detour(target, D3D9TargetDetour::withOtherSlots);
    const auto [red, green, blue, alpha] = drawState.background;
    // Clear fails as a whole if it is asked for depths while no depth buffer is bound.
    const DWORD what = D3DCLEAR_TARGET | (d3d9State.depthBuffer ? D3DCLEAR_ZBUFFER : 0);
    // A count of 0 goes with null rectangles, and 1 is the farthest depth.
    d3d9.device->Clear(area ? 1 : 0, area, what, MakeColorU8(red, green, blue, alpha), 1, 0);
    return 0;
}

int D3D9_FillGraph(const GraphRecord& graph, const RECT& area, const ColorRGBA& color) {
    const D3D9TextureRecord* texture = D3D9_FindTexture(graph);
    if (!D3D9Dev_Exists() || !texture) return -1;
    if (!texture->description.isRenderTarget) return d3d9NoRenderTarget;
    FinishDrawing();
    const D3DCOLOR code = MakeColorU8(color.red, color.green, color.blue, color.alpha);
    // The samples are filled as well as the picture, or the next resolve would bring their old
    // pixels back.
    if (texture->multisample) d3d9.device->ColorFill(texture->multisample, &area, code);
    return D3D9_ResultOf(d3d9.device->ColorFill(texture->Picture(0, 0), &area, code));
}

int D3D9_CopyGraphArea(const Surface& source, const RECT& area, const Surface& destination, int x, int y) {
    IDirect3DSurface9* from = D3D9_GetTargetSurface(source);
    IDirect3DSurface9* to = D3D9_GetTargetSurface(destination);
    if (!from || !to) return -1;
    FinishDrawing();
    // The same size as the source area, so nothing is scaled: {10, 20, 110, 70} copied to (5, 5)
    // lands in {5, 5, 105, 55}.
    const RECT place{x, y, x + Width(area), y + Height(area)};
    return D3D9_ResultOf(d3d9.device->StretchRect(from, &area, to, &place, D3DTEXF_NONE));
}

int D3D9_LockDrawTarget(const Surface& surface, const RECT& area, BaseImage& view) {
    D3D9_UnlockDrawTarget();
    IDirect3DSurface9* source = D3D9_GetTargetSurface(surface);
    const D3DFORMAT format = ChooseFormatToRead(surface);
    const ColorFormat* colorFormat = D3D9_GetFormatColorFormat(format);
    if (!source || !colorFormat) return -1;
    FinishDrawing();

    D3DLOCKED_RECT locked;
    // If the back buffer can't be locked after all, the read falls through to the copy.
    if (source == d3d9.backBuffer && D3D9_PrefersBackBufferLock() &&
        !FAILED(source->LockRect(&locked, &area, D3DLOCK_READONLY))) {
        openLock = {source};
    } else {
        const int index = CopyToSystemMemory(source, area, format);
        if (index < 0) return -1;
        // The copy holds just the area, so all of it is locked. Either way the view's first pixel
        // is the area's top left corner.
        if (FAILED(D3D9_PooledSurface(index)->LockRect(&locked, nullptr, D3DLOCK_READONLY))) {
            D3D9_ReleaseSysMemSurface(index);
            return -1;
        }
        openLock = {D3D9_PooledSurface(index), index};
    }
    // The view borrows the locked memory and is valid only until the next unlock, which the next
    // lock also brings about.
    view = {.format = *colorFormat,
            .width = Width(area),
            .height = Height(area),
            .pitch = locked.Pitch,
            .pixels = BorrowPixels(static_cast<uint8_t*>(locked.pBits))};
    return 0;
}

int D3D9_UnlockDrawTarget() {
    // Emptied as it is read, so a second unlock finds no surface. The surface is unlocked before
    // it goes back to the pool for others to use.
    const auto [surface, poolIndex] = std::exchange(openLock, {});
    if (surface) surface->UnlockRect();
    return D3D9_ReleaseSysMemSurface(poolIndex);
}

}  // namespace qz
