#include <algorithm>

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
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
    if (!drawState.areaEmpty) backEnd->SetDrawArea();
}

void ResetAreaAndCamera() {
    ApplyDrawArea({0, 0, drawState.targetWidth, drawState.targetHeight});
    ResetCamera();
}

}  // namespace

int SetDrawClipRect(int x1, int y1, int x2, int y2) {
    if (IsScreenWithoutSize(GetDrawTarget())) return -1;
    const int width = drawState.targetWidth, height = drawState.targetHeight;
    const RECT area{std::clamp(std::min(x1, x2), 0, width), std::clamp(std::min(y1, y2), 0, height),
                    std::clamp(std::max(x1, x2), 0, width), std::clamp(std::max(y1, y2), 0, height)};
    if (area == drawState.area) return 0;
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
    const RenderTarget wanted{.graph = target};
    const auto size = FindTargetSize(wanted);
    if (size && GrowMaskScreen(size->cx, size->cy) < 0) return -1;

    const RenderTarget old = drawState.targets[0];
    if (old.graph == frontScreen) {
        backEnd->PrepareFrontScreenPresent();
        PresentBackScreenCore();
    }
    const bool masked = GetUseMaskScreenFlag();
    if (masked) EnableMaskScreen(false);

    backEnd->FlushDrawBatch();
    UnlockDrawTargetPixels();
    StoreRenderTarget(0, wanted);
    if (size) StoreTargetSize(*size);
    backEnd->SetDrawTarget(old);
    if (size) ResetAreaAndCamera();

    if (masked) EnableMaskScreen(true);
    return backEnd->AfterDrawTargetChange();
}

int SetRenderTargetSlot(int slot, const RenderTarget& target) {
    if (slot < 0 || slot >= graphicsSystem.device.renderTargets) return -1;
    if (slot == 0 && target.surface == 0 && target.mipLevel == 0) return SelectDrawTarget(target.graph);

    const auto size = FindTargetSize(target);
    if (slot == 0 && (!CanBeDrawnOn(target.graph) || GrowMaskScreen(size->cx, size->cy) < 0)) return -1;
    const RenderTarget old = drawState.targets[slot];
    StoreRenderTarget(slot, target);
    UnlockDrawTargetPixels();
    if (backEnd->SetRenderTargetSlot(slot) < 0) {
        StoreRenderTarget(slot, old);
        return -1;
    }
    if (slot > 0) return 0;
    StoreTargetSize(*size);
    ResetAreaAndCamera();
    return 0;
}

}  // namespace qz
