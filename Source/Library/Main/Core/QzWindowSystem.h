#pragma once

#include <string_view>

#include "QzSystem.h"
#include "QzWindow.h"

// Calls upward: what the lower areas may ask of the window, which stands above them all and defines these.
namespace qz {

int PumpWindowMessagesUnlocked();
bool IsLibraryStarted();
bool IsLibraryStarting();
bool IsMainWindowDestroyed();  // from the start of its destruction until the next one is made

// Library operations call this before they work. It returns when the window is active or the program may run in the
// background: 0, or -1 when the end was requested while it waited.
int WaitWhileInactive();

// Logs the text, ends the library and the process with exit code -1.
[[noreturn]] void ExitWithError(std::u16string_view text);
[[noreturn]] void ExitWithErrorFormat(const char16_t* format, ...);  // formatted as WCharFormat does

win::HWND GetOutputWindowHandle();  // the window that drawing presents to
// Gives the window the frame, size and place of its mode. Without `centre` a framed window keeps its corner.
int ApplyWindowStyle(bool centre = true);
int EnableDesktopComposition(bool enable);

// A layered window lets the desktop through where the screen has the transparent colour, or by the screen's alpha.
enum class WindowLayering { None, TransparentColor, Alpha };
WindowLayering GetWindowLayering();
// Shows the image, or a part of it, in such a window; with `source`, that context's bitmap by its alpha instead.
// 0 or -1.
int UpdateLayeredWindowFromBackBuffer(const struct BaseImage& image, const RECT* part = nullptr,
                                      win::HDC source = nullptr, bool hasAlpha = false, bool premultiplied = false);

bool IsScreenLogShown();
int DrawScreenLog();  // on the draw target; -1 when the log didn't start

struct ClientArea {
    RECT onScreen;           // the client area in screen coordinates
    RECT maximizedOnScreen;  // that of the maximised window
    bool minimized = false;
    bool maximized = false;
    bool changingMode = false;  // between window and full screen
};
const ClientArea& GetClientArea();

// How far the wheel was turned, less what has been consumed; 120 for each notch.
struct MouseWheel {
    int vertical = 0, horizontal = 0;
};
MouseWheel GetWindowMouseWheel();
void ConsumeWindowMouseWheel(int vertical);  // subtracts that amount

RECT GetPictureArea();  // where the client area shows the screen
// A device that presents only into that area calls this after each present. It paints the margins around the area, in
// the three frames after the system asked for a repaint.
void PaintWindowMargins();
// Convert between desktop coordinates and pixels of the library's screen, however the window scales it.
POINT ScreenToDrawCoordinates(POINT position);
POINT DrawToScreenCoordinates(POINT position);
bool IsCursorInClientArea();

}  // namespace qz
