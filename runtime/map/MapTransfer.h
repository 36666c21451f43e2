#pragma once

// Puts the player on a half tile of a map, which is loaded if it isn't the current one, and then plays its sounds; the
// camera and the followers come along. False when the map can't be loaded, which ends the game. The map's parallel
// pages run already, unless it is the current one and they have had their turn in this frame.
bool TransferMap(int mapId, int x, int y, bool pagesHaveRun = false);
// Brings forward what the parallel pages have arranged for the player's arrival: who is there, the view, the zoom and
// the tone. In other frames that is seen a frame later.
void ShowArrangedPlace();
