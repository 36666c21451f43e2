#pragma once

#include <optional>
#include <string>
#include <vector>

#include "BasicGameData.h"
#include "CommonEventData.h"
#include "Game_Database.h"
#include "MapData.h"
#include "TilesetData.h"

// The files in the data folder's "BasicData".

// Each replaces the process-wide record. False, with the record as it was, after a system message has said why.
bool LoadBasicGameData();
bool LoadDatabase(DatabaseKind kind);
bool LoadCommonEvents();
bool LoadTilesets();

// The database as its files have it. Nothing after a system message has said why.
std::optional<Game_Database> ReadDatabase(DatabaseKind kind);

// All that a game is besides its pictures and sounds, for whoever makes one.
struct GameData {
    GameData();  // with the types of the system database that the program reads, and no rows in them

    BasicGameData basic;
    Game_Database user{DatabaseKind::User}, changeable{DatabaseKind::Changeable}, system{DatabaseKind::System};
    std::vector<CommonEventData> commonEvents;
    std::vector<TilesetData> tilesets;
    std::vector<MapData> maps;  // each is written under the name that its row of the map settings gives

    // Adds a row to a type of the system database and gives its number. Cells that are left out have initial values.
    int AddSystemRow(int type, std::vector<DbValue> cells, std::string name = {});
};

// Into the data folder. False when a file can't be written.
bool WriteGameData(GameData game);
