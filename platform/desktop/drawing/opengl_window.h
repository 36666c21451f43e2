#pragma once

#include <SDL.h>

#include <string_view>

// When OpenGL is worth loading, and the real windows that it can paint.
namespace win {

// Whether the program wants a graphics card, and the machine may have one. Finding that out loads no driver.
bool MayLoadOpenGl();

// Whether the name is that of a software renderer.
bool IsSoftwareOpenGl(std::string_view rendererName);
// True with ALLOW_SOFTWARE_GL=1, and when a test says so.
bool AllowsSoftwareOpenGl();

// Makes a hidden window that OpenGL can paint; one context serves all such windows. Null when there is no OpenGL.
SDL_Window* CreateOpenGlWindow(const char* title, const SDL_Rect& area);

}  // namespace win
