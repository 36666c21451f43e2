// Tells the pictures, which lie below the map, where it stands.

#include "EventStart.h"
#include "Game_Map.h"
#include "PresentationClients.h"
#include "ScreenMetrics.h"

MapView GetMapView() {
    return {
        .mapId = gameMap.mapId,
        .displayX = gameMap.AxisX().OnFirstLap(gameMap.displayX),
        .displayY = gameMap.AxisY().OnFirstLap(gameMap.displayY),
        .width = gameMap.GetMapWidth() * TileSize(),
        .height = gameMap.GetMapHeight() * TileSize(),
        .loopsX = gameMap.loopX,
        .loopsY = gameMap.loopY,
    };
}
