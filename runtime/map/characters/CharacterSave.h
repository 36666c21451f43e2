#pragma once

#include "Game_Character.h"
#include "SaveVersions.h"

class SaveDataStream;

// A character's record. Fields that the save is too old for stay as they are; numbers that are read are limited.
void CharacterFields(SaveDataStream& stream, Game_Character& character);
