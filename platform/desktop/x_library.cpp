#include "x_library.h"

#include <string_view>

namespace win {

#ifdef SDL_VIDEO_DRIVER_X11

void PassOverXErrors() {
    if (std::string_view(SDL_GetCurrentVideoDriver()) != "x11") return;
    const auto setHandler = FunctionOfX<decltype(XSetErrorHandler)>("XSetErrorHandler");
    if (setHandler) setHandler([](Display*, XErrorEvent*) { return 0; });
}

bool IsUnderX(SDL_Window* native, SDL_SysWMinfo& info) {
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(native, &info) && info.subsystem == SDL_SYSWM_X11;
}

#else

void PassOverXErrors() {}

#endif

}  // namespace win
