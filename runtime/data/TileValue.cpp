#include "TileValue.h"

#include <optional>

#include "MapData.h"
#include "Numbers.h"

namespace {

enum Pattern { OuterCorner, VerticalEdge, HorizontalEdge, InnerCorner, Filled };

Pattern PatternFor(bool joinedBeside, bool joinedVertically, bool joinedDiagonally) {
    if (!joinedBeside) return joinedVertically ? VerticalEdge : OuterCorner;
    if (!joinedVertically) return HorizontalEdge;
    return joinedDiagonally ? Filled : InnerCorner;
}

std::optional<int> OnAxis(int position, int tiles, bool loops) {
    if (position >= 0 && position < tiles) return position;
    return loops ? std::optional(FloorRemainder(position, tiles)) : std::nullopt;
}

}  // namespace

void JoinAutotiles(MapData& map, int layer, TileArea area, bool loopX, bool loopY) {
    const auto tileAt = [&](int x, int y) -> int32_t* {
        const auto column = OnAxis(x, map.header.width, loopX), row = OnAxis(y, map.header.height, loopY);
        return column && row ? &map.Tile(layer, *column, *row) : nullptr;
    };
    for (int x = area.x; x < area.x + area.width; ++x) {
        for (int y = area.y; y < area.y + area.height; ++y) {
            int32_t* tile = tileAt(x, y);
            const int id = tile && !IsChip(*tile) ? TileId(*tile) : 0;
            if (id < 1 || id > autotileCount) continue;
            const auto joined = [&](int dx, int dy) {
                const int32_t* neighbour = tileAt(x + dx, y + dy);
                return !neighbour || (!IsChip(*neighbour) && TileId(*neighbour) == id);
            };
            int patterns = 0;
            for (int dy : {-1, 1}) {
                for (int dx : {-1, 1})
                    patterns = patterns * 10 + PatternFor(joined(dx, 0), joined(0, dy), joined(dx, dy));
            }
            *tile = AutotileValue(id, patterns);
        }
    }
}
