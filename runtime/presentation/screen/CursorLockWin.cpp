/*
 * Confines the cursor to the game's picture by a Win32 clip rectangle, worked out anew at each
 * call from the window's place and scale.
 */
#include "CursorLock.h"

#include "Game_ScreenState.h"
#include "IniSettings.h"
#include "QzWindow.h"
#include "ScreenMetrics.h"
#include "user.h"

void SetCursorLock(bool locked) {
    screenState.cursorLock = locked;
    ClipCursorToWindow();
}

void ClipCursorToWindow() {
    if (!iniSettings.windowed || !screenState.cursorLock || !screenState.cursorLockAllowed) {
        win::ClipCursor(nullptr);
        return;
    }
    // ClipCursor takes screen coordinates, so the client area's corner (0, 0) is converted first.
    win::POINT origin{};
    win::ClientToScreen(qz::GetMainWindowHandle(), &origin);
    const double scale = qz::GetWindowScale();
    const win::RECT area{origin.x, origin.y, static_cast<int>(origin.x + ScreenWidth() * scale),
                         static_cast<int>(origin.y + ScreenHeight() * scale)};
    win::ClipCursor(&area);
}
