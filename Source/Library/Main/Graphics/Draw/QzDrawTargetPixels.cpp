/*
 * Gives the processor the pixels of a draw target, as a locked view or one at a time. A single
 * flag remembers an open lock, so each successful lock needs an unlock before the next one; an
 * unlock without a lock does nothing.
 */
#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzMaskScreen.h"
#include "QzRect.h"

// Pixels of draw targets for the processor.
namespace qz {

namespace {
bool isLocked = false;
}

int LockDrawTargetPixels(const RECT& area, BaseImage& view, const RenderTarget* target) {
    EndPendingMaskedDraw();
    const RenderTarget& locked = target ? *target : drawState.targets[0];
    const auto size = FindTargetSize(locked);
    // An area that reaches outside the target is refused, not cut.
    if (!size || !IsWithin(area, {0, 0, size->cx, size->cy}) || backEnd->LockDrawTarget(locked, area, view) < 0) {
        return -1;
    }
    isLocked = true;
    return 0;
}

int UnlockDrawTargetPixels() {
    if (isLocked) backEnd->UnlockDrawTarget();
    isLocked = false;
    return 0;
}

int GetDrawTargetPixel(int x, int y) {
    const bool inside = x >= 0 && y >= 0 && x < drawState.targetWidth && y < drawState.targetHeight;
    return inside ? backEnd->ReadPixel(x, y) : -1;
}

}  // namespace qz
