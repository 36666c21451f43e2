#pragma once

#include <algorithm>

#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzGraphicsDraw.h"
#include "QzMath.h"
#include "QzWindowSystem.h"

// The way of every draw from its arguments to the back end.
namespace qz {

// Positions come from games. They are truncated toward zero and clamped so that sums of them can't overflow.
inline constexpr int farthestPixel = 1 << 29;
inline float KeepNearF(float value) {
    return std::clamp<float>(value == value ? value : 0, -farthestPixel, farthestPixel);
}
inline PointF KeepNearF(PointF point) { return {KeepNearF(point.x), KeepNearF(point.y)}; }
inline int ToPixel(float value) { return TruncateToInt(KeepNearF(value)); }
inline POINT ToPixel(PointF point) { return {ToPixel(point.x), ToPixel(point.y)}; }
inline POINT KeepNear(POINT point) {
    return {std::clamp(point.x, -farthestPixel, farthestPixel), std::clamp(point.y, -farthestPixel, farthestPixel)};
}

inline PointF ToFloat(POINT point) { return {static_cast<float>(point.x), static_cast<float>(point.y)}; }

// Quadrangles reach a device unchanged. Where whole coordinates are the centres of pixels, as in Direct3D 9, this
// shifts a corner by half a pixel so that it lies on a pixel's border.
inline PointF ToDeviceCorner(PointF corner) {
    return graphicsSystem.device.pixelCentersAligned ? corner : PointF{corner.x - 0.5f, corner.y - 0.5f};
}
inline QuadF ToDeviceCorners(const QuadF& quad) {
    return {ToDeviceCorner(quad.topLeft), ToDeviceCorner(quad.topRight), ToDeviceCorner(quad.bottomLeft),
            ToDeviceCorner(quad.bottomRight)};
}

// The rectangle around all points, with a margin on every side. They must come from ToPixel or KeepNear.
template <class... Points>
RECT BoundsOf(int margin, const Points&... points) {
    return {std::min({points.x...}) - margin, std::min({points.y...}) - margin, std::max({points.x...}) + margin,
            std::max({points.y...}) + margin};
}

// The margin around triangles, which include their last column.
inline constexpr int triangleMargin = 2;

// The bounds of a graph with its top left at `corner`.
inline RECT BoundsOf(const GraphRecord& graph, POINT corner, int margin = 0) {
    const auto [x, y] = KeepNear(corner);
    return {x - margin, y - margin, x + graph.width + margin, y + graph.height + margin};
}

// An empty draw area is no failure, unless it is empty because the graphics don't run.
inline int ResultWithoutArea() { return graphicsSystem.running ? 0 : -1; }

// `bounds` tells what the draw may touch, and is asked only when that matters.
template <class Bounds, class Draw>
int DrawInBracket(Bounds bounds, Draw draw) {
    if (!NeedsDrawBracket()) return draw();
    const DrawBracket bracket(bounds());
    return draw();
}

template <class Draw>
int DrawShape(const RECT& bounds, Draw draw) {
    if (drawState.areaEmpty) return ResultWithoutArea();
    WaitWhileInactive();
    return DrawInBracket([&] { return bounds; }, draw);
}

// Finds the selected blend image. False when the graph can't be drawn with it: in software it must be at least as large
// as the graph.
bool FindBlendGraph(const GraphRecord& graph, const GraphRecord*& blendGraph);

// `bounds` and `draw` are handed the graph.
template <class Bounds, class Draw>
int DrawGraphWith(int graph, bool transparent, Bounds bounds, Draw draw) {
    if (drawState.areaEmpty) return ResultWithoutArea();
    WaitWhileInactive();
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    DrawnGraph drawn{*record, nullptr, transparent};
    if (drawState.blendGraph.graph > 0 && !FindBlendGraph(*record, drawn.blendGraph)) return -1;
    if (record->source->movie >= 0) UpdateMovieFrame(record->source->movie);
    return DrawInBracket([&] { return bounds(*record); }, [&] { return draw(drawn); });
}

int DrawRotatedGraph(PointF center, double scale, double angle, int graph, bool transparent, bool mirrorX, bool mirrorY,
                     bool alignToPixels);
int DrawGraphOnQuad(const QuadF& corners, int graph, bool transparent, bool wholePixels);

}  // namespace qz
