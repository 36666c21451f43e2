/*
 * Turns draws of graphs into vertices for the device back end. Each graph draw builds a
 * short-lived painter, which walks the graph's tiles, prepares the device for a tile, works out
 * where its corners fall on the target and in the textures, and writes the result. Prepare has to
 * come before corners are made or written, because it picks the blend tile that both steps read.
 * Quadrangles that are not parallelograms leave this path and go through an indexed vertex grid,
 * which flushes the waiting batch first. Results below 0 mean failure, while a draw that merely
 * shows nothing mostly returns 0.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>
#include <vector>

#include "QzDeviceBackEnd.h"
#include "QzDrawPath.h"
#include "QzGraphRotation.h"

// The vertices of graphs: two triangles for each tile, or a grid where a quadrangle bends the picture.
namespace qz {

namespace {

// Gives 7 by 7 cells for a bent tile. DrawGrid divides by one less than this, so it has to be at
// least 2.
constexpr int gridSize = 8;  // vertices along each side

// The blend coordinates stay 0 when the draw has no blend graph, and Write then leaves them out of
// the vertex.
struct Corner {
    float x, y;
    float u, v;
    float blendU = 0, blendV = 0;
};
using Corners = std::array<Corner, 4>;  // top left, top right, bottom left, bottom right

// Both overloads keep the order of Corners, so one index means the same corner in positions, tiles
// and vertices. The pointers lead into the tile and hold only as long as it lives.
std::array<const GraphTile::Corner*, 4> CornersOf(const GraphTile& tile) {
    return {&tile.topLeft, &tile.topRight, &tile.bottomLeft, &tile.bottomRight};
}
std::array<PointF, 4> CornersOf(const QuadF& quad) {
    return {quad.topLeft, quad.topRight, quad.bottomLeft, quad.bottomRight};
}

PointF SizeOf(const GraphRecord& graph) {
    return {graph.exact.right - graph.exact.left, graph.exact.bottom - graph.exact.top};
}

PointF operator-(PointF a, PointF b) { return {a.x - b.x, a.y - b.y}; }
PointF Between(PointF from, PointF to, float part) {
    return {from.x + part * (to.x - from.x), from.y + part * (to.y - from.y)};
}
// The point of a quadrangle that lies so far across and so far down, each from 0 to 1.
PointF PointIn(const QuadF& quad, float across, float down) {
    // Goes down the left and right edges first, then across between the two points. With corners
    // (0,0), (100,0), (0,100) and (60,100), halfway both ways gives (0,50) and (80,50), hence
    // (40,50).
    return Between(Between(quad.topLeft, quad.bottomLeft, down), Between(quad.topRight, quad.bottomRight, down),
                   across);
}

template <class Place>
QuadF PlaceCorners(const GraphTile& tile, Place place) {
    return {place(tile.topLeft), place(tile.topRight), place(tile.bottomLeft), place(tile.bottomRight)};
}

// Compares the top edge with the bottom edge as vectors. A top of (100,0) over a bottom of
// (100.5,0) differs by half a unit and passes; a bottom of (110,0) does not, and the tile then
// needs the grid.
bool IsParallelogram(const QuadF& quad) {
    const PointF skew = (quad.topRight - quad.topLeft) - (quad.bottomRight - quad.bottomLeft);
    return std::abs(skew.x) < 1 && std::abs(skew.y) < 1;
}

// Whether both of its triangles are seen from behind.
bool IsMirrored(const QuadF& quad) {
    // With y growing downwards, an unmirrored square gives a positive product at both corners:
    // (10,0) and (0,10) give 100. A quadrangle with just one triangle turned over does not count
    // as mirrored.
    const auto cross = [](PointF a, PointF b) { return a.x * b.y - a.y * b.x; };
    return cross(quad.topRight - quad.topLeft, quad.bottomLeft - quad.topLeft) <= 0 &&
           cross(quad.bottomLeft - quad.bottomRight, quad.topRight - quad.bottomRight) <= 0;
}

// One end of an upright tile along one axis.
struct Edge {
    float position;  // on the target
    float inGraph, inTexture;
};

// The edge brought between `low` and `high`. `scale` is the pixels of the target for one of the graph.
Edge CutEdge(const Edge& edge, int low, int high, float scale, int textureSize) {
    // An edge already inside comes back untouched. Otherwise the graph and texture positions move
    // along with the cut, so the visible part keeps its place in the picture: an edge at -10 cut
    // to 0 at scale 2 moves 5 pixels into the graph, and 5/256 into a texture 256 wide. Dividing
    // by a negative scale makes this work for mirrored draws too, but the scale must not be 0.
    const float cut = std::clamp<float>(edge.position, low, high);
    if (cut == edge.position) return edge;
    const float distance = (cut - edge.position) / scale;
    return {cut, edge.inGraph + distance, edge.inTexture + distance / textureSize};
}

}  // namespace

// One draw of a graph.
class GraphPainter {
public:
    // A blend graph without tiles counts as none, so that Prepare can rely on there being a first
    // tile.
    GraphPainter(DeviceBackEnd& device, const DrawnGraph& drawn, bool pixelExact)
        : device_(device),
          graph_(drawn.graph),
          blendGraph_(drawn.blendGraph && !drawn.blendGraph->tiles.empty() ? drawn.blendGraph : nullptr),
          flags_(DrawFlagsOf(*graph_.source) | drawFlag::screenSpace),
          toMiddles_(graphicsSystem.device.pixelCentersAligned ? 0 : -0.5f) {
        if (drawn.transparent) flags_ |= drawFlag::transparent;
        if (pixelExact) flags_ |= drawFlag::pixelExact;
    }

    // With its top left at `origin`, cut to the draw area. A scale below 0 mirrors. Nearly all draws come this way.
    [[gnu::flatten]] int DrawUpright(PointF origin, PointF scale) {
        for (const GraphTile& tile : graph_.tiles) {
            const GraphTile::Corner &first = tile.topLeft, &last = tile.bottomRight;
            // Two opposite corners are enough, since the sides stay parallel to the axes. A
            // negative scale puts `left` to the right of `right` on the target, which is what
            // mirrors the picture.
            Edge left{origin.x + first.x * scale.x, first.x, first.u},
                right{origin.x + last.x * scale.x, last.x, last.u};
            Edge top{origin.y + first.y * scale.y, first.y, first.v},
                bottom{origin.y + last.y * scale.y, last.y, last.v};
            if (!drawState.noClip) {
                const RECT& area = drawState.area;
                left = CutEdge(left, area.left, area.right, scale.x, tile.part->textureWidth);
                right = CutEdge(right, area.left, area.right, scale.x, tile.part->textureWidth);
                top = CutEdge(top, area.top, area.bottom, scale.y, tile.part->textureHeight);
                bottom = CutEdge(bottom, area.top, area.bottom, scale.y, tile.part->textureHeight);
                // Both edges of a tile outside the area are cut to the same border, so it has no
                // width or height left. Skipping it before Prepare spares the device a change of
                // state for nothing.
                if (left.position == right.position || top.position == bottom.position) continue;
            }
            if (Prepare(tile) < 0) return -1;
            const auto corner = [&](const Edge& x, const Edge& y) {
                // The shift to the device's coordinates comes after the cut, because the draw area
                // is compared with unshifted positions.
                return MakeCorner({x.position + toMiddles_, y.position + toMiddles_}, {x.inGraph, y.inGraph},
                                  {x.inTexture, y.inTexture});
            };
            if (Write({corner(left, top), corner(right, top), corner(left, bottom), corner(right, bottom)}) < 0)
                return -1;
        }
        return 0;
    }

    int DrawTurned(const GraphTurn& turn) {
        const GraphicsApi api = device_.Api();
        // Nothing can be seen at scale 0, but the result depends on the API: Direct3D 9 reports
        // failure, the others success.
        if (turn.scale == 0) return api == GraphicsApi::Direct3D9 ? -1 : 0;
        const GraphRotation rotation(api, graph_, turn);
        // Placing may snap except under Direct3D 9 with a blend graph.
        const bool maySnap = api != GraphicsApi::Direct3D9 || !blendGraph_;
        for (const GraphTile& tile : graph_.tiles) {
            // The order matters: Prepare sets the blend tile before MakeCorners reads it, and a
            // failure stops the draw with the earlier tiles already written.
            if (Prepare(tile) < 0 || Write(MakeCorners(tile, rotation.Place(tile, maySnap))) < 0) return -1;
        }
        return 0;
    }

    // The picture follows the edges of the quadrangle, whose corners are the device's own coordinates.
    int DrawBent(const QuadF& quad) {
        const PointF size = SizeOf(graph_);
        for (const GraphTile& tile : graph_.tiles) {
            const auto place = [&](const GraphTile::Corner& corner) {
                return PointIn(quad, corner.x / size.x, corner.y / size.y);
            };
            // A single tile takes the given corners as they are, without going through the
            // division by the graph's size. With more tiles, each corner is placed by its share of
            // the whole picture.
            const QuadF placed = graph_.tiles.size() == 1 ? quad : PlaceCorners(tile, place);
            if (Prepare(tile) < 0) return -1;
            // Two triangles show a parallelogram without distortion. Any other shape would show a
            // kink along the shared diagonal, so it is split into small cells.
            if ((IsParallelogram(placed) ? DrawParallelogram(tile, placed) : DrawGrid(tile, placed)) < 0) return -1;
        }
        return 0;
    }

    // Each half of the picture is laid flat on the three corners next to it.
    int DrawInHalves(const QuadF& quad) {
        const PointF size = SizeOf(graph_);
        const auto place = [&](const GraphTile::Corner& corner) {
            // A corner in the upper left half is measured from the top left along the top and left
            // edges. The others are measured back from the bottom right along the bottom and right
            // edges, which is why their shares are lowered by 1. In a graph 100 wide, x = 75 gives
            // s = -0.25, a quarter of the bottom edge back from its right end.
            const PointF from = corner.upperLeft ? quad.topLeft : quad.bottomRight;
            const PointF across = corner.upperLeft ? quad.topRight - from : from - quad.bottomLeft;
            const PointF down = corner.upperLeft ? quad.bottomLeft - from : from - quad.topRight;
            const float shift = corner.upperLeft ? 0 : 1;
            const float s = corner.x / size.x - shift, t = corner.y / size.y - shift;
            return PointF{from.x + toMiddles_ + s * across.x + t * down.x,
                          from.y + toMiddles_ + s * across.y + t * down.y};
        };
        for (const GraphTile& tile : graph_.tiles) {
            const QuadF placed = PlaceCorners(tile, place);
            // The test is made for each tile on its placed corners, and decides the order in which
            // Write lists them.
            if (Prepare(tile) < 0 || Write(MakeCorners(tile, placed), IsMirrored(placed)) < 0) return -1;
        }
        return 0;
    }

    int DrawQuads(std::span<const GraphQuad> quads) {
        // The texture coordinates come from the caller and refer to one texture, so a graph of
        // several tiles is refused. One Prepare serves all the quadrangles.
        if (graph_.tiles.size() != 1 || Prepare(graph_.tiles.front()) < 0) return -1;
        const auto ownCorners = CornersOf(graph_.tiles.front());
        for (const GraphQuad& quad : quads) {
            const std::array given = {quad.topLeft, quad.topRight, quad.bottomLeft, quad.bottomRight};
            Corners corners;
            for (size_t i = 0; i < corners.size(); ++i) {
                // The blend graph goes by how far each corner of the graph lies from the same corner of its own.
                PointF inGraph{ownCorners[i]->x, ownCorners[i]->y};
                if (blendTile_) inGraph = inGraph - PointF{CornersOf(*blendTile_)[i]->x, CornersOf(*blendTile_)[i]->y};
                corners[i] = MakeCorner(KeepNearF({given[i].x, given[i].y}), inGraph, {given[i].u, given[i].v});
            }
            if (Write(corners) < 0) return -1;
        }
        return 0;
    }

private:
    // Makes the device ready for one tile and remembers its blend tile for MakeCorner and Write.
    // Fails if either texture is missing.
    int Prepare(const GraphTile& tile) {
        if (blendGraph_) {
            const auto& blendTiles = blendGraph_->tiles;
            // Tiles are paired by index if both graphs have equally many; otherwise the first
            // blend tile serves for all. The index comes from the tile's address, so `tile` must
            // be an element of the graph's own list and never a copy.
            blendTile_ = &blendTiles[blendTiles.size() == graph_.tiles.size() ? &tile - graph_.tiles.data() : 0];
        }
        const DeviceTexture* texture = TextureOf(*tile.part);
        const DeviceTexture* blendTexture = blendTile_ ? TextureOf(*blendTile_->part) : nullptr;
        if (!texture || (blendTile_ && !blendTexture)) return -1;
        return device_.PrepareDraw(flags_, texture, blendTexture);
    }

    // Finds where the corner falls in the blend graph, starting from the blend tile's top left and
    // turning pixels into texture units. With that corner at 0 and u at 0, a graph x of 22 and a
    // setting of 10 give 32, or 0.5 in a texture 64 wide.
    Corner MakeCorner(PointF position, PointF inGraph, PointF inTexture) const {
        Corner corner{position.x, position.y, inTexture.x, inTexture.y};
        if (!blendTile_) return corner;
        const BlendGraphSetting& setting = drawState.blendGraph;
        const PointF inBlendGraph =
            setting.onScreen ? PointF{position.x - toMiddles_ - setting.x, position.y - toMiddles_ - setting.y}
                             : PointF{inGraph.x + setting.x, inGraph.y + setting.y};
        const GraphTile::Corner& first = blendTile_->topLeft;
        corner.blendU = first.u + (inBlendGraph.x - first.x) / blendTile_->part->textureWidth;
        corner.blendV = first.v + (inBlendGraph.y - first.y) / blendTile_->part->textureHeight;
        return corner;
    }

    // Pairs each placed position with the tile's own corner of the same index. Unlike DrawUpright
    // and DrawInHalves, it adds no shift to the positions itself.
    Corners MakeCorners(const GraphTile& tile, const QuadF& placed) const {
        const auto positions = CornersOf(placed);
        const auto own = CornersOf(tile);
        Corners corners;
        for (size_t i = 0; i < corners.size(); ++i) {
            corners[i] = MakeCorner(KeepNearF(positions[i]), {own[i]->x, own[i]->y}, {own[i]->u, own[i]->v});
        }
        return corners;
    }

    template <class Vertex, class Make>
    int WriteAs(const Corners& corners, bool mirrored, Make make) {
        // Room for two triangles is reserved in the device and filled directly, so all six
        // vertices have to be written once the call succeeds.
        Vertex* vertices = device_.Reserve<Vertex>(PrimitiveType::TriangleList, 6);
        if (!vertices) return -1;
        // Swapping these two reverses the direction in which both triangles run round, while their
        // shared diagonal still joins top right and bottom left. The order is 0, 1, 2 and 3, 2, 1,
        // or 0, 2, 1 and 3, 1, 2 when mirrored.
        const Corner &second = corners[mirrored ? 2 : 1], &third = corners[mirrored ? 1 : 2];
        vertices[0] = make(corners[0]);
        vertices[1] = make(second);
        vertices[2] = make(third);
        vertices[3] = make(corners[3]);
        vertices[4] = make(third);
        vertices[5] = make(second);
        return 0;
    }

    // The prepared blend tile selects the vertex type. Depth and colour are read once and shared
    // by all corners.
    int Write(const Corners& corners, bool mirrored = false) {
        const float z = drawState.depth2D;
        const uint32_t color = device_.DrawColor();
        if (blendTile_) {
            return WriteAs<BlendedGraphVertex>(corners, mirrored, [&](const Corner& corner) {
                // The blend coordinates come before the graph's own in this vertex.
                return BlendedGraphVertex{corner.x,      corner.y,      z,        1,       color, 0xFFFFFFFF,
                                          corner.blendU, corner.blendV, corner.u, corner.v};
            });
        }
        return WriteAs<GraphVertex>(corners, mirrored, [&](const Corner& corner) {
            return GraphVertex{corner.x, corner.y, z, 1, color, corner.u, corner.v};
        });
    }

    // The texture is taken a little inside the tile, so that slanted edges show nothing of what lies beside it.
    int DrawParallelogram(const GraphTile& tile, const QuadF& placed) {
        // One sixteenth of a texel, expressed in texture units.
        const float insetU = 0.0625f / tile.part->textureWidth, insetV = 0.0625f / tile.part->textureHeight;
        Corners corners = MakeCorners(tile, placed);
        for (size_t i = 0; i < corners.size(); ++i) {
            // Even indices are the left corners and the first two are the top ones, so every
            // corner moves towards the middle of the tile.
            corners[i].u += i % 2 == 0 ? insetU : -insetU;
            corners[i].v += i / 2 == 0 ? insetV : -insetV;
        }
        return Write(corners, IsMirrored(placed));
    }

    // Writes no blend coordinates. That suffices because DrawBent is only reached for draws
    // without a blend graph.
    int DrawGrid(const GraphTile& tile, const QuadF& placed) {
        // The texture is taken a trace inside the tile here too, except at the edges of the texture itself.
        const auto start = [](float edge, int size) { return edge < 1e-6f ? edge : edge + 0.001f / size; };
        // The inset is a thousandth of a texel. An edge at 0 or 1 within the tolerance is kept, as
        // there is no neighbouring tile beyond it.
        const auto end = [](float edge, int size) { return edge > 0.99999f ? edge : edge - 0.001f / size; };
        const int width = tile.part->textureWidth, height = tile.part->textureHeight;
        const PointF first{start(tile.topLeft.u, width), start(tile.topLeft.v, height)};
        const PointF last{end(tile.bottomRight.u, width), end(tile.bottomRight.v, height)};

        std::array<GraphVertex, gridSize * gridSize> vertices;
        for (int row = 0; row < gridSize; ++row) {
            for (int column = 0; column < gridSize; ++column) {
                // Runs from 0 to exactly 1 in both directions, so the outer vertices lie on the
                // corners and edges of the placed quadrangle.
                const float across = column / (gridSize - 1.0f), down = row / (gridSize - 1.0f);
                const PointF position = PointIn(placed, across, down);
                vertices[row * gridSize + column] = {position.x,
                                                     position.y,
                                                     drawState.depth2D,
                                                     1,
                                                     device_.DrawColor(),
                                                     std::lerp(first.x, last.x, across),
                                                     std::lerp(first.y, last.y, down)};
            }
        }
        return device_.DrawVertexGrid(vertices, gridSize, gridSize);
    }

    DeviceBackEnd& device_;
    const GraphRecord& graph_;
    const GraphRecord* const blendGraph_;
    const GraphTile* blendTile_ = nullptr;  // of the prepared tile
    PrepareDrawFlags flags_;
    const float toMiddles_;  // from the borders of pixels to the device's coordinates
};

namespace {

int DrawStretched(DeviceBackEnd& device, PointF from, PointF to, const DrawnGraph& graph, bool wholePixels) {
    const POINT first = ToPixel(from), last = ToPixel(to);
    // An area whose opposite edges fall on the same pixel column or row is an error here, not an
    // empty draw. This also keeps a scale of 0 away from CutEdge.
    if (first.x == last.x || first.y == last.y) return -1;
    const PointF size = SizeOf(graph.graph);
    GraphPainter painter(device, graph, wholePixels && drawState.filter != SamplingFilter::Bilinear);
    // Ends given in reverse mirror the picture: from 300 to 100 with a graph 100 wide gives a
    // scale of -2.
    return painter.DrawUpright(from, {(to.x - from.x) / size.x, (to.y - from.y) / size.y});
}

}  // namespace

int DeviceBackEnd::DrawGraph(int x, int y, const DrawnGraph& graph) {
    // Whole positions at scale 1 ask for a pixel-exact draw; the overload for fractions does not.
    return GraphPainter(*this, graph, true).DrawUpright(ToFloat({x, y}), {1, 1});
}

int DeviceBackEnd::DrawGraph(PointF position, const DrawnGraph& graph) {
    return GraphPainter(*this, graph, false).DrawUpright(KeepNearF(position), {1, 1});
}

int DeviceBackEnd::DrawGraphStretched(const RECT& area, const DrawnGraph& graph) {
    return DrawStretched(*this, ToFloat({area.left, area.top}), ToFloat({area.right, area.bottom}), graph, true);
}

int DeviceBackEnd::DrawGraphStretched(const RectF& area, const DrawnGraph& graph) {
    return DrawStretched(*this, KeepNearF({area.left, area.top}), KeepNearF({area.right, area.bottom}), graph, false);
}

int DeviceBackEnd::DrawGraphRotated(PointF center, double scale, double angle, const DrawnGraph& graph, bool mirrorX,
                                    bool mirrorY, bool alignToPixels) {
    // A scale or angle that is infinite or not a number draws nothing and still counts as success.
    if (!std::isfinite(scale) || !std::isfinite(angle)) return 0;
    return GraphPainter(*this, graph, false)
        .DrawTurned({KeepNearF(center), scale, angle, mirrorX, mirrorY, alignToPixels});
}

// The last parameter has no effect. Without a blend graph the corners keep their fractions and the
// picture is bent; with one they are brought to whole pixels and the picture is laid flat in
// halves.
int DeviceBackEnd::DrawGraphQuad(const QuadF& corners, const DrawnGraph& graph, bool) {
    const auto each = [&](auto change) {
        return QuadF{change(corners.topLeft), change(corners.topRight), change(corners.bottomLeft),
                     change(corners.bottomRight)};
    };
    if (!graph.blendGraph)
        return GraphPainter(*this, graph, false).DrawBent(each([](PointF point) { return KeepNearF(point); }));

    const QuadF whole = each([](PointF point) { return ToFloat(ToPixel(point)); });
    const auto& [topLeft, topRight, bottomLeft, bottomRight] = whole;
    // DrawStretched receives only two opposite corners, so all four sides must be parallel to the
    // axes. That way also cuts the picture to the draw area, which DrawInHalves does not.
    if (topLeft.x == bottomLeft.x && topRight.x == bottomRight.x && topLeft.y == topRight.y &&
        bottomLeft.y == bottomRight.y) {
        return DrawStretched(*this, topLeft, bottomRight, graph, true);
    }
    return GraphPainter(*this, graph, true).DrawInHalves(whole);
}

int DeviceBackEnd::DrawGraphQuadBatch(std::span<const GraphQuad> quads, const DrawnGraph& graph) {
    return GraphPainter(*this, graph, false).DrawQuads(quads);
}

int DeviceBackEnd::DrawVertexList(const VertexList& list) {
    using namespace drawFlag;
    PrepareDrawFlags flags = screenSpace | gouraud | vertexColor | vertexAlpha | addressing | cull;
    if (list.transparent) flags |= transparent;
    if (list.settings3D) flags |= depth3D | fog;
    const DeviceTexture* texture = nullptr;
    if (list.graph) {
        flags |= DrawFlagsOf(*list.graph->source);
        // A tile number past the end leaves the texture null and fails just like a tile without a
        // texture. A list without a graph is drawn untextured.
        if (list.tile < list.graph->tiles.size()) texture = TextureOf(*list.graph->tiles[list.tile].part);
        if (!texture) return -1;
    }
    // Graphs gathered so far have to go out before the state changes for this list, which also
    // keeps the order of drawing.
    FlushDrawBatch();
    if (PrepareDraw(flags, texture) < 0) return -1;
    // Checked only after PrepareDraw, so an empty list can still report a failed preparation.
    if (list.vertices.empty() || setup_.settings.drawsNothing) return 0;

    std::span<const ScreenVertex> vertices = list.vertices;
    std::vector<ScreenVertex> swapped;
    if (traits.redFirst) {
        // The caller's vertices are read-only, so red and blue are exchanged in a copy. The copy
        // is declared outside this block because the span still points into it during the draw.
        swapped.assign(vertices.begin(), vertices.end());
        for (ScreenVertex& vertex : swapped) std::swap(vertex.red, vertex.blue);
        vertices = swapped;
    }
    return DrawVertices(VertexType::Graph, list.type, vertices.data(), static_cast<int>(vertices.size()));
}

// Each pair of rows is a strip. Indices that stand twice lead from one to the next without covering anything.
int DeviceBackEnd::DrawVertexGrid(std::span<const GraphVertex> vertices, int columns, int rows) {
    constexpr int mostIndices = 1000;

    // Multiplied in 64 bits so that large arguments cannot overflow before the check. At most
    // 0x10000 vertices are allowed because indices have 16 bits. The limit on columns ensures that
    // one pair of rows fits into an empty buffer: 499 columns need at most 2 * 500 = 1000 indices.
    const int64_t count = int64_t{columns} * rows;
    if (columns < 2 || rows < 2 || columns >= mostIndices / 2 || count > std::ssize(vertices) || count > 0x10000)
        return -1;
    FlushDrawBatch();
    if (!IsDeviceCreated() || setup_.settings.drawsNothing) return 0;

    std::array<uint16_t, mostIndices> indices;
    size_t used = 0;
    const auto add = [&](int index) { indices[used++] = static_cast<uint16_t>(index); };
    const auto draw = [&] {
        // All vertices are passed each time, since the indices count from the start of the grid.
        // Taking `used` also sets it back to 0 for the next strip.
        return DrawIndexedVertices(VertexType::Graph, PrimitiveType::TriangleStrip, vertices.data(),
                                   static_cast<int>(count), std::span(indices).first(std::exchange(used, 0)));
    };
    for (int upper = 0; upper + columns < count; upper += columns) {
        // A pair of rows needs two indices for each column and up to two more for the links. If
        // they might not fit, the strip so far is drawn and a new one begins.
        if (used + 2 * (columns + 1) > mostIndices && draw() < 0) return -1;
        // Together with the index repeated at the end of the previous pair, this adds two, so the
        // count stays even and the triangles of the next pair keep their direction. With 8 columns
        // the link reads 15, 7, 7, 16, 16, 8, and an 8 by 8 grid takes 7 * 16 + 6 * 2 = 124
        // indices.
        if (used > 0) add(upper + columns);
        for (int column = 0; column < columns; ++column) {
            add(upper + columns + column);
            add(upper + column);
        }
        // Added only when another pair follows. If the buffer is drawn before that pair, the
        // repeated index merely ends the strip with a triangle without area.
        if (upper + 2 * columns < count) add(upper + columns - 1);
    }
    return draw();
}

}  // namespace qz
