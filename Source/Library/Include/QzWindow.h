#pragma once

#include <optional>

#include "QzTypes.h"

// The main window. Settings made before the library starts take effect when it opens. A function that returns an int
// gives 0 unless it says otherwise.
namespace qz {

int SetMainWindowCaption(const char* text);
int SetWindowIconResource(int id);

int ChangeWindowMode(bool windowed);  // false: full screen; gives the result of recreating the screen
bool IsWindowedMode();

// Chooses the window's frame, by a row of the style table: 2 no frame at all, 7 with a maximise box. -1 above 11.
int SelectWindowStyleMode(unsigned mode);
int SetWindowResizable(bool resizable, bool scaleWithWindow);
int SetWindowScale(double x, double y = -1);  // a `y` of 0 or less means the same as `x`
double GetWindowScale(double* x = nullptr, double* y = nullptr);
double GetLargestWindowScale();  // at which the free part of the display holds the window and its frame
int RequestWindowPosition(int x, int y);
int GetMainWindowPosition(int* x, int* y);

int SetCursorVisible(int visible);  // 1 shows it, 0 hides it, -1 applies the current choice again
bool GetCursorVisibleFlag();

int SetRunInBackgroundFlag(bool run);
bool GetRunInBackgroundFlag();

bool IsWindowActive();
bool IsWindowCloseRequested();  // the player asked to close the window
win::HWND GetMainWindowHandle();

// Sees every message of the window first. A result means that the hook has handled the message; without one the library
// handles it.
using WindowMessageHook = std::optional<win::LRESULT> (*)(win::HWND window, unsigned message, win::WPARAM wParam,
                                                          win::LPARAM lParam);
int SetWindowMessageHook(WindowMessageHook hook);

// Messages of this dialog go to it while the library pumps.
int SetModelessDialogHandle(win::HWND dialog);

}  // namespace qz
