// What the interpreter asks of the map and its characters.
#include "InterpreterClients.h"

#include "Camera.h"
#include "CharacterAxis.h"
#include "Game_Player.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "MapQuestions.h"
#include "Movement.h"
#include "RouteRunner.h"

namespace {

// The party takes its shadows from the system state in every frame.
void SetShadow(Game_Character& character, int shadow) {
    character.shadowNumber = shadow >= 0 && shadow < noShadow ? static_cast<uint8_t>(shadow) : noShadow;
    if (character.isPlayer) gameSystem.party.playerShadow = character.shadowNumber;
    if (character.isFollower) gameSystem.party.followerShadows[firstFollowerId - character.id] = character.shadowNumber;
}

void SetPixelOffset(Game_Character& character, const CharacterAxis& axis, int pixels) {
    const int fromX = gamePlayer.realX, fromY = gamePlayer.realY;
    Limit(pixels, 0, HalfTile() - 1);
    character.*axis.real += (pixels - character.*axis.pixelOffset) * quartersPerPixel;
    character.*axis.pixelOffset = pixels;
    FollowPlayerWithCamera(fromX, fromY);
}

void SetPosition(Game_Character& character, const CharacterAxis& axis, int64_t cell) {
    const MapAxis map = axis.OfMap();
    const int to =
        map.loops ? OnRing(cell, map.Cells()) : std::clamp(ClampToInt(cell), 0, std::max(map.Cells() - 2, 0));
    axis.Shift(character, to - character.*axis.grid);
    if (!character.isPlayer) return;
    gamePlayer.stepStarted = false;
    if (gameSystem.cameraLock == 0) CenterCameraOnPlayer();
}

void SetItem(Game_Character& character, CharacterQuestion item, int32_t value) {
    switch (item) {
        case CharacterQuestion::TileX:
            return SetPosition(character, horizontalAxis, int64_t{2} * value);
        case CharacterQuestion::TileY:
            return SetPosition(character, verticalAxis, int64_t{2} * value);
        case CharacterQuestion::HalfTileX:
            return SetPosition(character, horizontalAxis, value);
        case CharacterQuestion::HalfTileY:
            return SetPosition(character, verticalAxis, value);
        case CharacterQuestion::Altitude:
            return character.SetAltitude(value);
        case CharacterQuestion::Shadow:
            return SetShadow(character, value);
        case CharacterQuestion::Direction:
            if (IsDirection(value)) character.direction = value;
            return;
        case CharacterQuestion::PixelOffsetX:
            return SetPixelOffset(character, horizontalAxis, value);
        case CharacterQuestion::PixelOffsetY:
            return SetPixelOffset(character, verticalAxis, value);
        default:
            return;
    }
}

// Visits the party and the events until `visit` gives true.
template <class Visit>
bool AnyCharacter(Visit visit) {
    return visit(gamePlayer) || std::ranges::any_of(gamePlayer.followers, visit) ||
           std::ranges::any_of(gameMap.events, visit);
}

}  // namespace

std::optional<int32_t> ReadCharacterItem(int32_t characterId, int item) {
    const Game_Character* found = FindCharacter(characterId);
    if (!found) return std::nullopt;
    // A step over the edge of a looping map leads off it until it ends.
    const int x = gameMap.AxisX().Wrap(found->x), y = gameMap.AxisY().Wrap(found->y);
    const std::array<int32_t, 9> items = {x >> 1,
                                          y >> 1,
                                          x,
                                          y,
                                          found->altitude,
                                          found->shadowNumber,
                                          found->direction,
                                          found->pixelOffsetX,
                                          found->pixelOffsetY};
    return HasIndex(items, item) ? items[item] : 0;
}

bool WriteCharacterItem(int32_t characterId, int item, int32_t value) {
    Game_Character* character = FindCharacter(characterId);
    if (character) SetItem(*character, static_cast<CharacterQuestion>(item), value);
    return character != nullptr;
}

std::optional<std::string> ReadCharacterGraphic(int32_t characterId) {
    const Game_Character* character = FindCharacter(characterId);
    return character ? std::optional(character->graphicName) : std::nullopt;
}

bool WriteCharacterGraphic(int32_t characterId, const std::string& name) {
    Game_Character* character = FindCharacter(characterId);
    if (character) character->SetCharacterGraphic(name);
    return character != nullptr;
}

void RefreshPagesIfRequested() {
    if (gameMap.refreshRequested || variablesChanged) gameMap.RefreshAllEvents();
}

void StartRequestedMapEvent(Game_Interpreter& interpreter) {
    const auto event = std::ranges::find_if(gameMap.events, [](const Game_Event& candidate) {
        return candidate.startRequested && candidate.eraseDuration == Game_Event::notErasing;
    });
    if (event == gameMap.events.end()) return;
    interpreter.Start(event->commands, {gameMap.mapId, event->eventData.id});
    if (event->trigger == StartType::Autorun) return;

    event->startRequested = false;
    if (event->turnedToPlayer) return;
    event->directionBeforeStart = event->direction;
    TurnTowardPlayer(*event);
    event->turnedToPlayer = true;
}

void FinishCommandList(const EventPosition& position) {
    Game_Event* event = position.mapId == gameMap.mapId ? gameMap.FindEvent(position.eventId) : nullptr;
    if (!event) return;
    if (!event->directionFix && event->directionBeforeStart != Direction::None)
        event->direction = event->directionBeforeStart;
    event->directionBeforeStart = Direction::None;
    event->turnedToPlayer = false;
}

bool IsRouteRunning(int32_t characterId) {
    const Game_Character* character = FindCharacter(characterId);
    return character && character->forcedRouteActive;
}

bool IsAnyRouteRunning() {
    return AnyCharacter([](const Game_Character& character) { return character.forcedRouteActive; });
}

void EndAllForcedRoutes() {
    AnyCharacter([](Game_Character& character) {
        EndForcedRoute(character);
        return false;
    });
}
