#pragma once

#include <SDL.h>

#include <optional>
#include <vector>

#include "types.h"

// Where the client area of a real window lies. Under X, SDL assumes that it got the place it asked for, and doesn't
// notice when the window manager chose another.
namespace win {

RECT BelievedPlace(SDL_Window* native);  // as SDL has it
RECT RealPlace(SDL_Window* native);      // as the desktop has it

// The monitors, the primary one first. SDL keeps to the places and sizes that it found first, so somebody else is
// asked, where there is one and a window to ask with; `native` may be null.
struct MonitorPlace {
    SDL_Rect area, free;  // the latter of panels
};
std::vector<MonitorPlace> MonitorPlaces(SDL_Window* native);

// Makes SDL believe in the place that the desktop has given a window. Asking for that place would be a wish, which the
// window manager might heed when it has long chosen another. False when SDL knows the size already.
bool CorrectBelief(SDL_Window* native, const RECT& real);

// How the window manager keeps a window.
struct KeptState {
    WPARAM kind;             // as WM_SIZE reports it
    bool stretched = false;  // to the width of the screen, or to its height
};
std::optional<KeptState> AskManager(SDL_Window* native);  // nothing where only SDL's events tell

// Whether the desktop gives a window its monitor's size and no frame, and later its own ones back. Without a window
// manager nobody does.
bool KnowsFullScreen(SDL_Window* native);

POINT PointerOnDesktop(SDL_Window* native);  // SDL may miss where it went outside of the window
POINT PointerIn(SDL_Window* native);         // from the corner of its client area; it may lie outside

}  // namespace win
