#include "QzChar.h"
#include "QzInputClients.h"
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
    if (mainWindow.handle) WinSetWindowText(mainWindow.handle, windowSettings.caption->c_str());
    return 0;
}

win::HICON LoadWindowIcon() {
    constexpr int systemIcon = 0x7F00;
    const int id = windowSettings.icon ? windowSettings.icon : systemIcon;
    return WinLoadIcon(WinGetModuleHandle(nullptr), win::MAKEINTRESOURCEW(id));
}

int SetWindowIconResource(int id) {
    windowSettings.icon = id;
    if (mainWindow.handle) {
        WinSetClassLong(mainWindow.handle, win::GCL_HICON, reinterpret_cast<win::LPARAM>(LoadWindowIcon()));
    }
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

int SetShortcutKeys(win::HACCEL table) {
    windowSettings.shortcuts = table;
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
bool IsWindowCloseRequested() { return mainWindow.closeRequested; }
bool IsClosingForDisplayChange() { return mainWindow.closePosted; }
win::HWND GetMainWindowHandle() { return mainWindow.handle; }
win::HWND GetOutputWindowHandle() { return mainWindow.handle; }
bool IsMainWindowDestroyed() { return mainWindow.destroyed; }

int GetMainWindowPosition(int* x, int* y) {
    RECT outer;
    WinApi().GetWindowRect(mainWindow.handle, &outer);
    if (x) *x = outer.left;
    if (y) *y = outer.top;
    return 0;
}

}  // namespace qz
