#pragma once

#include <optional>

#include "QzBaseImage.h"
#include "QzGraphBlend.h"
#include "QzGraphFilter.h"

// What filters and blends share: a rectangle of a graph is changed on its way to a destination.
namespace qz {

struct GraphPass {
    int source = -1;       // a graph or a shadow map
    int destination = -1;  // one of those, or the back screen
    RECT area;             // of the source
    int x = 0, y = 0;      // where its top left corner comes to

    int Width() const { return area.right - area.left; }
    int Height() const { return area.bottom - area.top; }
};

// These two go to a back end. Their area is not empty, and the result fits into the destination.
struct GraphFilterPass : GraphPass {
    const GraphFilter& filter;
};
struct GraphBlendPass : GraphPass {
    const GraphBlend& blend;
    int blendGraph = -1;
    POINT blendPosition;  // the pixel of the blend graph that meets the top left corner of the area
};

RECT AreaOfPicture(int handle);  // all of a graph, a shadow map or a screen; empty for anything else
bool CanRunGraphPass(int source, int destination, const RECT& area);

// Brings a movie on the source up to date, and clips the pass to both pictures, for a result that is `divisor` times
// smaller. Nothing when no pixel is left.
std::optional<GraphPass> BeginGraphPass(const GraphPass& pass, int divisor);

// For the passes that the processor computes. `target` is a graph or the back screen.
bool ReadGraphRectToBaseImage(int target, const RECT& area, BaseImage& image);  // as ARGB8; false when it can't
void WriteBaseImageToTarget(const BaseImage& image, const RECT& area, int x, int y, int target);
void ClearGraphRect(int graph, const RECT& area);  // to transparent black

}  // namespace qz
