#pragma once

#include <SDL.h>
#include <SDL_syswm.h>

#include <string>

#ifdef SDL_VIDEO_DRIVER_X11
#include <X11/Xatom.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#endif

// What SDL can't ask of the X server. It loads Xlib only where the desktop is one of X, and so does the layer. On other
// desktops these functions do nothing.
namespace win {

// Lets the program live on after an error of X. Xlib ends it for any that nobody takes: a driver refuses a context, or
// the window manager has just taken away the frame whose place SDL asks for.
void PassOverXErrors();

// Whether the server shows a window in black whenever its size changes, until the program paints it. Otherwise the
// window keeps its pixels and gains those of what lay beneath, which suits one whose edge is dragged.
void ShowNewSizeBlack(SDL_Window* native, bool black);

// Asks the window manager to keep the shape of this size while the player drags an edge; none for 0.
void KeepShape(SDL_Window* native, int width, int height);

// Whether another program has destroyed the window. SDL doesn't notice, and waits without end when it changes the frame
// of such a window.
bool IsLost(SDL_Window* native);
bool IsNoKeyDown(SDL_Window* native);  // on the whole keyboard; false where the desktop doesn't tell

// As the functions of SDL, which wait without end for the window to appear or to vanish. A lost one never does, and a
// window manager that is just starting may miss that a window asks to be shown. One that hasn't appeared after some
// seconds is left to do so later.
void ShowNative(SDL_Window* native);
void DestroyNative(SDL_Window* native);

// Gives the window a title in any script. SDL drops one with a dash, or another sign that X's older encodings lack.
void ShowTitle(SDL_Window* native, const std::string& title);

#ifdef SDL_VIDEO_DRIVER_X11

// Whether it is a window of X. Then `info` holds its display and number.
bool IsUnderX(SDL_Window* native, SDL_SysWMinfo& info);

// Null when Xlib lacks it.
template <class Function>
Function* FunctionOfX(const char* name) {
    static void* const library = SDL_LoadObject("libX11.so.6");  // which SDL has loaded
    return reinterpret_cast<Function*>(library ? SDL_LoadFunction(library, name) : nullptr);
}

#endif

}  // namespace win
