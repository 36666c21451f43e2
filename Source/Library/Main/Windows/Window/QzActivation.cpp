#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzIme.h"
#include "QzInputSystem.h"
#include "QzMovieSystem.h"
#include "QzSoundSystem.h"
#include "QzVerticalBlank.h"
#include "QzWindowState.h"

// What the library does when the window becomes active or no longer is.
namespace qz {

namespace {

int PauseSoundAndMovies(bool pause) {
    if (pause) {
        PauseAllMovies();
    } else {
        ResumeSuspendedMovies();
    }
    SuspendResumeSounds(pause);
    return SuspendResumeSoftPlayers(pause);
}

void SetTopmost(win::HWND order) {
    WinApi().SetWindowPos(windowState.window, order, 0, 0, 0, 0,
                          win::SWP_NOMOVE | win::SWP_NOSIZE | win::SWP_NOREDRAW | win::SWP_NOACTIVATE);
}

void Activate() {
    RequestImeRestart();
    if (IsFittedFullScreen()) {
        if (graphicsSystem.running) RestoreGraphicsDevice();
        PauseSoundAndMovies(false);
    } else {
        backEnd->CheckDeviceLost();
        if (!windowSettings.runInBackground) PauseSoundAndMovies(false);
        if (!windowSettings.windowed) SetTopmost(win::HWND_TOPMOST);
    }
    ReacquireInputDevices();
}

// A display mode of the game's own is given back, and the window goes out of the way.
void LeaveFittedFullScreen() {
    backEnd->ReleaseDeviceObjects();
    WinChangeDisplaySettings(nullptr, 0);
    WinApi().ShowWindow(windowState.window, win::SW_MINIMIZE);
}

void Deactivate() {
    if (IsFittedFullScreen()) LeaveFittedFullScreen();
    if (IsFittedFullScreen() && HasDirectDrawObject()) {
        EnableDesktopComposition(true);
        PauseSoundAndMovies(true);
        return;
    }
    if (!windowSettings.runInBackground) PauseSoundAndMovies(true);
    ReacquireInputDevices();
    if (!windowSettings.windowed && !IsFittedFullScreen()) SetTopmost(win::HWND_NOTOPMOST);
}

}  // namespace

void HandleActivation(win::WPARAM newState) {
    WindowState& state = windowState;
    if (state.creating) {
        state.active = win::LOWORD(newState) != 0;
        return;
    }
    const bool active = newState != 0 && newState == win::LOWORD(newState);
    if (active == state.active) return;
    state.active = active;
    state.handlingActivation = true;
    active ? Activate() : Deactivate();
    RefreshJoypadVibration();
    state.handlingActivation = false;
}

void StockActivationMessage(win::WPARAM state) {
    if (windowState.pumping && !windowState.creating) {
        windowState.activations.push_back(state);
    } else {
        HandleActivation(state);
    }
}

}  // namespace qz
