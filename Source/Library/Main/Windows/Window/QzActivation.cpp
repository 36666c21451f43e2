/*
 * Makes sound, movies, input, display mode and window order follow the window's activation, and
 * holds the program while it may not run. HandleActivation records the new state and lets Activate
 * or Deactivate carry it out. WaitWhileInactive then pumps messages until the recorded state, the
 * settings and the graphics device let the program go on. The state is shared by these functions
 * without a lock.
 */
#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzIme.h"
#include "QzInactiveImage.h"
#include "QzInputSystem.h"
#include "QzLog.h"
#include "QzMovieSystem.h"
#include "QzSoundSystem.h"
#include "QzSystemState.h"
#include "QzVerticalBlank.h"
#include "QzWindowState.h"

// What the library does when the window becomes active or no longer is.
namespace qz {

namespace {

struct Activation {
    bool active = false;
    // NeedsInactiveWait answers false while this is set, so code called during the change can't
    // get stuck waiting for it to end.
    bool changing = false;  // devices and sounds are following it just now
};
Activation activation;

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
    WinApi().SetWindowPos(mainWindow.handle, order, 0, 0, 0, 0,
                          win::SWP_NOMOVE | win::SWP_NOSIZE | win::SWP_NOREDRAW | win::SWP_NOACTIVATE);
}

void Activate() {
    RequestImeRestart();
    if (IsFittedFullScreen()) {
        // If the back end can't return to full screen by itself, the whole graphics device is
        // restored.
        if (graphicsSystem.running && !backEnd->SetFullScreenState(true)) RestoreGraphicsDevice();
        PauseSoundAndMovies(false);
    } else {
        backEnd->CheckDeviceLost();
        // A program that runs in the background was not paused on leaving, so there is nothing to
        // resume.
        if (!windowSettings.runInBackground) PauseSoundAndMovies(false);
        if (!windowSettings.windowed) SetTopmost(win::HWND_TOPMOST);
    }
    ReacquireInputDevices();
}

// A display mode of the game's own is given back, and the window goes out of the way.
void LeaveFittedFullScreen() {
    if (!backEnd->SetFullScreenState(false)) backEnd->ReleaseDeviceObjects();
    WinChangeDisplaySettings(nullptr, 0);
    WinApi().ShowWindow(mainWindow.handle, win::SW_MINIMIZE);
}

void Deactivate() {
    // Asked before full screen is left, because the object may be gone afterwards.
    const bool hadDirectDraw = GetDirectDrawObject();  // Direct3D 9 gives it up with its device
    if (IsFittedFullScreen()) LeaveFittedFullScreen();
    if (IsFittedFullScreen() && hadDirectDraw) {
        EnableDesktopComposition(true);
        if (HasGraphRestoreHandler()) {
            PauseSoundAndMovies(true);
        } else {
            // With no handler to load the graphics again, the program can't continue and its
            // window is closed.
            AddLogTextUtf16(u"復元関数が登録されていないため終了します\n");
            PostWindowClose();
        }
        return;
    }
    if (!windowSettings.runInBackground) PauseSoundAndMovies(true);
    ReacquireInputDevices();
    if (!windowSettings.windowed && !IsFittedFullScreen()) SetTopmost(win::HWND_NOTOPMOST);
}

}  // namespace

void ResetActivation() { activation = {}; }
bool IsWindowActive() { return activation.active; }
void AssumeWindowActive(bool active) { activation.active = active; }

void HandleActivation(win::WPARAM newState, bool byModalLoop) {
    // While the window is being created only the state is noted, and nothing is paused or resumed.
    if (mainWindow.creating) {
        activation.active = win::LOWORD(newState) != 0;
        return;
    }
    // The high word is nonzero for a minimized window, which doesn't count as active: 1 is active,
    // while 0 and 0x10001 are not.
    const bool active = newState != 0 && newState == win::LOWORD(newState);
    // A repeated message ends here, so sounds and movies aren't paused or resumed twice in a row.
    if (active == activation.active) return;
    activation.active = active;
    activation.changing = true;
    active ? Activate() : Deactivate();
    if (!active && !byModalLoop && !mainWindow.closePosted) PaintInactiveImage();
    RefreshJoypadVibration();
    activation.changing = false;
}

bool MustStandStill() {
    if (activation.active && !GetClientArea().minimized) return false;
    // Without its device a program could load no picture and measure no text.
    const bool lacksDevice = graphicsSystem.running && IsHardwareDrawing() && !backEnd->IsDeviceCreated();
    // Running in the background spares the program the wait only while its device exists.
    return !windowSettings.runInBackground || lacksDevice;
}

bool NeedsInactiveWait() { return !presentState.presenting && !activation.changing && MustStandStill(); }

// Returns 0 as soon as the program may go on, and -1 when the end is requested, the window is gone
// or the message pump reports nonzero. The pumping is what lets the activating message arrive.
int WaitWhileInactive() {
    while (NeedsInactiveWait()) {
        if (IsEndRequested() || !mainWindow.handle || PumpWindowMessagesUnlocked() != 0) return -1;
    }
    return 0;
}

}  // namespace qz
