#pragma once

#include <algorithm>
#include <cstdint>

#include "Game_Map.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"

// What tiles, sprites and backdrops have in common when they are put on the screen.

// The map's zoom about a point of the screen, in game pixels.
struct MapZoom {
    static constexpr int normal = 100, largest = 1'000'000;

    int64_t percent = std::clamp(gameMap.zoomPercent, 0, largest);
    int64_t centerX = gameMap.zoomCenterX, centerY = gameMap.zoomCenterY;

    bool ShowsNothing() const { return percent == 0; }
    bool IsPixelForPixel() const { return percent == normal && ScreenScale() == 1; }
    int64_t Length(int64_t length) const { return length * percent / normal; }
    int64_t Place(int64_t position, int64_t center) const {
        return position + (position - center) * (percent - normal) / normal;
    }
};

// A position for the library: one far off the screen stays off it, and within what a float holds exactly.
template <class Number>
constexpr Number WithinReach(Number position) {
    constexpr Number reach = 1 << 24;
    return std::clamp(position, -reach, reach);
}

// The opacity of what is fully visible: the software renderer is given 254.
inline int HighestOpacity() { return qz::IsHardwareDrawing() ? 255 : 254; }

// Sets the blend mode. Alpha at full opacity becomes None, which is faster.
inline void SetBlend(qz::BlendMode mode, int opacity) {
    qz::ChangeDrawBlendMode(mode == qz::BlendMode::Alpha && opacity == 255 ? qz::BlendMode::None : mode, opacity);
}
