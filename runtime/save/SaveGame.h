#pragma once

#include <optional>
#include <string>
#include <string_view>

// Saving and loading the whole game. Names are those of files in the game folder. Failures are reported here.

std::string SaveSlotName(int slot);  // "Save/SaveData07.sav"
// With ".sav" at its end, so that no name can stand for one of the game's own files.
std::string SaveFileName(std::string name);

// Takes a snapshot of the game as it is now, which is written when the frame ends. False when the name is refused.
bool SaveGame(std::string_view name);
void WritePendingSaves();
bool WasLastSaveWritten();  // writes it now, if it still waits; false before the first

bool SaveExists(std::string_view name);  // as a file or as a snapshot that waits

// Puts the saved game in the place of the running one, every interpreter and map event too: nothing that belongs to the
// running game may be in use. On false the running game is as it was; a save that isn't there gives no error box.
bool LoadGame(std::string_view name);

// For commands, which can't load while their own interpreter runs: the frame loads as soon as it has returned.
// Afterwards system variable 24 is 1, and 25 the slot if there is one. After a failed load 24 is 0, 25 is as it was,
// and the running game goes on.
void RequestLoad(std::string_view name, std::optional<int> slot = std::nullopt);
void CancelLoadRequest();
bool IsLoadRequested();
bool ServeLoadRequest();  // true when a game was loaded
