#include "QzChar.h"
#include "QzInputClients.h"
#include "QzSystemState.h"
#include "QzWindowState.h"

// What the program chooses for its window, and what it may ask about it.
namespace qz {

WindowSettings windowSettings;

namespace {

// Gives the frame what has changed. A display mode of the game's own keeps the window as it is.
int ReapplyFrame() { return IsFittedFullScreen() ? 0 : ApplyWindowStyle(); }

}  // namespace

void StoreWindowModeFlag(bool windowed) { windowSettings.windowed = windowed; }

void StoreWindowScale(double x, double y) {
    windowSettings.scaleX = x;
    windowSettings.scaleY = y;
    windowSettings.scaleChosen = true;
}

void ForgetWindowPosition() { windowSettings.position.reset(); }

int SelectWindowStyleMode(unsigned mode) {
    if (mode >= windowStyleModes) return -1;
    windowSettings.styleMode = mode;
    return ReapplyFrame();
}

int SetWindowResizable(bool resizable, bool scaleWithWindow) {
    if (resizable == windowSettings.resizable && scaleWithWindow == windowSettings.scalesWithWindow) return 0;
    windowSettings.resizable = resizable;
    windowSettings.scalesWithWindow = scaleWithWindow;
    return ReapplyFrame();
}

int SetWindowScale(double x, double y) {
    if (y <= 0) y = x;
    if (windowSettings.scaleChosen && x == windowSettings.scaleX && y == windowSettings.scaleY) return 0;
    StoreWindowScale(x > 0 ? x : 1, y > 0 ? y : 1);
    return ReapplyFrame();
}

int RequestWindowPosition(int x, int y) {
    windowSettings.position = POINT{x, y};
    return OnWindowSized();
}

// A class can't do without a name, so an empty caption gives it none.
void SetDefaultWindowClassName() {
    if (windowSettings.className.empty()) windowSettings.className = windowSettings.caption.value_or(u"");
    if (windowSettings.className.empty()) windowSettings.className = u"Q123987Z";
}

void SetDefaultWindowCaption() {
    if (!windowSettings.caption) windowSettings.caption = u"QzLib";
}

int SetMainWindowCaption(const char* text) {
    constexpr size_t longestCaption = 255;
    windowSettings.caption = NarrowToWide(text).substr(0, longestCaption);
    if (windowState.window) WinSetWindowText(windowState.window, windowSettings.caption->c_str());
    return 0;
}

win::HICON LoadWindowIcon() {
    constexpr int systemIcon = 0x7F00;
    const int id = windowSettings.icon ? windowSettings.icon : systemIcon;
    return WinLoadIcon(WinGetModuleHandle(nullptr), win::MAKEINTRESOURCEW(id));
}

int SetWindowIconResource(int id) {
    windowSettings.icon = id;
    if (windowState.window) {
        WinSetClassLong(windowState.window, win::GCL_HICON, reinterpret_cast<win::LPARAM>(LoadWindowIcon()));
    }
    return 0;
}

int SetCursorVisible(int visible) {
    WindowState& state = windowState;
    if (visible != -1) {
        state.cursorWanted = visible == 1;
        if (state.cursorWanted == state.cursorShown) return 0;
    }
    state.cursorShown = state.cursorWanted;
    ApplyCursorRule();
    return PostCursorMessage();
}

bool GetCursorVisibleFlag() { return windowState.cursorWanted; }

// A hidden cursor shows again where it leaves the picture, over the frame of the window.
void ApplyCursorRule() {
    if (!windowState.cursorShown && (!windowSettings.windowed || IsCursorInClientArea())) {
        WinApi().SetCursor(nullptr);
        while (WinApi().ShowCursor(false) >= 0) {
        }
    } else {
        while (WinApi().ShowCursor(true) < 0) {
        }
    }
}

int PostCursorMessage() {
    if (!windowState.window) return 0;
    WinPostMessage(windowState.window, win::WM_SETCURSOR, reinterpret_cast<win::WPARAM>(windowState.window), 0);
    return 0;
}

int SetRunInBackgroundFlag(bool run) {
    windowSettings.runInBackground = run;
    return 0;
}

bool GetRunInBackgroundFlag() { return windowSettings.runInBackground; }

int SetWindowMessageHook(WindowMessageHook hook) {
    windowSettings.hook = hook;
    return 0;
}

int SetModelessDialogHandle(win::HWND dialog) {
    windowSettings.dialog = dialog;
    return 0;
}

int EnableDesktopComposition(bool enable) {
    static bool enabled = true;
    if (enable == enabled) return 0;
    if (WinApi().DwmEnableComposition) WinApi().DwmEnableComposition(enable);
    enabled = enable;
    return 0;
}

WindowLayering GetWindowLayering() { return windowSettings.layering; }
bool IsWindowActive() { return windowState.active; }
bool IsWindowCloseRequested() { return windowState.closeRequested; }
bool IsClosingForDisplayChange() { return windowState.closePosted; }
win::HWND GetMainWindowHandle() { return windowState.window; }
win::HWND GetOutputWindowHandle() { return windowState.window; }
bool IsMainWindowDestroyed() { return windowState.destroyed; }
const ClientArea& GetClientArea() { return windowState.area; }
MouseWheel& GetWindowMouseWheel() { return windowState.wheel; }

int GetMainWindowPosition(int* x, int* y) {
    RECT outer;
    WinApi().GetWindowRect(windowState.window, &outer);
    if (x) *x = outer.left;
    if (y) *y = outer.top;
    return 0;
}

bool NeedsInactiveWait() {
    const WindowState& state = windowState;
    if (presentState.presenting || state.handlingActivation) return false;
    if (state.active && !state.area.minimized) return false;
    return !windowSettings.runInBackground;
}

int WaitWhileInactive() {
    while (NeedsInactiveWait()) {
        if (IsEndRequested() || !windowState.window || PumpWindowMessagesUnlocked() != 0) return -1;
    }
    return 0;
}

}  // namespace qz
