#pragma once

#include "Game_Character.h"

// What the current map lets through. Positions are half tiles. A body at (x, y) stands on the two cells (x, y + 1) and
// (x + 1, y + 1). Without a map everything is blocked.

// Whether the character could take a step from (x, y); with Direction::None, whether it could stand there.
bool IsCharacterPassable(const Game_Character& character, int x, int y, int direction);
// Whether the tiles under a body at (x, y) let it through their side in that direction.
bool CheckTilePassable(int x, int y, int direction, int stepSize, bool tall);
// Whether the tiles leave room for a body at (x, y). With half steps a tall one needs both of its rows.
bool HasRoomOnTiles(int x, int y, int stepSize, bool tall);
// Whether the tiles of this one cell can be stood on.
bool IsTilePassableAt(int x, int y);
bool IsCounterTileAt(int x, int y);
// The topmost tag other than 0 under a body at (x, y).
int GetTileTagAt(int x, int y);
// Whether no solid, visible event covers the cell.
bool IsFreeOfEvents(int x, int y);

// Half tiles to a step, as the game's basic settings have it.
int DefaultStepSize();
