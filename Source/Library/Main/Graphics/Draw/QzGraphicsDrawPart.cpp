/*
 * Reduces parts, mirrored graphs and graphs turned about any point to draws of whole graphs or of
 * a textured quad. A part is shown through a derived graph, through a narrowed draw area with the
 * whole graph placed behind it, or by texture coordinates that cover just the part. Stretched
 * draws and quads mirror by exchanging screen positions, so no pixels have to be rearranged. Both
 * ways to turn share DrawTurned, which works in double or in float.
 */
#include <type_traits>
#include <utility>

#include "QzDrawPath.h"
#include "QzGraphicsCamera.h"
#include "QzGraphicsState.h"
#include "QzRect.h"

// Parts of graphs, mirrored ones, and those turned about a point of their own.
namespace qz {

namespace {

// Draws only within a rectangle for as long as it lives. The device isn't told: back ends cut what they draw.
class NarrowDrawArea {
public:
    // The new area is cut to the old one, so nesting can only make it smaller. A DrawBracket made
    // meanwhile clips to it as well.
    explicit NarrowDrawArea(RECT area) : old_(drawState.area) {
        ClipRectToBounds(area, old_);
        StoreDrawArea(area);
    }
    ~NarrowDrawArea() { StoreDrawArea(old_); }
    // A copy would put the old area back a second time, perhaps after someone else had changed it.
    NarrowDrawArea(const NarrowDrawArea&) = delete;
    NarrowDrawArea& operator=(const NarrowDrawArea&) = delete;

private:
    RECT old_;
};

// Draws with a graph of its own for the part.
template <class Draw>
int DrawDerived(int sourceX, int sourceY, int width, int height, int graph, Draw draw) {
    const int part = CreateDerivedGraph(sourceX, sourceY, width, height, graph);
    if (part < 0) return -1;
    const int result = draw(part);
    // Released whether or not the draw worked, so `draw` must not keep the handle.
    ReleaseHandle(part);
    return result;
}

// The number type of DrawTurned picks between these two: double takes the computed sine and
// cosine, float those from the table.
SineCosine<double> SinCosOf(double angle) { return SinCosDouble(angle); }
SineCosine<float> SinCosOf(float angle) { return SinCosByTable(angle); }

// The point (centerX, centerY), in pixels of the unscaled graph, lands on (x, y), and the graph is
// scaled and turned about it. Callers fill the fields by position and DrawTurned unpacks them by
// position, so a change of their order must be made in all these places.
template <class Number>
struct TurnedGraph {
    Number x, y;
    int centerX, centerY;
    Number scaleX, scaleY, angle;
    int graph;
    bool transparent, mirrorX, mirrorY;
};

// Takes the simplest draw that shows it: plain, stretched, turned about its centre, or onto four corners.
template <class Number>
int DrawTurned(const TurnedGraph<Number>& turned) {
    const auto& [x, y, centerX, centerY, scaleX, scaleY, angle, graph, transparent, mirrorX, mirrorY] = turned;
    int width, height;
    if (QueryGraphSize(graph, &width, &height) < 0) return -1;
    const bool isScaled = scaleX != 1 || scaleY != 1;
    const auto toFloat = [](Number value) { return static_cast<float>(value); };

    if (angle == 0) {
        // With x = 100, centerX = 10, scaleX = 2 and a width of 50, left is 80 and right is 180.
        const Number left = x - scaleX * centerX, top = y - scaleY * centerY;
        if (!isScaled) return DrawGraphMirroredF(toFloat(left), toFloat(top), graph, transparent, mirrorX, mirrorY);
        const Number right = left + width * scaleX, bottom = top + height * scaleY;
        // The left edge of the image goes to whichever position comes first, so exchanging the two
        // mirrors it in place.
        return DrawGraphStretchedF(toFloat(mirrorX ? right : left), toFloat(mirrorY ? bottom : top),
                                   toFloat(mirrorX ? left : right), toFloat(mirrorY ? top : bottom), graph,
                                   transparent);
    }

    const auto [sine, cosine] = SinCosOf(angle);
    // Turns an offset from the fixed point and adds the position. As y grows downward, a positive
    // angle turns clockwise: at a right angle the offset (10, 0) ends up 10 below (x, y).
    const auto turn = [&](Number u, Number v) {
        return PointF{toFloat(x + cosine * u - sine * v), toFloat(y + sine * u + cosine * v)};
    };
    if (!isScaled) {
        // Turning about any point equals turning about the middle, once the middle itself has been
        // moved around that point. Dividing by a Number keeps halves: a width of 5 gives 2.5.
        const PointF center = turn(width / Number{2} - centerX, height / Number{2} - centerY);
        // The same difference as between DrawGraphRotatedF and DrawGraphRotatedFastF.
        constexpr bool alignToPixels = std::is_same_v<Number, double>;
        return DrawRotatedGraph(center, 1, angle, graph, transparent, mirrorX, mirrorY, alignToPixels);
    }

    // DrawRotatedGraph takes a single scale for both directions, so a scaled graph is turned
    // corner by corner. These are the edges as offsets from the fixed point.
    const Number left = -scaleX * centerX, top = -scaleY * centerY;
    const Number right = scaleX * (static_cast<Number>(width) - centerX);
    const Number bottom = scaleY * (static_cast<Number>(height) - centerY);
    QuadF corners{turn(left, top), turn(right, top), turn(left, bottom), turn(right, bottom)};
    // The names say which corner of the image goes to a position. Exchanging positions after the
    // turn flips the image and leaves its outline where it is.
    if (mirrorX) {
        std::swap(corners.topLeft, corners.topRight);
        std::swap(corners.bottomLeft, corners.bottomRight);
    }
    if (mirrorY) {
        std::swap(corners.topLeft, corners.bottomLeft);
        std::swap(corners.topRight, corners.bottomRight);
    }
    return DrawGraphOnQuad(ToDeviceCorners(corners), graph, transparent, true);
}

}  // namespace

int DrawGraphMirrored(int x, int y, int graph, bool transparent, bool mirrorX, bool mirrorY) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    if (!mirrorX && !mirrorY) return DrawGraphAt(x, y, graph, transparent);
    const RECT area = BoundsOf(*record, {x, y});
    // Mirrors at the original size by giving the edges in reverse: a graph 50 wide at x = 10 is
    // stretched from 60 to 10.
    return DrawGraphStretched(mirrorX ? area.right : area.left, mirrorY ? area.bottom : area.top,
                              mirrorX ? area.left : area.right, mirrorY ? area.top : area.bottom, graph, transparent);
}

int DrawGraphMirroredF(float x, float y, int graph, bool transparent, bool mirrorX, bool mirrorY) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    if (!mirrorX && !mirrorY) return DrawGraphAtF(x, y, graph, transparent);
    const float right = x + record->width, bottom = y + record->height;
    return DrawGraphStretchedF(mirrorX ? right : x, mirrorY ? bottom : y, mirrorX ? x : right, mirrorY ? y : bottom,
                               graph, transparent);
}

int DrawGraphPart(int x, int y, int sourceX, int sourceY, int width, int height, int graph, bool transparent,
                  bool mirrorX, bool mirrorY) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record || width < 1 || height < 1) return -1;
    if (drawState.drawPartsThroughDerivedGraphs) {
        return DrawDerived(sourceX, sourceY, width, height, graph,
                           [&](int part) { return DrawGraphMirrored(x, y, part, transparent, mirrorX, mirrorY); });
    }
    const POINT corner = KeepNear({x, y});
    // Position and length are each at most farthestPixel, so their sum fits an int.
    const auto size = [](int length) { return std::min(length, farthestPixel); };
    // Lets only the part show while the whole graph is drawn. It must live until the draw below
    // has returned.
    const NarrowDrawArea area({corner.x, corner.y, corner.x + size(width), corner.y + size(height)});

    // The whole graph lies so that the part comes to the position.
    const auto start = [&](int position, int source, int part, int whole, bool mirror) {
        // For a position of 100 and a part 30 wide at source 20 in a graph 200 wide, the graph
        // starts at 80. Mirrored it starts at -50, since the part then lies 150 from its left
        // edge. The sum is made in 64 bits because the source position isn't clamped.
        const int64_t offset = mirror ? int64_t{source} + part - whole : -int64_t{source};
        return static_cast<int>(std::clamp<int64_t>(position + offset, -farthestPixel, farthestPixel));
    };
    return DrawGraphMirrored(start(corner.x, sourceX, width, record->width, mirrorX),
                             start(corner.y, sourceY, height, record->height, mirrorY), graph, transparent, mirrorX,
                             mirrorY);
}

int DrawGraphPartF(float x, float y, int sourceX, int sourceY, int width, int height, int graph, bool transparent,
                   bool mirrorX, bool mirrorY) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record || width < 1 || height < 1) return -1;
    // One pair of texture coordinates can address only one texture, so a graph that doesn't have
    // exactly one tile takes the way through a derived graph.
    if (record->tiles.size() != 1) {
        return DrawDerived(sourceX, sourceY, width, height, graph,
                           [&](int part) { return DrawGraphMirroredF(x, y, part, transparent, mirrorX, mirrorY); });
    }
    const TexturePart& texture = *record->tiles.front().part;
    // The graph may begin somewhere inside its texture. With the graph 64 to the right of the
    // texture's start, sourceX 32 and a texture 256 wide, u is 96 / 256 = 0.375, and a part 64
    // wide ends at 0.625.
    const float u = (static_cast<float>(sourceX) + (record->x - texture.x)) / texture.textureWidth;
    const float v = (static_cast<float>(sourceY) + (record->y - texture.y)) / texture.textureHeight;
    const float right = u + static_cast<float>(width) / texture.textureWidth;
    const float bottom = v + static_cast<float>(height) / texture.textureHeight;
    // Mirroring exchanges the screen positions only; the texture coordinates keep their order.
    const auto [x1, y1] = ToDeviceCorner({mirrorX ? x + width : x, mirrorY ? y + height : y});
    const auto [x2, y2] = ToDeviceCorner({mirrorX ? x : x + width, mirrorY ? y : y + height});
    const GraphQuad quad{{x1, y1, u, v}, {x2, y1, right, v}, {x1, y2, u, bottom}, {x2, y2, right, bottom}};
    return DrawGraphQuadBatch({&quad, 1}, graph, transparent);
}

int DrawGraphPartStretchedF(float x1, float y1, float x2, float y2, int sourceX, int sourceY, int width, int height,
                            int graph, bool transparent) {
    return DrawDerived(sourceX, sourceY, width, height, graph,
                       [&](int part) { return DrawGraphStretchedF(x1, y1, x2, y2, part, transparent); });
}

int DrawGraphRotatedEx(int x, int y, int centerX, int centerY, double scaleX, double scaleY, double angle, int graph,
                       bool transparent, bool mirrorX, bool mirrorY) {
    if (angle == 0 && scaleX == 1 && scaleY == 1) {
        // Clamped before the subtraction, which could overflow otherwise. Without turn or scale
        // the draw stays on whole pixels.
        const POINT position = KeepNear({x, y}), center = KeepNear({centerX, centerY});
        return DrawGraphMirrored(position.x - center.x, position.y - center.y, graph, transparent, mirrorX, mirrorY);
    }
    return DrawTurned<double>({static_cast<double>(x), static_cast<double>(y), centerX, centerY, scaleX, scaleY, angle,
                               graph, transparent, mirrorX, mirrorY});
}

int DrawGraphRotatedFastEx(float x, float y, int centerX, int centerY, float scaleX, float scaleY, float angle,
                           int graph, bool transparent, bool mirrorX, bool mirrorY) {
    return DrawTurned<float>({x, y, centerX, centerY, scaleX, scaleY, angle, graph, transparent, mirrorX, mirrorY});
}

}  // namespace qz
