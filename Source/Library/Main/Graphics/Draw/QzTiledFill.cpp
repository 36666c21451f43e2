#include <algorithm>
#include <cmath>

#include "QzDrawPath.h"

// A graph laid out like tiles over a rectangle.
namespace qz {

namespace {

// The tiles along one side that can be seen. The area may lie more tiles from the origin than an int can count.
struct TileRange {
    double first;  // a whole number
    int64_t count;
};

// The tiles of `size` pixels, of which tile 0 begins at `start`, that touch the way from `low` to `high`.
TileRange FindTiles(double low, double high, int size, double start) {
    const double first = std::floor((low - start) / size);
    return {first, static_cast<int64_t>(std::ceil((high - start) / size) - first)};
}

}  // namespace

int FillRectWithTiledGraph(int x1, int y1, int x2, int y2, int scrollX, int scrollY, double scale, double angle,
                           int graph, bool transparent) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    // Tiles of less than a pixel would show nothing of the graph.
    if (!(scale > 0 && record->width * scale * record->height * scale >= 1) || !std::isfinite(angle)) return 0;

    const RECT old = drawState.area;
    if (SetDrawClipRect(x1, y1, x2, y2) < 0) return -1;
    const RECT area = drawState.area;
    const auto [sine, cosine] = SinCosDouble(angle);
    const double centerX = x1 + (static_cast<double>(x2) - x1) / 2, centerY = y1 + (static_cast<double>(y2) - y1) / 2;

    // The corners of the area, seen from the grid of tiles in pixels of the graph.
    double left = INFINITY, top = INFINITY, right = -INFINITY, bottom = -INFINITY;
    for (const int x : {area.left, area.right}) {
        for (const int y : {area.top, area.bottom}) {
            const double u = ((x - centerX) * cosine + (y - centerY) * sine) / scale;
            const double v = ((y - centerY) * cosine - (x - centerX) * sine) / scale;
            left = std::min(left, u), right = std::max(right, u);
            top = std::min(top, v), bottom = std::max(bottom, v);
        }
    }
    const int width = record->width, height = record->height;
    const int startX = -(scrollX % width) - width / 2, startY = -(scrollY % height) - height / 2;
    const TileRange columns = FindTiles(left, right, width, startX), rows = FindTiles(top, bottom, height, startY);
    const auto toScreen = [&](double column, double row) {
        const double u = (startX + column * width) * scale;
        const double v = (startY + row * height) * scale;
        return PointF{static_cast<float>(centerX + u * cosine - v * sine),
                      static_cast<float>(centerY + u * sine + v * cosine)};
    };

    const int result = DrawGraphWith(
        graph, transparent, [&](const GraphRecord&) { return area; },
        [&](const DrawnGraph& drawn) {
            if (angle != 0 && backEnd->DrawTurnedTiles(toScreen(0, 0), scale, angle, drawn)) return 0;
            for (int64_t down = 0; down < rows.count; ++down) {
                for (int64_t across = 0; across < columns.count; ++across) {
                    const double column = columns.first + across, row = rows.first + down;
                    const PointF corner = toScreen(column, row), opposite = toScreen(column + 1, row + 1);
                    if (angle == 0) {
                        backEnd->DrawGraphStretched(RectF{corner.x, corner.y, opposite.x, opposite.y}, drawn);
                    } else {
                        const QuadF corners{corner, toScreen(column + 1, row), toScreen(column, row + 1), opposite};
                        backEnd->DrawGraphQuad(ToDeviceCorners(corners), drawn, true);
                    }
                }
            }
            return 0;
        });
    SetDrawClipRect(old.left, old.top, old.right, old.bottom);
    return result;
}

}  // namespace qz
