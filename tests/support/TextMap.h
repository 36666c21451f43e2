#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Camera.h"
#include "DataFile.h"
#include "Game_Database.h"
#include "Game_Map.h"
#include "Game_Player.h"

// A map drawn in text, a character a tile:
//
//     TextMap map({"@.#", "..1"});
//     map.Page(1).commands = Script{...};
//     map.Enter();
//
// '@' is the player, and a digit the event with that id: a solid one with one page, which shows a chip and stands
// still. Both stand on '.'. The tiles are those of `legend`; each is the chip of its place there, and its tag is that
// place. The system database must have its types.
struct TextMap {
    struct Tile {
        char letter;
        int flags;
    };
    static constexpr Tile legend[] = {
        {'.', 0},
        {'#', TileFlag::Impassable},
        {'v', TileFlag::BlocksDown},
        {'<', TileFlag::BlocksLeft},
        {'>', TileFlag::BlocksRight},
        {'^', TileFlag::BlocksUp},
        {'p', TileFlag::Quarters | 0x8},  // the top left quarter is blocked
        {'j', TileFlag::Quarters | 0x1},  // the bottom right one
        {'=', TileFlag::Impassable | TileFlag::Counter},
        {'o', TileFlag::FollowsBelow},
        {'x', TileFlag::FollowsBelow | TileFlag::Impassable},
        {'*', TileFlag::AboveCharacters},
        {'"', TileFlag::Bush},
    };

    MapData data;
    int playerX = 0, playerY = 0;  // tiles
    int looping = 0;               // 1 horizontally, 2 vertically, 3 both

    explicit TextMap(const std::vector<std::string>& rows) {
        data.header.width = static_cast<int>(rows.front().size());
        data.header.height = static_cast<int>(rows.size());
        for (auto& layer : data.layers) layer.assign(rows.size() * rows.front().size(), emptyTile);
        Draw(0, rows);
    }
    // All floor.
    TextMap(int width, int height) : TextMap(std::vector(height, std::string(width, '.'))) {}

    // Blanks leave the layer as it is.
    void Draw(int layer, const std::vector<std::string>& rows) {
        for (int y = 0; y < std::ssize(rows); ++y) {
            for (int x = 0; x < std::ssize(rows[y]); ++x) Put(layer, x, y, rows[y][x]);
        }
    }

    EventPage& AddEvent(int id, int x, int y) {
        const auto place = std::ranges::lower_bound(data.events, id, {}, &MapEventData::id);
        data.events.insert(place, {id, "Event " + std::to_string(id), x, y, {}});
        return AddPage(id);
    }
    EventPage& AddPage(int id) {
        EventPage& page = Pages(id).emplace_back();
        page.graphicNumber = 0;
        page.route.options = MoveRouteData::WalkAnime;
        return page;
    }
    EventPage& Page(int id, int page = 0) { return Pages(id).at(page); }

    // Makes it the current map, with the party on '@'. It has no file.
    void Enter(int mapId = 0) const {
        Register(mapId);
        gameMap.SetupMap(mapId, data);
        gamePlayer.PlaceCharacter(playerX, playerY, PlaceUnit::Tiles);
        CenterCameraOnPlayer();
        gamePlayer.RefreshParty();
        gameMap.RefreshAllEvents();
    }

    // Writes its file, for transfers and saves.
    bool Store(int mapId = 0) {
        Register(mapId);
        return WriteDataFile(FileName(mapId), DataFileKind::Map, [&](auto& stream) { Fields(stream, data); });
    }

private:
    static std::string FileName(int mapId) { return "Map" + std::to_string(mapId) + ".mps"; }

    std::vector<EventPage>& Pages(int id) { return data.events.at(FindMapEventIndex(data, id)).pages; }

    void Put(int layer, int x, int y, char letter) {
        if (letter == ' ') return;
        if (letter == '@') playerX = x, playerY = y;
        if (letter >= '0' && letter <= '9') AddEvent(letter - '0', x, y);
        const Tile* tile = std::ranges::find(legend, letter, &Tile::letter);
        data.Tile(layer, x, y) = tile == std::end(legend) ? 0 : static_cast<int>(tile - legend);
    }

    // Gives the map its row of the settings, and the first tileset the legend's flags and tags.
    void Register(int mapId) const {
        const int rows = std::max(GetDbDataCount(systemDatabase, systemType::maps), mapId + 1);
        ResizeDbType(systemDatabase, systemType::maps, rows);
        SetDbString(systemDatabase, systemType::maps, mapId, 0, FileName(mapId));
        SetDbNumber(systemDatabase, systemType::maps, mapId, 3, looping);
        TilesetData& tileset = tilesets.front();
        tileset.flags.assign(firstChipId, 0);
        tileset.tags.assign(firstChipId, 0);
        for (const Tile& tile : legend) {
            tileset.flags.push_back(tile.flags);
            tileset.tags.push_back(static_cast<uint8_t>(&tile - legend));
        }
    }
};
