/*
 * Carries the finished back screen of the software renderer to the window, and sets up and ends
 * what that needs. Start makes the DirectDraw object, sets the display mode and creates the
 * screens; RestoreDevice repeats the first two steps, and End undoes them all.
 */
#include <utility>
#include "QzBaseImage.h"
#include "QzGraph.h"
#include "QzGraphicsScreen.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzSoftwareBackEnd.h"
#include "QzVerticalBlank.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"

// How the screen of the software renderer reaches the window.
namespace qz {

namespace {

struct Places {
    RECT client, picture;
    bool operator==(const Places&) const = default;
} lastPlaces;  // in the last frame

// Gives the display the mode that the screen needs, and learns its pace.
int TakeDisplay() {
    if (IsFittedFullScreen() && SetDisplayModeForFullScreen() != 0) {
        DDraw7_Release();
        return -1;
    }
    // Comes after the mode change, because the measured interval belongs to the mode in force.
    DDraw7_MeasureRefresh();
    return 0;
}

win::BITMAPINFO DescribeScreen(const MemImgBase& screen) {
    win::BITMAPINFO info;
    // Windows derives the row length from the width, so the width comes from the pitch: 2560 bytes
    // at 4 a pixel give 640. ScreenFlip leaves out padding by passing the real width. The negative
    // height puts the top row first.
    info.bmiHeader.biWidth = screen.pitch / screen.pixelBytes;
    info.bmiHeader.biHeight = -screen.height;
    info.bmiHeader.biBitCount = static_cast<win::WORD>(screen.pixelBytes * 8);
    info.bmiHeader.biCompression = win::BI_BITFIELDS;
    info.bmiColors[0] = screen.format->red.mask;
    info.bmiColors[1] = screen.format->green.mask;
    info.bmiColors[2] = screen.format->blue.mask;
    return info;
}

// What the client area shows beside the picture is left from other pictures, or from other modes.
void ClearBeside(const RECT& picture, win::HWND window, win::HDC context) {
    RECT client;
    WinApi().GetClientRect(window, &client);
    const Places places = {client, picture};
    // Remembers the new places and compares the old ones. Unchanged places need no clearing, which
    // would make the picture flicker.
    if (places == std::exchange(lastPlaces, places)) return;
    WinApi().FillRect(context, &client, WinApi().GetStockObject(win::BLACK_BRUSH));
}

}  // namespace

int SoftwareBackEnd::Start() {
    DDraw7_Init();  // without it, frames are shown at once
    if (TakeDisplay() != 0) return -1;
    // Forgets the places of an earlier run, so that the first frame clears the window.
    lastPlaces = {};
    return CreateSoftwareScreens();
}

int SoftwareBackEnd::End() {
    DDraw7_Release();
    ReleaseSoftwareScreens();
    return RestoreDesktopMode();
}

int SoftwareBackEnd::RestoreDevice() {
    UseRequestedFullScreenFit();
    // Unlike Start, this fails without the DirectDraw object.
    return DDraw7_Init() == 0 ? TakeDisplay() : -1;
}

// The timer stops itself once another target is set, so it is started anew when the front screen
// returns.
int SoftwareBackEnd::AfterDrawTargetChange() { return GetDrawTarget() == frontScreen ? StartRefreshTimer() : 0; }

int SoftwareBackEnd::ScreenFlip() {
    const MemImg& screen = softwareScreens.back;
    if (!MemImgIsValid(screen)) return 0;
    if (screenSettings.waitsForVSync) DDraw7_WaitVerticalBlank();
    if (GetWindowLayering() == WindowLayering::TransparentColor) return ShowInLayeredWindow();

    const win::HWND window = GetOutputWindowHandle();
    const win::HDC context = WinApi().GetDC(window);
    if (!context) return 0;
    const RECT picture = GetPictureArea();
    ClearBeside(picture, window, context);
    const win::BITMAPINFO info = DescribeScreen(*screen.base);
    WinApi().StretchDIBits(context, picture.left, picture.top, Width(picture), Height(picture), 0, 0, screen.width,
                           screen.height, screen.pixels, &info, win::DIB_RGB_COLORS, win::SRCCOPY);
    WinApi().ReleaseDC(window, context);
    return 0;
}

}  // namespace qz
