#include "x_library.h"

#include <optional>
#include <string_view>

namespace win {

#ifdef SDL_VIDEO_DRIVER_X11

void PassOverXErrors() {
    if (std::string_view(SDL_GetCurrentVideoDriver()) != "x11") return;
    const auto setHandler = FunctionOfX<decltype(XSetErrorHandler)>("XSetErrorHandler");
    if (setHandler) setHandler([](Display*, XErrorEvent*) { return 0; });
}

// Nothing when the window is lost, or not of X.
static std::optional<XWindowAttributes> AttributesOf(SDL_Window* native) {
    static const auto get = FunctionOfX<decltype(XGetWindowAttributes)>("XGetWindowAttributes");
    SDL_SysWMinfo info;
    XWindowAttributes attributes;
    if (!IsUnderX(native, info) || !get || !get(info.info.x11.display, info.info.x11.window, &attributes)) return {};
    return attributes;
}

void ShowNewSizeBlack(SDL_Window* native, bool black) {
    SDL_SysWMinfo info;
    const auto own = AttributesOf(native);
    if (!own || !IsUnderX(native, info)) return;
    const auto change = FunctionOfX<decltype(XChangeWindowAttributes)>("XChangeWindowAttributes");
    // The bits that are no colour's make it opaque, if the window has any. How many those are differs.
    const unsigned long opaque = ~(own->visual->red_mask | own->visual->green_mask | own->visual->blue_mask);
    XSetWindowAttributes attributes{.background_pixmap = None, .background_pixel = opaque & 0xFFFFFFFF};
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
