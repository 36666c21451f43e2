#pragma once

#include "Game_Character.h"

class SaveDataStream;

// From this version on, saves also hold whatever is under way on the map: glides, jumps, waits, effects, scrolls,
// shakes, the events' pages and their parallel scripts. After an older save the characters stand still.
inline constexpr int firstSaveVersionWithMotion = 141;

// A character's record. Fields that the save is too old for stay as they are; numbers that are read are limited.
void CharacterFields(SaveDataStream& stream, Game_Character& character);
