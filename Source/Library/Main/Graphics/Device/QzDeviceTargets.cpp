/*
 * Chooses the surface that draws land on, and reads or copies pixels from targets.
 * drawState.targets holds what was asked for and boundTargets_ what each slot was last given;
 * BindTargetSlot brings the second in line with the first and resolves the surface being left.
 * Reads and copies split their rectangle with FindPieces, since an image may be spread over
 * several textures, and call PrepareToRead before touching a piece. A successful LockDrawTarget
 * has to be followed by UnlockDrawTarget, which ends the read and frees the joined picture.
 */
#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "QzDeviceBackEnd.h"
#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "QzGraphicsCamera.h"
#include "QzGraphicsState.h"
#include "QzMaskScreen.h"
#include "QzPixelMath.h"
#include "QzRect.h"

// What a device draws on, and how pixels are read and copied from there.
namespace qz {

namespace {

// What of a rectangle lies in one surface.
struct Piece {
    Surface surface;
    RECT area;     // in the surface
    POINT offset;  // from the top left of the whole rectangle
};

// None when a texture is missing.
std::vector<Piece> FindPieces(const RenderTarget& target, const RECT& area) {
    const GraphRecord* graph = LookupGraph(target.graph);
    // Without a graph, the target is a single surface, and the area is passed on unclipped.
    if (!graph) return {{FindSurface(target), area, {}}};
    const GraphFormat& format = graph->source->format;
    const int level = target.mipLevel;
    // A cube map has faces 0 to 5, anything else only surface 0.
    if (target.surface < 0 || target.surface >= (format.isCubeMap ? 6 : 1) || level < 0 ||
        level >= std::max(format.mipLevels, 1))
        return {};

    // The graph may be a cutout of its image, so its own corner is added, scaled down to the
    // level.
    const int left = (graph->x >> level) + area.left, top = (graph->y >> level) + area.top;
    std::vector<Piece> pieces;
    for (const TexturePart& part : graph->source->parts) {
        const int x = part.x >> level, y = part.y >> level;
        const SIZE size = CalcMipLevelSize(part.width, part.height, level);
        // Take a graph at 0, an area from x = 200 to 300 and a part at 256 that is 256 wide. The
        // part sees -56 to 44, clipped to 0 to 44, and the piece's offset is 256 + 0 - 200 = 56.
        RECT inside{left - x, top - y, left - x + Width(area), top - y + Height(area)};
        ClipRectToBounds(inside, {0, 0, size.cx, size.cy});
        if (IsEmptyRect(inside)) continue;
        // One missing texture gives up the whole rectangle rather than returning only some of its
        // pieces.
        if (!part.texture) return {};
        pieces.push_back(
            {{TextureOf(part), target.surface, level}, inside, {x + inside.left - left, y + inside.top - top}});
    }
    return pieces;
}

bool DrawsOnAlpha() {
    const auto& targets = drawState.targets;
    const GraphRecord* graph = LookupGraph(targets[0].graph);
    // True only when slot 0 holds a graph with alpha and no other slot holds a graph.
    return graph && graph->source->format.hasAlpha &&
           std::all_of(targets.begin() + 1, targets.end(), [](const RenderTarget& target) { return target.graph < 0; });
}

}  // namespace

Surface FindSurface(const RenderTarget& target) {
    if (const GraphRecord* graph = LookupGraph(target.graph)) {
        // The first tile stands for the whole graph. Callers that need every texture of a split
        // image use FindPieces instead.
        return {graph->tiles.empty() ? nullptr : TextureOf(*graph->tiles.front().part), target.surface,
                target.mipLevel};
    }
    const ShadowMapRecord* map = LookupShadowMap(target.graph);
    return {map ? static_cast<DeviceTexture*>(map->object.get()) : nullptr};
}

// A graph whose texture is gone gives the same null texture as the screen does. Checking the
// handle as well tells the two apart.
bool IsDrawTargetLost() {
    const RenderTarget& target = drawState.targets[0];
    return LookupGraph(target.graph) && !FindSurface(target).texture;
}

Surface DeviceBackEnd::BoundSurface() const {
    return maskScreen.active && masks_ ? Surface{masks_->screen.get()} : FindSurface(drawState.targets[0]);
}

// The batch is flushed first, so that waiting draws still reach the surface they were meant for.
// The draw area goes last because it applies to the surface just bound.
int DeviceBackEnd::RebindDrawTarget() {
    if (!IsDeviceCreated()) return -1;
    FlushDrawBatch();
    ForgetSetup();
    const Surface surface = BoundSurface();
    boundTexture_ = surface.texture;
    if (BindRenderTarget(0, &surface) < 0) return -1;
    RestoreDrawTargetDepthBuffer();
    return SendDrawArea();
}

int DeviceBackEnd::SendDrawArea() {
    // The matrix is kept so that RefreshProjection can combine it with a changed projection
    // without sending the area again.
    areaMatrix_ = GetScreenProjection(area_);
    return ApplyDrawArea(area_, areaMatrix_) < 0 ? -1 : RefreshProjection();
}

int DeviceBackEnd::SetDrawArea() {
    FlushDrawBatch();
    // The area is stored even when there is no device and the call fails.
    area_ = drawState.area;
    return IsDeviceCreated() ? SendDrawArea() : -1;
}

int DeviceBackEnd::RefreshProjection() {
    return IsDeviceCreated() ? ApplyProjection(MultiplyMatrices(GetProjectionInForce(), areaMatrix_)) : -1;
}

int DeviceBackEnd::SetDrawTarget(const RenderTarget&) { return BindTargetSlot(0); }

int DeviceBackEnd::SetRenderTargetSlot(int slot) {
    if (!graphicsSystem.device.shaders) return -1;
    const RenderTarget& target = drawState.targets[slot];
    if (const GraphRecord* graph = LookupGraph(target.graph)) {
        // Asking for the pieces of a single pixel checks the face, the mip level and the texture
        // in one go.
        if (!graph->source->format.isRenderTarget || FindPieces(target, {0, 0, 1, 1}).empty()) return -1;
    } else if (slot > 0) {
        StoreRenderTarget(slot, {});
    }
    return BindTargetSlot(slot);
}

int DeviceBackEnd::BindTargetSlot(int slot) {
    const RenderTarget& target = drawState.targets[slot];
    FlushDrawBatch();
    // The slot takes the new target even if binding fails later. The old one is looked up by its
    // handle, so a graph deleted meanwhile gives no texture and nothing is resolved.
    const Surface old = FindSurface(std::exchange(boundTargets_[slot], target));
    targetHasAlpha_ = DrawsOnAlpha();
    if (slot == 0) {
        // The old viewport may not fit the new target. The front end sets the draw area next.
        const SIZE size = FindTargetSize(target).value_or(GetScreenSizeSetting());
        area_ = {0, 0, size.cx, size.cy};
    }
    if (!IsDeviceCreated()) return -1;
    if (old.texture) ResolveSurface(old);
    // Slot 0 goes through RebindDrawTarget, which keeps the mask screen bound while masking is
    // active.
    if (slot == 0) return RebindDrawTarget();
    ForgetSetup();
    const Surface surface = FindSurface(target);
    return BindRenderTarget(slot, surface.texture ? &surface : nullptr);
}

// The samples of a target are resolved when it is left; of one that is still drawn on, whenever it is read.
void DeviceBackEnd::PrepareToRead(const Surface& surface) {
    FlushDrawBatch();
    const auto isBound = [&](const RenderTarget& target) {
        return target.graph >= 0 && FindSurface(target) == surface;
    };
    if (surface.texture && std::ranges::any_of(boundTargets_, isBound)) ResolveSurface(surface);
}

// If one piece covers the whole area, its view is handed out directly and reading_ stays set until
// the unlock. Otherwise the pieces are read one after another into joinedView_, and the view shows
// that.
int DeviceBackEnd::LockDrawTarget(const RenderTarget& target, const RECT& area, BaseImage& view) {
    if (!IsDeviceCreated()) return -1;
    UnlockDrawTarget();
    const std::vector<Piece> pieces = FindPieces(target, area);
    for (const Piece& piece : pieces) {
        PrepareToRead(piece.surface);
        if (ReadSurface(piece.surface, piece.area, view) < 0) return -1;
        reading_ = true;
        if (Width(piece.area) == Width(area) && Height(piece.area) == Height(area)) return 0;

        // Made at the first piece, whose read tells the format, and reused for the later ones.
        const bool hasRoom =
            joinedView_.pixels || CreateBaseImageWithFormat(Width(area), Height(area), view.format, joinedView_) == 0;
        // Without room the loop is skipped rather than left by a return, so that the open read is
        // still ended below.
        for (int y = 0; hasRoom && y < view.height; ++y) {
            std::memcpy(joinedView_.Pixel(piece.offset.x, piece.offset.y + y), view.Row(y),
                        size_t{view.format.bytesPerPixel} * view.width);
        }
        reading_ = false;
        EndSurfaceRead();
        if (!hasRoom) return -1;
    }
    return pieces.empty() ? -1 : DeriveBaseImage(joinedView_, 0, 0, Width(area), Height(area), view);
}

int DeviceBackEnd::UnlockDrawTarget() {
    // Clearing the flag while testing it makes a second unlock harmless; LockDrawTarget relies on
    // this when it unlocks first.
    if (std::exchange(reading_, false)) EndSurfaceRead();
    FreeBaseImage(joinedView_);
    return 0;
}

int DeviceBackEnd::ReadPixel(int x, int y) {
    BaseImage view;
    if (LockDrawTargetPixels({x, y, x + 1, y + 1}, view) < 0) return -1;
    const auto color = GetBaseImagePixelRGBA(view, 0, 0);
    UnlockDrawTargetPixels();
    if (!color) return -1;
    // A channel count of 0 or less is treated as 3. Channels the format lacks read as 255, so a
    // red of 10 in a format of one channel gives 0xFF0AFFFF.
    const int channels = view.format.channelCount > 0 ? view.format.channelCount : 3;
    const int green = channels > 1 ? ClampByte(color->green) : 255, blue = channels > 2 ? ClampByte(color->blue) : 255;
    return static_cast<int>(0xFF000000 | ClampByte(color->red) << 16 | green << 8 | blue);
}

int DeviceBackEnd::CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y,
                                 const GraphRecord& destination) {
    if (!IsDeviceCreated()) return -1;
    // The position is given within the graph and becomes one within its image.
    x += destination.x;
    y += destination.y;
    // No device reads and writes one texture at once, so a copy within an image takes the long way too.
    const GraphRecord* graph = LookupGraph(source.graph);
    // The long way reads the pixels back and uploads them, which also serves a destination that
    // can't be drawn on.
    if (!destination.source->format.isRenderTarget || (graph && graph->source == destination.source)) {
        BaseImage view;
        if (LockDrawTargetPixels(area, view, &source) < 0) return -1;
        const int result =
            UploadImage(*destination.source, x, y, view, nullptr, {0, 0, view.width, view.height}, false);
        UnlockDrawTargetPixels();
        return result;
    }

    const Surface target = FindSurface({.graph = destination.handle});
    const std::vector<Piece> pieces = FindPieces(source, area);
    if (!target.texture || pieces.empty()) return -1;
    for (const Piece& piece : pieces) {
        PrepareToRead(piece.surface);
        // The offset keeps pieces in place: one that starts 56 pixels into the area lands at x +
        // 56. A failure leaves the earlier pieces copied.
        if (CopySurface(piece.surface, piece.area, target, x + piece.offset.x, y + piece.offset.y) < 0) return -1;
    }
    // One resolve after the last piece is enough for all of them.
    return ResolveSurface(target);
}

}  // namespace qz
