#include <algorithm>

#include "QzRect.h"
#include "QzToolbar.h"
#include "QzWindowState.h"

// How large the window shows the screen, and where in it.
namespace qz {

namespace {

// Pixels along a side of the picture.
constexpr int smallest = 16, largest = 32767;

int Scaled(int size, double scale) { return static_cast<int>(std::min<double>(size * scale, largest)); }

SIZE GetUnscaledPictureSize() {
    constexpr SIZE doubledLowResolution = {640, 480};
    return screenSettings.emulatesLowResolution ? doubledLowResolution : GetScreenSizeSetting();
}

// What a maximised window has for the picture, in its client area.
RECT GetMaximizedRoom() {
    const RECT& client = GetClientArea().maximizedOnScreen;
    return {0, GetToolbarWindowHeight(), Width(client), Height(client)};
}

// The frame keeps the picture's proportions while an edge is dragged, and the size gives the scale.
SIZE ProportionalSize(win::WPARAM edge, SIZE proposed, SIZE room) {
    const SIZE screen = GetUnscaledPictureSize();
    SIZE size = {std::min(proposed.cx, room.cx), std::min(proposed.cy, room.cy)};
    const bool fromSide = edge == win::WMSZ_LEFT || edge == win::WMSZ_RIGHT;
    const bool fromTopOrBottom = edge == win::WMSZ_TOP || edge == win::WMSZ_BOTTOM;
    const double scaleX = static_cast<double>(size.cx) / screen.cx, scaleY = static_cast<double>(size.cy) / screen.cy;
    double scale = scaleY;
    if (fromSide || (!fromTopOrBottom && scaleX > scaleY)) {
        scale = scaleX;
        size.cy = size.cx * screen.cy / screen.cx;
    } else {
        size.cx = size.cy * screen.cx / screen.cy;
    }
    if (size.cx < smallest || size.cy < smallest) {
        size = screen.cx > screen.cy ? SIZE{smallest * screen.cx / screen.cy, smallest}
                                     : SIZE{smallest, smallest * screen.cy / screen.cx};
        scale = static_cast<double>(size.cx) / screen.cx;
    }
    StoreWindowScale(scale, scale);
    return size;
}

// Where a pixel of the screen begins in the picture of it; never outside. Rounds up, so that the way back meets the
// same pixel.
int ToPicture(int position, int screen, int picture) {
    return static_cast<int>((int64_t{std::clamp(position, 0, screen)} * picture + screen - 1) / screen);
}

}  // namespace

SIZE GetWindowBaseSize() {
    if (windowSettings.windowed) return GetUnscaledPictureSize();
    ChooseFullScreenDisplayMode();
    return {fullScreenSettings.mode.width, fullScreenSettings.mode.height};
}

SIZE GetScaledWindowSize() {
    const SIZE screen = GetUnscaledPictureSize();
    double x, y;
    GetWindowScale(&x, &y);
    return {Scaled(screen.cx, x), Scaled(screen.cy, y)};
}

double GetWindowScale(double* x, double* y) {
    double scaleX = windowSettings.scaleX, scaleY = windowSettings.scaleY;
    if (IsFittedFullScreen()) {
        scaleX = scaleY = 1;
    } else if (GetClientArea().maximized && windowSettings.scalesWithWindow) {
        const RECT area = GetMaximizedRoom();
        const SIZE screen = GetUnscaledPictureSize();
        const double scale = std::min((Width(area) - 1) / static_cast<double>(screen.cx),
                                      (Height(area) - 1) / static_cast<double>(screen.cy));
        scaleX = scaleY = scale > 0 ? scale : 1;
    }
    if (x) *x = scaleX;
    if (y) *y = scaleY;
    return scaleX;
}

double GetLargestWindowScale() {
    ForgetDisplays();  // the desktop may have changed its resolution
    const RECT& room = GetTargetDisplay().free;
    const RECT frame = AddFrame({0, 0}, GetFrameStyle(true));
    const SIZE screen = GetUnscaledPictureSize();
    return std::min((Width(room) - Width(frame)) / static_cast<double>(screen.cx),
                    (Height(room) - Height(frame)) / static_cast<double>(screen.cy));
}

void HandleSizingMessage(win::WPARAM edge, RECT& outer) {
    if (IsFittedFullScreen()) return;
    RECT window, client;
    WinApi().GetWindowRect(mainWindow.handle, &window);
    if (!WinApi().GetClientRect(mainWindow.handle, &client)) return;
    const int bar = windowSettings.scalesWithWindow ? GetToolbarWindowHeight() : 0;
    const SIZE frame = {Width(window) - client.right, Height(window) - client.bottom + bar};
    const SIZE proposed = {Width(outer) - frame.cx, Height(outer) - frame.cy};

    SIZE size;
    if (windowSettings.scalesWithWindow) {
        const DisplayInfo& display = GetTargetDisplay();
        size = ProportionalSize(edge, proposed, {display.width - frame.cx, display.height - frame.cy});
    } else {
        const SIZE whole = GetScaledWindowSize();
        size = {std::clamp(proposed.cx, smallest, std::max(smallest, whole.cx)),
                std::clamp(proposed.cy, smallest, std::max(smallest, whole.cy))};
    }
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

bool IsPictureCentred() { return GetClientArea().maximized && windowSettings.scalesWithWindow; }

RECT GetPictureArea() {
    if (!windowSettings.windowed) return ComputeFullScreenViewRect();
    const SIZE size = GetScaledWindowSize();
    const RECT room = GetMaximizedRoom();
    const bool centred = IsPictureCentred();
    const int left = centred ? (Width(room) - size.cx) / 2 : 0;
    const int top = room.top + (centred ? (Height(room) - size.cy) / 2 : 0);
    return {left, top, left + size.cx, top + size.cy};
}

POINT ScreenToDrawCoordinates(POINT position) {
    const RECT picture = GetPictureArea(), &client = GetClientArea().onScreen;
    if (IsEmptyRect(picture)) return position;
    const SIZE screen = GetScreenSizeSetting();
    const int64_t x = position.x - client.left - picture.left, y = position.y - client.top - picture.top;
    return {static_cast<int>(x * screen.cx / Width(picture)), static_cast<int>(y * screen.cy / Height(picture))};
}

POINT DrawToScreenCoordinates(POINT position) {
    const RECT picture = GetPictureArea(), &client = GetClientArea().onScreen;
    const SIZE screen = GetScreenSizeSetting();
    return {client.left + picture.left + ToPicture(position.x, screen.cx, Width(picture)),
            client.top + picture.top + ToPicture(position.y, screen.cy, Height(picture))};
}

bool IsCursorInClientArea() {
    POINT cursor;
    WinApi().GetCursorPos(&cursor);
    RECT belowToolbar = GetClientArea().onScreen;
    belowToolbar.top += GetToolbarWindowHeight();
    return IsWithin(cursor, belowToolbar);
}

}  // namespace qz
