#include <glob.h>

#include <algorithm>
#include <string>

#include "canvas.h"
#include "desktop.h"

// Whether OpenGL is a graphics card here, or only the processor acting as one.
namespace win {

namespace {

// Every driver of a card needs one of these. Looking for them spares a machine without any the loading of OpenGL.
bool HasGraphicsDevice() {
    glob_t found;
    const bool any = glob("/dev/{dri/*,nvidiactl,dxg,mali*}", GLOB_BRACE, nullptr, &found) == 0;
    globfree(&found);
    return any;
}

// Empty when there is no OpenGL.
std::string OpenGlRendererName() {
    constexpr unsigned glRenderer = 0x1F01;
    std::string name;
    SDL_Window* window = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    if (!window) return name;
    if (const SDL_GLContext context = SDL_GL_CreateContext(window)) {
        const auto getString = reinterpret_cast<const char* (*)(unsigned)>(SDL_GL_GetProcAddress("glGetString"));
        if (const char* text = getString ? getString(glRenderer) : nullptr) name = text;
        SDL_GL_DeleteContext(context);
    }
    SDL_DestroyWindow(window);
    return name;
}

}  // namespace

bool IsSoftwareOpenGl(std::string_view rendererName) {
    constexpr std::string_view known[] = {"llvmpipe", "softpipe", "swrast", "SwiftShader", "Software Rasterizer"};
    return std::ranges::any_of(known, [&](auto word) { return rendererName.find(word) != std::string_view::npos; });
}

bool HasGraphicsCard() {
    static const std::string name = HasScreen() && HasGraphicsDevice() ? OpenGlRendererName() : "";
    return !name.empty() && !IsSoftwareOpenGl(name);
}

}  // namespace win
