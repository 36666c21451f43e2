#include <algorithm>
#include <utility>

#include "desktop.h"
#include "failures.h"
#include "modules.h"
#include "presses.h"
#include "real_place.h"
#include "x_library.h"

// Where windows lie, for the program and on the real desktop.
namespace win {

namespace {

struct Margins {
    int left, top, right, bottom;
};

Margins FrameOf(DWORD style, bool hasMenu) {
    constexpr int captionHeight = 23, menuHeight = 20;
    if ((style & WS_CAPTION) != WS_CAPTION) return {};
    const int border = style & WS_THICKFRAME ? 8 : 3;
    return {border, border + captionHeight + (hasMenu ? menuHeight : 0), border, border};
}

RECT WithFrame(const RECT& client, DWORD style, bool hasMenu) {
    const Margins frame = FrameOf(style, hasMenu);
    return {client.left - frame.left, client.top - frame.top, client.right + frame.right, client.bottom + frame.bottom};
}

SIZE SizeOf(const RECT& area) { return {area.right - area.left, area.bottom - area.top}; }

// The monitor that shows the window in full screen. A program gives its window the size of another mode before it sets
// that mode, and keeps it while the mode is given back.
const Monitor* CoveredMonitor(const Window& window) {
    if (window.Has(WS_CAPTION) || window.state == SIZE_MAXIMIZED) return nullptr;
    const bool isTopmost = window.extendedStyle & WS_EX_TOPMOST;
    const RECT client = window.Client();
    for (const auto& monitor : Monitors()) {
        const RECT area = monitor->ModeArea();
        const bool isAtCorner = client.left == area.left && client.top == area.top;
        if ((isTopmost && isAtCorner) || (client.left <= area.left && client.top <= area.top &&
                                          client.right >= area.right && client.bottom >= area.bottom)) {
            return monitor.get();
        }
    }
    return nullptr;
}

bool IsFullScreen(const Window& window) { return SDL_GetWindowFlags(window.native) & SDL_WINDOW_FULLSCREEN; }

// SDL takes the pointer along with the window's corner.
void SetFullScreen(SDL_Window* native, Uint32 mode) {
    int x, y;
    SDL_GetGlobalMouseState(&x, &y);
    SDL_SetWindowFullscreen(native, mode);
    SDL_WarpMouseGlobal(x, y);
}

// But for rounding.
bool HaveSameShape(SIZE a, SIZE b) {
    return std::abs(int64_t{a.cx} * b.cy - int64_t{b.cx} * a.cy) <= 2 * std::max(int64_t{a.cx}, int64_t{a.cy});
}

RECT MovedTo(const RECT& area, LONG left, LONG top) {
    return {left, top, left + area.right - area.left, top + area.bottom - area.top};
}

// The part of the real window that shows the client area. The canvas draws by SDL's size too, and asking the desktop
// for another would take its time in every frame.
SDL_Rect PictureOf(const Window& window) {
    return FitInto(SizeOf(window.Client()), SizeOf(BelievedPlace(window.native)));
}

LONG Scale(int64_t position, int to, int from) { return static_cast<LONG>(from > 0 ? position * to / from : position); }

// The edge or corner that was dragged to turn one rectangle into the other. When opposite edges moved, it is the one
// that moved far more: a manager that keeps the window's shape moves the others a little. 0 when there is none.
WPARAM DraggedEdge(const RECT& from, const RECT& to) {
    const auto choose = [](LONG first, LONG second, WPARAM ifFirst, WPARAM ifSecond) -> WPARAM {
        first = std::abs(first), second = std::abs(second);
        return first > 2 * second ? ifFirst : second > 2 * first ? ifSecond : 0;
    };
    return choose(to.left - from.left, to.right - from.right, WMSZ_LEFT, WMSZ_RIGHT) +
           choose(to.top - from.top, to.bottom - from.bottom, WMSZ_TOP, WMSZ_BOTTOM);
}

// A window manager changes the state of a window before its size, and does both in its own time. A state other than the
// program's therefore counts once the size has changed too, or doesn't for long.
bool AwaitsSize(Window& window, WPARAM state, SIZE size) {
    constexpr Uint64 longestWait = 1000;  // in milliseconds
    const bool mayWait = HasScreen() && state != SIZE_MINIMIZED && window.state != SIZE_MINIMIZED;
    if (!mayWait || state == window.state || size != window.seenSize) {
        window.stateWaitsSince.reset();
        return false;
    }
    if (!window.stateWaitsSince) window.stateWaitsSince = window.lookedAt;
    return window.lookedAt < *window.stateWaitsSince + longestWait;
}

bool IsPointerIn(SDL_Window* native) {
    const POINT pointer = PointerIn(native);
    const SIZE size = SizeOf(RealPlace(native));
    return pointer.x >= 0 && pointer.y >= 0 && pointer.x < size.cx && pointer.y < size.cy;
}

// In milliseconds: how late the last step of a drag may come, and how long a drag may rest.
constexpr Uint64 latestStep = 300, longestRest = 1000;

// Whether the player drags an edge just now. Under Wayland a button on the frame can't be seen. Then the drag may go on
// until the pointer is back in the window, or until the manager doesn't keep the shape that it was asked for.
bool IsDragged(Window& window) {
    if (!window.drag) return false;
    EdgeDrag& drag = *window.drag;
    const Uint64 now = SDL_GetTicks64();
    if (SDL_GetGlobalMouseState(nullptr, nullptr)) {
        drag.lastSign = now;
        drag.showsButton = true;
    }
    if (now < drag.lastSign + latestStep) return true;
    // Until then it seems to stand still.
    const bool isBack = PointerOnDesktop(window.native) != drag.pointer && IsPointerIn(window.native);
    if (drag.showsButton || isBack) return false;
    const SIZE size = window.seenSize, wanted = SizeOf(window.Client());
    constexpr LONG rounding = 2;
    const bool isKept = std::abs(size.cx - wanted.cx) <= rounding && std::abs(size.cy - wanted.cy) <= rounding;
    return isKept || now < drag.lastSign + longestRest;
}

// Many window managers put the frame's corner where the client area was to lie, and one that is late with the frame
// puts the client area as far off the other way. SDL knows the frame's size only afterwards. Either way, the client
// area then moves to its place, or as near as keeps the title bar within the player's reach.
void SettleInFrame(Window& window, const RECT& real) {
    constexpr Uint64 longestSettling = 2000;  // in milliseconds
    if (window.lookedAt >= window.settlesUntil) return;
    int top = 0, left = 0;
    if (SDL_GetWindowBordersSize(window.native, &top, &left, nullptr, nullptr) != 0 || top == 0) return;
    window.settlesUntil = std::min(window.settlesUntil, window.lookedAt + longestSettling);

    const POINT asked = window.askedCorner, present = {real.left, real.top};
    const SDL_Point onDisplay = {asked.x, asked.y};
    SDL_Rect free;
    if (SDL_GetDisplayUsableBounds(SDL_GetPointDisplayIndex(&onDisplay), &free) != 0) return;
    const POINT off = {present.x - asked.x, present.y - asked.y};
    if (off != POINT{} && off != POINT{left, top} && off != POINT{-left, -top}) return;  // the manager's own choice
    const POINT corner = {std::max<LONG>(asked.x, free.x), std::max<LONG>(asked.y, free.y + top)};
    if (corner == present) return;
    SDL_SetWindowPosition(window.native, corner.x, corner.y);
    // For a manager that doesn't heed it, SDL has waited a tenth of a second. Once is enough.
    const RECT now = RealPlace(window.native);
    if (POINT{now.left, now.top} == present) window.settlesUntil = 0;
}

}  // namespace

RECT Window::Client() const {
    const Margins frame = FrameOf(style, menu);
    return {outer.left + frame.left, outer.top + frame.top, outer.right - frame.right, outer.bottom - frame.bottom};
}

POINT OnScreen(const Window& window, POINT position) {
    const RECT client = window.Client();
    const SDL_Rect picture = PictureOf(window);
    return {client.left + Scale(position.x - picture.x, SizeOf(client).cx, picture.w),
            client.top + Scale(position.y - picture.y, SizeOf(client).cy, picture.h)};
}

POINT InRealWindow(const Window& window, POINT onScreen) {
    const RECT client = window.Client();
    const SDL_Rect picture = PictureOf(window);
    return {picture.x + Scale(int64_t{onScreen.x} - client.left, picture.w, SizeOf(client).cx),
            picture.y + Scale(int64_t{onScreen.y} - client.top, picture.h, SizeOf(client).cy)};
}

void Arrange(Window& window) {
    SDL_Window* native = window.native;
    // While an edge is dragged, some window managers heed no wish for another size, and others add it to the drag, so
    // that the window would grow without end. FollowPlace comes back when the edge is let go.
    if (IsLost(native) || IsDragged(window)) return;
    constexpr Uint32 frameless = SDL_WINDOW_BORDERLESS | SDL_WINDOW_HIDDEN | SDL_WINDOW_FULLSCREEN;
    const bool wasBare = SDL_GetWindowFlags(native) & frameless;
    const Monitor* covered = CoveredMonitor(window);
    const RECT wanted = covered ? covered->area : window.Client(), present = BelievedPlace(native);
    // On the way back from full screen too, or the window would show a corner of the large picture for a while.
    ShowNewSizeBlack(native, covered || IsFullScreen(window));
    const SIZE size = SizeOf(wanted);
    const auto resize = [&] { SDL_SetWindowSize(native, std::max(size.cx, 1), std::max(size.cy, 1)); };
    if (IsFullScreen(window)) {
        if (covered && wanted.left == present.left && wanted.top == present.top) return;
        if (!covered) resize();  // so that it doesn't ask for the monitor's size on its way
        SetFullScreen(native, 0);
        // The desktop has put it back. Moved to where it is already, by the frame that it had in full screen, it would
        // jump by the height of its title bar, and GNOME would go on showing it there.
        SDL_PumpEvents();
        const RECT real = RealPlace(native);
        window.corner = {real.left, real.top};
    }
    // A desktop that knows of full screen hides the frame and keeps the window's size by itself, and gives both back.
    // GNOME shows a window wrongly whose frame or size the program changes as well.
    const bool isKept = covered && KnowsFullScreen(native);
    if (!isKept) {
        SDL_SetWindowBordered(native, static_cast<SDL_bool>(window.Has(WS_CAPTION)));
        SDL_SetWindowResizable(native, static_cast<SDL_bool>(window.Has(WS_THICKFRAME) || window.Has(WS_MAXIMIZEBOX)));
        // In full screen the desktop keeps it on top as long as it has the focus, and not longer.
        SDL_SetWindowAlwaysOnTop(native,
                                 static_cast<SDL_bool>(!covered && (window.extendedStyle & WS_EX_TOPMOST) != 0));
        // Where a maximised window lies is for the desktop to say.
        if (window.state == SIZE_MAXIMIZED) return;
        if (size != SizeOf(RealPlace(native)) || size != SizeOf(BelievedPlace(native))) resize();
    }
    // A window that the desktop is moving just now must not be sent back to where it was last seen.
    const POINT corner = window.askedCorner = {wanted.left, wanted.top};
    if (wasBare && window.Has(WS_CAPTION)) window.settlesUntil = UINT64_MAX;
    const bool isThere = isKept && NearestMonitor(RealPlace(native)) == covered;
    if (std::exchange(window.corner, corner) != corner && !isThere) SDL_SetWindowPosition(native, corner.x, corner.y);
    if (covered) SetFullScreen(native, SDL_WINDOW_FULLSCREEN_DESKTOP);
}

void TellPlace(HWND window) {
    const RECT client = window->Client();
    const Place place = {{client.left, client.top}, SizeOf(client), window->state};
    const Place told = std::exchange(window->toldPlace, place);
    for (const HWND child : ChildrenOf(window)) {
        const SIZE size = SizeOf(child->outer);
        child->outer = {client.left, client.top, client.left + size.cx, client.top + size.cy};
    }
    if (place.size != told.size && window->region) CutHoles(*window);
    if (place.corner != told.corner) Send(window, WM_MOVE, 0, MAKELPARAM(place.corner.x, place.corner.y));
    if (place.size != told.size || place.state != told.state) {
        Send(window, WM_SIZE, place.state, MAKELPARAM(place.size.cx, place.size.cy));
    }
}

// The program may correct a size that the player drags. It is told the edge of the whole drag, because a single step
// from a corrected size may lead another way.
static void TakePlace(HWND window, RECT place, bool mayBeDragged) {
    const bool isFirstStep = !IsDragged(*window) || window->lookedAt >= window->drag->lastSign + latestStep;
    const RECT start = isFirstStep ? window->outer : window->drag->start;
    const SIZE shape = SizeOf(window->Client());
    const WPARAM edge = mayBeDragged ? DraggedEdge(start, place) : 0;
    window->outer = place;
    if (!edge) return;
    if (HasScreen()) {
        if (isFirstStep) {
            const bool showsButton = SDL_GetGlobalMouseState(nullptr, nullptr) != 0;
            window->drag = EdgeDrag{start, PointerOnDesktop(window->native), showsButton};
        }
        window->drag->lastSign = window->lookedAt;
    }
    Send(window, WM_SIZING, edge, reinterpret_cast<LPARAM>(&place));
    if (!IsAlive(window) || std::exchange(window->outer, place) == place) return;
    const bool isUnseen = isFirstStep && window->drag && !window->drag->showsButton;
    if (isUnseen && HaveSameShape(shape, SizeOf(window->Client()))) KeepShape(window->native, shape.cx, shape.cy);
    Arrange(*window);
}

void FollowPlace(HWND window) {
    constexpr Uint64 betweenLooks = 100;  // in milliseconds; not all that the desktop does comes as an event
    if (!IsOwn(window)) return;
    const bool hasNews = std::exchange(window->hasNews, false);
    const Uint64 now = SDL_GetTicks64();
    if (!hasNews && (!HasScreen() || now < window->lookedAt + betweenLooks)) return;
    window->lookedAt = now;
    // A screen locker or a menu of the desktop swallows the release of a key when it takes the keyboard.
    if (IsNoKeyDown(window->native)) ReleaseKeys();
    if (IsLost(window->native)) {
        PostMessageW(window, WM_CLOSE, 0, 0);  // nobody sees the program any more
        return;
    }

    // In this order, so that a new size never comes with the state before it.
    const RECT real = RealPlace(window->native);
    const KeptState state = AskManager(window->native).value_or(KeptState{window->eventState});
    const SIZE size = SizeOf(real);
    if (AwaitsSize(*window, state.kind, size)) return;
    // A size that the desktop keeps although the program asked for another is no news.
    const bool resized = std::exchange(window->seenSize, size) != size && size != SizeOf(window->Client());
    const bool changed = std::exchange(window->state, state.kind) != state.kind;
    if (state.kind == SIZE_MINIMIZED || IsFullScreen(*window)) return TellPlace(window);

    SettleInFrame(*window, real);
    if (CorrectBelief(window->native, real)) window->needsPaint = true;
    const POINT corner = {real.left, real.top};
    const bool moved = std::exchange(window->corner, corner) != corner;
    RECT place = WithFrame(real, window->style, window->menu);
    if (!resized && !changed && state.kind != SIZE_MAXIMIZED) {
        place = moved ? MovedTo(window->outer, place.left, place.top) : window->outer;
    }
    TakePlace(window, place, resized && !changed && state.kind == SIZE_RESTORED && !state.stretched);
    if (IsAlive(window)) TellPlace(window);
    if (IsAlive(window) && window->drag && !IsDragged(*window)) {
        if (!window->drag->showsButton) KeepShape(window->native, 0, 0);
        window->drag.reset();
        Arrange(*window);
    }
}

BOOL SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags) {
    if (!IsOwn(window)) return false;
    const RECT before = window->outer;
    const SIZE size = flags & SWP_NOSIZE ? SizeOf(before) : SIZE{std::max(width, 0), std::max(height, 0)};
    const POINT corner = flags & SWP_NOMOVE ? POINT{before.left, before.top} : POINT{x, y};
    window->outer = {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
    if (!(flags & SWP_NOZORDER)) {
        if (after == HWND_TOPMOST) window->extendedStyle |= WS_EX_TOPMOST;
        if (after == HWND_NOTOPMOST) window->extendedStyle &= ~WS_EX_TOPMOST;
    }
    Arrange(*window);
    TellPlace(window);
    return true;
}

BOOL MoveWindow(HWND window, int x, int y, int width, int height, BOOL) {
    return SetWindowPos(window, nullptr, x, y, width, height, SWP_NOZORDER);
}

BOOL GetWindowRect(HWND window, RECT* outer) {
    if (!IsAlive(window)) return false;
    *outer = window->outer;
    return true;
}

BOOL GetClientRect(HWND window, RECT* client) {
    if (!IsAlive(window) || MustFail("GetClientRect")) return false;
    const SIZE size = SizeOf(window->Client());
    *client = {0, 0, size.cx, size.cy};
    return true;
}

BOOL ClientToScreen(HWND window, POINT* point) {
    if (!IsAlive(window)) return false;
    const RECT client = window->Client();
    *point = {client.left + point->x, client.top + point->y};
    return true;
}

BOOL AdjustWindowRectEx(RECT* clientToOuter, DWORD style, BOOL menu, DWORD) {
    *clientToOuter = WithFrame(*clientToOuter, style, menu);
    return true;
}

static const Export exports[] = {
    {"AdjustWindowRectEx", AdjustWindowRectEx}, {"ClientToScreen", ClientToScreen}, {"GetClientRect", GetClientRect},
    {"GetWindowRect", GetWindowRect},           {"MoveWindow", MoveWindow},         {"SetWindowPos", SetWindowPos},
};
extern const ExportTable windowPlaceExports{"user32.dll", exports};

}  // namespace win
