#pragma once

// Puts the player on a half tile of a map, which is loaded if it isn't the current one, and then plays its sounds; the
// camera and the followers come along. False when the map can't be loaded, which ends the game.
bool TransferMap(int mapId, int x, int y);
