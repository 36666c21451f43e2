/*
 * Turns a circle or ellipse with a thick outline into horizontal pixel runs for the draw area. The
 * outer and inner outlines are walked, or worked out row by row when they are too large, and
 * gathered as distances from the centre, with one entry for each row of the area. Runs then
 * mirrors these distances to both sides. The rows are counted from drawState.area at construction
 * and Runs reads it again, so the area must not change in between.
 */
#include "QzRing.h"

#include <algorithm>
#include <cstdlib>

#include "QzShapeSpans.h"

namespace qz {

namespace {

// How far a ring reaches from its centre on each side, row by row: to its outer edge and to that of its hole.
class RingRows {
public:
    // An area whose bottom lies above its top gets no rows, instead of a negative count that would
    // turn into a huge size.
    explicit RingRows(POINT center) : center_(center), rows_(std::max(drawState.area.bottom - drawState.area.top, 0)) {}

    void AddEdge(int64_t y, int64_t distance) {
        // An outline can meet a row at several points; the farthest one bounds the ring.
        if (Row* row = Find(y)) row->edge = std::max(row->edge, distance);
    }
    void AddHole(int64_t y, int64_t distance) {
        // The nearest point counts here, so the whole inner outline stays part of the ring. A hole
        // of -1 means none was seen yet and must not take part in the minimum.
        if (Row* row = Find(y)) row->hole = row->hole < 0 ? distance : std::min(row->hole, distance);
    }

    // For ovals that are too large to be walked around.
    void AddLargeEdge(int radiusX, int radiusY) {
        for (size_t i = 0; i < rows_.size(); ++i)
            rows_[i].edge = FindLargeOvalRow(radiusX, radiusY, OffsetOf(i)).halfWidth;
    }
    void AddLargeHole(int radiusX, int radiusY) {
        for (size_t i = 0; i < rows_.size(); ++i)
            rows_[i].hole = FindLargeOvalRow(radiusX, radiusY, OffsetOf(i)).inside + 1;
    }

    std::vector<PixelRun> Runs() const {
        std::vector<PixelRun> runs;
        const auto add = [&](size_t row, int64_t from, int64_t to) {
            const auto column = [&](int64_t x) {
                // Clamping happens in 64 bits before the cast. A run may end one column outside
                // the area: with an area from 0 to 640 and a centre at 10, a distance of 50 gives
                // -1 to 60.
                return static_cast<int>(
                    std::clamp<int64_t>(center_.x + x, drawState.area.left - 1, drawState.area.right));
            };
            runs.push_back({drawState.area.top + static_cast<int>(row), column(from), column(to)});
        };
        for (size_t i = 0; i < rows_.size(); ++i) {
            const auto& [edge, hole] = rows_[i];
            // An edge still at -1 marks a row that the ring does not reach.
            if (edge < 0) continue;
            // With a hole of 0 both halves would share the centre column, so that case takes the
            // single run as well.
            if (hole > 0) {
                add(i, -edge, -hole);
                add(i, hole, edge);
            } else {
                add(i, -edge, edge);
            }
        }
        return runs;
    }

private:
    struct Row {
        int64_t edge = -1, hole = -1;
    };
    int64_t OffsetOf(size_t row) const { return drawState.area.top + static_cast<int64_t>(row) - center_.y; }
    Row* Find(int64_t y) {
        const int64_t row = center_.y + y - drawState.area.top;
        return row >= 0 && row < std::ssize(rows_) ? &rows_[row] : nullptr;
    }

    POINT center_;
    std::vector<Row> rows_;
};

struct RingRadii {
    int outer, inner;
};
RingRadii RadiiOf(int radius, int thickness) {
    // The result spans exactly `thickness` pixels: radius 10 with thickness 4 gives 9 to 12, and
    // with thickness 3 it gives 9 to 11.
    return {radius + thickness / 2, radius - thickness / 2 + (thickness % 2 == 0)};
}

}  // namespace

std::vector<PixelRun> MakeCircleRing(POINT center, int radius, int thickness) {
    const RingRadii radii = RadiiOf(radius, thickness);
    RingRows rows(center);
    if (radii.outer > longestWalk) {
        rows.AddLargeEdge(radii.outer, radii.outer);
    } else {
        ForEachCirclePoint(radii.outer, [&](int64_t x, int64_t y) { rows.AddEdge(y, std::abs(x)); });
    }
    if (radii.inner > longestWalk) {
        // An inner radius of 0 or less adds no hole, so radius 2 with thickness 6 becomes a filled
        // disc of radius 5.
        rows.AddLargeHole(radii.inner, radii.inner);
    } else if (radii.inner > 0) {
        ForEachCirclePoint(radii.inner, [&](int64_t x, int64_t y) { rows.AddHole(y, std::abs(x)); });
    }
    return rows.Runs();
}

std::optional<std::vector<PixelRun>> MakeEllipseRing(POINT center, int radiusX, int radiusY, int thickness) {
    const RingRadii x = RadiiOf(radiusX, thickness), y = RadiiOf(radiusY, thickness);
    if (x.inner < 1 || y.inner < 1) return std::nullopt;
    RingRows rows(center);
    if (std::max(x.outer, y.outer) > longestWalk) {
        rows.AddLargeEdge(x.outer, y.outer);
    } else {
        ForEachOvalRow(x.outer, y.outer, [&](int64_t row, int64_t halfWidth) { rows.AddEdge(row, halfWidth); });
    }
    if (std::max(x.inner, y.inner) > longestWalk) {
        rows.AddLargeHole(x.inner, y.inner);
    } else {
        ForEachOvalRow(x.inner, y.inner, [&](int64_t row, int64_t halfWidth) {
            // With inner radii 5 and 3, rows -3 and 3 get a hole of 0, which Runs fills in one
            // piece.
            const bool isTip = x.inner >= y.inner && std::abs(row) == y.inner;  // where a wide hole ends in a point
            rows.AddHole(row, isTip ? 0 : halfWidth);
        });
    }
    return rows.Runs();
}

}  // namespace qz
