#pragma once

#include "GraphicCache.h"

// Beginning a game, ending it, and reloading its graphics. A function that gives false has told the player why.

// Reads "Game.dat" and takes up its language and measures, but for the screen's size, which the window keeps.
bool LoadGameSettings();

// At the start and at each return to the title: everything is read and made afresh. There is no map until the first
// autorun common event places the player.
bool StartNewGame();

// Gives up all state of the game, and every graph, font and sound that was loaded for it.
void ReleaseGame();

// For test play: takes up the maps, tile sets, common events and fixed databases as they are in their files now.
void ReloadGameData();

// Makes every graph and font of the game again.
void ReloadGraphics(GraphicsReload reason);
inline void ReloadGraphicsAfterReset() { ReloadGraphics(GraphicsReload::DeviceLost); }
inline void RestoreGraphicsCallback() { ReloadGraphics(GraphicsReload::ModeChanged); }
