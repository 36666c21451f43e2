/*
 * Keeps the surface pair in masks_ and draws through it. While maskScreen.active is set and masks_
 * exists, BoundSurface sends draws to the mask screen, so BeginMaskedDraw has to come before the
 * drawing and EndMaskedDraw after it, with the same area. Both return 0 and do nothing when
 * masking is off, the pair is missing or the area is empty.
 */
#include <utility>

#include "QzDeviceBackEnd.h"
#include "QzGraph.h"
#include "QzMaskScreen.h"
#include "QzRect.h"

// Masked drawing on a device: a rectangle of the target is copied to the mask screen, drawn on there, and copied back
// through the mask.
namespace qz {

int DeviceBackEnd::ResizeMaskSurfaces(int width, int height) {
    if (!IsDeviceCreated()) return -1;
    FlushDrawBatch();
    // The new pair is made before masks_ is touched, so a failed creation leaves the current one
    // in use.
    auto grown = CreateMaskSurfaces(width, height);
    if (!grown) return -1;
    // The old ones stay until nothing is drawn on them any more.
    const auto old = std::exchange(masks_, std::move(grown));
    if (old)
        CopySurface({old->screen.get()}, {0, 0, maskScreen.width, maskScreen.height}, {masks_->screen.get()}, 0, 0);
    return maskScreen.active ? RebindDrawTarget() : 0;
}

int DeviceBackEnd::ReleaseMaskSurfaces() {
    FlushDrawBatch();
    masks_.reset();
    return 0;
}

// RebindDrawTarget picks the mask screen or the real target itself; active masking without
// surfaces is a failure.
int DeviceBackEnd::UpdateMaskTarget() { return maskScreen.active && !masks_ ? -1 : RebindDrawTarget(); }

int DeviceBackEnd::UpdateMaskImage(const RECT& area) {
    FlushDrawBatch();
    return masks_ ? WriteMaskImage(*masks_->image, area) : -1;
}

int DeviceBackEnd::BeginMaskedDraw(const RECT& area) {
    if (!maskScreen.active || !masks_ || IsEmptyRect(area)) return 0;
    const Surface target = FindSurface(drawState.targets[0]);
    PrepareToRead(target);
    return CopySurface(target, area, {masks_->screen.get()}, area.left, area.top);
}

int DeviceBackEnd::EndMaskedDraw(const RECT& area) {
    if (!maskScreen.active || !masks_ || IsEmptyRect(area)) return 0;
    FlushDrawBatch();
    const Surface target = FindSurface(drawState.targets[0]);
    // A valid graph handle wins over the mask image, and only then is a channel passed on.
    const DeviceTexture* graph =
        LookupGraph(maskScreen.graph) ? FindSurface({.graph = maskScreen.graph}).texture : nullptr;
    // One texture can't be mask and destination of the same copy.
    if (graph && graph == target.texture) return -1;
    const int result = CopyThroughMask({.drawn = *masks_->screen,
                                        .mask = graph ? *graph : *masks_->image,
                                        .channel = graph ? std::optional(maskScreen.channel) : std::nullopt,
                                        .reversed = maskScreen.reversed,
                                        .area = area,
                                        .destination = target});
    // The copy went to the real target, so the mask screen is bound again for the next draw.
    return RebindDrawTarget() < 0 ? -1 : result;
}

}  // namespace qz
