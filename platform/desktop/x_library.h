#pragma once

#include <SDL_syswm.h>

#ifdef SDL_VIDEO_DRIVER_X11
#include <X11/Xutil.h>

// What SDL can't ask of the X server. It loads Xlib only where the desktop is one of X, and so does the layer.
namespace win {

// Null when Xlib lacks it.
template <class Function>
Function* FunctionOfX(const char* name) {
    static void* const library = SDL_LoadObject("libX11.so.6");  // which SDL has loaded
    return reinterpret_cast<Function*>(library ? SDL_LoadFunction(library, name) : nullptr);
}

}  // namespace win

#endif
