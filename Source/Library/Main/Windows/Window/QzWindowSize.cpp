#include <algorithm>
#include <utility>

#include "QzLog.h"
#include "QzMenuBar.h"
#include "QzRect.h"
#include "QzToolbar.h"
#include "QzWindowState.h"

// The window's mode, frame, size and place.
namespace qz {

namespace {

struct WindowPlace {
    ClientArea area;
    RECT maximizedOuter, lastMaximizedOuter;
    bool placed = false;   // it has been centred once
    bool placing = false;  // the library itself moves it just now
};
WindowPlace place;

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
static_assert(std::size(styleRows) == windowStyleModes);
constexpr FrameStyle fullScreenStyle = {win::WS_POPUP, win::WS_EX_TOPMOST};

// The middle of the display, less what panels take, or a taskbar at one of its edges. `outer` lies around a client area
// at (0, 0); what is too large shows its upper left.
POINT CentredPosition(const DisplayInfo& display, const RECT& outer) {
    RECT room = display.free;
    if (const win::HWND taskbar = WinFindWindow(u"Shell_TrayWnd", nullptr)) {
        room = display.desktop;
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
    return {std::max(room.left + (Width(room) - Width(outer)) / 2, room.left + outer.left),
            std::max(room.top + (Height(room) - Height(outer)) / 2, room.top + outer.top)};
}

void SetFrameStyle(const FrameStyle& frame) {
    WinSetWindowLong(mainWindow.handle, win::GWL_EXSTYLE, static_cast<win::LONG>(frame.extended));
    WinSetWindowLong(mainWindow.handle, win::GWL_STYLE, static_cast<win::LONG>(frame.style));
}

// Size messages that come while `placing` is set tell of the library's own change, not of one by the desktop.
void Place(win::HWND order, POINT corner, SIZE size, win::UINT flags) {
    const bool wasPlacing = std::exchange(place.placing, true);
    WinApi().SetWindowPos(mainWindow.handle, order, corner.x, corner.y, size.cx, size.cy, flags);
    place.placing = wasPlacing;
}

SIZE GetFramedClientSize() {
    const SIZE picture = GetScaledWindowSize();
    return {picture.cx, picture.cy + (windowSettings.scalesWithWindow ? GetToolbarWindowHeight() : 0)};
}

void ApplyWindowedStyle(bool centre) {
    const DisplayInfo& display = GetTargetDisplay();
    AddLogTextUtf16(u"ウインドウスタイルをウインドウモード用に変更します... ");
    FrameStyle frame = GetFrameStyle(true);
    if (place.placed) frame.style |= win::WS_VISIBLE;
    // A style that stays maximised leaves the window's place to the desktop. Any other gives it its own scale back, by
    // which it is centred.
    const bool staysMaximized = place.area.maximized && frame.style & win::WS_MAXIMIZE;
    place.area.maximized = staysMaximized;
    const RECT& client = place.area.onScreen;
    const SIZE inside = windowSettings.scalesWithWindow ? GetFramedClientSize() : SIZE{Width(client), Height(client)};
    SetFrameStyle(frame);

    const RECT outer = AddFrame(inside, frame);
    const SIZE size = {Width(outer), Height(outer)};
    POINT corner = CentredPosition(display, outer);
    if (!centre) GetMainWindowPosition(&corner.x, &corner.y);
    Place(win::HWND_NOTOPMOST, windowSettings.position.value_or(corner), size,
          staysMaximized ? win::SWP_NOMOVE | win::SWP_NOSIZE : 0);
    ReadClientArea();
    SetCursorVisible(-1);
}

void ApplyFullScreenStyle() {
    AddLogTextUtf16(u"ウインドウスタイルをフルスクリーンモード用に変更します... ");
    SetFrameStyle(fullScreenStyle);
    WinApi().ShowWindow(mainWindow.handle, win::SW_SHOW);
    WinApi().UpdateWindow(mainWindow.handle);
    const RECT area = GetFullScreenWindowArea();
    Place(win::HWND_TOPMOST, {area.left, area.top}, {Width(area), Height(area)}, win::SWP_NOREDRAW);
    ReadClientArea();
    SetCursorVisible(0);
}

}  // namespace

void ResetWindowPlace() { place = {}; }
const ClientArea& GetClientArea() { return place.area; }

FrameStyle GetFrameStyle(bool windowed) {
    if (!windowed) return fullScreenStyle;
    FrameStyle frame = styleRows[windowSettings.styleMode].windowed;
    if (windowSettings.resizable) frame.style |= win::WS_THICKFRAME;
    return frame;
}

int GetShowCommand() { return styleRows[windowSettings.styleMode].showCommand; }

RECT AddFrame(SIZE client, const FrameStyle& frame) {
    RECT outer = {0, 0, client.cx, client.cy};
    WinApi().AdjustWindowRectEx(&outer, frame.style, menuBar.attached, frame.extended);
    return outer;
}

RECT GetFullScreenWindowArea() {
    const SIZE size = GetWindowBaseSize();
    const RECT& desktop = GetTargetDisplay().desktop;
    return {desktop.left, desktop.top, desktop.left + size.cx, desktop.top + size.cy};
}

void ReadClientArea() {
    RECT client;
    POINT corner;
    if (!WinApi().GetClientRect(mainWindow.handle, &client)) return;
    WinApi().ClientToScreen(mainWindow.handle, &corner);
    place.area.onScreen = {corner.x, corner.y, corner.x + client.right, corner.y + client.bottom};
}

int ChangeWindowMode(bool windowed) {
    AddLogTextUtf16(u"ChangeWindowMode実行 \n");
    if (windowed == windowSettings.windowed) return 0;
    StoreWindowModeFlag(windowed);
    AddLogTextUtf16(windowed ? u"ウインドウモードフラグが立てられました\n" : u"ウインドウモードフラグが倒されました\n");
    if (!mainWindow.handle) return 0;

    // A place asked for in the other mode is no place for this one.
    ForgetWindowPosition();
    ForgetDisplays();  // the desktop may have changed its resolution
    place.placed = true;
    place.area.changingMode = true;
    AttachMenuBar(windowed && !menuBar.hidden);
    ApplyWindowStyle();
    const int result = ChangeScreenMode({.force = true});
    place.area.changingMode = false;
    ReadClientArea();  // the desktop may have moved it meanwhile
    return result;
}

bool IsWindowedMode() { return windowSettings.windowed; }

int ApplyWindowStyle(bool centre) {
    if (!mainWindow.handle) return 0;
    if (windowSettings.windowed) {
        ApplyWindowedStyle(centre);
    } else {
        ApplyFullScreenStyle();
    }
    AddLogTextUtf16(u"完了\n");
    WinApi().SetActiveWindow(mainWindow.handle);
    ApplyDragAcceptFiles();
    return PostCursorMessage();
}

int OnWindowSized() {
    if (!mainWindow.handle || IsFittedFullScreen()) return 0;
    RECT outer, client;
    WinApi().GetWindowRect(mainWindow.handle, &outer);
    if (!WinApi().GetClientRect(mainWindow.handle, &client)) return 0;
    RECT& onScreen = place.area.onScreen;
    onScreen = {onScreen.left, onScreen.top, onScreen.left + client.right, onScreen.top + client.bottom};

    const DisplayInfo& display = GetTargetDisplay();
    SIZE target = windowSettings.windowed ? GetFramedClientSize() : SIZE{display.desktopWidth, display.desktopHeight};
    if (!windowSettings.scalesWithWindow) {
        target = {std::min(target.cx, client.right), std::min(target.cy, client.bottom)};
    }
    outer.right += target.cx - client.right;
    outer.bottom += target.cy - client.bottom;

    if (windowSettings.position) {
        const POINT corner = *windowSettings.position;
        outer = {corner.x, corner.y, corner.x + Width(outer), corner.y + Height(outer)};
        if (!IsLibraryStarting() && !screenSettings.changingMode) ForgetWindowPosition();
    } else if (place.area.maximized) {
        outer = place.lastMaximizedOuter = place.maximizedOuter;
    }
    // Sends the next size message only when the size differs, so this comes to an end.
    Place(nullptr, {outer.left, outer.top}, {Width(outer), Height(outer)}, win::SWP_NOZORDER);
    FitToolbar();

    if (!place.placed) {
        place.placed = true;
        ApplyWindowStyle();
    }
    return 0;
}

void HandleSizeMessage(win::WPARAM kind) {
    const bool maximizes = kind == win::SIZE_MAXIMIZED;
    const auto takeMaximizedPlace = [&](const RECT& outer) {
        ReadClientArea();
        place.area.maximizedOnScreen = place.area.onScreen;
        place.maximizedOuter = outer;
    };
    RECT outer;
    WinApi().GetWindowRect(mainWindow.handle, &outer);
    if (maximizes && place.area.maximized) {
        // A desktop may tell of the state first and of the size later, and it changes the size when its room changes.
        if (!place.placing) takeMaximizedPlace(outer);
    } else if (maximizes && !place.area.minimized) {
        // Moves the place by as much as the last maximised one differed from where the window was then put.
        const RECT& before = place.maximizedOuter;
        const int x = before.left - place.lastMaximizedOuter.left, y = before.top - place.lastMaximizedOuter.top;
        outer = {outer.left + x, outer.top + y, outer.right + x, outer.bottom + y};
        const int same = (outer.left == before.left) + (outer.top == before.top) + (outer.right == before.right) +
                         (outer.bottom == before.bottom);
        // With three edges where they were, it is the same place.
        if (same < 3) takeMaximizedPlace(outer);
    }
    place.area.maximized = maximizes;
    place.area.minimized = kind == win::SIZE_MINIMIZED;
    if (!place.area.minimized) OnWindowSized();
}

}  // namespace qz
