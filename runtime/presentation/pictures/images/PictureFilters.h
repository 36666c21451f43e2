#pragma once

#include "Game_Picture.h"

// Filters change pixels, so a picture that has some draws a copy of its image. Its steps are kept to make that again.

// Runs one more filter over the copy. Texts, shapes and movies have none.
void AddPictureFilterStep(Game_Picture& picture, const PictureEffect& step);

// Makes the copy anew from the source.
void RerunPictureFilters(Game_Picture& picture);

// Deletes the copy and forgets the steps.
void ReleasePictureFilterCopy(Game_Picture& picture);
