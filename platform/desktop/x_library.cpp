#include "x_library.h"

#include <string_view>

namespace win {

#ifdef SDL_VIDEO_DRIVER_X11

void PassOverXErrors() {
    if (std::string_view(SDL_GetCurrentVideoDriver()) != "x11") return;
    const auto setHandler = FunctionOfX<decltype(XSetErrorHandler)>("XSetErrorHandler");
    if (setHandler) setHandler([](Display*, XErrorEvent*) { return 0; });
}

void ShowNewPartsBlack(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return;
    const auto change = FunctionOfX<decltype(XChangeWindowAttributes)>("XChangeWindowAttributes");
    if (!change) return;
    XSetWindowAttributes attributes{};
    attributes.background_pixel = 0xFF000000;   // opaque, should the window have an alpha channel
    attributes.bit_gravity = NorthWestGravity;  // or the server would paint the whole window at every new size
    change(info.info.x11.display, info.info.x11.window, CWBackPixel | CWBitGravity, &attributes);
}

bool IsUnderX(SDL_Window* native, SDL_SysWMinfo& info) {
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(native, &info) && info.subsystem == SDL_SYSWM_X11;
}

#else

void PassOverXErrors() {}
void ShowNewPartsBlack(SDL_Window*) {}

#endif

}  // namespace win
