#pragma once

#include <cstdint>
#include <optional>

#include "BasicGameData.h"
#include "ScreenMetrics.h"

class SaveDataStream;

// What the places and the settings in a save go by. The game may have been updated since.
struct SavedMeasures {
    ScreenMetrics screen = screenMetrics;
    int patternCount = basicGameData.patternCount;
    bool wholeTileSteps = basicGameData.wholeTileSteps;
    int32_t mapEdition = EditionOfMap();
    bool playerHadRoom = PlayerHasRoom();

    // The checksum of the map's file when the save takes its tiles from there, else 0.
    static int32_t EditionOfMap();
    // Whether the tiles at the player's place let it stand there.
    static bool PlayerHasRoom();
};

void Fields(SaveDataStream& stream, SavedMeasures& measures);

// Brings the game, which was just loaded, from the measures of its save to those that it has now. Older saves have
// none.
void FitToUpdatedGame(const std::optional<SavedMeasures>& ofSave);
