#pragma once

#include "Game_Picture.h"

// Draws the picture as it is in this frame, and gives whether anything was drawn. It leaves blend mode, brightness and
// the use of the mask screen as it needed them, since the next picture sets its own.
bool DrawPicture(Game_Picture& picture);
