#include "QzGraphicsScreen.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"

// Shows the front screen again and again, whichever back end draws it.
namespace qz {

namespace {

constexpr uintptr_t refreshTimer = 0x7FFF;
constexpr unsigned refreshPeriod = 32;

void RefreshTimerProc(win::HWND window, win::UINT, uintptr_t timer, win::DWORD) {
    WinApi().KillTimer(window, timer);
    if (GetDrawTarget() != frontScreen || GetWindowLayering() != WindowLayering::None) return;
    if (IsWindowActive()) PresentBackScreen();
    StartRefreshTimer();
}

}  // namespace

int StartRefreshTimer() {
    return WinApi().SetTimer(GetMainWindowHandle(), refreshTimer, refreshPeriod, RefreshTimerProc) ? 0 : -1;
}

}  // namespace qz
