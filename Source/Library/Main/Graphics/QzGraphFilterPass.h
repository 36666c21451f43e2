#pragma once

#include "QzGraphFilter.h"

namespace qz {

// A filter on its way to a back end.
struct GraphFilterPass {
    const GraphFilter& filter;
    int source = -1;
    int destination = -1;  // a graph or the back screen
    RECT area;             // of the source; not empty, and what it becomes fits into the destination
    int x = 0, y = 0;      // where its top left corner comes to

    int Width() const { return area.right - area.left; }
    int Height() const { return area.bottom - area.top; }
};

}  // namespace qz
