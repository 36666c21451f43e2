/*
 * Draws whole graphs by handing DrawGraphWith two lambdas: one works out the bounds, the other
 * calls the back end. The bounds matter only to a DrawBracket, which prepares and finishes just
 * that area, so they may be too large but never too small. DrawVertexList2D goes its own way
 * because it can do without a graph, and it applies brightness and blend strength to the vertices
 * itself. The last two functions set something up, call DrawGraphAt, and undo the setup whether or
 * not the draw worked.
 */
#include "QzGraphicsDraw.h"

#include <cmath>
#include <vector>

#include "QzDrawPath.h"
#include "QzGraphicsCamera.h"
#include "QzGraphicsState.h"
#include "QzPixelMath.h"

// Whole graphs: as they are, stretched, turned, or onto four corners.
namespace qz {

namespace {

// Around a graph that is turned about its centre. Edges may be smoothed, so there is some room.
RECT BoundsOfRotated(const GraphRecord& graph, PointF center, double scale, double angle) {
    // Half the width and height of the upright box around the turned graph. Absolute values keep
    // them positive for any angle and for a negative scale. A graph of 100 by 50 at scale 1,
    // turned by a right angle, has sine 1 and cosine 0, which gives 25 across and 50 down from the
    // centre.
    const auto turned = SinCosDouble(angle);
    const double sine = std::abs(turned.sine), cosine = std::abs(turned.cosine), half = std::abs(scale) / 2;
    const float x = static_cast<float>((graph.width * cosine + graph.height * sine) * half);
    const float y = static_cast<float>((graph.width * sine + graph.height * cosine) * half);
    return BoundsOf(5, ToPixel({center.x - x, center.y - y}), ToPixel({center.x + x, center.y + y}));
}

}  // namespace

bool FindBlendGraph(const GraphRecord& graph, const GraphRecord*& blendGraph) {
    blendGraph = LookupGraph(drawState.blendGraph.graph);
    // A texture passes even when the lookup found nothing, so `blendGraph` may be null after true.
    // For other graphs it is set whenever the result is true.
    if (graph.source->format.isTexture) return true;
    return blendGraph && blendGraph->width >= graph.width && blendGraph->height >= graph.height;
}

int DrawGraphAt(int x, int y, int graph, bool transparent) {
    const POINT corner{x, y};
    return DrawGraphWith(
        graph, transparent, [&](const GraphRecord& record) { return BoundsOf(record, corner); },
        [&](const DrawnGraph& drawn) { return backEnd->DrawGraph(x, y, drawn); });
}

int DrawGraphAtF(float x, float y, int graph, bool transparent) {
    const PointF corner{x, y};
    // The margin of 1 makes up for the truncation: a graph 20 wide at x = 10.5 reaches to 30.5,
    // but the truncated bounds would end at 30.
    return DrawGraphWith(
        graph, transparent, [&](const GraphRecord& record) { return BoundsOf(record, ToPixel(corner), 1); },
        [&](const DrawnGraph& drawn) { return backEnd->DrawGraph(corner, drawn); });
}

int DrawGraphStretched(int x1, int y1, int x2, int y2, int graph, bool transparent) {
    // The back end gets the clamped corners too, so the distance between them is at most 2 to the
    // power of 30 and fits an int. Corners in reverse order mirror the graph, and BoundsOf sorts
    // them for itself.
    const POINT from = KeepNear({x1, y1}), to = KeepNear({x2, y2});
    const RECT area{from.x, from.y, to.x, to.y};
    return DrawGraphWith(
        graph, transparent, [&](const GraphRecord&) { return BoundsOf(0, from, to); },
        [&](const DrawnGraph& drawn) { return backEnd->DrawGraphStretched(area, drawn); });
}

int DrawGraphStretchedF(float x1, float y1, float x2, float y2, int graph, bool transparent) {
    // Here only the bounds are clamped and truncated; the back end gets the coordinates as they
    // came.
    const PointF from{x1, y1}, to{x2, y2};
    const RectF area{x1, y1, x2, y2};
    return DrawGraphWith(
        graph, transparent, [&](const GraphRecord&) { return BoundsOf(1, ToPixel(from), ToPixel(to)); },
        [&](const DrawnGraph& drawn) { return backEnd->DrawGraphStretched(area, drawn); });
}

int DrawGraphRotatedF(float x, float y, double scale, double angle, int graph, bool transparent, bool mirrorX,
                      bool mirrorY) {
    return DrawRotatedGraph({x, y}, scale, angle, graph, transparent, mirrorX, mirrorY, true);
}

int DrawGraphRotatedFastF(float x, float y, float scale, float angle, int graph, bool transparent, bool mirrorX,
                          bool mirrorY) {
    // Differs from DrawGraphRotatedF in taking scale and angle as float and in passing false for
    // alignToPixels.
    return DrawRotatedGraph({x, y}, scale, angle, graph, transparent, mirrorX, mirrorY, false);
}

int DrawRotatedGraph(PointF center, double scale, double angle, int graph, bool transparent, bool mirrorX, bool mirrorY,
                     bool alignToPixels) {
    return DrawGraphWith(
        graph, transparent, [&](const GraphRecord& record) { return BoundsOfRotated(record, center, scale, angle); },
        [&](const DrawnGraph& drawn) {
            return backEnd->DrawGraphRotated(center, scale, angle, drawn, mirrorX, mirrorY, alignToPixels);
        });
}

int DrawGraphQuadF(float x1, float y1, float x2, float y2, float x3, float y3, float x4, float y4, int graph,
                   bool transparent) {
    // The arguments go around the outline, with the third corner at the bottom right. QuadF names
    // the bottom left before the bottom right, hence the changed order.
    return DrawGraphOnQuad({{x1, y1}, {x2, y2}, {x4, y4}, {x3, y3}}, graph, transparent, false);
}

int DrawGraphOnQuad(const QuadF& corners, int graph, bool transparent, bool wholePixels) {
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = corners;
    const auto bounds = [&](const GraphRecord&) {
        return BoundsOf(triangleMargin, ToPixel(topLeft), ToPixel(topRight), ToPixel(bottomLeft), ToPixel(bottomRight));
    };
    return DrawGraphWith(graph, transparent, bounds,
                         [&](const DrawnGraph& drawn) { return backEnd->DrawGraphQuad(corners, drawn, wholePixels); });
}

int DrawGraphQuadBatch(std::span<const GraphQuad> quads, int graph, bool transparent) {
    return DrawGraphWith(
        graph, transparent, [&](const GraphRecord&) { return drawState.area; },
        [&](const DrawnGraph& drawn) { return backEnd->DrawGraphQuadBatch(quads, drawn); });
}

int DrawVertexList2D(std::span<const ScreenVertex> vertices, PrimitiveType type, int graph, bool transparent) {
    // A graph below 0 means no texture, but a handle of 0 or more must exist.
    const GraphRecord* record = graph < 0 ? nullptr : LookupGraph(graph);
    if (graph >= 0 && !record) return -1;
    const uint32_t bright = drawState.brightColor;
    // Without a blend mode the parameter has no say, and the alpha of the vertices counts in full.
    const int strength = drawState.blendMode == BlendMode::None ? 255 : drawState.blendParameter;
    // The caller's vertices are read-only, so a copy is tinted. The list below only refers to it,
    // so the copy has to outlive the draw.
    std::vector<ScreenVertex> tinted(vertices.begin(), vertices.end());
    for (ScreenVertex& vertex : tinted) {
        // Red lies above bit 16 of the brightness, green above bit 8 and blue at the bottom. With
        // a brightness of 128 for red, a vertex red of 255 becomes 128.
        vertex.red = MulDiv255(vertex.red, bright >> 16);
        vertex.green = MulDiv255(vertex.green, bright >> 8 & 0xFF);
        vertex.blue = MulDiv255(vertex.blue, bright & 0xFF);
        vertex.alpha = MulDiv255(vertex.alpha, strength);
    }
    WaitWhileInactive();
    const VertexList list{.vertices = tinted, .type = type, .graph = record, .transparent = transparent};
    return DrawInBracket([] { return drawState.area; }, [&] { return backEnd->DrawVertexList(list); });
}

int DrawGraphWithBlendImage(int x, int y, int graph, bool transparent, int blendGraph, int borderPosition,
                            int borderRange) {
    const BlendGraphSetting old = drawState.blendGraph;
    if (SelectBlendGraph(blendGraph, borderPosition, borderRange) < 0) return -1;
    const int result = DrawGraphAt(x, y, graph, transparent);
    // The old setting comes back even after a failed draw. If it can't be set again, no blend
    // image stays selected, so that the one of this call doesn't leak into later draws.
    if (SetBlendGraphState(old) < 0) SelectBlendGraph(-1);
    return result;
}

int DrawBaseImageAt(int x, int y, const BaseImage& image) {
    const int graph = MakeGraphFromBaseImage(image);
    if (graph < 0) return -1;
    // The graph exists for this one draw, and the format of the image decides whether it is drawn
    // as transparent.
    const int result = DrawGraphAt(x, y, graph, image.format.HasAlpha());
    ReleaseHandle(graph);
    return result;
}

}  // namespace qz
