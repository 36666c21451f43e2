#include "QzShapeSpans.h"

#include "QzRect.h"

namespace qz {

namespace {

// Cuts a position toward zero, and keeps it where differences of positions fit an int.
int ToPixel(double position) { return static_cast<int>(std::clamp<double>(position, INT32_MIN / 2, INT32_MAX / 2)); }

}  // namespace

bool ClipLine(Line& line, const RECT& area) {
    auto& [x1, y1, x2, y2] = line;
    if (std::min(y1, y2) >= area.bottom || std::min(x1, x2) >= area.right || std::max(y1, y2) < area.top ||
        std::max(x1, x2) < area.left || IsEmptyRect(area)) {
        return false;
    }
    const double fromX = x1, fromY = y1, width = fromX - x2, height = fromY - y2;
    const double perRow = height == 0 ? 0 : width / height, perColumn = width == 0 ? 0 : height / width;
    const auto yAt = [&](int x) { return ToPixel(x * perColumn + (fromY - fromX * perColumn)); };
    const auto xAt = [&](int y) { return ToPixel(y * perRow + (fromX - fromY * perRow)); };
    // Brings one coordinate between the sides, or one pixel beyond them, and the other one along.
    const auto clip = [](int& value, int low, int high, int beyond, int& other, const auto& otherAt) {
        if (value >= low && value < high) return;
        value = value < low ? low - beyond : high - 1 + beyond;
        other = otherAt(value);
    };
    clip(x1, area.left, area.right, 0, y1, yAt);
    clip(x2, area.left, area.right, 1, y2, yAt);
    clip(y1, area.top, area.bottom, 0, x1, xAt);
    clip(y2, area.top, area.bottom, 1, x2, xAt);
    x1 = std::clamp(x1, area.left, area.right - 1);
    x2 = std::clamp(x2, area.left - 1, area.right);
    return true;
}

}  // namespace qz
