#pragma once

#include <SDL.h>

#include <functional>
#include <iomanip>
#include <ostream>
#include <vector>

#include "testing.h"
#include "user.h"

// A window on the dummy desktop, and what its procedure heard.
namespace win {

struct Message {
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    bool operator==(const Message&) const = default;
};

inline void PrintTo(const Message& message, std::ostream* out) {
    *out << std::hex << message.message << "(" << message.wParam << ", " << message.lParam << ")";
}

inline std::vector<Message> heard;
inline std::function<void(UINT message, WPARAM wParam, LPARAM lParam)> reaction;

// Handles messages until there are none.
inline void Pump() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

constexpr DWORD framed = WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME;

inline HWND MakeWindow(DWORD style = framed, RECT client = {100, 100, 740, 580}) {
    WNDCLASSEXW windowClass;
    windowClass.lpszClassName = u"Test";
    windowClass.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        heard.push_back({message, wParam, lParam});
        if (reaction) reaction(message, wParam, lParam);
        return DefWindowProcW(window, message, wParam, lParam);
    };
    RegisterClassExW(&windowClass);
    AdjustWindowRectEx(&client, style, false, 0);
    const HWND window = CreateWindowExW(0, u"Test", u"Test", style, client.left, client.top, client.right - client.left,
                                        client.bottom - client.top, nullptr, nullptr, nullptr, nullptr);
    ShowWindow(window, SW_SHOW);
    Pump();
    heard.clear();
    return window;
}

// An event for the window as the desktop would send it; `fill` sets what the kind of event needs.
template <class Fill>
void PushEvent(HWND window, Uint32 type, Fill fill) {
    SDL_Event event = {};
    event.type = type;
    event.window.windowID = SDL_GetWindowID(testing::NativeWindow(window));
    fill(event);
    SDL_PushEvent(&event);
}

}  // namespace win
