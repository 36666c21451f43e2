#include <algorithm>
#include <optional>

#include "QzMemImg.h"
#include "QzMemImgTexels.h"

namespace qz {

namespace {

using Corner = MemImgTriangleVertex;
using Corners = std::array<Corner, 3>;
using Wide = __int128;  // products of two differences between ints

// Positions on the destination are those of pixel centres, in the same units as those in the source.
constexpr int64_t one = 1 << texelShift;
int64_t ToFixed(int position) { return position * one + one / 2; }
// Toward zero, so that a triangle that begins above row 0 begins one row lower.
int ToPixel(int64_t fixed) { return static_cast<int>(fixed / one); }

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
            return Wide{int64_t{c.*first} - a.*first} * (int64_t{b.*second} - a.*second) -
                   Wide{int64_t{b.*first} - a.*first} * (int64_t{c.*second} - a.*second);
        };
        const Wide area = cross(&Corner::x, &Corner::y);
        if (area == 0) return std::nullopt;
        const auto slope = [&](Wide numerator) {
            constexpr double most = int64_t{1} << 50;  // beyond every image within one pixel
            const double exact = static_cast<double>(numerator) * one / static_cast<double>(area);
            return static_cast<int64_t>(std::clamp(exact, -most, most));
        };
        TexelPlane plane;
        plane.origin_ = a;
        plane.across_ = {.uStep = slope(cross(&Corner::u, &Corner::y)), .vStep = slope(cross(&Corner::v, &Corner::y))};
        plane.down_ = {.uStep = slope(-cross(&Corner::u, &Corner::x)), .vStep = slope(-cross(&Corner::v, &Corner::x))};
        return plane;
    }

    // The texels along a row, from (x, y) on to the right.
    TexelLine LineFrom(int x, int y) const {
        const auto at = [&](int texel, int64_t perColumn, int64_t perRow) {
            constexpr Wide most = int64_t{1} << 60;
            const Wide position = Wide{texel} * one + Wide{int64_t{x} - ToPixel(ToFixed(origin_.x))} * perColumn +
                                  Wide{int64_t{y} - ToPixel(ToFixed(origin_.y))} * perRow;
            return static_cast<int64_t>(std::clamp(position, -most, most));
        };
        return {.u = at(origin_.u, across_.uStep, down_.uStep),
                .v = at(origin_.v, across_.vStep, down_.vStep),
                .uStep = across_.uStep,
                .vStep = across_.vStep};
    }

private:
    Corner origin_;
    TexelLine across_, down_;  // only their steps
};

// One side, moving by the same step from row to row.
struct Edge {
    int64_t x, step;

    Edge(int64_t fromX, int fromY, const Corner& to)
        : x(fromX), step((ToFixed(to.x) - fromX) / (int64_t{to.y} - fromY)) {}
    Edge(const Corner& from, const Corner& to) : Edge(ToFixed(from.x), from.y, to) {}

    int PixelAt(int64_t row) const { return ToPixel(x + row * step); }
};

// Calls `span` for each row between two edges that can be seen, with both end pixels included.
template <class Span>
void ScanRows(const RECT& visible, int64_t y, int64_t rows, const Edge& left, const Edge& right, Span span) {
    const int64_t end = std::min(rows, visible.bottom - y);
    for (int64_t row = std::max<int64_t>(0, visible.top - y); row < end; ++row) {
        const int first = std::max(left.PixelAt(row), static_cast<int>(visible.left));
        const int last = std::min(right.PixelAt(row), static_cast<int>(visible.right) - 1);
        if (first <= last) span(first, static_cast<int>(y + row), last - first + 1);
    }
}

// The corners must not lie on one line. The row of the lowest one is left out.
template <class Span>
void ScanTriangle(const RECT& visible, const Corners& corners, Span span) {
    const auto [top, middle, bottom] = Sorted(corners, &Corner::y);
    const int y = ToPixel(ToFixed(top.y));
    const int64_t upperRows = int64_t{middle.y} - top.y, lowerRows = int64_t{bottom.y} - middle.y;
    if (upperRows == 0) {
        const auto [left, right] = top.x > middle.x ? std::pair(middle, top) : std::pair(top, middle);
        ScanRows(visible, y, lowerRows, Edge(left, bottom), Edge(right, bottom), span);
        return;
    }
    if (lowerRows == 0) {
        const auto [left, right] = middle.x > bottom.x ? std::pair(bottom, middle) : std::pair(middle, bottom);
        ScanRows(visible, y, upperRows, Edge(top, left), Edge(top, right), span);
        return;
    }

    const Edge upper(top, middle), whole(top, bottom);
    Edge rest = whole;
    rest.x += upperRows * whole.step;
    const bool middleIsLeft =
        Wide{int64_t{bottom.x} - top.x} * upperRows > Wide{int64_t{middle.x} - top.x} * (int64_t{bottom.y} - top.y);
    if (middleIsLeft) {
        ScanRows(visible, y, upperRows, upper, whole, span);
        // Begins at the corner's own row: above row 0 that isn't where the upper part ended.
        ScanRows(visible, ToPixel(ToFixed(middle.y)), lowerRows, Edge(middle, bottom), rest, span);
    } else {
        ScanRows(visible, y, upperRows, whole, upper, span);
        ScanRows(visible, y + upperRows, lowerRows, rest, Edge(ToFixed(middle.x) + 1, middle.y, bottom), span);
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
