#include <algorithm>

#include "desktop.h"
#include "failures.h"
#include "modules.h"

// Fingers on a touch screen, as the reports that WM_TOUCH carries.
namespace win {

// Ends with its message.
struct TouchReport {
    std::vector<TOUCHINPUT> points;
};

void TakeFinger(const SDL_TouchFingerEvent& event) {
    const HWND window = WindowById(event.windowID);
    if (!window || !window->takesTouch) return;
    int width, height;
    SDL_GetWindowSize(window->native, &width, &height);
    TouchReport report;
    const auto add = [&](SDL_FingerID finger, float x, float y, DWORD flags) {
        const POINT onScreen = OnScreen(*window, {static_cast<int>(x * width), static_cast<int>(y * height)});
        report.points.push_back({.x = onScreen.x * 100,
                                 .y = onScreen.y * 100,
                                 .dwID = static_cast<DWORD>(finger),
                                 .dwFlags = flags,
                                 .dwTime = event.timestamp});
    };
    add(event.fingerId, event.x, event.y,
        event.type == SDL_FINGERDOWN ? TOUCHEVENTF_DOWN
        : event.type == SDL_FINGERUP ? TOUCHEVENTF_UP
                                     : TOUCHEVENTF_MOVE);
    // The fingers that rest meanwhile are part of the report too.
    for (int i = 0; i < SDL_GetNumTouchFingers(event.touchId); ++i) {
        const SDL_Finger* finger = SDL_GetTouchFinger(event.touchId, i);
        if (finger && finger->id != event.fingerId) add(finger->id, finger->x, finger->y, TOUCHEVENTF_MOVE);
    }
    Send(window, WM_TOUCH, report.points.size(), reinterpret_cast<LPARAM>(&report));
}

BOOL RegisterTouchWindow(HWND window, DWORD) {
    if (!IsOwn(window)) return false;
    return window->takesTouch = true;
}

BOOL GetTouchInputInfo(HTOUCHINPUT report, UINT count, TOUCHINPUT* points, int) {
    if (MustFail("GetTouchInputInfo") || count > report->points.size()) return false;
    std::copy_n(report->points.begin(), count, points);
    return true;
}

BOOL CloseTouchInputHandle(HTOUCHINPUT) { return true; }

static const Export exports[] = {
    {"CloseTouchInputHandle", CloseTouchInputHandle},
    {"GetTouchInputInfo", GetTouchInputInfo},
    {"RegisterTouchWindow", RegisterTouchWindow},
};
extern const ExportTable touchExports{"user32.dll", exports};

}  // namespace win
