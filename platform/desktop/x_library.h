#pragma once

#include <SDL.h>
#include <SDL_syswm.h>

#ifdef SDL_VIDEO_DRIVER_X11
#include <X11/Xutil.h>
#endif

// What SDL can't ask of the X server. It loads Xlib only where the desktop is one of X, and so does the layer. On other
// desktops these functions do nothing.
namespace win {

// Lets the program live on after an error of X. Xlib ends it for any that nobody takes: a driver refuses a context, or
// the window manager has just taken away the frame whose place SDL asks for.
void PassOverXErrors();

// Has the server paint black what a window gains, until the program paints it. Otherwise it shows what lay beneath.
void ShowNewPartsBlack(SDL_Window* native);

#ifdef SDL_VIDEO_DRIVER_X11

// `info` then holds the window's display and number.
bool IsUnderX(SDL_Window* native, SDL_SysWMinfo& info);

// Null when Xlib lacks it.
template <class Function>
Function* FunctionOfX(const char* name) {
    static void* const library = SDL_LoadObject("libX11.so.6");  // which SDL has loaded
    return reinterpret_cast<Function*>(library ? SDL_LoadFunction(library, name) : nullptr);
}

#endif

}  // namespace win
