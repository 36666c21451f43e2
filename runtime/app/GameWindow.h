#pragma once

// The game's window. Commands reach it through CommandsClients.h.

// Before the library starts: the screen from the game's settings, the window and what draws from the player's.
void PrepareGameWindow();

// Once the library runs: lets the game load its graphics again whenever the device has lost them.
void InstallRestoreHandler();

void ToggleFullScreen();
void ChooseNextWindowSize();  // out of full screen it leads back to the window
