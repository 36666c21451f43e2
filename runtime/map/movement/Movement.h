#pragma once

#include "Game_Character.h"

// Steps, jumps and turns on the current map. Whether a step was taken shows in the character's position.

// A position or a distance in half tiles.
struct Cell {
    int x = 0, y = 0;

    bool operator==(const Cell&) const = default;
};

// Where a step would lead.
Cell CellAhead(const Game_Character& character, int direction);
// The distance, around the edge of a looping map if that is shorter.
Cell WayTo(const Game_Character& character, Cell target);

// Turns, unless the direction is fixed. A chip without diagonal rows faces one part of a diagonal.
void Face(Game_Character& character, int direction);
void TurnRight(Game_Character& character);
void TurnLeft(Game_Character& character);
void TurnRandomly(Game_Character& character);
void TurnTowardPlayer(Game_Character& character);
void TurnAwayFromPlayer(Game_Character& character);
// Only a chip with diagonal rows turns, to the nearest of its eight directions.
void FaceVector(Game_Character& character, int x, int y);

// One step. With `turnFirst` the character faces that way even when it is blocked.
void Move(Game_Character& character, int direction, bool turnFirst);
// How the moves below take their step: Move, or an event's EventMove.
using StepTaker = void (*)(Game_Character&, int direction, bool turnFirst);

void MoveRandom(Game_Character& character, StepTaker step = Move);
void MoveTowardPlayer(Game_Character& character, StepTaker step = Move);
void MoveAwayFromPlayer(Game_Character& character);
void MoveBackward(Game_Character& character);
// One step toward the character with this id; none when it isn't there.
void MoveTowardCharacter(Game_Character& character, int id);
// One step toward a position in tiles.
void MoveTowardTile(Game_Character& character, int x, int y);

// Jumps so many steps, if it can stand where it would land.
void JumpCharacter(Game_Character& character, int stepsX, int stepsY);
// Moves at once by pixels, as far as the way is free.
void MoveCharacterPixels(Game_Character& character, int pixelsX, int pixelsY);

// The half tile that this frame's pixel moves have pushed against.
Cell CellAheadOfPixelMove(const Game_Character& character);
