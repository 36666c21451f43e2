#include "QzWindowState.h"

// Whether the mouse cursor shows over the window.
namespace qz {

namespace {

bool cursorWanted = true, cursorShown = true;

}  // namespace

void ResetCursor(bool wanted) {
    cursorWanted = wanted;
    cursorShown = true;
}

int SetCursorVisible(int visible) {
    if (visible != -1) {
        cursorWanted = visible == 1;
        if (cursorWanted == cursorShown) return 0;
    }
    cursorShown = cursorWanted;
    ApplyCursorRule();
    return PostCursorMessage();
}

bool GetCursorVisibleFlag() { return cursorWanted; }

// A hidden cursor shows again where it leaves the picture, over the frame of the window.
void ApplyCursorRule() {
    if (!cursorShown && (!windowSettings.windowed || IsCursorInClientArea())) {
        WinApi().SetCursor(nullptr);
        while (WinApi().ShowCursor(false) >= 0) {
        }
    } else {
        while (WinApi().ShowCursor(true) < 0) {
        }
    }
}

int PostCursorMessage() {
    if (!mainWindow.handle) return 0;
    WinPostMessage(mainWindow.handle, win::WM_SETCURSOR, reinterpret_cast<win::WPARAM>(mainWindow.handle), 0);
    return 0;
}

}  // namespace qz
