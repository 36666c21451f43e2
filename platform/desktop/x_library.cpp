#include "x_library.h"

#include <algorithm>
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

void KeepShape(SDL_Window* native, int width, int height) {
    const auto get = FunctionOfX<decltype(XGetWMNormalHints)>("XGetWMNormalHints");
    const auto set = FunctionOfX<decltype(XSetWMNormalHints)>("XSetWMNormalHints");
    SDL_SysWMinfo info;
    if (!get || !set || !IsUnderX(native, info)) return;
    const auto [display, window] = info.info.x11;
    XSizeHints hints{};
    long known;
    get(display, window, &hints, &known);
    hints.flags = width > 0 ? hints.flags | PAspect : hints.flags & ~PAspect;
    hints.min_aspect.x = hints.max_aspect.x = width;
    hints.min_aspect.y = hints.max_aspect.y = height;
    set(display, window, &hints);
}

bool IsLost(SDL_Window* native) {
    SDL_SysWMinfo info;
    return IsUnderX(native, info) && !AttributesOf(native);
}

bool IsNoKeyDown(SDL_Window* native) {
    static const auto query = FunctionOfX<decltype(XQueryKeymap)>("XQueryKeymap");
    SDL_SysWMinfo info;
    char keys[32];
    if (!IsUnderX(native, info) || !query) return false;
    query(info.info.x11.display, keys);
    const bool isNone = std::ranges::count(keys, 0) == std::ssize(keys);
    // A server that hides the keyboard from this program never shows a key.
    static bool showsKeys = false;
    showsKeys |= !isNone;
    return showsKeys && isNone;
}

// SDL asks for full screen only when the window is there, so that it would first appear in a frame.
static void AskForFullScreen(const SDL_SysWMinfo& info) {
    const auto intern = FunctionOfX<decltype(XInternAtom)>("XInternAtom");
    const auto change = FunctionOfX<decltype(XChangeProperty)>("XChangeProperty");
    if (!intern || !change) return;
    const auto [display, window] = info.info.x11;
    const Atom state = intern(display, "_NET_WM_STATE_FULLSCREEN", False);
    change(display, window, intern(display, "_NET_WM_STATE", False), XA_ATOM, 32, PropModeReplace,
           reinterpret_cast<const unsigned char*>(&state), 1);
}

void ShowNative(SDL_Window* native) {
    constexpr int longestWait = 5000, betweenTries = 500, betweenLooks = 10;  // in milliseconds
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info) || SDL_GetWindowFlags(native) & SDL_WINDOW_SHOWN) return SDL_ShowWindow(native);
    if (SDL_GetWindowFlags(native) & SDL_WINDOW_FULLSCREEN) AskForFullScreen(info);
    const auto map = FunctionOfX<decltype(XMapRaised)>("XMapRaised");
    for (int waited = 0; map && waited < longestWait; waited += betweenLooks) {
        if (waited % betweenTries == 0) map(info.info.x11.display, info.info.x11.window);
        const auto own = AttributesOf(native);
        if (!own) return;
        if (own->map_state != IsUnmapped) return SDL_ShowWindow(native);
        SDL_Delay(betweenLooks);
    }
}

void DestroyNative(SDL_Window* native) {
    SDL_SysWMinfo info;
    const auto putBack = FunctionOfX<decltype(XPutBackEvent)>("XPutBackEvent");
    if (putBack && IsLost(native) && IsUnderX(native, info)) {
        const auto [display, window] = info.info.x11;
        XEvent vanished{};
        vanished.xunmap = {.type = UnmapNotify, .display = display, .event = window, .window = window};
        putBack(display, &vanished);
    }
    SDL_DestroyWindow(native);
}

void ShowTitle(SDL_Window* native, const std::string& title) {
    const auto atom = FunctionOfX<decltype(XInternAtom)>("XInternAtom");
    const auto change = FunctionOfX<decltype(XChangeProperty)>("XChangeProperty");
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info) || !atom || !change) return SDL_SetWindowTitle(native, title.c_str());
    const auto [display, window] = info.info.x11;
    const auto* text = reinterpret_cast<const unsigned char*>(title.data());
    for (const char* name : {"_NET_WM_NAME", "WM_NAME"}) {
        change(display, window, atom(display, name, false), atom(display, "UTF8_STRING", false), 8, PropModeReplace,
               text, static_cast<int>(title.size()));
    }
}

bool IsUnderX(SDL_Window* native, SDL_SysWMinfo& info) {
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(native, &info) && info.subsystem == SDL_SYSWM_X11;
}

#else

void PassOverXErrors() {}
void ShowNewSizeBlack(SDL_Window*, bool) {}
void KeepShape(SDL_Window*, int, int) {}
bool IsLost(SDL_Window*) { return false; }
bool IsNoKeyDown(SDL_Window*) { return false; }
void ShowNative(SDL_Window* native) { SDL_ShowWindow(native); }
void DestroyNative(SDL_Window* native) { SDL_DestroyWindow(native); }
void ShowTitle(SDL_Window* native, const std::string& title) { SDL_SetWindowTitle(native, title.c_str()); }

#endif

}  // namespace win
