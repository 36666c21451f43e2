/*
 * Turns the front end's draw calls into calls of the MemImg renderer, all on
 * softwareScreens.target. Positions with fractions go through ToPixel first, except for turned
 * tiles, which take theirs as they are. Outlines are built from lines, and filled quadrangles from
 * two triangles. The blend graph, where there is one, is passed along as an image.
 */
#include "QzDrawPath.h"
#include "QzSoftwareBackEnd.h"

// The software renderer's way to draw what the front end asks for.
namespace qz {

namespace {

// Null means a draw without a blend graph. The pointer leads into the graph's record and holds no
// ownership, so it is good only while that record lives.
const MemImg* BlendImageOf(const DrawnGraph& graph) { return graph.blendGraph ? &graph.blendGraph->image : nullptr; }

// From corner to corner, and from the last one back to the first.
template <size_t count>
void DrawOutline(const POINT (&corners)[count], uint32_t color) {
    MemImgLineRecord lines[count];
    for (size_t i = 0; i < count; ++i) {
        // The remainder closes the shape: with four corners, the line from corner 3 leads to (3 +
        // 1) % 4, which is corner 0.
        const POINT &from = corners[i], &to = corners[(i + 1) % count];
        lines[i] = {from.x, from.y, to.x, to.y, color};
    }
    MemImgDrawLines(softwareScreens.target, lines);
}

}  // namespace

int SoftwareBackEnd::DrawGraph(int x, int y, const DrawnGraph& graph) {
    MemImgBlit(softwareScreens.target, graph.graph.image, x, y, graph.transparent, BlendImageOf(graph));
    return 0;
}

int SoftwareBackEnd::DrawGraph(PointF position, const DrawnGraph& graph) {
    const POINT corner = ToPixel(position);
    // Integer coordinates select the other overload, so both kinds of position end in the same
    // blit.
    return DrawGraph(corner.x, corner.y, graph);
}

int SoftwareBackEnd::DrawGraphStretched(const RECT& area, const DrawnGraph& graph) {
    MemImgBlitScaled(softwareScreens.target, graph.graph.image, area, graph.transparent, BlendImageOf(graph));
    return 0;
}

int SoftwareBackEnd::DrawGraphStretched(const RectF& area, const DrawnGraph& graph) {
    // The edges are converted, not the size, so two areas that share an edge also share it in
    // whole pixels and leave no gap between them.
    const POINT from = ToPixel({area.left, area.top}), to = ToPixel({area.right, area.bottom});
    // Naming RECT selects the integer overload, which does the drawing.
    return DrawGraphStretched(RECT{from.x, from.y, to.x, to.y}, graph);
}

int SoftwareBackEnd::DrawGraphRotated(PointF center, double scale, double angle, const DrawnGraph& graph, bool mirrorX,
                                      bool mirrorY, bool) {
    const POINT middle = ToPixel(center);
    const float size = static_cast<float>(scale);
    // The size is passed twice, once for each axis, so the graph keeps its proportions. The last
    // parameter has no name because the centre goes to a whole pixel whether alignment is asked
    // for or not.
    MemImgBlitRotated(softwareScreens.target, graph.graph.image, middle.x, middle.y, static_cast<float>(angle), size,
                      size, graph.transparent, mirrorX, mirrorY, BlendImageOf(graph));
    return 0;
}

int SoftwareBackEnd::DrawGraphQuad(const QuadF& corners, const DrawnGraph& graph, bool) {
    // The corners go row by row here, with bottomLeft before bottomRight, unlike the order around
    // the shape that an outline needs.
    MemImgDrawQuad(softwareScreens.target, graph.graph.image,
                   {ToPixel(corners.topLeft), ToPixel(corners.topRight), ToPixel(corners.bottomLeft),
                    ToPixel(corners.bottomRight)},
                   graph.transparent, BlendImageOf(graph));
    return 0;
}

bool SoftwareBackEnd::DrawTurnedTiles(PointF meeting, double scale, double angle, const DrawnGraph& graph) {
    MemImgDrawTiles(softwareScreens.target, graph.graph.image, meeting.x, meeting.y, angle, scale, graph.transparent,
                    BlendImageOf(graph));
    return true;
}

int SoftwareBackEnd::FillBox(const RECT& area, uint32_t color) {
    MemImgFillBox(softwareScreens.target, &area, color);
    return 0;
}

bool SoftwareBackEnd::FillColumns(const RECT& area, std::span<const uint32_t> colors) {
    MemImgFillColumns(softwareScreens.target, area, colors);
    return true;
}

int SoftwareBackEnd::DrawRectangleOutline(const RECT& area, uint32_t color) {
    // The right and bottom of a RECT lie just outside it, so the last pixels are one less: {10,
    // 10, 20, 15} gets its corners at (10, 10), (19, 10), (19, 14) and (10, 14).
    const int right = area.right - 1, bottom = area.bottom - 1;
    DrawOutline({{area.left, area.top}, {right, area.top}, {right, bottom}, {area.left, bottom}}, color);
    return 0;
}

int SoftwareBackEnd::DrawLine(POINT from, POINT to, uint32_t color) {
    MemImgDrawLine(softwareScreens.target, from.x, from.y, to.x, to.y, color);
    return 0;
}

int SoftwareBackEnd::DrawTriangle(POINT a, POINT b, POINT c, uint32_t color, bool fill) {
    if (fill) {
        // Without a source image, the triangle is filled with the plain colour.
        MemImgDrawTriangle(softwareScreens.target, nullptr, {{{a.x, a.y}, {b.x, b.y}, {c.x, c.y}}}, false, nullptr,
                           color);
    } else {
        DrawOutline({a, b, c}, color);
    }
    return 0;
}

int SoftwareBackEnd::DrawQuadrangle(const QuadF& corners, uint32_t color, bool fill) {
    const POINT topLeft = ToPixel(corners.topLeft), topRight = ToPixel(corners.topRight);
    const POINT bottomLeft = ToPixel(corners.bottomLeft), bottomRight = ToPixel(corners.bottomRight);
    if (fill) {
        // The two triangles meet along the diagonal from topRight to bottomLeft and together cover
        // the quadrangle.
        DrawTriangle(topLeft, topRight, bottomLeft, color, true);
        DrawTriangle(bottomRight, bottomLeft, topRight, color, true);
    } else {
        // The order runs around the shape; with bottomLeft before bottomRight the lines would
        // cross.
        DrawOutline({topLeft, topRight, bottomRight, bottomLeft}, color);
    }
    return 0;
}

int SoftwareBackEnd::DrawCircle(POINT center, int radius, uint32_t color, bool fill) {
    MemImgDrawCircle(softwareScreens.target, center.x, center.y, radius, color, fill);
    return 0;
}

int SoftwareBackEnd::DrawEllipse(POINT center, int radiusX, int radiusY, uint32_t color, bool fill) {
    MemImgDrawOval(softwareScreens.target, center.x, center.y, radiusX, radiusY, color, fill);
    return 0;
}

int SoftwareBackEnd::DrawPixelRuns(std::span<const PixelRun> runs, uint32_t color) {
    // The line's end lies one past run.right: a run from 3 to 7 in row 2 is drawn from (3, 2) to
    // (8, 2). For a run of a single pixel this keeps the two ends apart.
    for (const PixelRun& run : runs) DrawLine({run.left, run.y}, {run.right + 1, run.y}, color);
    return 0;
}

}  // namespace qz
