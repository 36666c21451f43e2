#include "x_library.h"

#include <string_view>

namespace win {

#ifdef SDL_VIDEO_DRIVER_X11

void PassOverXErrors() {
    if (std::string_view(SDL_GetCurrentVideoDriver()) != "x11") return;
    const auto setHandler = FunctionOfX<decltype(XSetErrorHandler)>("XSetErrorHandler");
    if (setHandler) setHandler([](Display*, XErrorEvent*) { return 0; });
}

void ShowNewSizeBlack(SDL_Window* native, bool black) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return;
    const auto change = FunctionOfX<decltype(XChangeWindowAttributes)>("XChangeWindowAttributes");
    XSetWindowAttributes attributes{.background_pixmap = None, .background_pixel = 0xFF000000};  // opaque
    if (change) change(info.info.x11.display, info.info.x11.window, black ? CWBackPixel : CWBackPixmap, &attributes);
}

bool IsUnderX(SDL_Window* native, SDL_SysWMinfo& info) {
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(native, &info) && info.subsystem == SDL_SYSWM_X11;
}

#else

void PassOverXErrors() {}
void ShowNewSizeBlack(SDL_Window*, bool) {}

#endif

}  // namespace win
