#pragma once

#include "Game_Map.h"
#include "Game_Player.h"

class SaveDataStream;

// The map's and the party's records in a save. The readers give false when the data end early or make no sense; what
// they have read by then stays, so the caller puts the old state back.

// Writes the map. Without its tiles, a load takes them from the map's file.
bool WriteMapSave(SaveDataStream& stream, const Game_Map& map, bool withTiles);
// Reads into gameMap, which with `loadMap` is first set up from its file. Saved events are matched by their ids, and
// all choose their pages in the next frame.
bool ReadMapSave(SaveDataStream& stream, bool loadMap);

bool WritePartySave(SaveDataStream& stream, const Game_Player& player);
bool ReadPartySave(SaveDataStream& stream, Game_Player& player);
