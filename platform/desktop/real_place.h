#pragma once

#include <SDL.h>

#include "types.h"

// Where the client area of a real window lies. Under X, SDL assumes that it got the place it asked for, and doesn't
// notice when the window manager chose another.
namespace win {

RECT BelievedPlace(SDL_Window* native);  // as SDL has it
RECT RealPlace(SDL_Window* native);      // as the desktop has it

// SDL calls a window restored whenever it is shown again, also one that the window manager keeps maximised.
bool IsKeptMaximized(SDL_Window* native);

POINT PointerIn(SDL_Window* native);  // from the corner of its client area; it may lie outside

}  // namespace win
