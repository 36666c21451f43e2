#include "MapData.h"

#include <algorithm>

#include "BuiltinText.h"
#include "DataFile.h"
#include "ErrorReport.h"

namespace {

void TileFields(SaveDataStream& stream, MapData& map) {
    stream.Int32s(map.header.width, map.header.height);
    stream.RequireRange(text::fieldWidth, map.header.width, 1, MapHeader::largestSide);
    if (!stream.RequireRange(text::fieldHeight, map.header.height, 1, MapHeader::largestSide)) return;
    const size_t cells = static_cast<size_t>(map.header.width) * map.header.height;
    if (!stream.RequireBytes(cells * MapData::layerCount * sizeof(int32_t))) return;
    for (std::vector<int32_t>& layer : map.layers) {
        layer.resize(cells);
        stream.Int32Array(layer);
    }
}

bool Refuse(const std::string& reason) {
    ShowSystemMessage(GetBuiltinText(text::transferErrorTitle), reason);
    return false;
}

}  // namespace

int FindMapEventIndex(const MapData& map, int id) {
    const auto found = std::ranges::lower_bound(map.events, id, {}, &MapEventData::id);
    return found != map.events.end() && found->id == id ? static_cast<int>(found - map.events.begin()) : -1;
}

bool LoadMapFile(MapData& map, std::string_view name) {
    if (name.empty()) return Refuse(GetBuiltinText(text::mapHasNoFileName));
    MapData loaded;
    const DataFileResult result = LoadDataFile(name, DataFileKind::Map, [&](auto& stream) { Fields(stream, loaded); });
    switch (result.state) {
        case DataFileState::Good:
            map = std::move(loaded);
            return true;
        case DataFileState::Missing:
            return Refuse(result.Explain(text::mapFileIsMissing));
        case DataFileState::BadChecksum:
            return false;
        default:
            return Refuse(result.Explain(text::mapFileIsDamaged));
    }
}

void Fields(SaveDataStream& stream, EventPage& page) {
    stream.Records(page.conditions, text::placeCondition);
    stream.Int32(page.graphicNumber);
    stream.Text32(page.graphicName);
    stream.Byte(page.direction);
    stream.Byte(page.pattern);
    stream.Byte(page.opacity);
    stream.Byte(page.blend);
    stream.Byte(page.shadow);
    stream.Byte(page.widenX);
    stream.Byte(page.widenY);
    stream.Byte(page.startType);
    stream.RequireRange(text::fieldStart, page.startType, 0, StartType::EventTouch);
    Fields(stream, page.route);
    Fields(stream, page.commands);
}

void Fields(SaveDataStream& stream, MapEventData& event) {
    stream.Int32(event.id);
    stream.RequireRange(text::fieldId, event.id, 0, largestEventId);
    stream.Text32(event.name);
    stream.Int32s(event.x, event.y);
    stream.Records(event.pages, text::placePage);
    stream.NamePlace(text::placeEvent, event.id);
}

void Fields(SaveDataStream& stream, MapData& map) {
    stream.Text32(map.header.name);
    stream.Int32(map.header.tileset);
    TileFields(stream, map);
    stream.Records(map.events);
    if (!stream.IsReading()) return;
    std::ranges::sort(map.events, {}, &MapEventData::id);
    const auto twice = std::ranges::adjacent_find(map.events, {}, &MapEventData::id);
    if (twice != map.events.end()) stream.Require(false, text::ruleEventTwice, twice->id);
}
