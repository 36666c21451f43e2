#include <algorithm>

#include "QzLog.h"
#include "QzRect.h"
#include "QzWindowState.h"

// The window's mode, frame, size and place.
namespace qz {

namespace {

struct StyleRow {
    int showCommand;
    FrameStyle windowed;
};
constexpr win::DWORD bare = win::WS_POPUP | win::WS_SYSMENU, titled = bare | win::WS_CAPTION,
                     usual = titled | win::WS_MINIMIZEBOX, growing = usual | win::WS_MAXIMIZEBOX;
constexpr win::DWORD edge = win::WS_EX_WINDOWEDGE, tool = win::WS_EX_TOOLWINDOW;
constexpr StyleRow styleRows[] = {
    {win::SW_SHOW, {usual, edge}},                                // 0
    {win::SW_SHOW, {bare, edge}},                                 // 1
    {win::SW_SHOW, {bare, 0}},                                    // 2
    {win::SW_SHOW, {usual, tool}},                                // 3
    {win::SW_SHOW, {bare, tool}},                                 // 4
    {win::SW_SHOW, {titled, edge}},                               // 5
    {win::SW_SHOW, {usual, edge}},                                // 6
    {win::SW_SHOW, {growing, edge}},                              // 7
    {win::SW_SHOWMAXIMIZED, {growing | win::WS_MAXIMIZE, edge}},  // 8
    {win::SW_SHOW, {usual, edge}},                                // 9
    {win::SW_SHOW, {growing, edge}},                              // 10
    {win::SW_SHOW, {win::WS_POPUP | win::WS_CAPTION, edge}},      // 11
};
constexpr FrameStyle fullScreenStyle = {win::WS_POPUP, win::WS_EX_TOPMOST};

// The middle of the display, less what a taskbar at one of its edges takes.
POINT CentredPosition(const DisplayInfo& display, SIZE size) {
    RECT room = display.desktop;
    if (const win::HWND taskbar = WinFindWindow(u"Shell_TrayWnd", nullptr)) {
        RECT bar;
        WinApi().GetWindowRect(taskbar, &bar);
        const bool fromLeft = bar.left <= 0, fromTop = bar.top <= 0;
        const bool toRight = bar.right >= display.width, toBottom = bar.bottom >= display.height;
        if (fromLeft && fromTop && toRight) {
            room.top += Height(bar);
        } else if (fromLeft && toRight && toBottom) {
            room.bottom -= Height(bar);
        } else if (fromLeft && fromTop && toBottom) {
            room.left += Width(bar);
        } else if (fromTop && toRight && toBottom) {
            room.right -= Width(bar);
        }
    }
    return {room.left + (Width(room) - size.cx) / 2, room.top + (Height(room) - size.cy) / 2};
}

void SetFrameStyle(const FrameStyle& frame) {
    WinSetWindowLong(windowState.window, win::GWL_EXSTYLE, static_cast<win::LONG>(frame.extended));
    WinSetWindowLong(windowState.window, win::GWL_STYLE, static_cast<win::LONG>(frame.style));
}

void ApplyWindowedStyle() {
    const WindowState& state = windowState;
    const DisplayInfo& display = GetTargetDisplay();
    AddLogTextUtf16(u"ウインドウスタイルをウインドウモード用に変更します... ");
    const RECT& client = state.area.onScreen;
    const SIZE picture = windowSettings.scalesWithWindow ? GetScaledWindowSize() : SIZE{Width(client), Height(client)};
    FrameStyle frame = GetFrameStyle(true);
    if (state.placed) frame.style |= win::WS_VISIBLE;
    SetFrameStyle(frame);

    const RECT outer = AddFrame(picture, frame);
    const SIZE size = {Width(outer), Height(outer)};
    POINT corner = CentredPosition(display, size);
    // What is too large for the display shows its upper left.
    corner = {std::max(corner.x, display.desktop.left + outer.left),
              std::max(corner.y, display.desktop.top + outer.top)};
    corner = windowSettings.position.value_or(corner);
    WinApi().SetWindowPos(state.window, win::HWND_NOTOPMOST, corner.x, corner.y, size.cx, size.cy, 0);
    ReadClientArea();
    SetCursorVisible(-1);
}

void ApplyFullScreenStyle() {
    const WindowState& state = windowState;
    AddLogTextUtf16(u"ウインドウスタイルをフルスクリーンモード用に変更します... ");
    SetFrameStyle(fullScreenStyle);
    WinApi().ShowWindow(state.window, win::SW_SHOW);
    WinApi().UpdateWindow(state.window);
    const RECT area = GetFullScreenWindowArea();
    WinApi().SetWindowPos(state.window, win::HWND_TOPMOST, area.left, area.top, Width(area), Height(area),
                          win::SWP_NOREDRAW);
    ReadClientArea();
    SetCursorVisible(0);
}

// Gives the frame what has changed. A display mode of the game's own keeps the window as it is.
int ReapplyFrame() { return IsFittedFullScreen() ? 0 : ApplyWindowStyle(); }

}  // namespace

FrameStyle GetFrameStyle(bool windowed) {
    if (!windowed) return fullScreenStyle;
    FrameStyle frame = styleRows[windowSettings.styleMode].windowed;
    if (windowSettings.resizable) frame.style |= win::WS_THICKFRAME;
    return frame;
}

int GetShowCommand() { return styleRows[windowSettings.styleMode].showCommand; }

RECT AddFrame(SIZE client, const FrameStyle& frame) {
    RECT outer = {0, 0, client.cx, client.cy};
    WinApi().AdjustWindowRectEx(&outer, frame.style, false, frame.extended);
    return outer;
}

RECT GetFullScreenWindowArea() {
    ChooseFullScreenDisplayMode();
    const DisplayMode& mode = fullScreenSettings.mode;
    const RECT& desktop = GetTargetDisplay().desktop;
    return {desktop.left, desktop.top, desktop.left + mode.width, desktop.top + mode.height};
}

void ReadClientArea() {
    RECT client;
    POINT corner;
    if (!WinApi().GetClientRect(windowState.window, &client)) return;
    WinApi().ClientToScreen(windowState.window, &corner);
    windowState.area.onScreen = {corner.x, corner.y, corner.x + client.right, corner.y + client.bottom};
}

int ChangeWindowMode(bool windowed) {
    AddLogTextUtf16(u"ChangeWindowMode実行 \n");
    if (windowed == windowSettings.windowed) return 0;
    windowSettings.windowed = windowed;
    AddLogTextUtf16(windowed ? u"ウインドウモードフラグが立てられました\n" : u"ウインドウモードフラグが倒されました\n");
    if (!windowState.window) return 0;

    // A place asked for in the other mode is no place for this one.
    windowSettings.position.reset();
    windowState.placed = true;
    windowState.area.changingMode = true;
    ApplyWindowStyle();
    const int result = ChangeScreenMode({.force = true});
    windowState.area.changingMode = false;
    return result;
}

bool IsWindowedMode() { return windowSettings.windowed; }

int ApplyWindowStyle() {
    if (!windowState.window) return 0;
    if (windowSettings.windowed) {
        ApplyWindowedStyle();
    } else {
        ApplyFullScreenStyle();
    }
    AddLogTextUtf16(u"完了\n");
    WinApi().SetActiveWindow(windowState.window);
    return PostCursorMessage();
}

int OnWindowSized() {
    WindowState& state = windowState;
    if (!state.window || IsFittedFullScreen()) return 0;
    RECT outer, client;
    WinApi().GetWindowRect(state.window, &outer);
    if (!WinApi().GetClientRect(state.window, &client)) return 0;
    RECT& onScreen = state.area.onScreen;
    onScreen = {onScreen.left, onScreen.top, onScreen.left + client.right, onScreen.top + client.bottom};

    const DisplayInfo& display = GetTargetDisplay();
    SIZE target = windowSettings.windowed ? GetScaledWindowSize() : SIZE{display.desktopWidth, display.desktopHeight};
    if (!windowSettings.scalesWithWindow)
        target = {std::min(target.cx, client.right), std::min(target.cy, client.bottom)};
    outer.right += target.cx - client.right;
    outer.bottom += target.cy - client.bottom;

    if (windowSettings.position) {
        const POINT corner = *windowSettings.position;
        outer = {corner.x, corner.y, corner.x + Width(outer), corner.y + Height(outer)};
        if (!IsLibraryStarting() && !screenSettings.changingMode) windowSettings.position.reset();
    } else if (state.area.maximized) {
        outer = state.lastMaximizedOuter = state.maximizedOuter;
    }
    // Sends the next size message only when the size differs, so this comes to an end.
    WinApi().MoveWindow(state.window, outer.left, outer.top, Width(outer), Height(outer), true);

    if (!state.placed) {
        state.placed = true;
        ApplyWindowStyle();
    }
    return 0;
}

int SelectWindowStyleMode(unsigned mode) {
    if (mode >= std::size(styleRows)) return -1;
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
    if (x == windowSettings.scaleX && y == windowSettings.scaleY) return 0;
    windowSettings.scaleX = x > 0 ? x : 1;
    windowSettings.scaleY = y > 0 ? y : 1;
    windowSettings.scaleChosen = true;
    return ReapplyFrame();
}

int RequestWindowPosition(int x, int y) {
    windowSettings.position = POINT{x, y};
    return OnWindowSized();
}

void HandleSizeMessage(win::WPARAM kind) {
    WindowState& state = windowState;
    const bool maximizes = kind == win::SIZE_MAXIMIZED;
    if (maximizes && !state.area.maximized && !state.area.minimized) {
        // The system tells where the window would go; what the last size pass made of it counts.
        RECT outer;
        WinApi().GetWindowRect(state.window, &outer);
        const RECT& before = state.maximizedOuter;
        const int x = before.left - state.lastMaximizedOuter.left, y = before.top - state.lastMaximizedOuter.top;
        outer = {outer.left + x, outer.top + y, outer.right + x, outer.bottom + y};
        const int same = (outer.left == before.left) + (outer.top == before.top) + (outer.right == before.right) +
                         (outer.bottom == before.bottom);
        if (same < 3) {
            ReadClientArea();
            state.area.maximizedOnScreen = state.area.onScreen;
            state.maximizedOuter = outer;
        }
    }
    state.area.maximized = maximizes;
    state.area.minimized = kind == win::SIZE_MINIMIZED;
    if (!state.area.minimized) OnWindowSized();
}

}  // namespace qz
