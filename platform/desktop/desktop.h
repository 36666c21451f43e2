#pragma once

#include <SDL.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "canvas.h"
#include "display.h"
#include "shared_name.h"
#include "user.h"

// What the files behind user.h, display.h and gdi.h know of each other.
namespace win {

// Monitors

struct Monitor {
    std::u16string name;
    RECT area;  // on the real desktop
    RECT workArea;
    int dpi = 96;
    DEVMODEW ownMode;
    std::vector<DEVMODEW> modes;
    std::optional<DEVMODEW> chosenMode;  // by ChangeDisplaySettings

    const DEVMODEW& Mode() const { return chosenMode ? *chosenMode : ownMode; }
    RECT ModeArea() const;  // where its pixels lie for the callers of this layer
};

// The primary monitor comes first. Empty when there is no desktop.
const std::vector<std::unique_ptr<Monitor>>& Monitors();
Monitor* MonitorByName(const char16_t* name);  // the primary one for no name
Monitor* NearestMonitor(const RECT& area);     // null without monitors
bool IsKnownMonitor(HMONITOR monitor);
void LookForMonitors();  // after the desktop changed

// Returns at the next beat of a steady clock that runs at the monitor's refresh rate, or at 60 without a monitor.
void WaitForBlank(const Monitor* monitor);
uint64_t CountBlanksWaitedFor();

// Windows

struct Icon {};  // a cursor too

struct WindowClass {
    std::u16string name;
    WNDPROC procedure = nullptr;
    HICON icon = nullptr;
    HCURSOR cursor = nullptr;
};

// What WM_MOVE and WM_SIZE report.
struct Place {
    POINT corner;
    SIZE size;
    WPARAM state = SIZE_RESTORED;
};

// The player drags an edge of a window.
struct EdgeDrag {
    RECT start;           // the window's place before it
    POINT pointer;        // at the first step
    bool showsButton;     // the mouse's; under Wayland it can't be seen on the frame
    Uint64 lastSign = 0;  // in SDL's ticks
};

struct Window {
    WindowClass* windowClass = nullptr;
    std::u16string className;
    DWORD style = 0, extendedStyle = 0;
    RECT outer;
    WPARAM state = SIZE_RESTORED;
    Place toldPlace;
    bool active = true;
    bool needsPaint = false;
    bool takesTouch = false, takesFiles = false;
    bool ending = false;

    HWND parent = nullptr;  // a child has no real window
    HMENU menu = nullptr;
    std::optional<std::vector<RECT>> region;  // its visible parts, from the corner of its frame
    std::vector<RECT> clearParts;             // of its client area, while it is layered

    // What SDL's events said, until FollowPlace and FollowFocus pass it on.
    WPARAM eventState = SIZE_RESTORED;
    bool hasNews = false;
    bool focused = true;

    // Its client area on the real desktop. Where that keeps another size than the program asked for, the picture is
    // fitted into it.
    SIZE seenSize;                          // at the last look
    std::optional<POINT> corner;            // as it was last seen or asked for
    POINT askedCorner;                      // as it was last asked for
    Uint64 settlesUntil = 0;                // when its place in a new frame is final; UINT64_MAX: no frame yet
    Uint64 lookedAt = 0;                    // in SDL's ticks
    std::optional<Uint64> stateWaitsSince;  // a new state, for its size
    std::optional<EdgeDrag> drag;

    std::unique_ptr<SharedName> sharedName;
    SDL_Window* native = nullptr;  // null for a child, and for a window of another program
    std::unique_ptr<Canvas> canvas;

    ~Window();
    bool Has(DWORD styles) const { return (style & styles) == styles; }
    RECT Client() const;     // on the screen
    Canvas& ClientCanvas();  // the canvas, for the client area as it is now
};

// The program's windows belong to the thread that asked for the desktop first.
bool StartDesktop();  // false when there is none
bool IsDesktopThread();
bool HasScreen();  // false where the program runs without one

const std::vector<std::unique_ptr<Window>>& Windows();
bool IsAlive(HWND window);
bool IsOwn(HWND window);  // alive, and with a real window of this program
std::vector<HWND> ChildrenOf(HWND window);
LRESULT Send(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
void ForgetMessages(HWND window);

void Arrange(Window& window);   // puts it where its record and the monitors' modes say
void TellPlace(HWND window);    // sends WM_MOVE and WM_SIZE for what changed since the last ones
void FollowPlace(HWND window);  // takes over where the desktop put it
void CutHoles(Window& window);  // after its region, its clear parts or its size changed
void ShowIcon(const Window& window);

// Between a position in the real window and one on the screen, as the callers of this layer know that.
POINT OnScreen(const Window& window, POINT position);
POINT InRealWindow(const Window& window, POINT onScreen);

// Events

void TakeDesktopEvents();  // turns what happened on the desktop into messages
void TellDisplayChange();
HWND WindowById(Uint32 nativeId);

void TakeDrop(const SDL_DropEvent& event);
void TakeKey(const SDL_KeyboardEvent& event);
bool IsShortcut(const SDL_Event& event);  // a key that is pressed with Ctrl or Alt alone
void TakeMotion(const SDL_MouseMotionEvent& event);
void TakeButton(const SDL_MouseButtonEvent& event);
void TakeWheel(const SDL_MouseWheelEvent& event);
void TakeFinger(const SDL_TouchFingerEvent& event);

// Message boxes

// The text as a box shows it: SDL draws each line as long as it is, even beyond the screen.
std::u16string BreakLongLines(std::u16string_view text);

}  // namespace win
