#include <utility>

#include "QzASyncLoad.h"
#include "QzFunctionLock.h"
#include "QzGraphicsBackEnd.h"
#include "QzInputString.h"
#include "QzInputSystem.h"
#include "QzMemory.h"
#include "QzMenuBar.h"
#include "QzNetwork.h"
#include "QzSoundSystem.h"
#include "QzSystemInfo.h"
#include "QzSystemState.h"
#include "QzWindowState.h"

// The message pump: the window's messages, and the steps that every service takes once a frame.
namespace qz {

namespace {

bool inKeyInputPass = false;

bool IsInactive() { return !windowSettings.runInBackground && (!windowState.active || windowState.area.minimized); }

// False when the window has closed: what is left in the queue is nobody's any more.
bool HandleMessage(win::MSG& message) {
    if (windowSettings.dialog && WinIsDialogMessage(windowSettings.dialog, &message)) return true;
    if (message.message == win::WM_ACTIVATEAPP && !IsFittedFullScreen()) {
        windowState.active = win::LOWORD(message.wParam) != 0;
    }
    if (windowState.closed) return false;
    if (message.message == win::WM_QUIT) {
        windowState.closed = true;
        RequestLibraryEnd();
    }
    WinApi().TranslateMessage(&message);
    WinDispatchMessage(&message);
    return true;
}

// True when a message was handled.
bool HandleWaitingMessages() {
    bool any = false;
    win::MSG message;
    while (WinPeekMessage(&message, nullptr, 0, 0, win::PM_REMOVE)) {
        if (!HandleMessage(message)) break;
        any = true;
    }
    return any;
}

void RunSoundSteps() {
    if (GetProcessorCount() <= 1) RunSoundThreadSteps();
    ProcessAutoDeleteSounds();
}

// What goes on while the program stands still.
void RunIdleWork() {
    RunDelayedRepaint();
    TickLibMemory();
    ProcessNetworkMessages(true);
    RunSoundSteps();
    backEnd->ReleaseIdleDeviceObjects();
    ServeMainThreadRequests();
    WinApi().Sleep(2);
}

// Runs once no message is left, so that devices and sounds never change in the middle of one.
void HandleDelayedActivations() {
    while (!windowState.closePosted && !windowState.activations.empty()) {
        const win::WPARAM state = windowState.activations.front();
        windowState.activations.pop_front();
        HandleActivation(state);
    }
}

void HandleMessages() {
    WindowState& state = windowState;
    const bool onWindowThread = WinApi().GetCurrentThreadId() == state.thread;
    constexpr int passesAtTheEnd = 10;  // an inactive window must not hold up the end of the library
    for (int passes = 1; !state.closed; ++passes) {
        const bool any = HandleWaitingMessages();
        HandleDelayedActivations();
        const bool waits = IsInactive() && !state.closePosted;
        if (waits) RunIdleWork();
        if (!onWindowThread || (!any && !waits)) break;
        if ((IsLibraryEnding() || state.closeRequested) && passes >= passesAtTheEnd) break;
    }
    if (onWindowThread) AutoShowMenuBar();
}

}  // namespace

int PumpWindowMessages() {
    const FunctionLockGuard guard;
    return PumpWindowMessagesUnlocked();
}

int PumpWindowMessagesUnlocked() {
    WindowState& state = windowState;
    if (inKeyInputPass) return 0;
    if (state.window) {
        const bool wasPumping = std::exchange(state.pumping, true);  // a message may lead to another pump
        HandleMessages();
        RunSoundSteps();
        backEnd->ReleaseIdleDeviceObjects();
        if (!state.closed) ServeMainThreadRequests();
        UpdateMusicHandles();
        RefreshKeyStatesOnce(false);
        TickJoypadVibration();
        ProcessNetworkMessages(true);
        TickLibMemory();
        HandleAudioDeviceChange();
        inKeyInputPass = true;
        ProcessKeyInputPass();
        inKeyInputPass = false;
        state.pumping = wasPumping;
    }
    return state.closed ? -1 : 0;
}

}  // namespace qz
