#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "Condition.h"
#include "EventCommand.h"
#include "MoveRoute.h"

enum class StartType : uint8_t { ActionKey, Autorun, Parallel, PlayerTouch, EventTouch };

// One state of a map event. The last page whose conditions hold is the active one.
struct EventPage {
    std::vector<Condition> conditions;
    int graphicNumber = -1;
    std::string graphicName;
    uint8_t direction = 2, pattern = 1, opacity = 255, blend = 0;
    uint8_t shadow = 0;              // a row of the shadow images
    uint8_t widenX = 0, widenY = 0;  // of the area that starts the event
    StartType startType = StartType::ActionKey;
    MoveRouteData route;
    EventCommandList commands;
};

struct MapEventData {
    int id = 0;  // 0 to largestEventId
    std::string name;
    int x = 0, y = 0;  // in tiles
    std::vector<EventPage> pages;
};
inline constexpr int largestEventId = 9'999;

struct MapHeader {
    static constexpr int largestSide = 2'000;

    std::string name;
    int tileset = 0;            // may be one that the game lacks
    int width = 0, height = 0;  // in tiles: 1 to largestSide, or 0 while there is no map
};

// What a map file holds.
struct MapData {
    static constexpr int layerCount = 3;

    MapHeader header;
    std::array<std::vector<int32_t>, layerCount> layers;  // each `width` columns of `height` tile values
    std::vector<MapEventData> events;                     // in the order of their ids, no id twice

    // The place must lie on the map.
    int32_t& Tile(int layer, int x, int y) { return layers[layer][static_cast<size_t>(x) * header.height + y]; }
    int32_t Tile(int layer, int x, int y) const { return layers[layer][static_cast<size_t>(x) * header.height + y]; }
};

int FindMapEventIndex(const MapData& map, int id);  // -1 when there is no such event

// The name is one in the data folder. False, with the map as it was, after the failure has been reported.
bool LoadMapFile(MapData& map, std::string_view name);

void Fields(SaveDataStream& stream, EventPage& page);
void Fields(SaveDataStream& stream, MapEventData& event);
void Fields(SaveDataStream& stream, MapData& map);
