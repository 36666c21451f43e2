#include "MapSave.h"

#include "BuiltinText.h"
#include "CharacterSave.h"
#include "ErrorReport.h"
#include "GameFolder.h"
#include "SaveDataStream.h"

namespace {

constexpr size_t smallestCharacterRecord = 64;  // bytes

// True when the save holds tiles. In their place there may be a single -1.
bool TileFields(SaveDataStream& stream, MapData& data, bool withTiles) {
    constexpr int32_t noTiles = -1;
    int width = data.header.width, height = data.header.height;
    int32_t first = withTiles && !data.layers[0].empty() ? data.layers[0][0] : noTiles;
    stream.Int32s(width, height, first);
    if (first == noTiles) return false;
    if (stream.IsReading()) {
        const auto isSide = [](int tiles) { return tiles >= 1 && tiles <= MapHeader::largestSide; };
        if (!stream.Require(isSide(width) && isSide(height))) return false;
        const size_t cells = static_cast<size_t>(width) * height;
        if (!stream.Require(cells * MapData::layerCount - 1 <= stream.Remaining() / sizeof first)) return false;
        data.header.width = width;
        data.header.height = height;
        for (auto& layer : data.layers) layer.assign(cells, first);
    }
    for (int layer = 0; layer < MapData::layerCount; ++layer) {
        stream.Int32Array(std::span(data.layers[layer]).subspan(layer == 0 ? 1 : 0));
    }
    return true;
}

void TilesetFields(SaveDataStream& stream, Game_Map& map) {
    stream.Text32(map.tilesetImage);
    const size_t autotiles = stream.version < 115 ? 7 : stream.version < 138 ? 15 : map.autotileImages.size();
    for (std::string& name : std::span(map.autotileImages).first(autotiles)) stream.Text32(name);

    std::vector<int32_t>& flags = map.tileFlags;
    stream.List32(flags, [&](int32_t& entry) { stream.version < 100 ? stream.Byte(entry) : stream.Int32(entry); });
    constexpr int oldFirstChipId = 16;
    if (stream.version < 115) {
        flags = map.tileset.flags;
    } else if (stream.version < 138 && flags.size() > oldFirstChipId) {
        flags.insert(flags.begin() + oldFirstChipId, firstChipId - oldFirstChipId, 0);
    }
}

// A map whose tiles were saved keeps its tile set too, and so does one for which a script has chosen another.
void TilesetNumberFields(SaveDataStream& stream, Game_Map& map, bool hasTiles) {
    if (stream.version < saveVersion::measures) return;
    int number = map.tilesetNumber, ownNumber = map.mapData.header.tileset;
    stream.Int32s(number, ownNumber);
    if (hasTiles) map.mapData.header.tileset = ownNumber;
    map.tilesetNumber = number == ownNumber ? map.mapData.header.tileset : number;
}

// The tile set may have been edited since, but what a script has set for single tiles stays.
void RenewTileset(Game_Map& map) {
    const std::vector<int32_t> saved = std::move(map.tileFlags), original = std::move(map.originalTileFlags);
    map.UseTileset(map.tilesetNumber);
    map.tileFlags.resize(std::max(map.tileFlags.size(), saved.size()));
    for (size_t tile = 0; tile < saved.size(); ++tile) {
        if (saved[tile] != (tile < original.size() ? original[tile] : 0)) map.tileFlags[tile] = saved[tile];
    }
}

// The map's event with the id that begins the stream's next record; null when the map has none.
Game_Event* EventOfNextRecord(SaveDataStream stream, Game_Map& map) {
    int id = -1;
    stream.Int32(id);
    return map.FindEvent(id);
}

// The events of a save, in its order. The author may have added and removed some since, so they go by their ids.
struct SavedEvents {
    std::vector<Game_Event*> list;
    Game_Event removed;  // takes the records of all that the map no longer has
};

void EventFields(SaveDataStream& stream, Game_Map& map, SavedEvents& events) {
    const size_t count = stream.Count(map.events.size(), smallestCharacterRecord);
    if (!stream.Require(count <= largestEventId + 1)) return;
    for (size_t index = 0; index < count; ++index) {
        Game_Event* event = stream.IsReading() ? EventOfNextRecord(stream, map) : &map.events[index];
        events.list.push_back(event ? event : &events.removed);
        CharacterFields(stream, *events.list.back());
    }
}

void PageFields(SaveDataStream& stream, Game_Event& event) {
    stream.Int32s(event.currentPage, event.shownPage, event.eraseCount, event.eraseDuration);
    stream.Byte(event.eraseStartOpacity);
    stream.Byte(event.startRequested);
    stream.Records(event.interpreters);
    if (!stream.IsReading()) return;

    // The game may have been edited since.
    if (!HasIndex(event.eventData.pages, event.currentPage)) event.currentPage = Game_Event::noPage;
    Limit(event.eraseCount, Game_Event::notErasing, std::max(event.eraseDuration, Game_Event::notErasing));
    std::vector<Game_Interpreter> saved = std::move(event.interpreters);
    event.AdoptCurrentPage();
    if (event.currentPage != Game_Event::noPage && !event.graphicName.empty() && !DataFileExists(event.graphicName)) {
        event.SetCharacterGraphic(event.eventData.pages[event.currentPage].graphicName);
    }
    if (saved.size() == event.interpreters.size()) event.interpreters = std::move(saved);
    if (event.commands.empty()) event.startRequested = false;
}

void MotionFields(SaveDataStream& stream, Game_Map& map, const SavedEvents& events) {
    stream.Int32s(map.frameCounter, map.shakeOffsetX, map.shakeOffsetY);
    for (auto* scroll : {&map.scrollX, &map.scrollY}) stream.Int32s(scroll->sign, scroll->remain, scroll->step);
    for (auto* shake : {&map.shakeX, &map.shakeY}) {
        stream.Int32s(shake->power, shake->speed, shake->duration, shake->position, shake->sign);
    }
    stream.List32(map.tileTags, [&](uint8_t& tag) { stream.Byte(tag); });
    stream.Int32List(map.originalTileFlags);
    for (Game_Event* event : events.list) PageFields(stream, *event);
    stream.Records(map.parallelCommonEvents);
}

struct MapContents {
    bool hasTiles = false;
    size_t eventCount = 0;
};

// All that follows the map's number.
MapContents MapFields(SaveDataStream& stream, Game_Map& map, bool withTiles) {
    stream.Int32s(map.displayX, map.displayY);
    const bool hasTiles = stream.version >= 105 && TileFields(stream, map.mapData, withTiles);
    TilesetFields(stream, map);
    SavedEvents events;
    EventFields(stream, map, events);
    if (stream.version >= 114) {
        stream.Int32s(map.zoom.target[0], map.zoom.start[0], map.zoom.target[1], map.zoom.start[1]);
        stream.Int32s(map.zoom.target[2], map.zoom.start[2], map.zoom.frames.total, map.zoom.frames.left);
        stream.Int32s(map.zoomCenterX, map.zoomCenterY, map.zoomPercent);
    }
    stream.Int32List(map.reservedList);
    if (stream.version >= saveVersion::motion) MotionFields(stream, map, events);
    TilesetNumberFields(stream, map, hasTiles);
    return {hasTiles, events.list.size()};
}

void WarnOfMissingEvents() {
    ShowErrorBox(GetBuiltinText(text::mapHasFewerEvents), GetBuiltinText(text::enterMapAgain),
                 GetBuiltinText(text::eventIdsMayBeMixedUp));
}

// Whatever a save says, the party keeps its ids.
void MemberFields(SaveDataStream& stream, Game_Character& member) {
    const int id = member.id;
    CharacterFields(stream, member);
    if (stream.IsReading()) member.id = id;
}

void PartyFields(SaveDataStream& stream, Game_Player& player) {
    MemberFields(stream, player);
    const size_t count = stream.Count(followerCount, smallestCharacterRecord);
    for (size_t index = 0; index < count; ++index) {
        Game_Character surplus;
        MemberFields(stream, index < followerCount ? player.followers[index] : surplus);
    }
    stream.Byte(player.followersLockstep);
    stream.Byte(player.followersPending);
    stream.Int32List(player.moveHistory);
    if (stream.version >= 138) {
        stream.List32(player.trail, [&](Game_Player::PixelMove& move) { stream.Int32s(move.x, move.y); });
    }
    if (stream.version >= saveVersion::motion) {
        stream.Byte(player.lockstepDirection);
        stream.Byte(player.stepStarted);
    }
}

}  // namespace

bool WriteMapSave(SaveDataStream& stream, const Game_Map& map, bool withTiles) {
    int mapId = map.mapId;
    stream.Int32(mapId);
    MapFields(stream, const_cast<Game_Map&>(map), withTiles);
    return stream.Good();
}

bool ReadMapSave(SaveDataStream& stream, bool loadMap) {
    Game_Map& map = gameMap;
    int mapId = Game_Map::noMap;
    stream.Int32(mapId);
    if (!stream.Good()) return false;
    if (loadMap) map.ResetGameMap();
    if (loadMap && mapId >= 0 && !map.SetupMapEvents(mapId)) return false;
    map.mapId = mapId;
    // Older saves lack the events' current pages. They are chosen before the events are read, since choosing a page
    // sets a pose, which would replace the saved one.
    if (loadMap && stream.version < saveVersion::motion) map.RefreshAllEvents();

    const auto [hasTiles, eventCount] = MapFields(stream, map, false);
    map.displayX = LimitRealPosition(map.displayX);
    map.displayY = LimitRealPosition(map.displayY);
    map.frameCounter = OnRing(map.frameCounter, Game_Map::frameCounterPeriod);
    map.LimitEffects();
    map.IndexEvents();
    if (mapId >= 0) map.PrepareParallelCommonEvents();  // the game may have got some since
    map.refreshRequested = true;
    map.restoringSave = stream.version < saveVersion::motion;
    if (!stream.Good()) return false;
    // Older saves don't tell which tile set it was.
    const bool knowsTileset = stream.version >= saveVersion::measures;
    if (loadMap && mapId >= 0 && (knowsTileset || !DataFileExists(map.tilesetImage))) RenewTileset(map);

    if (loadMap && eventCount > map.events.size()) WarnOfMissingEvents();
    return loadMap || hasTiles || mapId < 0 || map.SetCurrentMap(mapId);
}

bool WritePartySave(SaveDataStream& stream, const Game_Player& player) {
    PartyFields(stream, const_cast<Game_Player&>(player));
    return stream.Good();
}

bool ReadPartySave(SaveDataStream& stream, Game_Player& player) {
    PartyFields(stream, player);
    return stream.Good();
}
