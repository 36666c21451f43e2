#pragma once

#include <optional>
#include <string>

#include "BasicGameData.h"
#include "Game_Database.h"
#include "Game_Interpreter.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "InputState.h"
#include "MaskScreens.h"
#include "PictureList.h"
#include "SavedMeasures.h"

// All of a running game that a save holds. A new snapshot is a copy of the game as it is now.
struct Game_SaveSnapshot {
    std::string title = basicGameData.title;
    Game_Map map = gameMap;
    Game_System system = gameSystem;
    Game_Variables variables = gameVariables;
    Game_Player player = gamePlayer;
    Game_PictureList pictures = pictureList;
    Game_Database database = changeableDatabase;
    Game_Interpreter interpreter = mainInterpreter;
    Game_InputState::Permissions permissions = inputState.allowed;
    PendingTransfer transfer = screenState.pendingTransfer;  // a parallel event may save in the frame of one
    bool playerArrives = screenState.playerArrives;
    MaskLog mask = GetMaskLog();
    std::optional<SavedMeasures> measures = SavedMeasures();
};

void WriteSnapshot(SaveDataStream& stream, Game_SaveSnapshot& snapshot);

// Reads no further than the title when that is another game's. The map goes to `gameMap`, which is first set up from
// its file, and not to the snapshot.
void ReadSnapshot(SaveDataStream& stream, Game_SaveSnapshot& snapshot);

// Puts what ReadSnapshot has read in the place of the running game, and loads what it shows and plays.
void ResumeSnapshot(Game_SaveSnapshot snapshot);
