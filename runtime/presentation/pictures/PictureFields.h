#pragma once

#include "Game_Picture.h"

class SaveDataStream;

// One picture's record in a save.

void WritePictureSave(SaveDataStream& stream, Game_Picture& picture);

// The picture has no image yet. What the save is too old for is as in a new picture; numbers are brought within the
// range that pictures count on.
std::unique_ptr<Game_Picture> ReadPictureSave(SaveDataStream& stream);
