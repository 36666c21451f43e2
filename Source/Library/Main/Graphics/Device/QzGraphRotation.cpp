/*
 * Places the corners of a scaled, mirrored and turned graph so that its edges meet the pixels of
 * the chosen API. The constructor does the work that is the same for all tiles: it settles the
 * centre, half the size, the signed scale, the sine and cosine, and a snapping rule for each axis.
 * Place then applies these to one tile at a time without changing them.
 */
#include "QzGraphRotation.h"

#include <cmath>
#include <numbers>

#include "QzDrawPath.h"
#include "QzGraphicsCamera.h"

namespace qz {

namespace {

PointF WholePartOf(PointF point) { return ToFloat(ToPixel(point)); }

// One axis is enough. The tolerance absorbs rounding errors in positions that are meant to be
// whole.
bool LiesBetweenPixels(PointF point) {
    const PointF whole = WholePartOf(point);
    return std::abs(point.x - whole.x) >= 1e-5f || std::abs(point.y - whole.y) >= 1e-5f;
}

PointF Moved(PointF point, float distance) { return {point.x + distance, point.y + distance}; }

// Whether the angle is within 4 degrees of a multiple of 90. All angles outside 0 to 360 degrees count as such.
bool MayBeUpright(double angle) {
    constexpr double quarter = std::numbers::pi / 2, margin = std::numbers::pi / 45;
    // The remainder is the signed distance to the nearest quarter turn: 88 degrees gives -2 and
    // passes, 45 degrees doesn't.
    return angle < 0 || angle > 4 * quarter || std::abs(std::remainder(angle, quarter)) < margin;
}

}  // namespace

GraphRotation::GraphRotation(GraphicsApi api, const GraphRecord& graph, const GraphTurn& turn) {
    const bool direct3D9 = api == GraphicsApi::Direct3D9;
    const float scale = static_cast<float>(turn.scale), angle = static_cast<float>(turn.angle);
    // The shift by half a pixel puts a centre of 100 at 99.5 on Direct3D 9. The alignment below
    // starts again from `turn.center` and makes its own shift.
    center_ = direct3D9 ? Moved(turn.center, -0.5f) : turn.center;
    half_ = {(graph.exact.right - graph.exact.left) / 2, (graph.exact.bottom - graph.exact.top) / 2};
    scale_ = {turn.mirrorX ? -scale : scale, turn.mirrorY ? -scale : scale};

    const bool nearest = drawState.filter == SamplingFilter::Nearest;
    if (turn.alignToPixels && (nearest || (direct3D9 && turn.wholePosition))) {
        half_ = {graph.width / 2.0f, graph.height / 2.0f};
        direct3D9 ? AlignForDirect3D9(graph, turn) : AlignForDirect3D11(graph, turn);
    }
    // Without a turn the default sine 0 and cosine 1 are exact. Any snapping that the alignment
    // asked for is cancelled.
    if (turn.angle == 0) {
        snapX_ = snapY_ = Snap::Never;
        return;
    }
    const auto [sine, cosine] = direct3D9 && !turn.alignToPixels ? SinCosByTable(angle) : SinCosFloat(angle);
    sine_ = sine;
    cosine_ = cosine;
}

// At scale 1 and upright, edges should fall on whole numbers. A 5 x 3 graph at 100, 100 gets the
// centre 99.5, so its left edge is 99.5 - 2.5 = 97. If only one side is odd, the half size is made
// whole instead, because moving the centre would spoil the even side.
void GraphRotation::AlignForDirect3D11(const GraphRecord& graph, const GraphTurn& turn) {
    const bool oddWidth = graph.width % 2 != 0, oddHeight = graph.height % 2 != 0;
    center_ = WholePartOf(turn.center);
    if (LiesBetweenPixels(turn.center)) {
        center_ = Moved(center_, 0.5f);
        snapX_ = snapY_ = Snap::WholeEdges;
    } else if (turn.scale == 1 && oddWidth && oddHeight) {
        center_ = Moved(center_, -0.5f);
    } else if (turn.scale == 1) {
        half_ = WholePartOf(half_);
    }
}

void GraphRotation::AlignForDirect3D9(const GraphRecord& graph, const GraphTurn& turn) {
    const bool oddWidth = graph.width % 2 != 0, oddHeight = graph.height % 2 != 0;
    center_ = WholePartOf(turn.center);
    if (LiesBetweenPixels(turn.center)) {
        snapX_ = snapY_ = Snap::WholeEdges;
        return;
    }
    // Pixel edges lie at halves here. A 5 x 4 graph at 100, 100 has its left edge at 97.5 already,
    // and taking 0.5 from half its height puts the top at 98.5. With two even sides the centre
    // moves instead.
    const bool lopsided = turn.scale == 1 && oddWidth != oddHeight;
    if (lopsided) (oddWidth ? half_.y : half_.x) -= 0.5f;
    if (turn.scale != 1 || !(oddWidth || oddHeight)) center_ = Moved(center_, -0.5f);

    if (!turn.wholePosition || !MayBeUpright(turn.angle)) return;
    const Snap snap = lopsided || graph.tiles.size() > 1 ? Snap::WholeEdges : Snap::Always;
    if (oddWidth) snapX_ = snap;
    if (oddHeight) snapY_ = snap;
}

// Corners are measured from the middle of the image, then scaled, turned and moved to the centre,
// in that order. At 90 degrees a point to the right of the centre ends up below it.
QuadF GraphRotation::Place(const GraphTile& tile, bool maySnap) const {
    const auto place = [&](const GraphTile::Corner& corner) {
        const float x = (corner.x - half_.x) * scale_.x, y = (corner.y - half_.y) * scale_.y;
        return PointF{x * cosine_ - y * sine_ + center_.x, y * cosine_ + x * sine_ + center_.y};
    };
    QuadF quad{place(tile.topLeft), place(tile.topRight), place(tile.bottomLeft), place(tile.bottomRight)};

    const auto snap = [&](Snap rule, float PointF::*axis) {
        if (rule == Snap::Never || !maySnap) return;
        const float first = quad.topLeft.*axis, fraction = first - std::floor(first);
        const bool upright =
            std::abs(first - quad.bottomLeft.*axis) < 0.01f || std::abs(first - quad.topRight.*axis) < 0.01f;
        // WholeEdges moves an edge at 97 to 96.5 but leaves one at 97.3 alone, while Always moves
        // both. All four corners move together, so the tile keeps its size.
        if (!upright || (rule == Snap::WholeEdges && fraction >= 0.001f && fraction <= 0.999f)) return;
        for (PointF* corner : {&quad.topLeft, &quad.topRight, &quad.bottomLeft, &quad.bottomRight})
            corner->*axis -= 0.5f;
    };
    snap(snapX_, &PointF::x);
    snap(snapY_, &PointF::y);
    return quad;
}

}  // namespace qz
