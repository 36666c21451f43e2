#pragma once

#include "Game_Picture.h"

// Showing one picture, at once: delays are GivePictureCommand's. A new picture fades in at its place; one that had an
// image moves there from where it is. One whose source fails is erased.

void ShowPicture(Game_Picture& picture, const PictureSettings& settings);       // an image, a window frame or a shape
void ShowImagePicture(Game_Picture& picture, const PictureSettings& settings);  // on four free corners
void ShowStringPicture(Game_Picture& picture, const PictureSettings& settings);

// Takes the effects and the free corners off a picture that is gone, while others wait to be shown under its number.
void ForgetOldLook(Game_Picture& picture);

// Lays out the text that the picture holds and starts to reveal it.
void StartPictureText(Game_Picture& picture);
