#include "Game_Character.h"

#include <utility>

#include "BasicGameData.h"
#include "BuiltinText.h"
#include "CharacterEffects.h"
#include "ErrorReport.h"
#include "Game_Map.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Passability.h"
#include "RouteRunner.h"

namespace {

constexpr int speedCount = BasicGameData::speedCount;
constexpr double standingAnimationRate = 0.75;

int PixelsRoundedUp(int quarters) { return (quarters + quartersPerPixel - 1) >> 2; }

// Negative in the air.
int JumpOffset(const Game_Character& character) {
    const int64_t peak = character.jumpPeak, fromPeak = character.jumpCount - peak;
    return LimitRealPosition((fromPeak * fromPeak - peak * peak) * 3 / (160 / TileSize()));
}

void Rest(Game_Character& character) { character.stopCount = ClampToInt(int64_t{character.stopCount} + FrameUnit()); }

void StepJump(Game_Character& character) {
    for (int tick = 0; tick < FrameUnit(); ++tick) {
        const int64_t left = character.jumpCount = std::max(character.jumpCount - 1, 0);
        character.realX = static_cast<int>((character.realX * left + character.TargetRealX()) / (left + 1));
        character.realY = static_cast<int>((character.realY * left + character.TargetRealY()) / (left + 1));
    }
}

// A character that has stopped in the middle of its walking cycle goes on until it has its standing pattern.
double AnimationRateWhileStanding(const Game_Character& character) {
    if (character.animMode == 1 && character.walkAnime) return 1;
    if (character.stepAnime) return standingAnimationRate;
    return character.pattern != character.standPattern ? 1 : 0;
}

int TicksPerPattern(int animSpeed) {
    constexpr int withThree[speedCount] = {0, 6, 10, 16, 24, 60, 84}, withFive[speedCount] = {0, 3, 5, 8, 12, 40, 63};
    Limit(animSpeed, 0, speedCount - 1);
    return basicGameData.patternCount == 5 ? withFive[animSpeed] : withThree[animSpeed];
}

void ShowNextPattern(Game_Character& character) {
    const int patterns = basicGameData.patternCount;
    if (!character.stepAnime && character.stopCount > FrameUnit() && character.animMode == 0) {
        character.pattern = character.standPattern;
        character.animPhase = 0;
    } else if (basicGameData.loopingAnimation) {
        character.animPhase = (character.animPhase + 1) % patterns;
        character.pattern = (character.cycleBasePattern + character.animPhase) % patterns;
    } else {
        // From the middle up to the last pattern, down to the first and back.
        const int reach = patterns / 2;
        const int phase = character.animPhase = (character.animPhase + 1) % (4 * reach);
        const int swing = phase <= 2 * reach ? reach - std::abs(reach - phase) : std::abs(3 * reach - phase) - reach;
        character.pattern = character.cycleBasePattern + swing;
    }
}

int Approach(int from, int to, int64_t distance) {
    return static_cast<int>(from < to ? std::min<int64_t>(from + distance, to)
                                      : std::max<int64_t>(from - distance, to));
}

// Small letters mark nothing, or a plain sheet named cat.png would count as one with a standing cell.
int ChipKindOf(const std::string& name) {
    const auto marked = [&](const std::string& mark) {
        return name.find(mark + ".png") != name.npos || name.find(mark + ".PNG") != name.npos;
    };
    if (marked("$")) return ChipKind::Single;
    if (marked("TX")) return ChipKind::WithStandingCycle;
    return marked("T") ? ChipKind::WithStandingCell : ChipKind::Plain;
}

// The half tile nearest to `cell` on which a character can be placed. Where the map loops, it may stand across the seam
// or before it. Without a map it may stand anywhere.
int NearestPlace(const MapAxis& axis, int cell) {
    if (!gameMap.Loaded() || (axis.loops && cell < axis.Cells())) return cell;
    return std::clamp(cell, 0, axis.Cells() - 2);
}

// A copy of an event has its index too, but doesn't stand on the map.
bool IsIndexedEvent(const Game_Character& character) {
    return HasIndex(gameMap.events, character.eventIndex) && &gameMap.events[character.eventIndex] == &character;
}

}  // namespace

Game_Character::Game_Character() { ApplyCharacterGameSettings(); }

void Game_Character::ApplyCharacterGameSettings() {
    eightDirectionChip = basicGameData.characterDirections == 8;
    tall = basicGameData.tallBodies;
    stepSize = DefaultStepSize();
    pattern = standPattern = cycleBasePattern = basicGameData.patternCount / 2;
}

int Game_Character::GetScreenX(bool wrap) const {
    int screenX = PixelsRoundedUp(realX - gameMap.displayX) + HalfTile();
    if (const MapAxis axis = gameMap.AxisX(); axis.loops) {
        if (wrap && screenX < 0) screenX = OnRing(screenX, axis.Pixels());
        const int halfOfUnseen = std::max((axis.Pixels() - axis.screen) / 2, 0);
        if (screenX > axis.screen + halfOfUnseen) screenX -= axis.Pixels();
    }
    return screenX + shakeOffsetX;
}

int Game_Character::GetScreenY(bool wrap) const {
    int screenY = JumpOffset(*this) + PixelsRoundedUp(realY - gameMap.displayY) - altitude + TileSize();
    if (gameMap.loopY) {
        const int lap = gameMap.AxisY().Pixels();
        if (wrap && screenY < 0) screenY = OnRing(screenY, lap);
        if (screenY > lap) screenY -= lap;
        if (screenY <= 0) screenY += lap;
    }
    return screenY + shakeOffsetY;
}

int Game_Character::GetScreenGroundY() const {
    int groundY = PixelsRoundedUp(realY - gameMap.displayY) + TileSize();
    if (gameMap.loopY) {
        const int lap = gameMap.AxisY().Pixels();
        if (groundY < 0) groundY = OnRing(groundY, lap);
        if (groundY > lap - gameMap.displayY / quartersPerPixel) groundY -= lap;
        if (groundY <= 0) groundY += lap;
        if (groundY > lap) groundY -= lap;
    }
    return groundY + shakeOffsetY;
}

int Game_Character::TargetRealX() const { return (x * HalfTile() + pixelOffsetX) * quartersPerPixel; }
int Game_Character::TargetRealY() const { return (y * HalfTile() + pixelOffsetY) * quartersPerPixel; }

bool Game_Character::IsGliding() const { return realX != TargetRealX() || realY != TargetRealY(); }

bool Game_Character::UpdateMovingFlag() { return moving = IsGliding(); }

void Game_Character::StepCharacter() {
    if (Jumping()) {
        StepJump(*this);
    } else if (UpdateMovingFlag() || pixelMoved) {
        StepTowardGrid();
    } else {
        animCount += AnimationRateWhileStanding(*this) * FrameUnit();
        Rest(*this);
    }
    StepCharacterEffects(*this);
    NoteSpot();
    if (animCount > TicksPerPattern(animSpeed)) {
        ShowNextPattern(*this);
        animCount = 0;
    }

    if (waitCount > 0) {
        waitCount -= FrameUnit();
    } else if (forcedRouteActive && !isPlayer) {
        RunForcedMoveRoute(*this);
    }

    movingPrev2 = std::exchange(movingPrev, moving);
    prevDeltaX2 = std::exchange(prevDeltaX, frameDeltaX);
    prevDeltaY2 = std::exchange(prevDeltaY, frameDeltaY);
}

void Game_Character::StepTowardGrid() {
    const int toX = TargetRealX(), toY = TargetRealY();
    const int64_t speed =
        (InParty() ? basicGameData.playerSpeeds : basicGameData.eventSpeeds)[SpeedIndex()] * FrameUnit();
    const auto distance = [&](bool straight, int diagonalPercent) {
        return straight ? speed : std::max<int64_t>(speed * diagonalPercent / 100, 1);
    };
    // The order decides which axis has the full speed in the last frame of a diagonal step.
    if (realY < toY) realY = Approach(realY, toY, distance(realX == toX, gameSystem.diagonalSpeedY));
    realX = Approach(realX, toX, distance(realY == toY, gameSystem.diagonalSpeedX));
    if (realY > toY) realY = Approach(realY, toY, distance(realX == toX, gameSystem.diagonalSpeedY));

    // After a chase or a flight, a character slides along walls in all its steps until it takes one to the left.
    if (realX > toX && realY == toY) slideThisStep = false;
    if (realX == toX && realY == toY) Rest(*this);
    animCount += (walkAnime ? 1 : stepAnime ? standingAnimationRate : 0) * FrameUnit();
}

int Game_Character::SpeedIndex() const { return std::clamp(moveSpeed, 0, speedCount - 1); }

bool Game_Character::OwnMoveIsDue() const {
    constexpr int64_t ticksPerFrequencySquared = 20;
    return stopCount > ticksPerFrequencySquared * moveFrequency * moveFrequency &&
           (gameSystem.eventsMoveFreely || mainInterpreter.IsIdle());
}

void Game_Character::PlaceCharacter(int toX, int toY, PlaceUnit unit) {
    const int64_t cells = unit == PlaceUnit::Tiles ? 2 : 1;
    const int askedX = LimitGridPosition(toX * cells), askedY = LimitGridPosition(toY * cells);
    const int cellX = NearestPlace(gameMap.AxisX(), askedX), cellY = NearestPlace(gameMap.AxisY(), askedY);
    if (cellX != askedX || cellY != askedY) {
        // In tiles, as the map's size, unless a half tile was asked for.
        const int perTile = unit == PlaceUnit::HalfTiles && ((toX | toY) & 1) == 0 ? 2 : 1;
        ShowErrorBox(FormatBuiltinText(text::characterPlacedOffMap, id, toX / perTile, toY / perTile, gameMap.mapId),
                     FormatBuiltinText(text::movedOntoMap, gameMap.GetMapWidth() - 1, gameMap.GetMapHeight() - 1),
                     FormatEventLocation());
    }
    SetGridPosition(cellX, cellY);
    pixelOffsetX = pixelOffsetY = 0;
    directionBeforeStart = Direction::None;
    EndGlide();
}

void Game_Character::SetGridPosition(int toX, int toY) {
    x = toX;
    y = toY;
    if (IsIndexedEvent(*this)) gameMap.eventGrid.Put(eventIndex, x, y);
}

void Game_Character::NoteSpot() const {
    if (!IsIndexedEvent(*this)) return;
    gameMap.eventSpots[eventIndex] = {realX + shakeOffsetX * quartersPerPixel, realY + shakeOffsetY * quartersPerPixel};
}

void Game_Character::EndGlide() {
    realX = TargetRealX();
    realY = TargetRealY();
    NoteSpot();
}

void Game_Character::SetAltitude(int pixels) {
    altitude = std::clamp(pixels, -largestSpriteOffset, largestSpriteOffset);
}

void Game_Character::SetCharacterGraphic(const std::string& name) {
    graphicName = name;
    chipKind = ChipKindOf(graphicName);
    screenState.characterGraphicChanged = true;
}

void Game_Character::SetCharacterChipLayer(const std::string& name, int layer) {
    const size_t index = std::clamp(layer, 1, mostChipLayers) - 1;
    if (layerNames.size() <= index) layerNames.resize(index + 1);
    layerNames[index] = name;
    while (!layerNames.empty() && layerNames.back().empty()) layerNames.pop_back();
    layersChanged = true;
}

void Game_Character::ClearChipLayers() {
    layerNames.clear();
    layersChanged = true;
}

void Game_Character::ForgetPixelMoves() {
    pixelMoved = crossedCell = false;
    pixelMoveX = pixelMoveY = frameDeltaX = frameDeltaY = 0;
}
