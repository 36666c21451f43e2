#pragma once

// The game's window. Commands reach it through CommandsClients.h.

// Before the library starts: sets the screen's size from Game.dat, and the window and the renderer from Game.ini.
void PrepareGameWindow();

// Once the library runs: lets the game load its graphics again whenever the device has lost them.
void InstallRestoreHandler();

void ToggleFullScreen();
void ChooseNextWindowSize();  // out of full screen it leads back to the window
