#pragma once

#include <vector>

#include "Canvas.h"
#include "Stage.h"

struct Window {
    int x, y, width, height;
};

// The village on its hill, and the lighthouse on the other side of the bay.
struct Land {
    Canvas painting{stageWidth, horizon + 6};
    std::vector<Window> windows;
};
Land PaintLand();

Canvas PaintSails();

inline constexpr Place millAxis{30, 64}, beacon{287, 76};
