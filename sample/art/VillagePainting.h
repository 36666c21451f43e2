#pragma once

#include <vector>

#include "Canvas.h"
#include "Stage.h"

struct Pane {
    int x, y, width, height;
};

// The village on its hill, and the lighthouse on the other side of the bay.
struct Land {
    Canvas painting{stageWidth, horizon + 6};
    std::vector<Pane> windows;
};
Land PaintLand();

Canvas PaintSails();

inline constexpr Spot millAxis{30, 64}, beacon{287, 76};
