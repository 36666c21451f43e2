// The commands that change the current map's tiles and its tile set.

#include "Commands.h"
#include "Game_Map.h"
#include "MapScene.h"
#include "Numbers.h"
#include "TileValue.h"

namespace {

constexpr int tileIdCount = firstChipId + emptyTile;

bool IsTileId(int id) { return id >= 0 && id < tileIdCount; }

int32_t ValueOfTile(int id, int patterns) {
    if (id >= firstChipId) return id - firstChipId;
    return id == 0 ? emptyTile : AutotileValue(id, std::clamp(patterns, 0, patternDigitsEnd - 1));
}

// Cuts `size` tiles from `first` on to those of a map with so many.
void CutToMap(int& first, int& size, int tiles) {
    const int64_t end = std::min<int64_t>(int64_t{first} + size, tiles);
    first = std::clamp(first, 0, tiles);
    size = static_cast<int>(std::max<int64_t>(end - first, 0));
}

}  // namespace

void ExecChangeTileSettingCommand(Game_Interpreter&, const ChangeTileSettingArguments& setting) {
    if (!IsTileId(setting.tileId)) return;
    std::vector<int32_t>& flags = gameMap.tileFlags;
    if (!HasIndex(flags, setting.tileId)) flags.resize(setting.tileId + 1);
    const auto& original = gameMap.originalTileFlags;
    const int32_t restored = HasIndex(original, setting.tileId) ? original[setting.tileId] : 0;
    flags[setting.tileId] = setting.flags < 0 ? restored : setting.flags;
}

void ExecSwitchTilesetCommand(Game_Interpreter&, const SwitchTilesetArguments& change) {
    gameMap.UseTileset(change.tileset);
    ChangeTileset();
}

void ExecSetMapTileCommand(Game_Interpreter&, const SetMapTileArguments& tile) {
    MapData& map = gameMap.mapData;
    TileArea area{tile.x, tile.y, tile.width, tile.height};
    CutToMap(area.x, area.width, map.header.width);
    CutToMap(area.y, area.height, map.header.height);
    if (!HasIndex(map.layers, tile.layer) || !IsTileId(tile.tileId) || area.width == 0 || area.height == 0) return;

    const int32_t value = ValueOfTile(tile.tileId, tile.patterns);
    for (int x = area.x; x < area.x + area.width; ++x) {
        std::fill_n(&map.Tile(tile.layer, x, area.y), area.height, value);
    }
    if (tile.patterns >= 0) return;
    const TileArea withNeighbours{area.x - 1, area.y - 1, area.width + 2, area.height + 2};
    JoinAutotiles(map, tile.layer, withNeighbours, gameMap.loopX, gameMap.loopY);
}
