#include "SavedMeasures.h"

#include <utility>

#include "Camera.h"
#include "CharacterAxis.h"
#include "GameFolder.h"
#include "Game_Database.h"
#include "Game_Player.h"
#include "Game_System.h"
#include "Movement.h"
#include "Numbers.h"
#include "Passability.h"
#include "SaveDataStream.h"

namespace {

bool HasRoomAt(int x, int y) { return HasRoomOnTiles(x, y, gamePlayer.stepSize, gamePlayer.tall); }

// What no script has changed is as in a new game.
void Renew(auto& setting, auto initial, auto renewed) {
    if (setting == initial) setting = renewed;
}

// Sizes and places of texts go by the screen and the tiles.
void RenewInitialSettings(const ScreenMetrics& savedScreen) {
    Game_System before, now;
    ResetSystemDefaults(now);
    const ScreenMetrics current = std::exchange(screenMetrics, savedScreen);
    ResetSystemDefaults(before);
    screenMetrics = current;

    Renew(gameSystem.fontSize, before.fontSize, now.fontSize);
    Renew(gameSystem.rubySize, before.rubySize, now.rubySize);
    Renew(gameSystem.textInputX, before.textInputX, now.textInputX);
    Renew(gameSystem.textInputY, before.textInputY, now.textInputY);
    MessageSettings& messages = gameSystem.messages;
    Renew(messages.keyWaitCursorX, before.messages.keyWaitCursorX, now.messages.keyWaitCursorX);
    Renew(messages.keyWaitCursorY, before.messages.keyWaitCursorY, now.messages.keyWaitCursorY);
    for (int ChoiceSettings::*margin : {&ChoiceSettings::marginX, &ChoiceSettings::marginY}) {
        Renew(gameSystem.choices.*margin, before.choices.*margin, now.choices.*margin);
        Renew(gameSystem.choices.*margin, ChoiceSettings::noMargin, now.choices.*margin);
    }
}

void RenewBody(Game_Character& character, const SavedMeasures& saved) {
    if (character.InParty()) character.tall = basicGameData.tallBodies;
    Renew(character.stepSize, saved.wholeTileSteps ? 2 : 1, DefaultStepSize());
    if (saved.patternCount == basicGameData.patternCount) return;
    Renew(character.standPattern, saved.patternCount / 2, basicGameData.patternCount / 2);
    character.pattern = character.standPattern;
}

// The point that stays in place while the map is zoomed.
void ScaleZoomCenter(const ScreenMetrics& saved) {
    const auto scale = [](int& pixels, int from, int to) { pixels = ClampToInt(int64_t{pixels} * to / from); };
    Game_Map& map = gameMap;
    for (int* x : {&map.zoom.target[0], &map.zoom.start[0], &map.zoomCenterX}) {
        scale(*x, saved.width / saved.scale, GameWidth());
    }
    for (int* y : {&map.zoom.target[1], &map.zoom.start[1], &map.zoomCenterY}) {
        scale(*y, saved.height / saved.scale, GameHeight());
    }
}

// Glides, jumps and offsets are measured in the pixels of the old tiles.
void EndMotion(Game_Character& character) {
    character.jumpCount = character.pixelOffsetX = character.pixelOffsetY = 0;
    character.EndGlide();
}

void ForEachCharacter(const auto& act) {
    act(gamePlayer);
    std::ranges::for_each(gamePlayer.followers, act);
    std::ranges::for_each(gameMap.events, act);
}

// Half a tile before the first is a place too, where events may begin.
bool IsOnMap(const Game_Character& character) {
    const auto holds = [](const MapAxis& axis, int cell) {
        return axis.loops || (cell >= -1 && cell <= axis.Cells() - 2);
    };
    return holds(gameMap.AxisX(), character.x) && holds(gameMap.AxisY(), character.y);
}

// Puts the player on the nearest place from which it can go on.
void FindRoomForPlayer() {
    const Cell from{gamePlayer.x, gamePlayer.y};
    const auto nearestCell = [](const MapAxis& axis, int cell) { return std::clamp(cell, 0, axis.Cells() - 2); };
    Cell found{nearestCell(gameMap.AxisX(), from.x), nearestCell(gameMap.AxisY(), from.y)};
    int64_t shortest = std::numeric_limits<int64_t>::max();
    // By whole steps it would never arrive on an event from between two tiles.
    const int halfTile = basicGameData.wholeTileSteps && gamePlayer.stepSize == 2 ? 0 : 1;
    for (int x = from.x & halfTile; x < gameMap.AxisX().Cells(); x += 2) {
        for (int y = from.y & halfTile; y < gameMap.AxisY().Cells(); y += 2) {
            const int64_t across = x - from.x, down = y - from.y, distance = across * across + down * down;
            if (distance >= shortest || !HasRoomAt(x, y)) continue;
            found = {x, y};
            shortest = distance;
        }
    }
    gamePlayer.SetGridPosition(found.x, found.y);
    EndMotion(gamePlayer);
    gamePlayer.RefreshParty();
}

void BringEventsBack() {
    for (Game_Event& event : gameMap.events) {
        if (IsOnMap(event)) continue;
        event.SetGridPosition(2 * event.eventData.x, 2 * event.eventData.y);
        EndMotion(event);
    }
}

}  // namespace

int32_t SavedMeasures::EditionOfMap() {
    if (gameSystem.tilesNotSaved == 0 || !gameMap.Loaded()) return 0;
    const auto file = ReadDataFile(GetDbString(systemDatabase, systemType::maps, gameMap.mapId, 0));
    int32_t checksum = 0;
    if (file && file->size() >= sizeof checksum) SaveDataStream::Reader(std::span(*file).last(4)).Int32(checksum);
    return checksum;
}

bool SavedMeasures::PlayerHasRoom() { return HasRoomAt(gamePlayer.x, gamePlayer.y); }

void Fields(SaveDataStream& stream, SavedMeasures& measures) {
    ScreenMetrics& screen = measures.screen;
    stream.Int32s(screen.width, screen.height, screen.scale, screen.tileSize);
    stream.Int32s(measures.patternCount, measures.mapEdition);
    stream.Byte(measures.wholeTileSteps);
    stream.Byte(measures.playerHadRoom);
    // Places are divided by these.
    for (int* side : {&screen.width, &screen.height}) Limit(*side, 16, 8192);
    Limit(screen.scale, 1, 2);
    Limit(screen.tileSize, 16, 48);
}

void FitToUpdatedGame(const std::optional<SavedMeasures>& ofSave) {
    const SavedMeasures now, saved = ofSave.value_or(now);
    RenewInitialSettings(saved.screen);
    ForEachCharacter([&](Game_Character& character) { RenewBody(character, saved); });
    ScaleZoomCenter(saved.screen);
    if (!gameMap.Loaded()) return;

    const bool otherTiles = saved.screen.tileSize != now.screen.tileSize;
    if (otherTiles) ForEachCharacter(EndMotion);
    if (otherTiles) gamePlayer.trail.clear();
    BringEventsBack();
    // Tiles that a script had set may be missing in the same map, and the script may be about to set them again.
    const bool otherMap = saved.mapEdition != now.mapEdition;
    const bool isWalledIn = saved.playerHadRoom && !SavedMeasures::PlayerHasRoom();
    const bool stepsHaveGrown = now.wholeTileSteps && !saved.wholeTileSteps && gamePlayer.stepSize == 2;
    const bool isBetweenTiles = stepsHaveGrown && ((gamePlayer.x | gamePlayer.y) & 1) != 0;
    const bool isLost =
        !IsOnMap(gamePlayer) || isBetweenTiles || (isWalledIn && (otherMap || gameSystem.tilesNotSaved == 0));
    if (isLost) FindRoomForPlayer();

    const bool otherScreen = saved.screen.width != now.screen.width || saved.screen.height != now.screen.height;
    if ((isLost || otherMap || otherTiles || otherScreen) && gameSystem.cameraLock == 0) return CenterCameraOnPlayer();
    for (const CharacterAxis& axis : bothAxes) {
        int& display = gameMap.*axis.display;
        display = LimitRealPosition(int64_t{display} * TileSize() / saved.screen.tileSize);
        display = axis.OfMap().Scrolled(display, 0);
    }
}
