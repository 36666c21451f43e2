#include <algorithm>
#include <cmath>
#include <optional>

#include "QzMemImg.h"
#include "QzMemImgTexels.h"

// Triangles and quadrangles, of one colour or with a picture on them.
namespace qz {

namespace {

using Corner = MemImgTriangleVertex;
using Corners = std::array<Corner, 3>;
using Wide = __int128;  // products of two differences between ints

// Positions on the destination are those of pixel centres, in texel units too.
double CenterOf(int position) { return (position + 0.5) * texelUnits; }
int PixelAt(double position) {
    return static_cast<int>(std::clamp<double>(std::floor(position / texelUnits), INT32_MIN, INT32_MAX));
}

// Steps from pixel to pixel are whole units, and which pixels are hit depends on it. What is cut off would add up to
// pixels on the way across a triangle that reaches farther than this, and is kept there.
bool IsNear(const Corners& corners) {
    const auto near = [](int position) { return position >= -8192 && position < 8192; };
    return std::ranges::all_of(corners, [&](const Corner& corner) { return near(corner.x) && near(corner.y); });
}
double StepOf(double exact, bool near) { return near ? std::trunc(exact) : exact; }

// Ties keep the order that these exchanges give.
Corners Sorted(Corners corners, int Corner::*key) {
    for (int i = 0; i < 3; ++i) {
        for (int j = i + 1; j < 3; ++j) {
            if (corners[i].*key > corners[j].*key) std::swap(corners[i], corners[j]);
        }
    }
    return corners;
}

// How the texels lie on the plane of the triangle.
class TexelPlane {
public:
    // Nothing when the corners lie on one line.
    static std::optional<TexelPlane> Of(const Corners& corners) {
        const Corners sorted = Sorted(corners, &Corner::x);
        const auto& [a, b, c] = sorted;
        const auto cross = [&](int Corner::*first, int Corner::*second) {
            return static_cast<double>(Wide{int64_t{c.*first} - a.*first} * (int64_t{b.*second} - a.*second) -
                                       Wide{int64_t{b.*first} - a.*first} * (int64_t{c.*second} - a.*second));
        };
        const double area = cross(&Corner::x, &Corner::y);
        if (area == 0) return std::nullopt;
        const auto step = [&, near = IsNear(corners)](double sum) { return StepOf(sum * texelUnits / area, near); };
        TexelPlane plane;
        plane.origin_ = a;
        plane.u_ = {step(cross(&Corner::u, &Corner::y)), step(-cross(&Corner::u, &Corner::x))};
        plane.v_ = {step(cross(&Corner::v, &Corner::y)), step(-cross(&Corner::v, &Corner::x))};
        return plane;
    }

    // The texels along a row, from (x, y) on to the right.
    TexelLine LineFrom(int x, int y) const {
        const auto columns = static_cast<double>(int64_t{x} - origin_.x);
        const auto rows = static_cast<double>(int64_t{y} - origin_.y);
        const auto at = [&](int texel, const Steps& steps) {
            return ToTexelUnits(texel * texelUnits + columns * steps.perColumn + rows * steps.perRow);
        };
        return {at(origin_.u, u_), at(origin_.v, v_), ToTexelUnits(u_.perColumn), ToTexelUnits(v_.perColumn)};
    }

private:
    struct Steps {
        double perColumn, perRow;
    };
    Corner origin_;
    Steps u_, v_;
};

// One side, moving by the same step from row to row.
struct Edge {
    double x, step;

    Edge(double fromX, int fromY, const Corner& to, bool near)
        : x(fromX), step(StepOf((CenterOf(to.x) - fromX) / static_cast<double>(int64_t{to.y} - fromY), near)) {}
    Edge(const Corner& from, const Corner& to, bool near) : Edge(CenterOf(from.x), from.y, to, near) {}

    double XAt(int64_t row) const { return x + static_cast<double>(row) * step; }
};

// Calls `span` for each row between two edges that can be seen, with both end pixels included.
template <class Span>
void ScanRows(const RECT& visible, int64_t y, int64_t rows, const Edge& left, const Edge& right, Span span) {
    const int64_t end = std::min(rows, visible.bottom - y);
    for (int64_t row = std::max<int64_t>(0, visible.top - y); row < end; ++row) {
        const int first = std::max(PixelAt(left.XAt(row)), static_cast<int>(visible.left));
        const int last = std::min(PixelAt(right.XAt(row)), static_cast<int>(visible.right) - 1);
        if (first <= last) span(first, static_cast<int>(y + row), last - first + 1);
    }
}

// The corners must not lie on one line. The row of the lowest one is left out.
template <class Span>
void ScanTriangle(const RECT& visible, const Corners& corners, Span span) {
    const bool near = IsNear(corners);
    const auto [top, middle, bottom] = Sorted(corners, &Corner::y);
    const int64_t upperRows = int64_t{middle.y} - top.y, lowerRows = int64_t{bottom.y} - middle.y;
    if (upperRows == 0) {
        const auto [left, right] = top.x > middle.x ? std::pair(middle, top) : std::pair(top, middle);
        ScanRows(visible, top.y, lowerRows, Edge(left, bottom, near), Edge(right, bottom, near), span);
        return;
    }
    if (lowerRows == 0) {
        const auto [left, right] = middle.x > bottom.x ? std::pair(bottom, middle) : std::pair(middle, bottom);
        ScanRows(visible, top.y, upperRows, Edge(top, left, near), Edge(top, right, near), span);
        return;
    }

    const Edge upper(top, middle, near), whole(top, bottom, near);
    Edge rest = whole;
    rest.x = whole.XAt(upperRows);
    const bool middleIsLeft =
        Wide{int64_t{bottom.x} - top.x} * upperRows > Wide{int64_t{middle.x} - top.x} * (int64_t{bottom.y} - top.y);
    if (middleIsLeft) {
        ScanRows(visible, top.y, upperRows, upper, whole, span);
        ScanRows(visible, middle.y, lowerRows, Edge(middle, bottom, near), rest, span);
    } else {
        const Edge lower(CenterOf(middle.x) + 1, middle.y, bottom, near);  // one unit to the right
        ScanRows(visible, top.y, upperRows, whole, upper, span);
        ScanRows(visible, middle.y, lowerRows, rest, lower, span);
    }
}

}  // namespace

void MemImgDrawTriangle(const MemImg& destination, const MemImg* source, const Corners& corners, bool transparent,
                        const MemImg* blendImage, uint32_t color) {
    const auto plane = TexelPlane::Of(corners);
    if (!plane || destination.base->hasAlpha) return;
    const RECT visible = VisiblePart(destination, INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX);
    if (source) {
        const TexelPainter painter(destination, *source, transparent, blendImage);
        if (!painter) return;
        ScanTriangle(visible, corners,
                     [&](int x, int y, int width) { painter.PaintLine(x, y, width, plane->LineFrom(x, y)); });
    } else {
        const SpanPainter painter(destination, BrightenedColor(destination, color, 255));
        if (!painter) return;
        ScanTriangle(visible, corners, [&](int x, int y, int width) {
            painter.Paint({.destination = destination.Pixel(x, y), .width = width});
        });
    }
}

}  // namespace qz
