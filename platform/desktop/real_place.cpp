#include "real_place.h"

#include <SDL_syswm.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <span>

namespace win {

namespace {

#ifdef SDL_VIDEO_DRIVER_X11

template <class Function>
Function* FunctionOfX(const char* name) {
    static void* const library = SDL_LoadObject("libX11.so.6");  // which SDL has loaded
    return reinterpret_cast<Function*>(library ? SDL_LoadFunction(library, name) : nullptr);
}

bool IsUnderX(SDL_Window* native, SDL_SysWMinfo& info) {
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(native, &info) && info.subsystem == SDL_SYSWM_X11;
}

std::optional<RECT> AskXForPlace(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return std::nullopt;
    static const auto getGeometry = FunctionOfX<decltype(XGetGeometry)>("XGetGeometry");
    static const auto translate = FunctionOfX<decltype(XTranslateCoordinates)>("XTranslateCoordinates");
    const auto [display, window] = info.info.x11;
    ::Window root, child;
    int x, y;
    unsigned width, height, border, depth;
    if (!getGeometry || !getGeometry(display, window, &root, &x, &y, &width, &height, &border, &depth) || !translate ||
        !translate(display, window, root, 0, 0, &x, &y, &child)) {
        return std::nullopt;
    }
    return RECT{x, y, x + static_cast<int>(width), y + static_cast<int>(height)};
}

std::optional<POINT> AskXForPointer(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return std::nullopt;
    static const auto query = FunctionOfX<decltype(XQueryPointer)>("XQueryPointer");
    ::Window root, child;
    POINT onRoot, inWindow;
    unsigned buttons;
    if (!query || !query(info.info.x11.display, info.info.x11.window, &root, &child, &onRoot.x, &onRoot.y, &inWindow.x,
                         &inWindow.y, &buttons)) {
        return std::nullopt;
    }
    return inWindow;
}

bool AskXIfMaximized(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return false;
    static const auto intern = FunctionOfX<decltype(XInternAtom)>("XInternAtom");
    static const auto getProperty = FunctionOfX<decltype(XGetWindowProperty)>("XGetWindowProperty");
    static const auto release = FunctionOfX<decltype(XFree)>("XFree");
    if (!intern || !getProperty || !release) return false;
    const auto atom = [&](const char* name) { return intern(info.info.x11.display, name, False); };
    constexpr long mostStates = 64;
    Atom type;
    int bits;
    unsigned long count = 0, left;
    unsigned char* list = nullptr;
    getProperty(info.info.x11.display, info.info.x11.window, atom("_NET_WM_STATE"), 0, mostStates, False, XA_ATOM,
                &type, &bits, &count, &left, &list);
    const std::unique_ptr<unsigned char, int (*)(void*)> owner(list, release);
    const std::span states(reinterpret_cast<const Atom*>(list), list && bits == 32 ? count : 0);
    const auto has = [&](const char* name) { return std::ranges::count(states, atom(name)) > 0; };
    return has("_NET_WM_STATE_MAXIMIZED_HORZ") && has("_NET_WM_STATE_MAXIMIZED_VERT");
}

#else

std::optional<RECT> AskXForPlace(SDL_Window*) { return std::nullopt; }
std::optional<POINT> AskXForPointer(SDL_Window*) { return std::nullopt; }
bool AskXIfMaximized(SDL_Window*) { return false; }

#endif

}  // namespace

RECT BelievedPlace(SDL_Window* native) {
    int x, y, width, height;
    SDL_GetWindowPosition(native, &x, &y);
    SDL_GetWindowSize(native, &width, &height);
    return {x, y, x + width, y + height};
}

RECT RealPlace(SDL_Window* native) { return AskXForPlace(native).value_or(BelievedPlace(native)); }

bool IsKeptMaximized(SDL_Window* native) { return AskXIfMaximized(native); }

POINT PointerIn(SDL_Window* native) {
    if (const auto answer = AskXForPointer(native)) return *answer;
    POINT pointer;
    SDL_GetGlobalMouseState(&pointer.x, &pointer.y);
    const RECT place = BelievedPlace(native);
    return {pointer.x - place.left, pointer.y - place.top};
}

}  // namespace win
