/*
 * Turns boxes, lines, triangles, quadrangles, circles, ellipses and pixel runs into vertices for
 * the device's draw batch. A drawing method makes one DeviceShapePainter, whose constructor
 * prepares the draw and works out the colour, adds primitives to it and returns its Result. Runs
 * and points are clipped to drawState.area in whole pixels before the API's offsets are added;
 * boxes are clipped too unless drawState.noClip is set. Filled triangles and quadrangles are
 * passed on without being cut to the area.
 */
#include <algorithm>
#include <initializer_list>
#include <utility>

#include "QzColor.h"
#include "QzDeviceBackEnd.h"
#include "QzDrawPath.h"
#include "QzRect.h"
#include "QzShapeSpans.h"

// The vertices of shapes. Round ones are made of the same rows and points as in software.
namespace qz {

namespace {

// What is added to the numbers of pixels, so that an API's lines and points fall on just those pixels.
struct ShapeOffsets {
    struct Run {
        float start, end, row;  // the end counts from the pixel after the last
    };
    float line;
    float point;
    Run oval, ring;
};

// A run over pixels 3 to 5 of row 2 with the oval offsets goes from 3.1 to 6.1 at height 2.2. On
// Direct3D 9 it ends at 5.5, since -0.5 is added to 6, and stays at height 2.
ShapeOffsets OffsetsOf(const DeviceBackEnd& device) {
    if (device.Api() == GraphicsApi::Direct3D9) return {0, 0, {device.traits.pixelCenterOffset, -0.5f, 0}, {0, 0, 0}};
    return {0.5f, 0.1f, {0.1f, 0.1f, 0.2f}, {0.1f, 0.1f, 0.1f}};
}

// Cuts off what lies so far out that a device would lose the line's direction. False when none of it is near.
bool BringNear(POINT& from, POINT& to) {
    // With an area from 0 to 640, ends are kept between -4096 and 4736. The wide margin leaves the
    // cut ends well outside the picture, where moving them to whole pixels hardly turns the line.
    constexpr int margin = 4096;
    const RECT& area = drawState.area;
    const RECT near{area.left - margin, area.top - margin, area.right + margin, area.bottom + margin};
    Line line{from.x, from.y, to.x, to.y};
    if (!ClipLine(line, near)) return false;
    from = {line.x1, line.y1};
    to = {line.x2, line.y2};
    return true;
}

}  // namespace

// One draw of a shape. After a failure it draws no more, and Result says so.
class DeviceShapePainter {
public:
    DeviceShapePainter(DeviceBackEnd& device, uint32_t color)
        : offsets(OffsetsOf(device)),
          device_(device),
          failed_(device.PrepareDraw(drawFlag::vertexColor | drawFlag::screenSpace) < 0) {
        int first, green, last;
        UnpackScreenColor(color, last, green, first);
        // The value in first goes to the lowest byte and the one in last to bits 16 to 23, so
        // swapping them is enough for a device that wants the other order.
        if (device.traits.redFirst) std::swap(first, last);
        const uint32_t tint = device.DrawColor();
        // Scales a channel by the matching byte of the draw colour: 200 under a tint of 128 gives
        // 128 * 200 / 255 = 100, shifted back to its place.
        const auto tinted = [&](int channel, int shift) { return (tint >> shift & 0xFF) * channel / 255 << shift; };
        // Alpha comes from the draw colour alone; the shape's own colour adds none.
        color_ = (tint & 0xFF000000) | tinted(last, 16) | tinted(green, 8) | tinted(first, 0);
    }

    int Result() const { return failed_ ? -1 : 0; }

    void Add(PrimitiveType primitive, std::initializer_list<PointF> points) {
        // A failed painter asks for no vertices, gets null and so stays failed. Later calls need
        // no check of their own.
        ShapeVertex* vertices =
            failed_ ? nullptr : device_.Reserve<ShapeVertex>(primitive, static_cast<int>(points.size()));
        failed_ = !vertices;
        if (failed_) return;
        for (const PointF& point : points) *vertices++ = {point.x, point.y, drawState.depth2D, 1, color_};
    }

    // The sides may come in either order.
    void AddBox(RECT box) {
        // A box wholly outside collapses instead of needing a test: in an area from 0 to 640,
        // sides 700 and 800 both become 640, and the check for zero width below drops it.
        if (!drawState.noClip) {
            const RECT& area = drawState.area;
            for (auto* x : {&box.left, &box.right}) *x = std::clamp(*x, area.left, area.right);
            for (auto* y : {&box.top, &box.bottom}) *y = std::clamp(*y, area.top, area.bottom);
        }
        if (box.left == box.right || box.top == box.bottom) return;
        const PointF topRight = ToFloat({box.right, box.top}), bottomLeft = ToFloat({box.left, box.bottom});
        // Both triangles go round the same way and share the diagonal from top right to bottom
        // left.
        Add(PrimitiveType::TriangleList, {ToFloat({box.left, box.top}), topRight, bottomLeft,
                                          ToFloat({box.right, box.bottom}), bottomLeft, topRight});
    }

    // Both ends are pixels of the run, so the right one is limited to area.right - 1. The 64-bit
    // values let callers add a centre to a large radius without overflow.
    void AddRun(int64_t y, int64_t left, int64_t right, const ShapeOffsets::Run& offset) {
        const RECT& area = drawState.area;
        left = std::max<int64_t>(left, area.left);
        right = std::min<int64_t>(right, area.right - 1);
        if (y < area.top || y >= area.bottom || left > right) return;
        Add(PrimitiveType::LineList, {{left + offset.start, y + offset.row}, {right + 1 + offset.end, y + offset.row}});
    }

    void AddPoint(int64_t x, int64_t y) {
        const RECT& area = drawState.area;
        if (x < area.left || x >= area.right || y < area.top || y >= area.bottom) return;
        Add(PrimitiveType::PointList, {{x + offsets.point, y + offsets.point}});
    }

    const ShapeOffsets offsets;

private:
    DeviceBackEnd& device_;
    bool failed_;
    uint32_t color_;
};

int DeviceBackEnd::FillBox(const RECT& area, uint32_t color) {
    DeviceShapePainter painter(*this, color);
    const auto [left, right] = std::minmax(area.left, area.right);
    const auto [top, bottom] = std::minmax(area.top, area.bottom);
    painter.AddBox({left, top, right, bottom});
    return painter.Result();
}

int DeviceBackEnd::DrawRectangleOutline(const RECT& area, uint32_t color) {
    DeviceShapePainter painter(*this, color);
    const bool backwards = area.left > area.right || area.top > area.bottom;
    const auto [left, top, right, bottom] = backwards ? RECT{area.right, area.bottom, area.left, area.top} : area;
    // The top row takes both upper corners, the side columns the lower ones, and the bottom row
    // lies between them. From 2 by 2 pixels up, no pixel is drawn twice, which would show when
    // blending.
    painter.AddBox({left, top, right, top + 1});
    painter.AddBox({right - 1, top + 1, right, bottom});
    painter.AddBox({left, top + 1, left + 1, bottom});
    painter.AddBox({left + 1, bottom - 1, right - 1, bottom});
    return painter.Result();
}

int DeviceBackEnd::DrawLine(POINT from, POINT to, uint32_t color) {
    DeviceShapePainter painter(*this, color);
    // A line of no length draws nothing and counts as success. The test comes after the clipping,
    // which may have moved the ends together.
    if (!BringNear(from, to) || from == to) return painter.Result();
    const auto sign = [](int value) { return static_cast<float>((value > 0) - (value < 0)); };
    const PointF direction{from.y == to.y ? sign(to.x - from.x) : 0, from.x == to.x ? sign(to.y - from.y) : 0};
    // Drivers differ on an end in the very middle of a pixel, so those of a level or upright line lie a little before.
    constexpr float back = 0.1f;
    // From (10, 5) to (20, 5) with a line offset of 0.5, x runs from 10.4 to 20.4 and y stays 5.5.
    // A slanted line has direction 0 on both axes and isn't moved back.
    const auto end = [&](POINT point) {
        return PointF{point.x + painter.offsets.line - back * direction.x,
                      point.y + painter.offsets.line - back * direction.y};
    };
    painter.Add(PrimitiveType::LineList, {end(from), end(to)});
    return painter.Result();
}

int DeviceBackEnd::DrawTriangle(POINT a, POINT b, POINT c, uint32_t color, bool fill) {
    DeviceShapePainter painter(*this, color);
    if (!fill) {
        // Sides are cut one by one, so a side that lies too far out is left away while the others
        // are still drawn.
        for (auto [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
            if (BringNear(from, to)) painter.Add(PrimitiveType::LineList, {ToFloat(from), ToFloat(to)});
        }
        return painter.Result();
    }
    // The corners go round in the direction that isn't culled, so that the triangle is always seen.
    const int64_t turn = int64_t{b.x - a.x} * (c.y - a.y) - int64_t{c.x - a.x} * (b.y - a.y);
    // With y pointing down, a positive turn is clockwise: (0, 0), (10, 0), (0, 10) gives 100. When
    // clockwise triangles are culled, swapping b and c makes it -100.
    if ((drawState.cull == CullMode::CounterClockwise && turn <= 0) ||
        (drawState.cull == CullMode::Clockwise && turn >= 0)) {
        std::swap(b, c);
    }
    painter.Add(PrimitiveType::TriangleList, {ToFloat(a), ToFloat(b), ToFloat(c)});
    return painter.Result();
}

int DeviceBackEnd::DrawQuadrangle(const QuadF& corners, uint32_t color, bool fill) {
    DeviceShapePainter painter(*this, color);
    const PointF a = KeepNearF(corners.topLeft), b = KeepNearF(corners.topRight);
    const PointF c = KeepNearF(corners.bottomRight), d = KeepNearF(corners.bottomLeft);
    if (fill) {
        // The two triangles meet along the diagonal from b to d.
        painter.Add(PrimitiveType::TriangleList, {a, b, d, c, d, b});
    } else {
        painter.Add(PrimitiveType::LineList, {a, b, b, c, c, d, d, a});
    }
    return painter.Result();
}

int DeviceBackEnd::DrawCircle(POINT center, int radius, uint32_t color, bool fill) {
    // DrawEllipse refuses a radius of 0, so a filled circle of radius 0 or less stays here and
    // becomes a single pixel below.
    if (radius > longestWalk || (fill && radius > 0)) return DrawEllipse(center, radius, radius, color, fill);
    DeviceShapePainter painter(*this, color);
    if (fill) {
        painter.AddRun(center.y, center.x, center.x, painter.offsets.oval);
    } else {
        ForEachCirclePoint(radius, [&](int64_t x, int64_t y) { painter.AddPoint(center.x + x, center.y + y); });
    }
    return painter.Result();
}

int DeviceBackEnd::DrawEllipse(POINT center, int radiusX, int radiusY, uint32_t color, bool fill) {
    if (radiusX == 0 || radiusY == 0) return -1;
    DeviceShapePainter painter(*this, color);
    const auto addRun = [&](int64_t row, int64_t left, int64_t right) {
        painter.AddRun(center.y + row, center.x + left, center.x + right, painter.offsets.oval);
    };
    if (std::max(radiusX, radiusY) > longestWalk) {
        // The row limits are relative to the centre: an area from 0 to 480 and a centre at 100
        // give -100 to 380. Rows outside can't be seen, so a huge oval need not produce them.
        ForEachLargeOvalRun(radiusX, radiusY, fill, drawState.area.top - center.y, drawState.area.bottom - center.y,
                            addRun);
    } else if (fill) {
        // A half width of 3 covers the pixels -3 to 3, seven in all.
        ForEachOvalRow(radiusX, radiusY, [&](int64_t row, int64_t halfWidth) { addRun(row, -halfWidth, halfWidth); });
    } else {
        ForEachOvalPoint(radiusX, radiusY, [&](int64_t x, int64_t y) { painter.AddPoint(center.x + x, center.y + y); });
    }
    return painter.Result();
}

int DeviceBackEnd::DrawPixelRuns(std::span<const PixelRun> runs, uint32_t color) {
    DeviceShapePainter painter(*this, color);
    // AddRun drops runs outside the area, so callers may pass runs that lie partly or wholly
    // beyond it.
    for (const PixelRun& run : runs) painter.AddRun(run.y, run.left, run.right, painter.offsets.ring);
    return painter.Result();
}

}  // namespace qz
