#include <algorithm>
#include <optional>
#include <utility>

#include "desktop.h"
#include "modules.h"
#include "presses.h"
#include "real_place.h"

// The mouse cursor: its place, its limits and whether it shows.
namespace win {

namespace {

Icon arrow;
HCURSOR cursor = &arrow;
int displayCount = 0;

// Where the mouse was put or seen last, on a desktop that can't tell.
std::optional<POINT> placed;

void ApplyCursor() {
    if (StartDesktop()) SDL_ShowCursor(displayCount >= 0 && cursor ? SDL_ENABLE : SDL_DISABLE);
}

// The cursor's place counts from this window, so that it meets the picture wherever the desktop has put that.
const Window* WindowOfCursor() {
    for (const auto& window : Windows()) {
        if (window->native && window->active) return window.get();
    }
    const auto any = std::ranges::find_if(Windows(), [](const auto& window) { return window->native; });
    return any == Windows().end() ? nullptr : any->get();
}

POINT ToRealDesktop(POINT position) {
    const Window* window = WindowOfCursor();
    if (!window) return position;
    const POINT inWindow = InRealWindow(*window, position);
    const RECT real = RealPlace(window->native);
    return {real.left + inWindow.x, real.top + inWindow.y};
}

void Post(Uint32 windowId, int x, int y, UINT message) {
    const HWND window = WindowById(windowId);
    if (!window) return;
    const POINT onScreen = OnScreen(*window, {x, y});
    if (placed || !HasScreen()) placed = onScreen;
    const LRESULT hit = Send(window, WM_NCHITTEST, 0, MAKELPARAM(onScreen.x, onScreen.y));
    const LPARAM why = MAKELPARAM(static_cast<int>(hit), static_cast<int>(message));
    Send(window, WM_SETCURSOR, reinterpret_cast<WPARAM>(window), why);
    if (!IsOwn(window)) return;
    const RECT client = window->Client();
    HWND receiver = window;
    for (const HWND child : ChildrenOf(window)) {
        if (onScreen.y < child->outer.bottom) receiver = child;  // children lie along the top
    }
    PostMessageW(receiver, message, 0, MAKELPARAM(onScreen.x - client.left, onScreen.y - client.top));
}

}  // namespace

void TakeMotion(const SDL_MouseMotionEvent& event) {
    // The last of many moves says it all.
    if (!SDL_HasEvent(SDL_MOUSEMOTION)) Post(event.windowID, event.x, event.y, WM_MOUSEMOVE);
}

void TakeButton(const SDL_MouseButtonEvent& event) {
    NoteMouseButton(event.button, event.state == SDL_PRESSED);
    const auto message = [&](UINT down, UINT up) { return event.state == SDL_PRESSED ? down : up; };
    switch (event.button) {
        case SDL_BUTTON_LEFT:
            return Post(event.windowID, event.x, event.y, message(WM_LBUTTONDOWN, WM_LBUTTONUP));
        case SDL_BUTTON_RIGHT:
            return Post(event.windowID, event.x, event.y, message(WM_RBUTTONDOWN, WM_RBUTTONUP));
        case SDL_BUTTON_MIDDLE:
            return Post(event.windowID, event.x, event.y, message(WM_MBUTTONDOWN, WM_MBUTTONUP));
        default:
            return;
    }
}

void TakeWheel(const SDL_MouseWheelEvent& event) {
    const HWND window = WindowById(event.windowID);
    if (!window) return;
    constexpr int notch = 120;
    NoteWheel(event.y * notch);
    const POINT onScreen = OnScreen(*window, {event.mouseX, event.mouseY});
    const LPARAM where = MAKELPARAM(onScreen.x, onScreen.y);
    if (event.y) PostMessageW(window, WM_MOUSEWHEEL, MAKELPARAM(0, event.y * notch), where);
    if (event.x) PostMessageW(window, WM_MOUSEHWHEEL, MAKELPARAM(0, event.x * notch), where);
}

BOOL GetCursorPos(POINT* position) {
    const Window* window = WindowOfCursor();
    if (placed) {
        *position = *placed;
    } else if (window) {
        *position = OnScreen(*window, PointerIn(window->native));
    } else {
        *position = {};
        if (StartDesktop()) SDL_GetGlobalMouseState(&position->x, &position->y);
    }
    return true;
}

BOOL SetCursorPos(int x, int y) {
    const POINT real = ToRealDesktop({x, y});
    const bool moved = StartDesktop() && SDL_WarpMouseGlobal(real.x, real.y) == 0;
    placed = moved ? std::nullopt : std::optional(POINT{x, y});
    return true;
}

BOOL ClipCursor(const RECT* area) {
    for (const auto& window : Windows()) {
        if (!window->native) continue;
        if (!area) {
            SDL_SetWindowMouseRect(window->native, nullptr);
            continue;
        }
        const POINT corner = InRealWindow(*window, {area->left, area->top});
        const POINT end = InRealWindow(*window, {area->right, area->bottom});
        const SDL_Rect inWindow = {corner.x, corner.y, end.x - corner.x, end.y - corner.y};
        SDL_SetWindowMouseRect(window->native, &inWindow);
    }
    return true;
}

HCURSOR SetCursor(HCURSOR wanted) {
    const HCURSOR before = std::exchange(cursor, wanted);
    if (wanted != before) ApplyCursor();
    return before;
}

int ShowCursor(BOOL show) {
    const bool wasShown = displayCount >= 0;
    displayCount += show ? 1 : -1;
    if ((displayCount >= 0) != wasShown) ApplyCursor();
    return displayCount;
}

HCURSOR LoadCursorW(HMODULE, const char16_t* name) { return name == IDC_ARROW ? &arrow : nullptr; }

static const Export exports[] = {
    {"ClipCursor", ClipCursor}, {"GetCursorPos", GetCursorPos}, {"LoadCursorW", LoadCursorW},
    {"SetCursor", SetCursor},   {"SetCursorPos", SetCursorPos}, {"ShowCursor", ShowCursor},
};
extern const ExportTable mouseExports{"user32.dll", exports};

}  // namespace win
