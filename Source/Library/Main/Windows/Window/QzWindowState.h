#pragma once

#include <optional>
#include <string>
#include <vector>

#include "QzGraphicsScreen.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"

// What the window's own files share.
namespace qz {

// What the program chose, before the start or later. It outlives the window.
struct WindowSettings {
    bool windowed = false;
    bool runInBackground = false;
    unsigned styleMode = 0;
    int icon = 0;  // 0: the system's own
    std::optional<std::u16string> caption;
    std::u16string className;  // by which a second copy of the program finds this one
    double scaleX = 1, scaleY = 1;
    bool scaleChosen = false;  // else the display's own scale is taken
    bool resizable = false;
    bool scalesWithWindow = true;  // the picture grows with the window
    std::optional<POINT> position;
    bool acceptsFiles = false;  // that are dropped on it
    WindowLayering layering = WindowLayering::None;
    WindowMessageHook hook = nullptr;
    win::HWND dialog = nullptr;
    win::HACCEL shortcuts = nullptr;
};
extern WindowSettings windowSettings;  // written by QzWindowSettings.cpp
inline constexpr unsigned windowStyleModes = 12;

// These change the settings and leave the window as it is.
void StoreWindowModeFlag(bool windowed);
void StoreWindowScale(double x, double y);
void ForgetWindowPosition();
void SetDefaultWindowClassName();  // where the program chose none
void SetDefaultWindowCaption();

// Each of these keys sends its command to the window. The caller keeps the table; null takes the keys away.
int SetShortcutKeys(win::HACCEL table);

// The window's life, from its making to its end.
struct MainWindow {
    win::HWND handle = nullptr;
    uint32_t thread = 0;
    bool creating = false;        // until the first size pass is done
    bool closePosted = false;     // the library closes it by itself
    bool closeRequested = false;  // it was closed before the library ended
    bool destroyed = false;
};
extern MainWindow mainWindow;  // written by QzMainWindow.cpp

// Its place, activation, cursor and the rest each belong to the file of that subject. These make the files forget
// the last window.
void ResetWindowPlace();
void ResetActivation();
void ResetCursor(bool wanted = true);
void ResetWindowProc();
void ResetDelayedRepaint();
void ResetMessagePump();  // it no longer reports the end

int InitializeLibraryUnlocked();
int TerminateLibraryUnlocked();
bool IsLibraryEnding();
bool MustStandStill();     // the window is inactive or minimised, and the program can't go on in the background
bool NeedsInactiveWait();  // the same, but never within a present or a change of activation

int CreateMainWindow();  // -1 on failure
int DestroyMainWindow();
int PostWindowClose();  // only the first call posts it
void HandleCloseMessage(win::HWND window);
void HandleDestroyMessage();
win::HICON LoadWindowIcon();
int OnWindowSized();
void ForceForegroundWindow(win::HWND window, bool makeTopmost);

struct FrameStyle {
    win::DWORD style, extended;
};
FrameStyle GetFrameStyle(bool windowed);
int GetShowCommand();
RECT AddFrame(SIZE client, const FrameStyle& frame);  // around a client area at (0, 0)

SIZE GetWindowBaseSize();        // of the picture before it is scaled; in full screen, the display mode's
SIZE GetScaledWindowSize();      // of the picture in the framed window
bool IsPictureCentred();         // in a maximised window, with margins where it doesn't fill it
RECT GetFullScreenWindowArea();  // also chooses the display mode
void ReadClientArea();           // where it lies on the desktop

win::LRESULT MainWindowProc(win::HWND window, win::UINT message, win::WPARAM wParam, win::LPARAM lParam);
// The character or edit code that a text field gets for WM_KEYDOWN or WM_CHAR.
std::optional<char16_t> GetTypedCharacter(win::UINT message, win::WPARAM code);
int OnWindowPaint(win::HDC context, const RECT& area, bool fill);  // `fill`: with the background first
void RunDelayedRepaint();  // shows an uncovered part while the program stands still
void HandleSizeMessage(win::WPARAM kind);
void HandleSizingMessage(win::WPARAM edge, RECT& outer);
void ApplyCursorRule();   // hides or shows the cursor where it is now
int PostCursorMessage();  // has the rule applied once the waiting messages are handled

int ApplyDragAcceptFiles();
void TakeDroppedFiles(win::HDROP drop);  // keeps the first 1000 names
const std::vector<std::u16string>& GetDroppedFiles();
int ClearDroppedFiles();

// `state`: 0 for an inactive window, up to 0xFFFF for an active one, above for a minimised one.
// `byModalLoop`: the player only moves the window or uses a menu, and goes on seeing the screen.
void HandleActivation(win::WPARAM state, bool byModalLoop = false);
void StockActivationMessage(win::WPARAM state);  // HandleActivation, deferred while messages are pumped
void AssumeWindowActive(bool active);            // devices and sounds stay as they are

}  // namespace qz
