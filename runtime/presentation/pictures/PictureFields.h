#pragma once

#include "Game_Picture.h"

class SaveDataStream;

// One picture's record in a save.

void WritePictureSave(SaveDataStream& stream, Game_Picture& picture);

// Reads a picture, still without an image. Fields that the save is too old for are as in a new one; numbers are brought
// within the range that pictures count on.
std::unique_ptr<Game_Picture> ReadPictureSave(SaveDataStream& stream);
