/*
 * Draws lines, rectangles, triangles, circles and ellipses of one colour. The public functions
 * sort out size and thickness, then give DrawShape two functions: one that yields the bounds of
 * the shape and one that has the back end draw it. Thick lines become boxes or quadrangles, and
 * thick circles and ellipses become runs of pixels. Only the circle and ellipse functions look at
 * drawState.areaEmpty themselves.
 */
#include <cmath>

#include "QzDrawPath.h"
#include "QzRing.h"

// Shapes of one colour.
namespace qz {

namespace {

RECT BoundsOfOval(POINT center, int radiusX, int radiusY, int margin) {
    return BoundsOf({{center.x - radiusX, center.y - radiusY}, {center.x + radiusX, center.y + radiusY}}, margin);
}

int FillRectangle(const RECT& area, uint32_t color) {
    return DrawShape(
        [&] {
            return BoundsOf({{area.left, area.top}, {area.right, area.bottom}});
        },
        [&] { return backEnd->FillBox(area, color); });
}

int DrawThickLine(POINT from, POINT to, uint32_t color, int thickness) {
    // An odd thickness puts the extra pixel after the line: 3 gives before 1 and after 2, so a
    // vertical line at x 10 fills a box from 9 to 12.
    const int before = thickness / 2, after = thickness - before;
    // Only odd thicknesses of upright and level lines become boxes; even ones go on to the
    // quadrangle, whose edges lie equally far on both sides.
    if (thickness % 2 != 0) {
        if (from.x == to.x) return FillRectangle({from.x - before, from.y, from.x + after, to.y}, color);
        if (from.y == to.y) return FillRectangle({from.x, from.y - before, to.x, from.y + after}, color);
    }
    const float width = static_cast<float>(to.x) - from.x, height = static_cast<float>(to.y) - from.y;
    const float length = std::sqrt(width * width + height * height);
    // Without this, a line whose ends meet would divide by zero below.
    if (length == 0) return 0;
    // Scales the line's own vector to half the thickness. From (0,0) to (10,0) with thickness 4,
    // half is 0.2, x is 0 and y is -2, so the edges lie at y -2 and y 2.
    const float half = thickness * 0.5f / length;
    const float x = height * half, y = -width * half;  // from the middle of the line to its edge
    const QuadF corners{{from.x + x, from.y + y}, {to.x + x, to.y + y}, {from.x - x, from.y - y}, {to.x - x, to.y - y}};
    return DrawShape(
        [&] {
            return BoundsOf({from, to}, before + 1);
        },
        [&] { return backEnd->DrawQuadrangle(corners, color, true); });
}

int DrawRing(const std::vector<PixelRun>& runs, const RECT& bounds, uint32_t color) {
    return DrawShape([&] { return bounds; }, [&] { return backEnd->DrawPixelRuns(runs, color); });
}

}  // namespace

int DrawLineSegment(int x1, int y1, int x2, int y2, uint32_t color, int thickness) {
    const POINT from = KeepNear({x1, y1}), to = KeepNear({x2, y2});
    // Thickness 0 or less isn't refused here, as it is for circles, but draws the same thin line
    // as 1.
    if (thickness > 1) return DrawThickLine(from, to, color, std::min(thickness, farthestPixel));
    return DrawShape([&] { return BoundsOf({from, to}, 2); }, [&] { return backEnd->DrawLine(from, to, color); });
}

int DrawRectangle(int x1, int y1, int x2, int y2, uint32_t color, bool fill) {
    const RECT area{x1, y1, x2, y2};
    if (fill) return FillRectangle(area, color);
    return DrawShape(
        [&] {
            return BoundsOf({{x1, y1}, {x2, y2}}, 1);
        },
        [&] { return backEnd->DrawRectangleOutline(area, color); });
}

int DrawTriangleShape(int x1, int y1, int x2, int y2, int x3, int y3, uint32_t color, bool fill) {
    const POINT a{x1, y1}, b{x2, y2}, c{x3, y3};
    return DrawShape(
        [&] {
            return BoundsOf({a, b, c}, 1);
        },
        [&] { return backEnd->DrawTriangle(a, b, c, color, fill); });
}

int DrawCircleShape(int x, int y, int radius, uint32_t color, bool fill, int thickness) {
    // Tested before the thickness, so a negative radius gives 0 even with a bad thickness. Radius
    // 0 is still drawn.
    if (drawState.areaEmpty || radius < 0) return 0;
    if (thickness < 1) return -1;
    const POINT center = KeepNear({x, y});
    radius = std::min(radius, farthestPixel);
    thickness = std::min(thickness, farthestPixel);
    // A ring ignores `fill`: with a thickness above 1 the inside stays empty even when filling was
    // asked for.
    if (thickness > 1) {
        return DrawRing(MakeCircleRing(center, radius, thickness),
                        BoundsOfOval(center, radius, radius, thickness / 2 + 2), color);
    }
    return DrawShape([&] { return BoundsOfOval(center, radius, radius, 1); },
                     [&] { return backEnd->DrawCircle(center, radius, color, fill); });
}

int DrawEllipse(int x, int y, int radiusX, int radiusY, uint32_t color, bool fill, int thickness) {
    // Unlike the circle, an ellipse needs both radii to be at least 1; smaller ones draw nothing
    // and count as success.
    if (drawState.areaEmpty || radiusX < 1 || radiusY < 1) return 0;
    if (thickness < 1) return -1;
    const POINT center = KeepNear({x, y});
    radiusX = std::min(radiusX, farthestPixel);
    radiusY = std::min(radiusY, farthestPixel);
    thickness = std::min(thickness, farthestPixel);
    if (thickness > 1) {
        const auto runs = MakeEllipseRing(center, radiusX, radiusY, thickness);
        // The ring of an ellipse may fail to be made, and then nothing is drawn and the result is
        // -1.
        return runs ? DrawRing(*runs, BoundsOfOval(center, radiusX, radiusY, thickness / 2 + 2), color) : -1;
    }
    return DrawShape([&] { return BoundsOfOval(center, radiusX, radiusY, 1); },
                     [&] { return backEnd->DrawEllipse(center, radiusX, radiusY, color, fill); });
}

}  // namespace qz
