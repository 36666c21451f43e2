/*
 * Blends a layer graph into a part of another graph and writes the result to a destination. A
 * request is checked, clipped to both pictures and offered to the back end; only when that gives
 * no answer are the pixels read, blended and written on the processor.
 */
#include "QzGraphBlend.h"

#include <algorithm>
#include <climits>

#include "QzGraph.h"
#include "QzGraphPass.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzImageBlend.h"

namespace qz {

namespace {

// Follows a corner that was cut from `from` to `to`. Far outside of every graph is as good as farther.
int MovedAlong(int position, int from, int to) {
    // The sum is made in 64 bits, and half of the int range leaves room to add a width later. A
    // position of 10 becomes 15 when the left side is cut from -5 to 0.
    return static_cast<int>(std::clamp<int64_t>(int64_t{position} + to - from, INT_MIN / 2, INT_MAX / 2));
}

void BlendOnProcessor(const GraphBlendPass& pass) {
    const auto [x, y] = pass.blendPosition;
    BaseImage image, blendImage;
    if (!ReadGraphRectToBaseImage(pass.source, pass.area, image) ||
        !ReadGraphRectToBaseImage(pass.blendGraph, {x, y, x + pass.Width(), y + pass.Height()}, blendImage)) {
        return;
    }
    BlendBaseImagesSoftware(image, blendImage, pass.blend);
    WriteBaseImageToTarget(image, {0, 0, image.width, image.height}, pass.x, pass.y, pass.destination);
}

}  // namespace

int ApplyGraphBlend(int graph, int blendGraph, const GraphBlend& blend) {
    return ApplyGraphBlendRect(graph, blendGraph, graph, AreaOfPicture(graph), {}, 0, 0, blend);
}

int ApplyGraphBlendRect(int source, int blendGraph, int destination, const RECT& area, POINT blendPosition, int x,
                        int y, const GraphBlend& blend) {
    const bool isKnown = blend.type >= GraphBlendType::Normal && blend.type <= GraphBlendType::MultipleAOnly;
    const GraphRecord* layer = LookupGraph(blendGraph);
    if (!CanRunGraphPass(source, destination, area) || !layer || !isKnown) return -1;
    // BeginGraphPass brings only the source's movie up to date, so the layer's needs its own call.
    if (layer->source->movie >= 0) UpdateMovieFrame(layer->source->movie);
    const auto clipped = BeginGraphPass({source, destination, area, x, y}, 1);
    if (!clipped) return 0;

    const POINT position{MovedAlong(blendPosition.x, area.left, clipped->area.left),
                         MovedAlong(blendPosition.y, area.top, clipped->area.top)};
    const GraphBlendPass pass{*clipped, blend, blendGraph, position};
    // A result from the back end is final, even a failure; only an empty one leads on to the
    // processor.
    if (const auto result = backEnd->BlendGraphs(pass)) return *result;
    BlendOnProcessor(pass);
    return 0;
}

}  // namespace qz
