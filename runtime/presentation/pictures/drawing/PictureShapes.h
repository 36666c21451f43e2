#pragma once

#include "Game_Picture.h"

// Window frames and shapes, in the blend mode and the brightness of the moment. Boxes are in game pixels.

void DrawWindowFrame(const Game_Picture& picture, const PictureBox<int>& box, int angle);

// In white, which the brightness turns into the picture's colour; gradients in their own colours.
void DrawPictureShape(const Game_Picture& picture, const PictureBox<int>& box);
