#include <algorithm>

#include "desktop.h"
#include "pads.h"
#include "presses.h"
#include "typing.h"

// From what happens on the desktop to messages.
namespace win {

namespace {

std::vector<HWND> OwnWindows() {
    std::vector<HWND> own;
    for (const auto& window : Windows()) {
        if (window->native) own.push_back(window.get());
    }
    return own;
}

void SendToAll(UINT message, WPARAM wParam, LPARAM lParam = 0) {
    for (const HWND window : OwnWindows()) Send(window, message, wParam, lParam);
}

void TakeWindowEvent(const SDL_WindowEvent& event) {
    const HWND window = WindowById(event.windowID);
    if (!window) return;
    window->hasNews = true;
    switch (event.event) {
        case SDL_WINDOWEVENT_CLOSE:
            PostMessageW(window, WM_CLOSE, 0, 0);
            break;
        case SDL_WINDOWEVENT_EXPOSED:
            window->needsPaint = true;
            break;
        case SDL_WINDOWEVENT_FOCUS_GAINED:
        case SDL_WINDOWEVENT_FOCUS_LOST:
            window->focused = event.event == SDL_WINDOWEVENT_FOCUS_GAINED;
            if (window->focused) {
                ForgetWheelTurns();
                ForgetAllTaps();
            } else {
                ReleaseAllPresses();
            }
            break;
        case SDL_WINDOWEVENT_MINIMIZED:
            window->eventState = SIZE_MINIMIZED;
            break;
        case SDL_WINDOWEVENT_MAXIMIZED:
            window->eventState = SIZE_MAXIMIZED;
            break;
        case SDL_WINDOWEVENT_RESTORED:
            window->eventState = SIZE_RESTORED;
            break;
        default:
            break;
    }
}

void Take(const SDL_Event& event) {
    switch (event.type) {
        case SDL_QUIT:
            for (const HWND window : OwnWindows()) PostMessageW(window, WM_CLOSE, 0, 0);
            break;
        case SDL_WINDOWEVENT:
            TakeWindowEvent(event.window);
            break;
        case SDL_DISPLAYEVENT:
            LookForMonitors();
            TellDisplayChange();
            break;
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            TakeKey(event.key);
            break;
        case SDL_TEXTINPUT:
            TakeText(WindowById(event.text.windowID), event.text.text);
            break;
        case SDL_TEXTEDITING:
            TakeComposition(WindowById(event.edit.windowID), event.edit.text, event.edit.start, event.edit.length);
            break;
        case SDL_TEXTEDITING_EXT:
            TakeComposition(WindowById(event.editExt.windowID), event.editExt.text, event.editExt.start,
                            event.editExt.length);
            SDL_free(event.editExt.text);
            break;
        case SDL_MOUSEMOTION:
            TakeMotion(event.motion);
            break;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP:
            TakeButton(event.button);
            break;
        case SDL_MOUSEWHEEL:
            TakeWheel(event.wheel);
            break;
        case SDL_FINGERDOWN:
        case SDL_FINGERUP:
        case SDL_FINGERMOTION:
            TakeFinger(event.tfinger);
            break;
        case SDL_DROPFILE:
        case SDL_DROPTEXT:
        case SDL_DROPCOMPLETE:
            TakeDrop(event.drop);
            break;
        case SDL_JOYDEVICEADDED:
        case SDL_JOYDEVICEREMOVED:
            if (LookForPads()) SendToAll(WM_DEVICECHANGE, DBT_DEVNODES_CHANGED);
            break;
        default:
            NotePadTap(event);
            break;
    }
}

void FollowFocus() {
    const auto own = OwnWindows();
    const bool wasActive = std::ranges::any_of(own, &Window::active);
    const bool isActive = std::ranges::any_of(own, &Window::focused);
    if (isActive && !wasActive) SendToAll(WM_ACTIVATEAPP, true);
    for (const HWND window : own) {
        if (!IsOwn(window) || window->active == window->focused) continue;
        window->active = window->focused;
        const bool minimized = window->state == SIZE_MINIMIZED;
        Send(window, WM_ACTIVATE, MAKELPARAM(window->active ? WA_ACTIVE : WA_INACTIVE, minimized));
    }
    if (!isActive && wasActive) SendToAll(WM_ACTIVATEAPP, false);
}

}  // namespace

HWND WindowById(Uint32 id) {
    const SDL_Window* native = SDL_GetWindowFromID(id);
    const auto found = std::ranges::find_if(Windows(), [&](const auto& each) { return each->native == native; });
    return native && found != Windows().end() ? found->get() : nullptr;
}

void TakeDesktopEvents() {
    ForgetSeenTaps();
    SDL_Event event;
    for (bool followsShortcut = false; SDL_PollEvent(&event); followsShortcut = IsShortcut(event)) {
        // With Alt, and on layouts without Latin letters, the letter of a shortcut comes as text too.
        if (!followsShortcut || event.type != SDL_TEXTINPUT) Take(event);
    }
    // Only where things ended up counts: on the way there, windows lose and regain the focus and pass through sizes.
    for (const HWND window : OwnWindows()) FollowPlace(window);
    FollowFocus();
}

void TellDisplayChange() {
    if (Monitors().empty()) return;
    const DEVMODEW& mode = Monitors().front()->Mode();
    SendToAll(WM_DISPLAYCHANGE, mode.dmBitsPerPel,
              MAKELPARAM(static_cast<int>(mode.dmPelsWidth), static_cast<int>(mode.dmPelsHeight)));
}

}  // namespace win
