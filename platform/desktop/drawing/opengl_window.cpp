#include "opengl_window.h"

#include <glob.h>

#include <algorithm>
#include <cctype>

#include "desktop.h"
#include "graphics_card.h"
#include "testing_graphics.h"

namespace win {

namespace {

bool cardIsWanted = true;

// Every driver of a card needs one of these. Looking for them spares a machine without any the loading of OpenGL.
bool HasGraphicsDevice() {
    glob_t found;
    const bool any = glob("/dev/{dri/*,nvidiactl,dxg,mali*}", GLOB_BRACE, nullptr, &found) == 0;
    globfree(&found);
    return any;
}

}  // namespace

void WantGraphicsCard(bool wanted) { cardIsWanted = wanted; }

bool MayLoadOpenGl() {
    static const bool hasDevice = HasGraphicsDevice();
    return cardIsWanted && (AllowsSoftwareOpenGl() || (HasScreen() && hasDevice));
}

bool IsSoftwareOpenGl(std::string_view rendererName) {
    constexpr std::string_view known[] = {"llvmpipe",    "softpipe", "swrast", "swiftshader", "software rasterizer",
                                          "basic render"};
    const auto isSame = [](char inName, char known) {
        return std::tolower(static_cast<unsigned char>(inName)) == known;
    };
    return std::ranges::any_of(known,
                               [&](auto word) { return !std::ranges::search(rendererName, word, isSame).empty(); });
}

bool AllowsSoftwareOpenGl() {
    const char* setting = SDL_getenv("ALLOW_SOFTWARE_GL");
    return testing::graphics.allowSoftwareOpenGl || (setting && std::string_view(setting) == "1");
}

SDL_Window* CreateOpenGlWindow(const char* title, const SDL_Rect& area) {
    for (const SDL_GLattr channel : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE}) {
        SDL_GL_SetAttribute(channel, 8);
    }
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
    return SDL_CreateWindow(title, area.x, area.y, area.w, area.h, SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
}

}  // namespace win
