#pragma once

#include <array>
#include <map>
#include <string>
#include <vector>

#include "EventGrid.h"
#include "EventStart.h"
#include "Game_Event.h"
#include "MapAxis.h"
#include "MapData.h"
#include "TileValue.h"
#include "TilesetData.h"

// The current map with its events, and the camera that looks at it. Characters move on `gameMap`, so any other one is
// only a copy that is kept.
struct Game_Map {
    static constexpr int noMap = -1;
    static constexpr int scrollAtOnce = 8;  // a speed
    static constexpr int frameCounterPeriod = 2'400'000;

    void ResetGameMap() { *this = {}; }

    // Loads the map and builds its events. Their pages are chosen by the next refresh, since conditions may ask where
    // other events or the player stand. A map that can't be loaded is reported and ends the game.
    bool SetupMapEvents(int id);
    // As SetupMapEvents, with a map that is in memory already.
    void SetupMap(int id, MapData data);
    // Takes no more than the tiles, and so the size, from the map's file.
    bool SetCurrentMap(int id);
    // Takes images, flags and tags from a tileset of the game; from the first if there is none with this number.
    void UseTileset(int number);
    void PlayMapBgmBgs() const;

    // One frame of the map: pages, scroll, shake, zoom, and every event.
    void UpdateGameMap(bool pagesRun = true);
    // The rest of it in a game that was saved amid that, by a parallel page. False when none has saved it.
    bool ResumeUpdate();
    void UpdateScroll();
    void UpdateScreenShake();
    void UpdateZoom();
    // Carries out a scroll and a zoom that take no time, and otherwise come with the next update.
    void FinishMovesAtOnce();
    // Lets every event choose its page, and prepares the parallel common events.
    void RefreshAllEvents();
    // Adds the parallel common events that aren't in the list yet.
    void PrepareParallelCommonEvents();
    // Must follow any change of the `events` list or of the map's size.
    void IndexEvents();

    // Distances in quarter pixels. Speed 0 is two of them in a frame, and each further one doubles that.
    void StartMapScroll(int distanceX, int distanceY, int speed);
    // endlessShake frames never end.
    void StartShake(bool horizontal, bool vertical, int power, int speed, int frames);
    // Zooms from the present state around a point of the screen, in game pixels.
    void StartZoom(int centerX, int centerY, int percent, int frames);
    int ScrollFramesLeft() const;
    // Brings the numbers of scroll, shake and zoom into their ranges.
    void LimitEffects();

    bool Loaded() const { return mapId >= 0 && GetMapWidth() > 0; }
    int GetMapWidth() const { return mapData.header.width; }
    int GetMapHeight() const { return mapData.header.height; }
    MapAxis AxisX() const { return {GetMapWidth(), loopX, GameWidth()}; }
    MapAxis AxisY() const { return {GetMapHeight(), loopY, GameHeight()}; }
    // The tile id at a half tile: 0 empty, 1 to 31 autotiles, from 32 chips; -1 without a map. Positions wrap around
    // the edges on every map.
    int GetTileAt(int x, int y, int layer) const {
        if (!Loaded()) return -1;
        return TileId(mapData.Tile(layer, OnRing(x, 2 * GetMapWidth()) / 2, OnRing(y, 2 * GetMapHeight()) / 2));
    }
    Game_Event* FindEvent(int id);

    int mapId = noMap;
    MapData mapData;
    bool loopX = false, loopY = false;
    int frameCounter = 0;

    int tilesetNumber = 0;
    TilesetData tileset;
    std::string tilesetImage;
    std::array<std::string, 31> autotileImages;
    std::vector<uint8_t> tileTags;  // these three by tile id
    std::vector<int32_t> tileFlags;
    std::vector<int32_t> originalTileFlags;  // as the tileset gave them

    std::vector<Game_Event> events;  // in the order of the map's file
    EventGrid eventGrid;
    // Where each of them is seen, in quarter pixels and to half a tile, so that drawing needn't visit the far ones.
    struct Spot {
        int x = 0, y = 0;
    };
    std::vector<Spot> eventSpots;
    std::map<std::string, int> eventIdByName;
    std::vector<ParallelCommonEvent> parallelCommonEvents;  // by their indices; they outlive a change of map
    bool refreshRequested = false;
    // Pages are chosen in every frame, since a place or the time may settle them.
    bool pagesFollowReadings = false;
    bool restoringSave = false;  // the next choice of pages leaves the events the looks that were saved

    int displayX = 0, displayY = 0;  // the screen's top left corner on the map, in quarter pixels
    struct Scroll {
        int sign = 0;
        int remain = 0, step = 4;  // quarter pixels
    } scrollX, scrollY;

    struct Shake {
        int power = 0, speed = 0, duration = 0;
        int position = 0;  // 2048 to a tile
        int sign = 0;
    } shakeX, shakeY;
    int shakeOffsetX = 0, shakeOffsetY = 0;  // pixels

    TimedValues<3> zoom{.target = {0, 0, 100}, .start = {0, 0, 100}};  // the centre's x and y, and the percentage
    int zoomCenterX = 0, zoomCenterY = 0, zoomPercent = 100;           // the same as of the last update

    std::vector<int32_t> reservedList;  // only carried through saves

private:
    void UpdateEvents(size_t first, bool pagesRun);
};

extern Game_Map gameMap;

bool HasMapFile(int mapId);  // the system database has such a row, and it names a file
