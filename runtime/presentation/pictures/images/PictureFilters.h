#pragma once

#include "Game_Picture.h"

// Filters change pixels, so a picture that has some draws a copy of its image. Its steps are kept to make that again.

// Whether the effect is a step of these. The others change how a picture is drawn, frame by frame.
bool IsPictureFilter(PictureEffectKind kind);

// Runs one more filter over the copy. Texts, shapes and movies have none.
void AddPictureFilterStep(Game_Picture& picture, const PictureEffect& step);

// Makes the copy anew from the source.
void RerunPictureFilters(Game_Picture& picture);

// Deletes the copy and forgets the steps.
void ReleasePictureFilterCopy(Game_Picture& picture);
