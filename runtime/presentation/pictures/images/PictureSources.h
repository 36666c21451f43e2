#pragma once

#include <string>

#include "Game_Picture.h"

// Giving a picture what its source name stands for: a file, a part of one, a capture, a window frame or a shape.
// A function that returns false has reported why in the error box.

// Raises divisions below 1. False when there would be too many cells, or too many graphs with them.
bool CheckPictureDivisions(const Game_Picture& picture, int& divX, int& divY);

// Attaches a file or a capture through the cache. False leaves the picture as it was.
bool LoadPictureSource(Game_Picture& picture, int divX, int divY, const std::string& name);

// As LoadPictureSource, but takes a "<CUT/X...>" off the name first, and captures the screen for "<SCREENSHOT>".
bool LoadImageSource(Game_Picture& picture, int divX, int divY, std::string& name);

// A name in angle brackets is a shape; any other is the image of a window frame.
bool LoadShapeSource(Game_Picture& picture, const std::string& name);
bool LoadWindowFrame(Game_Picture& picture, const std::string& name);

// Takes the size of a cell from the source, and keeps the cut inside it.
void FitPictureToSource(Game_Picture& picture);

// The picture has this source name from now on; the next sweep looks at its old one.
void RenamePictureSource(Game_Picture& picture, const std::string& name);

// Marks the picture as erased. The next sweep deletes its image unless another picture has it.
void ReleasePictureImage(Game_Picture& picture);

// Marks the picture as erased, and leaves its image in the cache. A movie goes all the same: it would go on playing.
void DetachPictureImage(Game_Picture& picture);
