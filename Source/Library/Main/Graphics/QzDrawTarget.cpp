#include <algorithm>
#include <utility>

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsScreen.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

// Where drawing goes: the draw target, the area of it that may change, and the camera that looks at it.
namespace qz {

namespace {

// Screens, and graphs made for it. Software draws only onto plain colours.
bool CanBeDrawnOn(int target) {
    const GraphRecord* graph = LookupGraph(target);
    if (!graph) return target == backScreen || target == frontScreen;
    const GraphFormat& format = graph->source->format;
    return format.isRenderTarget && (format.isTexture || !(format.hasAlpha || format.hasPalette));
}

void ApplyDrawArea(const RECT& area) {
    drawState.area = area;
    drawState.areaEmpty = IsEmptyRect(area);
    drawState.changed = true;
    InvalidateFrustum();
    MemImgSetDrawArea(area);
    if (!drawState.areaEmpty) backEnd->SetDrawArea();
}

void ResetAreaAndCamera() {
    ApplyDrawArea({0, 0, drawState.targetWidth, drawState.targetHeight});
    ResetCamera();
}

}  // namespace

int SetDrawClipRect(int x1, int y1, int x2, int y2) {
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
    if (!CanBeDrawnOn(target)) return -1;
    const RenderTarget wanted{.graph = target};
    const SIZE size = *FindTargetSize(wanted);
    if (GrowMaskScreen(size.cx, size.cy) < 0) return -1;

    const RenderTarget old = drawState.targets[0];
    if (old.graph == frontScreen) {
        backEnd->PrepareFrontScreenPresent();
        PresentBackScreenCore();
    }
    const bool masked = GetUseMaskScreenFlag();
    if (masked) EnableMaskScreen(false);

    backEnd->FlushDrawBatch();
    UnlockDrawTargetPixels();
    drawState.targets[0] = wanted;
    drawState.targetWidth = size.cx;
    drawState.targetHeight = size.cy;
    backEnd->SetDrawTarget(old);
    ResetAreaAndCamera();

    if (masked) EnableMaskScreen(true);
    return backEnd->AfterDrawTargetChange();
}

int SetRenderTargetSlot(int slot, const RenderTarget& target) {
    if (slot < 0 || slot >= graphicsSystem.device.renderTargets) return -1;
    if (slot == 0 && target.surface == 0 && target.mipLevel == 0) return SelectDrawTarget(target.graph);

    const auto size = FindTargetSize(target);
    if (slot == 0 && (!CanBeDrawnOn(target.graph) || GrowMaskScreen(size->cx, size->cy) < 0)) return -1;
    const RenderTarget old = std::exchange(drawState.targets[slot], target);
    UnlockDrawTargetPixels();
    if (backEnd->SetRenderTargetSlot(slot) < 0) {
        drawState.targets[slot] = old;
        return -1;
    }
    if (slot > 0) return 0;
    drawState.targetWidth = size->cx;
    drawState.targetHeight = size->cy;
    ResetAreaAndCamera();
    return 0;
}

}  // namespace qz
