#pragma once

// The archives and font files of the game folder, which stay in use for the whole run.

// Lets "Data.vorn", or the archives in the data folder, stand for folders. False when there are no data at all.
bool FindGameData();

// False, after a message that names it, when one of the game's archives can't be opened.
bool CheckArchives();

// Once the library runs: registers the fonts, and begins to read the smaller archives into memory. Gives how many
// megabytes they will take there, while the game goes on.
int OpenGameResources();
void CloseGameResources();
