#include "Game_Map.h"

#include <algorithm>
#include <span>

#include "CommonEventData.h"
#include "Game_Database.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "InterpreterClients.h"
#include "RunState.h"
#include "SoundManager.h"
#include "SoundRows.h"
#include "Strings.h"

Game_Map gameMap;

namespace {

// The items of a map's row in the system database. A game need not have any but the first.
enum MapItem { FileName, BgmRow, BgsRow, Looping, PanoramaRow, BgmText, BgsText, PanoramaText };
constexpr int namedByText = -3;  // in place of a row

bool HasItem(MapItem item) { return item < GetDbItemCount(systemDatabase, systemType::maps); }

int NumberOfMap(int mapId, MapItem item, int missing) {
    return HasItem(item) ? GetDbNumber(systemDatabase, systemType::maps, mapId, item) : missing;
}

std::string TextOfMap(int mapId, MapItem item) { return GetDbString(systemDatabase, systemType::maps, mapId, item); }

bool LoadMapOrQuit(MapData& data, int mapId) {
    if (LoadMapFile(data, TextOfMap(mapId, FileName))) return true;
    screenState.sceneIndex = SceneIndex::Quit;
    return false;
}

// Whether a page's condition asks for a place, the time or another reading that changes without being written.
bool PagesFollowReadings(const MapData& map) {
    const auto isReading = [](int id) { return id >= variableId::system && id < variableId::systemString; };
    const auto asks = [&](const Condition& condition) {
        return condition.enabled && (isReading(condition.variable) || isReading(condition.value));
    };
    return std::ranges::any_of(map.events, [&](const MapEventData& event) {
        return std::ranges::any_of(event.pages,
                                   [&](const EventPage& page) { return std::ranges::any_of(page.conditions, asks); });
    });
}

// The text's lines are the image, the two speeds and the parallax divisor.
void TakePanoramaOfMap(int mapId) {
    BackdropSettings& panorama = gameSystem.panorama;
    const int row = NumberOfMap(mapId, PanoramaRow, namedByText);
    if (row >= BackdropSettings::none) {
        panorama.number = row;
        screenState.panoramaTextChanged = false;  // a script wrote it for the old map
    }
    if (row != namedByText || !HasItem(PanoramaText)) return;

    const std::string text = TextOfMap(mapId, PanoramaText);
    std::vector<std::string_view> lines = SplitLines(text);
    lines.resize(4);
    panorama.text = lines[0];
    panorama.speedX = LeadingNumber(lines[1]);
    panorama.speedY = LeadingNumber(lines[2]);
    panorama.parallaxDivisor = LeadingNumber(lines[3]);
    screenState.panoramaTextChanged = !panorama.text.empty();
    if (panorama.text.empty()) panorama.number = BackdropSettings::none;
}

// Entering a map ends every fade, so its own sounds begin without one.
void PlayTrackOfMap(int mapId, SoundType type, MapItem rowItem, MapItem textItem) {
    const int row = NumberOfMap(mapId, rowItem, nothingToPlay);
    if (row == namedByText && HasItem(textItem)) {
        const int spareRow = PlaySoundFile(type, 0, 0, 100, 100, 0, TextOfMap(mapId, textItem));
        if (spareRow != nothingToPlay) PlaySoundOfMap(type, spareRow);
        soundManager.Track(type).rowVolume = soundManager.fileSoundVolume;
    } else if (row >= noSoundRow) {
        const bool goesOn = type == SoundType::Bgm && row >= 0 && row == gameSystem.currentBgmId;
        PlaySoundOfMap(type, row);
        // Scenes that turn the music down leave it to the next map to bring it back. Ambience keeps what it has.
        if (goesOn) soundManager.bgm.rowVolume = RowPercent(type, row, SoundItem::Volume);
    }
    RefreshTrackVolume(type);
    SoftenVolumeOfMap(type);
}

}  // namespace

bool HasMapFile(int mapId) {
    return mapId >= 0 && mapId < GetDbDataCount(systemDatabase, systemType::maps) &&
           !TextOfMap(mapId, FileName).empty();
}

bool Game_Map::SetupMapEvents(int id) {
    MapData data;
    if (!LoadMapOrQuit(data, id)) return false;
    SetupMap(id, std::move(data));
    return true;
}

void Game_Map::SetupMap(int id, MapData data) {
    gameVariables.currentMap = mapId = id;
    mapData = std::move(data);
    const int looping = NumberOfMap(id, Looping, 0);
    loopX = looping == 1 || looping == 3;
    loopY = looping == 2 || looping == 3;
    UseTileset(mapData.header.tileset);
    displayX = displayY = 0;
    scrollX = scrollY = {};
    refreshRequested = true;
    restoringSave = false;
    pagesFollowReadings = PagesFollowReadings(mapData);

    events.clear();
    eventIdByName.clear();
    events.reserve(mapData.events.size());
    for (const MapEventData& event : mapData.events) {
        events.push_back(Game_Event(id, event));
        eventIdByName[event.name] = event.id;
    }
    IndexEvents();
    PrepareParallelCommonEvents();
    TakePanoramaOfMap(id);
}

bool Game_Map::SetCurrentMap(int id) {
    MapData data;
    if (!LoadMapOrQuit(data, id)) return false;
    mapId = id;
    mapData.layers = std::move(data.layers);
    mapData.header.width = data.header.width;
    mapData.header.height = data.header.height;
    IndexEvents();
    return true;
}

void Game_Map::UseTileset(int number) {
    tilesetNumber = number;
    tileset = tilesets[HasIndex(tilesets, number) ? number : 0];
    tilesetImage = tileset.imageNames.front();
    std::copy(tileset.imageNames.begin() + 1, tileset.imageNames.end(), autotileImages.begin());
    originalTileFlags = tileFlags = tileset.flags;
    tileTags = tileset.tags;
}

void Game_Map::PlayMapBgmBgs() const {
    PlayTrackOfMap(mapId, SoundType::Bgm, BgmRow, BgmText);
    PlayTrackOfMap(mapId, SoundType::Bgs, BgsRow, BgsText);
}

void Game_Map::UpdateGameMap(bool pagesRun) {
    frameCommandCount = 0;
    RefreshPagesIfRequested();
    UpdateScroll();
    UpdateScreenShake();
    UpdateZoom();
    UpdateEvents(0, pagesRun);
}

// Also a page that has switched or erased itself before the save finishes its frame.
bool Game_Map::ResumeUpdate() {
    const auto saver = std::ranges::find_if(events, [](const Game_Event& event) {
        return std::ranges::any_of(event.interpreters, &Game_Interpreter::HasSavedTheGame);
    });
    if (saver == events.end()) return false;
    RunInterpreter(saver->interpreters.front());
    saver->ForgetPixelMoves();
    UpdateEvents(saver - events.begin() + 1, true);
    return true;
}

void Game_Map::UpdateEvents(size_t first, bool pagesRun) {
    for (Game_Event& event : std::span(events).subspan(first)) {
        if (runState.stopRequested) return;
        event.UpdateEvent(pagesRun);
    }
    frameCounter = (frameCounter + 1) % frameCounterPeriod;
    refreshRequested |= pagesFollowReadings;
}

void Game_Map::RefreshAllEvents() {
    if (mapId >= 0) {
        gameVariables.currentMap = mapId;
        for (Game_Event& event : events) event.RefreshPage();
        for (ParallelCommonEvent& event : parallelCommonEvents) StartParallelCommonEvent(event);
    }
    refreshRequested = variablesChanged = restoringSave = false;
}

void Game_Map::PrepareParallelCommonEvents() {
    auto next = parallelCommonEvents.begin();
    for (int index = 0; index < std::ssize(commonEvents); ++index) {
        if (next != parallelCommonEvents.end() && next->index == index) {
            ++next;
            continue;
        }
        ParallelCommonEvent event{index, {}};
        StartParallelCommonEvent(event);
        if (!event.interpreters.empty()) next = parallelCommonEvents.insert(next, std::move(event)) + 1;
    }
}

void Game_Map::IndexEvents() {
    eventGrid.Reset(events.size(), AxisX().Cells(), AxisY().Cells());
    eventSpots.resize(events.size());
    for (int index = 0; index < std::ssize(events); ++index) {
        events[index].eventIndex = index;
        eventGrid.Put(index, events[index].x, events[index].y);
        events[index].NoteSpot();
    }
}

Game_Event* Game_Map::FindEvent(int id) {
    const int index = FindMapEventIndex(mapData, id);
    return HasIndex(events, index) ? &events[index] : nullptr;
}
