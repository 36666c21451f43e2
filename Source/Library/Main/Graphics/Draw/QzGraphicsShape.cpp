/*
 * Draws lines, boxes, triangles, circles and ellipses in one colour, and rows of columns with a
 * colour each. Every shape clamps its coordinates first, because the bounds and edges are sums
 * that could overflow. It then hands DrawShape the bounds and a lambda that calls the back end.
 */
#include <cmath>

#include "QzDrawPath.h"
#include "QzRing.h"

// Shapes of one colour.
namespace qz {

namespace {

// Centre and radius are at most 2 to the power of 29 each and the margin is little more than half
// of that, so the sums stay within an int.
RECT BoundsOfOval(POINT center, int radiusX, int radiusY, int margin) {
    return {center.x - radiusX - margin, center.y - radiusY - margin, center.x + radiusX + margin,
            center.y + radiusY + margin};
}

int FillRectangle(POINT from, POINT to, uint32_t color) {
    return DrawShape(BoundsOf(0, from, to), [&] { return backEnd->FillBox({from.x, from.y, to.x, to.y}, color); });
}

int DrawThickLine(POINT from, POINT to, uint32_t color, int thickness) {
    // The far edge is excluded: thickness 3 gives before 1 and after 2, which covers the columns
    // from x - 1 to x + 1.
    const int before = thickness / 2, after = thickness - before;
    // Odd, upright or level lines fall on whole pixels and can be plain boxes. All others become a
    // quadrangle.
    if (thickness % 2 != 0) {
        if (from.x == to.x) return FillRectangle({from.x - before, from.y}, {from.x + after, to.y}, color);
        if (from.y == to.y) return FillRectangle({from.x, from.y - before}, {to.x, from.y + after}, color);
    }
    const float width = static_cast<float>(to.x) - from.x, height = static_cast<float>(to.y) - from.y;
    const float length = std::sqrt(width * width + height * height);
    // Without a length there is no direction, and the division below would be by zero.
    if (length == 0) return 0;
    const float half = thickness * 0.5f / length;
    // For a line from (0, 0) to (10, 0) with thickness 4, half is 0.2, so x is 0 and y is -2: the
    // edges lie 2 above and 2 below.
    const float x = height * half, y = -width * half;  // from the middle of the line to its edge
    const QuadF corners{{from.x + x, from.y + y}, {to.x + x, to.y + y}, {from.x - x, from.y - y}, {to.x - x, to.y - y}};
    return DrawShape(BoundsOf(before + triangleMargin, from, to),
                     [&] { return backEnd->DrawQuadrangle(corners, color, true); });
}

}  // namespace

int DrawLineSegment(int x1, int y1, int x2, int y2, uint32_t color, int thickness) {
    const POINT from = KeepNear({x1, y1}), to = KeepNear({x2, y2});
    // A thickness of 0 or less is drawn like 1.
    if (thickness > 1) return DrawThickLine(from, to, color, std::min(thickness, farthestPixel));
    return DrawShape(BoundsOf(2, from, to), [&] { return backEnd->DrawLine(from, to, color); });
}

int DrawRectangle(int x1, int y1, int x2, int y2, uint32_t color, bool fill) {
    const POINT from = KeepNear({x1, y1}), to = KeepNear({x2, y2});
    if (fill) return FillRectangle(from, to, color);
    const RECT area{from.x, from.y, to.x, to.y};
    return DrawShape(BoundsOf(1, from, to), [&] { return backEnd->DrawRectangleOutline(area, color); });
}

int DrawColumns(int x, int y1, int y2, std::span<const uint32_t> colors) {
    const int count = static_cast<int>(std::min<size_t>(colors.size(), farthestPixel));
    const POINT from = KeepNear({x, y1}), to{from.x + count, KeepNear({x, y2}).y};
    return DrawShape(BoundsOf(0, from, to), [&] {
        // True means that the back end has drawn all columns itself. Otherwise neighbours of equal
        // colour are joined into one box: two red columns and a blue one take two calls.
        if (backEnd->FillColumns({from.x, from.y, to.x, to.y}, colors)) return 0;
        int result = 0;
        for (int begin = 0, end; begin < count; begin = end) {
            for (end = begin + 1; end < count && colors[end] == colors[begin];) ++end;
            // A negative result of any box keeps the sign bit set, so one failure makes the whole
            // result negative.
            result |= backEnd->FillBox({from.x + begin, from.y, from.x + end, to.y}, colors[begin]);
        }
        return result;
    });
}

int DrawTriangleShape(int x1, int y1, int x2, int y2, int x3, int y3, uint32_t color, bool fill) {
    const POINT a = KeepNear({x1, y1}), b = KeepNear({x2, y2}), c = KeepNear({x3, y3});
    return DrawShape(BoundsOf(triangleMargin, a, b, c), [&] { return backEnd->DrawTriangle(a, b, c, color, fill); });
}

int DrawCircleShape(int x, int y, int radius, uint32_t color, bool fill, int thickness) {
    if (radius < 0) return 0;
    // An empty draw area takes precedence over the bad thickness, as it does for the other shapes.
    if (thickness < 1) return drawState.areaEmpty ? ResultWithoutArea() : -1;
    const POINT center = KeepNear({x, y});
    radius = std::min(radius, farthestPixel);
    thickness = std::min(thickness, farthestPixel);
    return DrawShape(BoundsOfOval(center, radius, radius, thickness / 2 + 2), [&] {
        // `fill` counts only for thickness 1. Anything thicker is drawn as a ring of pixel runs.
        if (thickness == 1) return backEnd->DrawCircle(center, radius, color, fill);
        return backEnd->DrawPixelRuns(MakeCircleRing(center, radius, thickness), color);
    });
}

int DrawEllipse(int x, int y, int radiusX, int radiusY, uint32_t color, bool fill, int thickness) {
    if (radiusX < 1 || radiusY < 1) return 0;
    if (thickness < 1) return drawState.areaEmpty ? ResultWithoutArea() : -1;
    const POINT center = KeepNear({x, y});
    radiusX = std::min(radiusX, farthestPixel);
    radiusY = std::min(radiusY, farthestPixel);
    thickness = std::min(thickness, farthestPixel);
    return DrawShape(BoundsOfOval(center, radiusX, radiusY, thickness / 2 + 2), [&] {
        if (thickness == 1) return backEnd->DrawEllipse(center, radiusX, radiusY, color, fill);
        const auto ring = MakeEllipseRing(center, radiusX, radiusY, thickness);
        // The ring may come back empty, which counts as a failure.
        return ring ? backEnd->DrawPixelRuns(*ring, color) : -1;
    });
}

}  // namespace qz
