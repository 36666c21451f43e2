#pragma once

#include <string>
#include <string_view>

#include "QzSystem.h"
#include "QzWindow.h"

// What the areas of the library ask of the window system and of the running program.
namespace qz {

int InitializeLibraryUnlocked();
int TerminateLibraryUnlocked();
int PumpWindowMessagesUnlocked();
bool IsLibraryStarted();
bool IsLibraryStarting();
bool IsLibraryEnding();

// Library operations call this before they work. It returns when the window is active or the program may run in the
// background: 0, or -1 when the end was requested while it waited.
int WaitWhileInactive();
bool NeedsInactiveWait();

// Once true the program is ending: loops and restores stop.
bool IsEndRequested();
int RequestLibraryEnd();
int ClearEndRequest();
bool IsClosingForDisplayChange();

// The last error that the log was given.
struct LastErrorInfo {
    int code = 0;
    std::u16string text;  // cut to 4095 units
};
int SetLastErrorInfo(int errorCode, std::u16string_view text);
LastErrorInfo GetLastErrorInfo();

// Logs the text, ends the library and the process with exit code -1.
[[noreturn]] void ExitWithError(std::u16string_view text);

int StartCom();
int StopCom();
int CreateMainWindow();  // -1 on failure
int DestroyMainWindow();
int LogSystemInfo();

win::HWND GetOutputWindowHandle();  // the window that drawing presents to
int ApplyWindowStyle();             // gives the window the frame, size and place of its mode
int OnWindowSized();
int EnableDesktopComposition(bool enable);
void ForceForegroundWindow(win::HWND window, bool makeTopmost);

struct ClientArea {
    RECT onScreen;           // the client area in screen coordinates
    RECT maximizedOnScreen;  // that of the maximised window
    bool minimized = false;
    bool maximized = false;
    bool changingMode = false;  // between window and full screen
};
const ClientArea& GetClientArea();

// How far the wheel was turned since somebody last set it back; 120 for each notch.
struct MouseWheel {
    int vertical = 0, horizontal = 0;
};
MouseWheel& GetWindowMouseWheel();

RECT GetPictureArea();  // where the client area shows the screen
// Between the desktop, where the mouse moves, and the screen, in every mode of the window.
POINT ScreenToDrawCoordinates(POINT position);
POINT DrawToScreenCoordinates(POINT position);
bool IsCursorInClientArea();

int GetOsVersionCode();  // 268 Windows 10, 269 Windows 11; larger is newer
int GetProcessorCount();

}  // namespace qz
