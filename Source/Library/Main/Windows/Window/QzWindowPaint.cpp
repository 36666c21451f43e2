#include "QzInactiveImage.h"
#include "QzRect.h"
#include "QzToolbar.h"
#include "QzWindowShape.h"
#include "QzWindowState.h"

// What the window shows when the system asks for it again.
namespace qz {

namespace {

// Parts of a window are uncovered one after the other, so they are shown together, no oftener than this.
constexpr int partRepaintMilliseconds = 64;

std::optional<int> repaintWaitsSince;  // when a part was uncovered, in milliseconds

constexpr int marginFramesAfterPaint = 3;  // a device may have that many buffers to go through
int marginFramesLeft = 0;

void FillBackground(win::HDC context, const RECT& area) {
    const ColorRGBA& color = drawState.background;
    win::HBRUSH brush = WinApi().CreateSolidBrush(win::RGB(color.red, color.green, color.blue));
    WinApi().FillRect(context, &area, brush ? brush : WinApi().GetStockObject(win::BLACK_BRUSH));
    if (brush) WinApi().DeleteObject(brush);
}

void PresentAtOnce() {
    const VSyncPause pause;
    PresentBackScreen();
}

bool PresentIfDue() {
    std::optional<int>& since = repaintWaitsSince;
    if (!since || MillisecondsBetween(*since, GetMillisecondCount()) <= partRepaintMilliseconds) return false;
    PresentAtOnce();
    since = GetMillisecondCount();
    return true;
}

}  // namespace

int OnWindowPaint(win::HDC context, const RECT& area, bool fill) {
    marginFramesLeft = marginFramesAfterPaint;
    if (HasInactiveImage() && !IsWindowActive() && !windowSettings.runInBackground) {
        if (!GetClientArea().minimized) PaintInactiveImage();
        return 0;
    }
    if (fill || (!IsLibraryStarted() && !HasWindowRegion())) FillBackground(context, area);
    if (!IsLibraryStarted() || GetDrawTarget() != backScreen || IsFittedFullScreen()) return 0;
    RECT client;
    WinApi().GetClientRect(GetOutputWindowHandle(), &client);
    if (area == client) {
        PresentAtOnce();
    } else if (repaintWaitsSince) {
        PresentIfDue();
    } else {
        repaintWaitsSince = GetMillisecondCount();
    }
    return 0;
}

void PaintWindowMargins() {
    if (!IsPictureCentred() || GetToolbarWindowHeight() > 0 || marginFramesLeft == 0) return;
    --marginFramesLeft;
    const win::HWND window = GetOutputWindowHandle();
    const RECT picture = GetPictureArea();
    RECT client;
    WinApi().GetClientRect(window, &client);
    if (client == picture) return;
    const win::HDC context = WinApi().GetDC(window);
    if (!context) return;
    for (const RECT& margin : {RECT{client.left, client.top, client.right, picture.top},
                               RECT{client.left, picture.bottom, client.right, client.bottom},
                               RECT{client.left, picture.top, picture.left, picture.bottom},
                               RECT{picture.right, picture.top, client.right, picture.bottom}}) {
        if (!IsEmptyRect(margin)) FillBackground(context, margin);
    }
    WinApi().ReleaseDC(window, context);
}

void RunDelayedRepaint() {
    if (PresentIfDue()) repaintWaitsSince.reset();
}

void ResetDelayedRepaint() { repaintWaitsSince.reset(); }

}  // namespace qz
