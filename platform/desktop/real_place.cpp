#include "real_place.h"

#include <algorithm>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "messages.h"
#include "x_library.h"

namespace win {

namespace {

struct Pointer {
    POINT onDesktop, inWindow;
};

#ifdef SDL_VIDEO_DRIVER_X11

struct RootAndSize {
    ::Window root;
    SIZE size;
};
std::optional<RootAndSize> AskXForSize(const SDL_SysWMinfo& info, ::Window window) {
    static const auto getGeometry = FunctionOfX<decltype(XGetGeometry)>("XGetGeometry");
    ::Window root;
    int x, y;
    unsigned width, height, border, depth;
    if (!getGeometry || !getGeometry(info.info.x11.display, window, &root, &x, &y, &width, &height, &border, &depth)) {
        return std::nullopt;
    }
    return RootAndSize{root, {static_cast<int>(width), static_cast<int>(height)}};
}

std::optional<RECT> AskXForPlace(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return std::nullopt;
    static const auto translate = FunctionOfX<decltype(XTranslateCoordinates)>("XTranslateCoordinates");
    const auto [display, window] = info.info.x11;
    const auto own = AskXForSize(info, window);
    ::Window child;
    int x, y;
    if (!own || !translate || !translate(display, window, own->root, 0, 0, &x, &y, &child)) return std::nullopt;
    return RECT{x, y, x + own->size.cx, y + own->size.cy};
}

std::optional<Pointer> AskXForPointer(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return std::nullopt;
    static const auto query = FunctionOfX<decltype(XQueryPointer)>("XQueryPointer");
    ::Window root, child;
    Pointer pointer;
    unsigned buttons;
    if (!query || !query(info.info.x11.display, info.info.x11.window, &root, &child, &pointer.onDesktop.x,
                         &pointer.onDesktop.y, &pointer.inWindow.x, &pointer.inWindow.y, &buttons)) {
        return std::nullopt;
    }
    return pointer;
}

// The values of a property of the window. None when it lacks that.
std::vector<unsigned long> AskXForProperty(const SDL_SysWMinfo& info, ::Window window, Atom name) {
    static const auto get = FunctionOfX<decltype(XGetWindowProperty)>("XGetWindowProperty");
    static const auto release = FunctionOfX<decltype(XFree)>("XFree");
    if (!get || !release) return {};
    constexpr long mostValues = 1024;
    Atom type;
    int bits = 0;
    unsigned long count = 0, left;
    unsigned char* values = nullptr;
    get(info.info.x11.display, window, name, 0, mostValues, False, AnyPropertyType, &type, &bits, &count, &left,
        &values);
    const std::unique_ptr<unsigned char, int (*)(void*)> owner(values, release);
    const auto* first = reinterpret_cast<const unsigned long*>(values);
    return bits == 32 && values ? std::vector(first, first + count) : std::vector<unsigned long>();
}

std::vector<MonitorPlace> AskXForMonitors(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!native || !IsUnderX(native, info)) return {};
    const auto own = AskXForSize(info, info.info.x11.window);
    static void* const library = SDL_LoadObject("libXrandr.so.2");
    static const auto get =
        reinterpret_cast<decltype(XRRGetMonitors)*>(library ? SDL_LoadFunction(library, "XRRGetMonitors") : nullptr);
    static const auto release = FunctionOfX<decltype(XFree)>("XFree");
    static const auto intern = FunctionOfX<decltype(XInternAtom)>("XInternAtom");
    if (!own || !get || !release || !intern) return {};
    int count = 0;
    Display* display = info.info.x11.display;
    const std::unique_ptr<XRRMonitorInfo, int (*)(void*)> found(get(display, own->root, True, &count), release);
    const auto all = AskXForProperty(info, own->root, intern(display, "_NET_WORKAREA", False));
    std::vector<MonitorPlace> places;
    for (const XRRMonitorInfo& each : std::span(found.get(), std::max(count, 0))) {
        MonitorPlace place = {{each.x, each.y, each.width, each.height}, {each.x, each.y, each.width, each.height}};
        if (all.size() >= 4) {
            const SDL_Rect free = {static_cast<int>(all[0]), static_cast<int>(all[1]), static_cast<int>(all[2]),
                                   static_cast<int>(all[3])};
            SDL_IntersectRect(&place.area, &free, &place.free);
        }
        places.insert(each.primary ? places.begin() : places.end(), place);
    }
    return places;
}

std::optional<KeptState> AskXForState(SDL_Window* native) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return std::nullopt;
    static const auto intern = FunctionOfX<decltype(XInternAtom)>("XInternAtom");
    if (!intern) return std::nullopt;
    const auto atom = [&](const char* name) { return intern(info.info.x11.display, name, False); };
    // Without a window manager, and before its first showing, a window has no such state.
    const ::Window window = info.info.x11.window;
    const auto shown = AskXForProperty(info, window, atom("WM_STATE"));
    if (!shown.empty() && shown[0] != NormalState) return KeptState{SIZE_MINIMIZED};
    const auto states = AskXForProperty(info, window, atom("_NET_WM_STATE"));
    const auto has = [&](const char* name) { return std::ranges::count(states, atom(name)) > 0; };
    const bool wide = has("_NET_WM_STATE_MAXIMIZED_HORZ"), high = has("_NET_WM_STATE_MAXIMIZED_VERT");
    // Some window managers call a full screen maximised as well.
    const bool maximized = wide && high && !has("_NET_WM_STATE_FULLSCREEN");
    return KeptState{maximized ? SIZE_MAXIMIZED : SIZE_RESTORED, wide || high};
}

bool AskXForFullScreen(SDL_Window* native) {
    SDL_SysWMinfo info;
    static const auto intern = FunctionOfX<decltype(XInternAtom)>("XInternAtom");
    const auto own = IsUnderX(native, info) ? AskXForSize(info, info.info.x11.window) : std::nullopt;
    if (!own || !intern) return false;
    const auto atom = [&](const char* name) { return intern(info.info.x11.display, name, False); };
    const auto known = AskXForProperty(info, own->root, atom("_NET_SUPPORTED"));
    return std::ranges::count(known, atom("_NET_WM_STATE_FULLSCREEN")) > 0;
}

bool TellSdl(SDL_Window* native, const RECT& place) {
    SDL_SysWMinfo info;
    if (!IsUnderX(native, info)) return false;
    static const auto putBack = FunctionOfX<decltype(XPutBackEvent)>("XPutBackEvent");
    if (!putBack) return false;
    const auto tell = [&](int width) {
        const auto [display, window] = info.info.x11;
        XEvent event{};
        event.xconfigure = {.type = ConfigureNotify,
                            .send_event = True,  // with a place on the screen, not in the frame
                            .display = display,
                            .event = window,
                            .window = window,
                            .x = place.left,
                            .y = place.top,
                            .width = width,
                            .height = place.bottom - place.top};
        putBack(display, &event);
    };
    // What is put back last comes first. SDL passes over an event with the same size as the one before.
    tell(place.right - place.left);
    tell(place.right - place.left + 1);
    SDL_PumpEvents();
    return true;
}

#else

std::optional<RECT> AskXForPlace(SDL_Window*) { return std::nullopt; }
std::vector<MonitorPlace> AskXForMonitors(SDL_Window*) { return {}; }
std::optional<Pointer> AskXForPointer(SDL_Window*) { return std::nullopt; }
std::optional<KeptState> AskXForState(SDL_Window*) { return std::nullopt; }
bool AskXForFullScreen(SDL_Window*) { return false; }
bool TellSdl(SDL_Window*, const RECT&) { return false; }

#endif

}  // namespace

RECT BelievedPlace(SDL_Window* native) {
    int x, y, width, height;
    SDL_GetWindowPosition(native, &x, &y);
    SDL_GetWindowSize(native, &width, &height);
    return {x, y, x + width, y + height};
}

RECT RealPlace(SDL_Window* native) { return AskXForPlace(native).value_or(BelievedPlace(native)); }

std::vector<MonitorPlace> MonitorPlaces(SDL_Window* native) {
    std::vector<MonitorPlace> places = AskXForMonitors(native);
    const int displays = places.empty() ? SDL_GetNumVideoDisplays() : 0;
    for (int i = 0; i < displays; ++i) {
        MonitorPlace place;
        if (SDL_GetDisplayBounds(i, &place.area) == 0 && SDL_GetDisplayUsableBounds(i, &place.free) == 0)
            places.push_back(place);
    }
    return places;
}

bool CorrectBelief(SDL_Window* native, const RECT& real) {
    const RECT believed = BelievedPlace(native);
    const bool knows = believed.right - believed.left == real.right - real.left &&
                       believed.bottom - believed.top == real.bottom - real.top;
    return !knows && TellSdl(native, real);
}

std::optional<KeptState> AskManager(SDL_Window* native) { return AskXForState(native); }

bool KnowsFullScreen(SDL_Window* native) {
    return std::string_view(SDL_GetCurrentVideoDriver()) == "wayland" || AskXForFullScreen(native);
}

POINT PointerOnDesktop(SDL_Window* native) {
    if (const auto answer = AskXForPointer(native)) return answer->onDesktop;
    POINT pointer;
    SDL_GetGlobalMouseState(&pointer.x, &pointer.y);
    return pointer;
}

POINT PointerIn(SDL_Window* native) {
    if (const auto answer = AskXForPointer(native)) return answer->inWindow;
    const POINT pointer = PointerOnDesktop(native);
    const RECT place = BelievedPlace(native);
    return {pointer.x - place.left, pointer.y - place.top};
}

}  // namespace win
