/*
 * Switches drawing between screens, graphs and shadow maps, and keeps the draw area and camera in
 * step with the target. A request is checked first, then earlier draws are flushed or ended, and
 * the new target goes into the shared drawState before the back end is told of it. The rectangle a
 * caller asked for is kept beside the one cut to the target, so it can be cut anew when a target
 * of another size is selected.
 */
#include <algorithm>

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzShadowMap.h"
#include "QzWindowSystem.h"

// Where drawing goes: the draw target, the area of it that may change, and the camera that looks at it.
namespace qz {

namespace {

// Two more codes of the screen. They have no size of their own: size and draw area stay those of the target before.
bool IsScreenWithoutSize(int target) { return target == -3 || target == -16; }

// Screens, and graphs made for it. Software draws only onto plain colours.
bool CanBeDrawnOn(int target) {
    const GraphRecord* graph = LookupGraph(target);
    if (!graph) return target == backScreen || target == frontScreen;
    const GraphFormat& format = graph->source->format;
    return format.isRenderTarget && (format.isTexture || !(format.hasAlpha || format.hasPalette));
}

void ApplyDrawArea(const RECT& area) {
    StoreDrawArea(area);
    MarkDrawStateChanged();
    InvalidateFrustum();
    // The back end isn't told of an empty area. DrawShape and DrawGraphWith look at areaEmpty
    // themselves and return before they reach it.
    if (!drawState.areaEmpty) backEnd->SetDrawArea();
}

// Accepts corners in either order. On a target of 640 by 480, the corners (700, 50) and (-10, 20)
// give left 0, top 20, right 640, bottom 50. A rectangle wholly outside collapses to no width or
// no height.
RECT CutToTarget(const RECT& area) {
    const int width = drawState.targetWidth, height = drawState.targetHeight;
    const auto [left, right] = std::minmax(area.left, area.right);
    const auto [top, bottom] = std::minmax(area.top, area.bottom);
    return {std::clamp(left, 0, width), std::clamp(top, 0, height), std::clamp(right, 0, width),
            std::clamp(bottom, 0, height)};
}

RECT WholeTarget() { return {0, 0, drawState.targetWidth, drawState.targetHeight}; }

// `target` is one that can be drawn on.
int ChangeDrawTarget(int target) {
    const RenderTarget wanted{.graph = target};
    const auto size = FindTargetSize(wanted);
    const bool isShadowMap = LookupShadowMap(target);
    // This can fail, so it comes before any change: on -1 the old target is still selected.
    if (size && !isShadowMap && GrowMaskScreen(size->cx, size->cy) < 0) return -1;

    const RenderTarget old = drawState.targets[0];
    if (old.graph == frontScreen) {
        backEnd->PrepareFrontScreenPresent();
        PresentBackScreenCore();
    }
    const bool masked = GetUseMaskScreenFlag();
    if (masked) EnableMaskScreen(false);

    // Draws collected so far belong to the old target, so they go out before the stored target
    // changes.
    backEnd->FlushDrawBatch();
    UnlockDrawTargetPixels();
    StoreRenderTarget(0, wanted);
    if (size) StoreTargetSize(*size);
    backEnd->SetDrawTarget(old);
    // A shadow map gets its whole area and a fresh camera even when keepAreaAndCamera is set. A
    // target without a size takes neither branch.
    if (isShadowMap) {
        ApplyDrawArea(WholeTarget());
        ResetCamera();
    } else if (size) {
        ReapplyDrawAreaAndCamera();
    }

    if (masked) EnableMaskScreen(true);
    return backEnd->AfterDrawTargetChange();
}

}  // namespace

// With keepAreaAndCamera the last request is cut again: one that is 800 wide gives 640 on a target
// 640 wide, and 800 again on one of 1024. Without it, the whole target replaces the request.
int ReapplyDrawAreaAndCamera() {
    if (!drawState.keepAreaAndCamera) StoreRequestedArea(WholeTarget());
    ApplyDrawArea(CutToTarget(drawState.requestedArea));
    return drawState.keepAreaAndCamera ? 0 : ResetCamera();
}

int RestoreDrawTargetDepthBuffer() {
    backEnd->FlushDrawBatch();
    return backEnd->RestoreDrawTargetDepthBuffer();
}

int SetDrawClipRect(int x1, int y1, int x2, int y2) {
    // Stored even when -1 follows, so that a later target with a size can still use it.
    StoreRequestedArea({x1, y1, x2, y2});
    if (IsScreenWithoutSize(GetDrawTarget())) return -1;
    const RECT area = CutToTarget(drawState.requestedArea);
    if (area == drawState.area) return 0;
    // Earlier draws were made for the old area and must be finished before it changes. An
    // unchanged area has returned above and costs no flush.
    DrawPendingModel();
    EndPendingMaskedDraw();
    backEnd->FlushDrawBatch();
    ApplyDrawArea(area);
    return 0;
}

int GetDrawClipRect(RECT* area) {
    *area = drawState.area;
    return 0;
}

int GetDrawTarget() { return drawState.targets[0].graph; }

int SelectDrawTarget(int target) {
    if (!graphicsSystem.running) return -1;
    WaitWhileInactive();
    if (!CanBeDrawnOn(target) && !IsScreenWithoutSize(target)) return -1;
    EndShadowMapDraw();
    return ChangeDrawTarget(target);
}

int SelectShadowMapTarget(int shadowMap) { return LookupShadowMap(shadowMap) ? ChangeDrawTarget(shadowMap) : -1; }

int SetRenderTargetSlot(int slot, const RenderTarget& target) {
    if (slot < 0 || slot >= graphicsSystem.device.renderTargets) return -1;
    if (slot == 0 && target.surface == 0 && target.mipLevel == 0) return SelectDrawTarget(target.graph);

    const auto size = FindTargetSize(target);
    if (slot == 0 && (!CanBeDrawnOn(target.graph) || GrowMaskScreen(size->cx, size->cy) < 0)) return -1;
    DrawPendingModel();
    EndPendingMaskedDraw();
    const RenderTarget old = drawState.targets[slot];
    StoreRenderTarget(slot, target);
    UnlockDrawTargetPixels();
    // The back end is handed only the slot number, so the target is stored beforehand and the old
    // one is put back when the call fails.
    if (backEnd->SetRenderTargetSlot(slot) < 0) {
        StoreRenderTarget(slot, old);
        return -1;
    }
    // Size, draw area and camera follow slot 0 alone.
    if (slot > 0) return 0;
    StoreTargetSize(*size);
    return ReapplyDrawAreaAndCamera();
}

}  // namespace qz
