/*
 * Tells the sizes of draw targets, down to one mip level of a graph, and gives back what a graph's
 * source holds when it is destroyed.
 */
#include "QzGraph.h"

#include <algorithm>

#include "QzGraphicsBackEnd.h"

namespace qz {

GraphSource::~GraphSource() {
    if (movie >= 0) ReleaseHandle(movie);
    if (format.isTexture) backEnd->ReleaseGraphImage(*this);
}

SIZE CalcMipLevelSize(int width, int height, int level) {
    // Each side halves, rounded down, but never falls below 1: 20 x 3 at level 2 becomes 10 x 1,
    // then 5 x 1.
    for (; level > 0 && (width > 1 || height > 1); --level) {
        width = std::max(width / 2, 1);
        height = std::max(height / 2, 1);
    }
    return {width, height};
}

std::optional<SIZE> FindTargetSize(const RenderTarget& target) {
    if (target.graph == backScreen || target.graph == frontScreen) {
        return SIZE{screenSettings.width, screenSettings.height};
    }
    const GraphRecord* graph = LookupGraph(target.graph);
    if (!graph) return std::nullopt;
    return CalcMipLevelSize(graph->width, graph->height, target.mipLevel);
}

}  // namespace qz
