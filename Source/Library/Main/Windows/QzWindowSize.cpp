/*
 * Keeps the real window in step with the stored settings for mode, frame, scale and place. Setters
 * store a value in `windowSettings` or `windowState` and then restyle the window through
 * `ApplyWindowStyle`, which takes a windowed or a full-screen path. Size messages take another
 * route: `HandleSizeMessage` notes whether the window is maximised or minimised, and
 * `OnWindowSized` then moves it to the size that the settings allow. Both routes rely on
 * `windowState.area.onScreen`, the client area in screen coordinates, which the cursor functions
 * at the end read too. Moving the window can bring new size messages, so flags such as `placed`
 * and `applyingScale` are set before the calls they influence.
 */
#include <algorithm>
#include <cmath>
#include <tuple>

#include "QzLog.h"
#include "QzWindowState.h"

// The window's mode, frame, size and place.
namespace qz {

namespace {

// One row for each style mode, with the mode number as the index, so the order of the rows must
// stay as it is.
struct StyleRow {
    int showCommand;
    FrameStyle windowed;
};
constexpr StyleRow styleRows[] = {
    {win::SW_SHOW, {0x80CA0000, 0x100}},           // 0
    {win::SW_SHOW, {0x80080000, 0x100}},           // 1: without a caption, like 2 and 4
    {win::SW_SHOW, {0x80080000, 0x0}},             // 2
    {win::SW_SHOW, {0x80CA0000, 0x80}},            // 3: a tool window, like 4
    {win::SW_SHOW, {0x80080000, 0x80}},            // 4
    {win::SW_SHOW, {0x80C80000, 0x100}},           // 5: without a minimise box
    {win::SW_SHOW, {0x80CA0000, 0x100}},           // 6
    {win::SW_SHOW, {0x80CB0000, 0x100}},           // 7: with a maximise box
    {win::SW_SHOWMAXIMIZED, {0x81CB0000, 0x100}},  // 8: maximised from the start
    {win::SW_SHOW, {0x80CA0000, 0x100}},           // 9
    {win::SW_SHOW, {0x80CB0000, 0x100}},           // 10
    {win::SW_SHOW, {0x80C00000, 0x100}},           // 11: a caption only
};
// The whole full-screen frame: neither the style mode nor the resizable setting adds to it.
constexpr FrameStyle fullScreenStyle = {win::WS_POPUP, win::WS_EX_TOPMOST};

int Width(const RECT& rect) { return rect.right - rect.left; }
int Height(const RECT& rect) { return rect.bottom - rect.top; }

// Cuts the fraction off instead of rounding: 641 at a scale of 0.5 gives 320.
int Scaled(int size, double scale) { return static_cast<int>(size * scale); }

// Scales come from divisions, so they are compared with a tolerance. A display of 110 DPI gives
// 1.14583333..., and a caller's 1.1458333 still counts as the same.
bool SameScale(double a, double b) { return std::abs(a - b) < 1e-7; }

// At its own scale, or at the display's, the window may be as large as it is.
bool KeepsItsSize(const DisplayArea& display) {
    double scaleX, scaleY;
    GetWindowScale(&scaleX, &scaleY);
    const auto is = [&](double x, double y) { return SameScale(scaleX, x) && SameScale(scaleY, y); };
    // 96 DPI is the unscaled display, so 144 DPI stands for a scale of 1.5. Both axes must match
    // the same case.
    return is(1, 1) || is(display.dpiX / 96.0, display.dpiY / 96.0);
}

// The middle of the display, less what a taskbar at one of its edges takes.
POINT CentredPosition(const DisplayArea& display, SIZE size, POINT otherwise) {
    const int left = display.desktop.left, top = display.desktop.top;
    const int width = display.width, height = display.height;
    const POINT middle = {left + (width - size.cx) / 2, top + (height - size.cy) / 2};

    // Without a taskbar the plain middle of the display is the answer.
    const win::HWND taskbar = WinFindWindow(u"Shell_TrayWnd", nullptr);
    if (!taskbar) return middle;
    RECT bar;
    WinApi().GetWindowRect(taskbar, &bar);
    const int barWidth = Width(bar), barHeight = Height(bar);
    const bool fromLeft = bar.left <= 0, fromTop = bar.top <= 0;
    const bool toRight = bar.right >= width, toBottom = bar.bottom >= height;
    // A bar along one edge touches three sides of the display, and the side it misses tells where
    // it lies. With a display of 1920 x 1080, a bar 40 high at the bottom and a window 480 high,
    // the next line gives y = (1080 - 40 - 480) / 2 = 280 instead of 300. A bar that fits none of
    // the four cases leaves the caller's fallback.
    if (fromLeft && fromTop && toRight) return {middle.x, top + barHeight + (height - barHeight - size.cy) / 2};
    if (fromLeft && toRight && toBottom) return {middle.x, top + (height - barHeight - size.cy) / 2};
    if (fromLeft && fromTop && toBottom) return {left + barWidth + (width - barWidth - size.cx) / 2, middle.y};
    if (fromTop && toRight && toBottom) return {left + (width - barWidth - size.cx) / 2, middle.y};
    return otherwise;
}

void ApplyWindowedStyle(bool centre) {
    WindowState& state = windowState;
    AddLogTextUtf16(u"ウインドウスタイルをウインドウモード用に変更します... ");
    FrameStyle frame = GetFrameStyle(true);
    // The style is written as a whole, so a window that has already been placed must get its
    // visible bit again here or lose it.
    if (state.placed) frame.style |= win::WS_VISIBLE;
    WinSetWindowLong(state.window, win::GWL_EXSTYLE, static_cast<win::LONG>(frame.extended));
    WinSetWindowLong(state.window, win::GWL_STYLE, static_cast<win::LONG>(frame.style));

    const DisplayArea display = GetCurrentDisplayArea();
    RECT client;
    WinApi().GetClientRect(state.window, &client);
    // A window that scales gets its client size from the settings. Any other keeps the client size
    // it has now, read after the new frame was set.
    const SIZE clientSize = state.area.scalesWithWindow ? GetScaledWindowSize() : SIZE{client.right, client.bottom};

    // Grows the client rectangle by the frame. Left and top usually come out negative, as the
    // frame lies outside the client area, and serve as the fallback position.
    RECT outer = {0, 0, clientSize.cx, clientSize.cy};
    WinApi().AdjustWindowRectEx(&outer, frame.style, false, frame.extended);
    SIZE size = {Width(outer), Height(outer)};
    POINT position = {outer.left, outer.top};
    WinApi().GetWindowRect(state.window, &state.outer);
    // At a natural scale the present outer size is kept. That would be wrong while the scale or
    // the mode is being changed, because the outer rectangle still belongs to the old state then,
    // so both flags rule it out.
    if (KeepsItsSize(display) && !state.applyingScale && !state.area.changingMode) {
        size = {Width(state.outer), Height(state.outer)};
        position = {state.outer.left, state.outer.top};
        if (screenSettings.changingMode) {
            // Only the difference in client size is added, and the frame stays as it was: an outer
            // width of 656 becomes 816 when the screen goes from 640 to 800.
            size.cx += clientSize.cx - screenSettings.previousWidth;
            size.cy += clientSize.cy - screenSettings.previousHeight;
        }
    }
    position = centre ? CentredPosition(display, size, position) : POINT{state.outer.left, state.outer.top};
    // A position that was asked for wins over both centring and staying in place.
    if (windowSettings.position) position = *windowSettings.position;

    const auto place = [&](win::HWND after) {
        WinApi().SetWindowPos(state.window, after, position.x, position.y, size.cx, size.cy, 0);
    };
    // Two calls are needed. The first takes away the topmost state that full screen gives, which
    // `HWND_TOP` alone would leave; the second raises the window above the other ordinary ones.
    place(win::HWND_NOTOPMOST);
    place(win::HWND_TOP);

    // What is too large for the display shows its upper left.
    ReadClientArea();
    // How far the client area begins outside the display: with the display at 0 and the client
    // area at -40 the window moves 40 to the right. A requested position is left alone, even
    // outside.
    const int beyondLeft = std::max(display.desktop.left - state.area.onScreen.left, 0);
    const int beyondTop = std::max(display.desktop.top - state.area.onScreen.top, 0);
    if (!windowSettings.position && (beyondLeft || beyondTop)) {
        position = {position.x + beyondLeft, position.y + beyondTop};
        place(win::HWND_TOP);
        ReadClientArea();
    }
    SetCursorVisible(-1);
    AddLogTextUtf16(u"完了\n");
    WinApi().SetActiveWindow(state.window);
}

void ApplyFullScreenStyle() {
    WindowState& state = windowState;
    AddLogTextUtf16(u"ウインドウスタイルをフルスクリーンモード用に変更します... ");
    const FrameStyle frame = GetFrameStyle(false);
    WinSetWindowLong(state.window, win::GWL_EXSTYLE, static_cast<win::LONG>(frame.extended));
    WinSetWindowLong(state.window, win::GWL_STYLE, static_cast<win::LONG>(frame.style));

    // Must come before the placing below, since in this mode it sets `onScreen` to the display's
    // rectangle, which gives the window its corner.
    ReadClientArea();
    const SIZE size = GetWindowBaseSize();
    const RECT& display = state.area.onScreen;
    WinApi().ShowWindow(state.window, win::SW_SHOW);
    WinApi().UpdateWindow(state.window);
    WinApi().SetWindowPos(state.window, win::HWND_TOPMOST, display.left, display.top, size.cx, size.cy,
                          win::SWP_NOREDRAW);
    SetCursorVisible(0);
    AddLogTextUtf16(u"完了\n");
    WinApi().SetActiveWindow(state.window);
}

// Gives the frame what has changed. A display mode of the game's own keeps the window as it is.
int ReapplyFrame() {
    // Without a window the setting is merely stored and takes effect when a style is next applied.
    if (windowState.window && !IsFittedFullScreen()) ApplyWindowStyle(true);
    return 0;
}

}  // namespace

FrameStyle GetFrameStyle(bool windowed) {
    if (!windowed) return fullScreenStyle;
    // The index isn't checked here; `SelectWindowStyleMode` refuses numbers beyond the table
    // before it stores them.
    FrameStyle frame = styleRows[windowSettings.styleMode].windowed;
    if (windowSettings.resizable) frame.style |= win::WS_THICKFRAME;
    return frame;
}

int GetShowCommand() { return styleRows[windowSettings.styleMode].showCommand; }

DisplayArea GetCurrentDisplayArea() {
    const DisplayInfo* info = GetTargetDisplay();
    // With no target display known, the system's primary screen stands in, with its corner at the
    // origin and the same size for the mode and the desktop.
    if (!info) {
        const int width = WinApi().GetSystemMetrics(win::SM_CXSCREEN);
        const int height = WinApi().GetSystemMetrics(win::SM_CYSCREEN);
        return {{0, 0, width, height}, width, height, width, height};
    }
    DisplayArea area = {info->desktop, info->width, info->height, info->desktopWidth, info->desktopHeight};
    // A DPI of 0 means that it is unknown, and the value that `area` already has stays.
    if (info->dpiX) area.dpiX = info->dpiX;
    if (info->dpiY) area.dpiY = info->dpiY;
    return area;
}

SIZE GetWindowBaseSize() {
    if (windowSettings.windowed) return GetScreenSizeSetting();
    // Has to run before `fullScreenMode` is read. If it leaves no usable mode, with a width or
    // height of 0, the screen size setting is used instead.
    ChooseFullScreenDisplayMode();
    const DisplayMode& mode = screenSettings.fullScreenMode;
    return mode.width > 0 && mode.height > 0 ? SIZE{mode.width, mode.height} : GetScreenSizeSetting();
}

// The client size that the settings ask for: 640 x 480 at a scale of 1.5 gives 960 x 720.
SIZE GetScaledWindowSize() {
    const SIZE base = GetWindowBaseSize();
    double x, y;
    GetWindowScale(&x, &y);
    return {Scaled(base.cx, x), Scaled(base.cy, y)};
}

// Refreshes `onScreen`. In full screen it is worked out from the display and the fit mode without
// asking the window; in windowed mode the window itself is asked, and if that fails the former
// rectangle stays.
void ReadClientArea() {
    RECT& onScreen = windowState.area.onScreen;
    if (!windowSettings.windowed) {
        onScreen = GetCurrentDisplayArea().desktop;
        const FullScreenFit fit = GetFullScreenFitModeInUse();
        // With these two fits the area has the size of the chosen mode instead of the whole
        // desktop, still from the desktop's upper left corner.
        if (fit == FullScreenFit::Exact || fit == FullScreenFit::Largest) {
            const SIZE size = GetWindowBaseSize();
            onScreen.right = onScreen.left + size.cx;
            onScreen.bottom = onScreen.top + size.cy;
        }
        return;
    }
    RECT client;
    if (!WinApi().GetClientRect(windowState.window, &client)) return;
    POINT corner;
    WinApi().ClientToScreen(windowState.window, &corner);
    // A client rectangle begins at 0, 0, so its right and bottom are the width and height to add
    // to the corner.
    onScreen = {corner.x, corner.y, corner.x + client.right, corner.y + client.bottom};
}

int ChangeWindowMode(bool windowed) {
    AddLogTextUtf16(u"ChangeWindowMode実行 \n");
    if (windowed == windowSettings.windowed) return 0;
    // The flag changes before anything else, because the style, the base size and `ReadClientArea`
    // all read it. Before a window exists this is the whole change.
    windowSettings.windowed = windowed;
    AddLogTextUtf16(windowed ? u"ウインドウモードフラグが立てられました\n" : u"ウインドウモードフラグが倒されました\n");
    if (!windowState.window) return 0;

    // A place asked for in the other mode is no place for this one.
    windowSettings.position.reset();
    // Makes the windowed style carry the visible bit, and keeps the next size pass from centring
    // the window as if it were new.
    windowState.placed = true;
    // Keeps `ApplyWindowedStyle` from taking over the outer size of the full-screen window. It is
    // cleared only after the screen mode has changed too.
    windowState.area.changingMode = true;
    ApplyWindowStyle(true);
    const int result = ChangeScreenMode({.force = true});
    windowState.area.changingMode = false;
    return result;
}

bool IsWindowedMode() { return windowSettings.windowed; }

// Does nothing without a window. `centre` matters in windowed mode alone, as full screen always
// starts at the display's corner.
int ApplyWindowStyle(bool centre) {
    if (!windowState.window) return 0;
    if (windowSettings.windowed) {
        ApplyWindowedStyle(centre);
    } else {
        ApplyFullScreenStyle();
    }
    PostCursorMessage();
    return 0;
}

int OnWindowSized() {
    WindowState& state = windowState;
    if (!state.window || IsFittedFullScreen()) return 0;
    const DisplayArea display = GetCurrentDisplayArea();
    SIZE target = windowSettings.windowed ? GetScaledWindowSize() : SIZE{display.desktopWidth, display.desktopHeight};

    RECT outer, client;
    WinApi().GetWindowRect(state.window, &outer);
    if (!WinApi().GetClientRect(state.window, &client)) return 0;
    state.area.onScreen.right = state.area.onScreen.left + client.right;
    state.area.onScreen.bottom = state.area.onScreen.top + client.bottom;
    // A window that doesn't scale may be smaller than the picture but not larger: with a target of
    // 640, a client width of 500 stays and one of 700 goes back to 640.
    if (!state.area.scalesWithWindow) target = {std::min(target.cx, client.right), std::min(target.cy, client.bottom)};
    // The outer size less the client size is the frame, which is kept around the new client size:
    // 656 - 640 + 800 = 816.
    outer.right = outer.left + Width(outer) - client.right + target.cx;
    outer.bottom = outer.top + Height(outer) - client.bottom + target.cy;

    if (windowSettings.position) {
        const POINT corner = *windowSettings.position;
        outer = {corner.x, corner.y, corner.x + Width(outer), corner.y + Height(outer)};
        // A requested position serves once. During the start or a change of mode more passes
        // follow, and they still need it.
        if (!IsLibraryStarting() && !screenSettings.changingMode) windowSettings.position.reset();
    } else if (state.area.maximized) {
        // A maximised window goes where `HandleSizeMessage` recorded it. The copy lets that
        // function see later whether the record has changed since this pass.
        outer = state.lastMaximizedOuter = state.maximizedOuter;
    }
    // Sends the next size message only when the size differs, so this comes to an end.
    WinApi().MoveWindow(state.window, outer.left, outer.top, Width(outer), Height(outer), true);

    if (!state.placed) {
        // Set before the call, because `ApplyWindowedStyle` reads it for the visible bit, and
        // because a size pass that begins during the call would otherwise do the first placing
        // again.
        state.placed = true;
        ApplyWindowStyle(true);
    }
    return 0;
}

int SelectWindowStyleMode(unsigned mode) {
    // `mode` is unsigned, so a negative number from a caller turns into a huge one and is refused
    // here as well.
    if (mode >= std::size(styleRows)) return -1;
    windowSettings.styleMode = mode;
    ReapplyFrame();
    if (windowState.window) {
        // Windows keeps its old measure of the frame after a style is written, until
        // `SWP_FRAMECHANGED` asks for a new one. The other flags make it ignore the zeros for
        // place and size.
        WinApi().SetWindowPos(windowState.window, nullptr, 0, 0, 0, 0,
                              win::SWP_FRAMECHANGED | win::SWP_NOZORDER | win::SWP_NOMOVE | win::SWP_NOSIZE);
        WinApi().UpdateWindow(windowState.window);
    }
    return 0;
}

int SetWindowResizable(bool resizable, bool scaleWithWindow) {
    if (resizable == windowSettings.resizable && scaleWithWindow == windowState.area.scalesWithWindow) return 0;
    windowSettings.resizable = resizable;
    windowState.area.scalesWithWindow = scaleWithWindow;
    return ReapplyFrame();
}

int SetWindowScale(double x, double y) {
    // A height scale of 0 or less follows the width: (2, 0) means 2 for both. If the width isn't
    // positive either, both become 1.
    if (y <= 0) y = x;
    if (x == windowSettings.scaleX && y == windowSettings.scaleY) return 0;
    windowSettings.scaleX = x > 0 ? x : 1;
    windowSettings.scaleY = y > 0 ? y : 1;
    windowSettings.scaleChosen = true;
    // Without this flag, a scaling window going from 2 back to 1 would keep its doubled size,
    // since 1 is a scale at which `ApplyWindowedStyle` keeps the outer size.
    windowState.applyingScale = true;
    ReapplyFrame();
    windowState.applyingScale = false;
    return 0;
}

// The scale in use, which can differ from the stored one. Either pointer may be null; the result
// is the horizontal scale.
double GetWindowScale(double* x, double* y) {
    double scaleX = windowSettings.scaleX, scaleY = windowSettings.scaleY;
    if (IsFittedFullScreen()) {
        scaleX = scaleY = 1;
    } else if (windowState.area.maximized && windowState.area.scalesWithWindow) {
        const RECT& area = windowState.area.maximizedOnScreen;
        const SIZE screen = GetScreenSizeSetting();
        // The smaller ratio lets the whole picture fit. For 640 x 480 in an area of 1920 x 1017
        // the ratios are 1919 / 640 = 2.998 and 1016 / 480 = 2.117, so 2.117 is taken. An empty
        // area would give a negative scale and falls back to 1, as callers divide by the result.
        const double scale = std::min((Width(area) - 1) / static_cast<double>(screen.cx),
                                      (Height(area) - 1) / static_cast<double>(screen.cy));
        scaleX = scaleY = scale > 0 ? scale : 1;
    }
    if (x) *x = scaleX;
    if (y) *y = scaleY;
    return scaleX;
}

// Stores the position and lets a size pass carry it out. Without a window it stays stored for the
// first placing.
int RequestWindowPosition(int x, int y) {
    windowSettings.position = POINT{x, y};
    return OnWindowSized();
}

void HandleSizeMessage(win::WPARAM kind) {
    WindowState& state = windowState;
    WinApi().GetWindowRect(state.window, &state.outer);
    // Only the step into the maximised state records a rectangle; further messages while maximised
    // go straight to the size pass.
    if (kind == win::SIZE_MAXIMIZED && !state.area.maximized) {
        if (!state.area.minimized) {
            // The system tells where the window would go; what the last size pass made of it counts.
            RECT outer;
            WinApi().GetWindowRect(state.window, &outer);
            // `OnWindowSized` makes both rectangles equal, so the shift is 0 unless
            // `maximizedOuter` has changed since, as it can when a requested position takes the
            // other branch there.
            const int x = state.maximizedOuter.left - state.lastMaximizedOuter.left;
            const int y = state.maximizedOuter.top - state.lastMaximizedOuter.top;
            outer = {outer.left + x, outer.top + y, outer.right + x, outer.bottom + y};
            const RECT& before = state.maximizedOuter;
            const int same = (outer.left == before.left) + (outer.top == before.top) + (outer.right == before.right) +
                             (outer.bottom == before.bottom);
            // Three equal edges count as the same place, and the record is kept: {-8, -8, 1928,
            // 1040} after {-8, -8, 1928, 1048} changes nothing.
            if (same < 3) {
                // The client area must be read afresh before it is copied, since `GetWindowScale`
                // derives the maximised scale from the copy.
                ReadClientArea();
                state.area.maximizedOnScreen = state.area.onScreen;
                state.maximizedOuter = outer;
            }
        }
        state.area.maximized = true;
    } else if (kind != win::SIZE_MAXIMIZED) {
        // Minimising clears this as well. On the way back to maximised the branch above runs with
        // `minimized` still set, so the recorded rectangle survives.
        state.area.maximized = false;
    }
    // Has to follow the branches above, which need the former value. A minimised window gets no
    // size pass, so its empty client area never reaches the settings.
    state.area.minimized = kind == win::SIZE_MINIMIZED;
    if (!state.area.minimized) OnWindowSized();
}

namespace {

// The frame keeps the picture's proportions while an edge is dragged, and the size gives the scale.
SIZE ProportionalSize(win::WPARAM edge, SIZE proposed, SIZE frame, const DisplayArea& display) {
    const SIZE screen = GetScreenSizeSetting();
    // The largest client size whose frame still fits the display.
    const SIZE room = {display.width - frame.cx, display.height - frame.cy};
    SIZE size = {std::min(proposed.cx, room.cx), std::min(proposed.cy, room.cy)};
    const bool fromSide = edge == win::WMSZ_LEFT || edge == win::WMSZ_RIGHT;
    const bool fromTopOrBottom = edge == win::WMSZ_TOP || edge == win::WMSZ_BOTTOM;
    // A side sets the width, the top or bottom sets the height, and at a corner the larger ratio
    // leads. For a 640 x 480 screen, a corner dragged to 800 x 480 compares 1.25 with 1, so the
    // width leads and the height becomes 800 * 480 / 640 = 600.
    const bool widthLeads = fromSide || (!fromTopOrBottom && static_cast<double>(size.cx) / screen.cx >
                                                                 static_cast<double>(size.cy) / screen.cy);
    double scale;
    if (widthLeads) {
        scale = static_cast<double>(size.cx) / screen.cx;
        size.cy = size.cx * screen.cy / screen.cx;
    } else {
        scale = static_cast<double>(size.cy) / screen.cy;
        size.cx = size.cy * screen.cx / screen.cy;
    }
    constexpr int smallest = 16;
    // The shorter side stops at 16 and the other follows: 640 x 480 gives 21 x 16, and the scale
    // is worked out again from that width.
    if (size.cx < smallest || size.cy < smallest) {
        size = screen.cx > screen.cy ? SIZE{smallest * screen.cx / screen.cy, smallest}
                                     : SIZE{smallest, smallest * screen.cy / screen.cx};
        scale = static_cast<double>(size.cx) / screen.cx;
    }
    // Stored during the drag, because the size pass that follows takes its target from these
    // settings and would otherwise bring back the old size.
    windowSettings.scaleX = windowSettings.scaleY = scale;
    windowSettings.scaleChosen = true;
    return size;
}

}  // namespace

// Corrects the proposed outer rectangle in place. The frame is taken off, the client size is
// limited, and the frame is added again.
void HandleSizingMessage(win::WPARAM edge, RECT& outer) {
    if (IsFittedFullScreen()) return;
    RECT window, client;
    WinApi().GetWindowRect(windowState.window, &window);
    if (!WinApi().GetClientRect(windowState.window, &client)) return;
    const SIZE frame = {Width(window) - client.right, Height(window) - client.bottom};
    const SIZE proposed = {Width(outer) - frame.cx, Height(outer) - frame.cy};

    SIZE size;
    if (windowState.area.scalesWithWindow) {
        size = ProportionalSize(edge, proposed, frame, GetCurrentDisplayArea());
    } else {
        const SIZE screen = GetScreenSizeSetting();
        // The inner `max` keeps the upper limit from falling below 16; `std::clamp` is undefined
        // when its limits are reversed.
        size = {std::clamp(proposed.cx, 16, std::max(16, Scaled(screen.cx, windowSettings.scaleX))),
                std::clamp(proposed.cy, 16, std::max(16, Scaled(screen.cy, windowSettings.scaleY)))};
    }
    // The edge under the mouse gives way and the opposite one stays. Dragging the left edge with
    // the right at 1000, a width of 640 and a frame of 16 puts the left at 344.
    const bool leftMoves = edge == win::WMSZ_LEFT || edge == win::WMSZ_TOPLEFT || edge == win::WMSZ_BOTTOMLEFT;
    const bool topMoves = edge == win::WMSZ_TOP || edge == win::WMSZ_TOPLEFT || edge == win::WMSZ_TOPRIGHT;
    if (leftMoves) {
        outer.left = outer.right - size.cx - frame.cx;
    } else {
        outer.right = outer.left + size.cx + frame.cx;
    }
    if (topMoves) {
        outer.top = outer.bottom - size.cy - frame.cy;
    } else {
        outer.bottom = outer.top + size.cy + frame.cy;
    }
}

int ScreenToDrawCoordinates(int x, int y, int* drawX, int* drawY) {
    int resultX = x, resultY = y;
    if (windowSettings.windowed) {
        double scaleX, scaleY;
        GetWindowScale(&scaleX, &scaleY);
        const ClientArea& area = windowState.area;
        x -= area.onScreen.left;
        y -= area.onScreen.top;
        if (area.maximized && area.scalesWithWindow) {
            // A maximised picture is centred, so the margin comes off first. An area 1920 wide
            // with 640 at a scale of 2.1167 holds a picture 1354 wide, which leaves (1920 - 1354)
            // / 2 = 283.
            const SIZE screen = GetScreenSizeSetting();
            x -= (Width(area.maximizedOnScreen) - Scaled(screen.cx, scaleX)) / 2;
            y -= (Height(area.maximizedOnScreen) - Scaled(screen.cy, scaleY)) / 2;
        }
        // The scale is divided out last, since the offsets above are in screen pixels: 300 at a
        // scale of 1.5 is 200.
        resultX = static_cast<int>(x / scaleX);
        resultY = static_cast<int>(y / scaleY);
    } else {
        WindowToScreenPos(x, y, &resultX, &resultY);
    }
    if (drawX) *drawX = resultX;
    if (drawY) *drawY = resultY;
    return 0;
}

bool IsCursorInClientArea() {
    POINT cursor;
    WinApi().GetCursorPos(&cursor);
    const RECT& area = windowState.area.onScreen;
    // Right and bottom lie outside the area: with a left of 0 and a width of 640, 639 is inside
    // and 640 isn't. The answer is as recent as the last update of `onScreen`.
    return area.left <= cursor.x && cursor.x < area.right && area.top <= cursor.y && cursor.y < area.bottom;
}

}  // namespace qz
