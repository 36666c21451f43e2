/*
 * Gives graph filters and blends their common steps: checking the handles, clipping the area,
 * reading pixels into an image and writing them back. Callers run CanRunGraphPass before
 * BeginGraphPass, and work with the clipped pass from then on. Writing takes one of three ways: a
 * transfer to a graph, a draw onto a device's back screen, or a copy into the locked pixels of the
 * software one.
 */
#include "QzGraphPass.h"

#include <algorithm>

#include "QzDeviceBuffers.h"
#include "QzGraph.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsDraw.h"
#include "QzGraphicsState.h"
#include "QzRect.h"

namespace qz {

namespace {

// One side of a rectangle, and where its beginning comes to.
struct Extent {
    // 64 bits keep the sums below from overflowing when a caller passes places near the limits of
    // int.
    int64_t begin, end, to;

    // What lies in both pictures, when every `divisor` pixels become one. False when that is nothing.
    bool Clip(int sourceSize, int destinationSize, int divisor) {
        // Whatever hangs out at the start of either picture is cut from both. With a divisor of 1,
        // a beginning of -5 that goes to -8 loses 8 pixels and becomes 3 going to 0.
        const int64_t cut = std::max<int64_t>({-begin, -to, 0});
        begin += cut;
        to += cut;
        end = std::min<int64_t>(end, sourceSize);
        const int64_t room = destinationSize - to;
        // The room is counted in result pixels: 640 pixels with a divisor of 2 need 320, so a room
        // of 100 shortens them to 200.
        if ((end - begin) / divisor > room) end = begin + room * divisor;
        return begin < end && room > 0;
    }
};

// A device's screen can't be written to, only drawn on.
void DrawOverBackScreen(const BaseImage& image, const RECT& area, int x, int y) {
    BaseImage part;
    if (DeriveBaseImage(image, area.left, area.top, area.right, area.bottom, part) < 0) return;
    const DrawStateSnapshot saved = SaveDrawState();
    const bool masked = GetUseMaskScreenFlag();
    // The mask would keep some of the pixels from arriving. It is switched on again at the end
    // only if it was on before.
    if (masked) EnableMaskScreen(false);
    SelectDrawTarget(backScreen);
    SelectBlendGraph(-1);
    // Replacing at full strength, with white brightness and nothing added, lets the image's pixels
    // arrive unchanged.
    ChangeDrawBlendMode(BlendMode::Replace, 255);
    SetBrightColor(255, 255, 255);
    SetAddColor(0, 0, 0);
    DrawBaseImageAt(x, y, part);
    // RestoreDrawState leaves the blend graph alone, so it is put back separately.
    SetBlendGraphState(saved.draw.blendGraph);
    RestoreDrawState(saved);
    if (masked) EnableMaskScreen(true);
}

}  // namespace

RECT AreaOfPicture(int handle) {
    RECT area;
    QueryGraphSize(handle, &area.right, &area.bottom);
    return area;
}

bool CanRunGraphPass(int source, int destination, const RECT& area) {
    const auto isPicture = [](int handle) { return LookupGraph(handle) || LookupShadowMap(handle); };
    return isPicture(source) && (destination == backScreen || isPicture(destination)) && !IsEmptyRect(area);
}

std::optional<GraphPass> BeginGraphPass(const GraphPass& pass, int divisor) {
    const GraphRecord* graph = LookupGraph(pass.source);
    // The movie's frame has to be current before anyone reads the source's pixels.
    if (graph && graph->source->movie >= 0) UpdateMovieFrame(graph->source->movie);

    const RECT whole = AreaOfPicture(pass.source), room = AreaOfPicture(pass.destination);
    Extent across{pass.area.left, pass.area.right, pass.x}, down{pass.area.top, pass.area.bottom, pass.y};
    if (!across.Clip(whole.right, room.right, divisor) || !down.Clip(whole.bottom, room.bottom, divisor))
        return std::nullopt;
    const auto pixel = [](int64_t place) { return static_cast<int>(place); };
    const RECT area{pixel(across.begin), pixel(down.begin), pixel(across.end), pixel(down.end)};
    return GraphPass{pass.source, pass.destination, area, pixel(across.to), pixel(down.to)};
}

bool ReadGraphRectToBaseImage(int target, const RECT& area, BaseImage& image) {
    const RenderTarget source{.graph = target};
    BaseImage view;
    // The image is made first, so a failure there leaves no lock behind. Past this test the lock
    // is held and must be released.
    if (CreateBaseImageARGB8(Width(area), Height(area), image) < 0 || LockDrawTargetPixels(area, view, &source) < 0) {
        return false;
    }
    // Copying lets the lock end here, so the caller may change the image and write to the same
    // target afterwards.
    const int result = CopyBaseImageTo(0, 0, view, image);
    UnlockDrawTargetPixels();
    return result >= 0;
}

void WriteBaseImageToTarget(const BaseImage& image, const RECT& area, int x, int y, int target) {
    if (target != backScreen) {
        TransferBaseImageToGraph(area, x, y, target, image);
        return;
    }
    if (IsHardwareDrawing()) {
        DrawOverBackScreen(image, area, x, y);
        return;
    }
    const RenderTarget destination{.graph = target};
    BaseImage view;
    if (LockDrawTargetPixels({x, y, x + Width(area), y + Height(area)}, view, &destination) < 0) return;
    CopyBaseImageRect(area.left, area.top, Width(area), Height(area), 0, 0, image, view);
    UnlockDrawTargetPixels();
}

void ClearGraphRect(int graph, const RECT& area) {
    BaseImage empty;
    if (CreateBaseImageARGB8(Width(area), Height(area), empty) < 0) return;
    // Alpha is 0 as well, so the cleared part becomes transparent where the graph has alpha.
    FillBaseImage(empty, 0, 0, 0, 0);
    TransferBaseImageToGraph({0, 0, empty.width, empty.height}, area.left, area.top, graph, empty);
}

}  // namespace qz
