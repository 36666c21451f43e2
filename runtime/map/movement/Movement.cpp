#include "Movement.h"

#include <cmath>
#include <numbers>

#include "BasicGameData.h"
#include "DataVersions.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Passability.h"
#include "RandomSource.h"

namespace {

constexpr int clockwise[8] = {Direction::Up,   Direction::UpRight,  Direction::Right, Direction::DownRight,
                              Direction::Down, Direction::DownLeft, Direction::Left,  Direction::UpLeft};

bool MovesDiagonally() { return basicGameData.moveDirections == 8; }
bool FleesDiagonally() { return MovesDiagonally() && GameDataHas(dataVersion::diagonalFlight); }

// The first four are the straight ones.
int RandomOf(const int (&directions)[8]) { return directions[RandomSource() & (MovesDiagonally() ? 7 : 3)]; }

// A chip without diagonal rows faces the vertical part of a diagonal, or turns around if it looked the other way.
int FacingFor(const Game_Character& character, int direction) {
    if (!IsDiagonal(direction) || character.eightDirectionChip) return direction;
    const int across = HorizontalPart(direction);
    return character.direction == Opposite(across) ? across : VerticalPart(direction);
}

void Turn(Game_Character& character, int sign) {
    const int* facing = std::ranges::find(clockwise, character.direction);
    if (facing == std::end(clockwise) || (IsDiagonal(*facing) && !character.eightDirectionChip)) return;
    const int eighths = character.eightDirectionChip ? sign : 2 * sign;
    Face(character, clockwise[OnRing(facing - clockwise + eighths, 8)]);
}

// The nearest direction; a diagonal only while neither part is more than three times the other.
int DirectionAlong(Cell way, bool diagonals) {
    const int across = std::abs(way.x), down = std::abs(way.y);
    if (diagonals && down <= 3 * across && across <= 3 * down) return DirectionOf(way.x, way.y);
    return down < across ? DirectionOf(way.x, 0) : DirectionOf(0, way.y);
}

// The cell that a character between two of them is nearer to.
Cell NearestCell(const Game_Character& character) {
    const int quarterTile = TileSize() / 4;
    return {character.x + (character.pixelOffsetX >= quarterTile),
            character.y + (character.pixelOffsetY >= quarterTile)};
}

// Around the edge of a looping map the player's pixel offsets don't count.
Cell LineOfSightToPlayer(const Game_Character& character) {
    const Cell around = WayTo(character, {gamePlayer.x, gamePlayer.y}), nearest = NearestCell(gamePlayer);
    return {around.x != gamePlayer.x - character.x ? around.x : nearest.x - character.x,
            around.y != gamePlayer.y - character.y ? around.y : nearest.y - character.y};
}

bool CanStep(const Game_Character& character, int direction) {
    return IsCharacterPassable(character, character.x, character.y, direction);
}

// Both ways around the corner must be free.
bool CanStepDiagonally(const Game_Character& character, int direction) {
    const int across = HorizontalPart(direction), down = VerticalPart(direction);
    const Cell to = CellAhead(character, direction);
    return CanStep(character, down) && IsCharacterPassable(character, character.x, to.y, across) &&
           CanStep(character, across) && IsCharacterPassable(character, to.x, character.y, down);
}

void TakeStep(Game_Character& character, int direction, int facing) {
    Face(character, facing);
    const Cell to = CellAhead(character, direction);
    character.SetGridPosition(to.x, to.y);
    character.stopCount = 0;
    character.lastMoveDirection = direction;
    if (character.isPlayer) gamePlayer.PushFollowerStep(direction);

    // A pixel offset must not reach into what lies ahead.
    const auto reachesTooFar = [&](int offset, int side) { return offset > 0 && !CanStep(character, side); };
    if (DeltaX(direction) > 0 && reachesTooFar(character.pixelOffsetX, Direction::Right)) character.pixelOffsetX = 0;
    if (DeltaY(direction) > 0 && reachesTooFar(character.pixelOffsetY, Direction::Down)) character.pixelOffsetY = 0;
}

// Takes one part of a blocked diagonal. Where both are free they take turns.
void Slide(Game_Character& character, int diagonal, int facing) {
    const int across = HorizontalPart(diagonal), down = VerticalPart(diagonal);
    const bool vertically =
        CanStep(character, down) && !(character.lastMoveDirection == down && CanStep(character, across));
    if (!vertically && !CanStep(character, across)) return;
    // Across its way the slide puts it onto the grid, but not where it was to go down and right.
    if (diagonal != Direction::DownRight) (vertically ? character.pixelOffsetX : character.pixelOffsetY) = 0;
    TakeStep(character, vertically ? down : across, facing);
}

// Along the longer part of the way, or else along the shorter one.
void StepStraightAlong(Game_Character& character, Cell way, StepTaker step) {
    const int across = std::abs(way.x), down = std::abs(way.y);
    int first = DirectionOf(way.x, 0), second = DirectionOf(0, way.y);
    if (across == down ? (RandomSource() & 1) != 0 : across < down) std::swap(first, second);
    step(character, first, true);
    if (!character.UpdateMovingFlag()) step(character, second, true);
}

void Approach(Game_Character& character, Cell target, StepTaker step) {
    const Cell way = WayTo(character, target);
    if (way == Cell{}) return;
    if (!MovesDiagonally()) return StepStraightAlong(character, way, step);
    character.slideThisStep = true;
    step(character, DirectionOf(way.x, way.y), true);
}

}  // namespace

Cell CellAhead(const Game_Character& character, int direction) {
    return {character.x + DeltaX(direction) * character.stepSize, character.y + DeltaY(direction) * character.stepSize};
}

Cell WayTo(const Game_Character& character, Cell target) {
    return {gameMap.AxisX().Shortest(target.x - character.x), gameMap.AxisY().Shortest(target.y - character.y)};
}

void Face(Game_Character& character, int direction) {
    if (character.directionFix || !IsDirection(direction)) return;
    character.direction = FacingFor(character, direction);
    character.stopCount = 0;
}

void TurnRight(Game_Character& character) { Turn(character, 1); }
void TurnLeft(Game_Character& character) { Turn(character, -1); }

void TurnRandomly(Game_Character& character) {
    Face(character, RandomOf({Direction::Up, Direction::Right, Direction::Left, Direction::Down, Direction::DownLeft,
                              Direction::DownRight, Direction::UpLeft, Direction::UpRight}));
}

void TurnTowardPlayer(Game_Character& character) {
    // Near a diagonal a chip of four directions looks up or down, even when the player is further off sideways.
    Face(character, DirectionAlong(LineOfSightToPlayer(character), true));
}

void TurnAwayFromPlayer(Game_Character& character) {
    Face(character, Opposite(DirectionAlong(LineOfSightToPlayer(character), FleesDiagonally())));
}

void FaceVector(Game_Character& character, int x, int y) {
    if (!character.eightDirectionChip || (x == 0 && y == 0)) return;
    constexpr int fullTurn = 3600, sector = fullTurn / 8;  // tenths of a degree
    const int angle =
        static_cast<int>(std::atan2(x, -static_cast<double>(y)) / std::numbers::pi * (fullTurn / 2) + fullTurn);
    Face(character, clockwise[(angle + sector / 2) / sector % 8]);
}

void Move(Game_Character& character, int direction, bool turnFirst) {
    if (!IsDirection(direction)) return;
    const int facing = FacingFor(character, direction);
    if (turnFirst) Face(character, facing);
    if (IsDiagonal(direction) ? CanStepDiagonally(character, direction) : CanStep(character, direction)) {
        TakeStep(character, direction, facing);
    } else if (IsDiagonal(direction)) {
        if (character.slideAlongWalls || character.slideThisStep) Slide(character, direction, facing);
    } else if (direction == Direction::Left) {
        character.pixelOffsetX = 0;  // the room that was left up to the wall
    } else if (direction == Direction::Up) {
        character.pixelOffsetY = 0;
    }
}

void MoveRandom(Game_Character& character, StepTaker step) {
    const int direction = RandomOf({Direction::Down, Direction::Left, Direction::Right, Direction::Up,
                                    Direction::DownLeft, Direction::DownRight, Direction::UpLeft, Direction::UpRight});
    step(character, direction, false);
}

void MoveTowardPlayer(Game_Character& character, StepTaker step) {
    Approach(character, {gamePlayer.x, gamePlayer.y}, step);
}

void MoveAwayFromPlayer(Game_Character& character) {
    const Cell toPlayer = WayTo(character, {gamePlayer.x, gamePlayer.y}), away{-toPlayer.x, -toPlayer.y};
    if (away == Cell{}) return;
    if (!FleesDiagonally()) return StepStraightAlong(character, away, Move);
    character.slideThisStep = true;
    Move(character, DirectionAlong(away, true), true);
}

void MoveBackward(Game_Character& character) {
    const bool wasFixed = character.directionFix;
    character.directionFix = true;
    Move(character, Opposite(character.direction), false);
    character.directionFix = wasFixed;
}

void MoveTowardCharacter(Game_Character& character, int id) {
    const Game_Character* target = FindCharacter(id);
    if (target) Approach(character, NearestCell(*target), Move);
}

void MoveTowardTile(Game_Character& character, int x, int y) {
    Approach(character, {LimitGridPosition(int64_t{2} * x), LimitGridPosition(int64_t{2} * y)}, Move);
}

void JumpCharacter(Game_Character& character, int stepsX, int stepsY) {
    const Cell way{LimitGridPosition(int64_t{stepsX} * character.stepSize),
                   LimitGridPosition(int64_t{stepsY} * character.stepSize)};
    const Cell to{character.x + way.x, character.y + way.y};
    if (way != Cell{}) {
        Face(character, DirectionAlong(way, false));
        if (!IsCharacterPassable(character, to.x, to.y, Direction::None)) return;
    }
    // Without animation it jumps in the pose that a script has given it.
    if (character.walkAnime || character.stepAnime) character.pattern = character.standPattern;
    character.animCount = 0;
    character.directionBeforeStart = Direction::None;  // it won't turn back when its commands end
    character.SetGridPosition(to.x, to.y);
    character.stopCount = 0;
    if (character.isPlayer && way != Cell{}) gamePlayer.stepStarted = mainInterpreter.IsIdle();

    constexpr int ticksOfSlowestHop = 15;
    const int length = static_cast<int>(LengthOf(way.x, way.y));
    character.jumpPeak = (length + ticksOfSlowestHop - character.SpeedIndex()) / 2;
    character.jumpCount = 2 * character.jumpPeak;
}
