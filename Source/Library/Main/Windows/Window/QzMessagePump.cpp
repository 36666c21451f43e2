#include <deque>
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

struct MessagePump {
    bool pumping = false;
    bool closed = false;                  // no message will come any more
    std::deque<win::WPARAM> activations;  // changes that came while messages were handed out
};
MessagePump pump;
bool inKeyInputPass = false;

// False when the window has closed: what is left in the queue is nobody's any more.
bool HandleMessage(win::MSG& message) {
    if (windowSettings.dialog && WinIsDialogMessage(windowSettings.dialog, &message)) return true;
    if (message.message == win::WM_ACTIVATEAPP && !IsFittedFullScreen()) {
        AssumeWindowActive(win::LOWORD(message.wParam) != 0);
    }
    if (pump.closed) return false;
    if (message.message == win::WM_QUIT) {
        pump.closed = true;
        RequestLibraryEnd();
    }
    if (!WinTranslateAccelerator(mainWindow.handle, windowSettings.shortcuts, &message)) {
        WinApi().TranslateMessage(&message);
        WinDispatchMessage(&message);
    }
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
    while (!mainWindow.closePosted && !pump.activations.empty()) {
        const win::WPARAM state = pump.activations.front();
        pump.activations.pop_front();
        HandleActivation(state);
    }
}

void HandleMessages() {
    const bool onWindowThread = WinApi().GetCurrentThreadId() == mainWindow.thread;
    constexpr int passesAtTheEnd = 10;  // an inactive window must not hold up the end of the library
    for (int passes = 1; !pump.closed; ++passes) {
        const bool any = HandleWaitingMessages();
        HandleDelayedActivations();
        const bool waits = MustStandStill() && !mainWindow.closePosted;
        if (waits) RunIdleWork();
        if (!onWindowThread || (!any && !waits)) break;
        if ((IsLibraryEnding() || mainWindow.closeRequested) && passes >= passesAtTheEnd) break;
    }
    if (onWindowThread) AutoShowMenuBar();
}

}  // namespace

void ResetMessagePump() { pump = {}; }

void StockActivationMessage(win::WPARAM state) {
    if (pump.pumping && !mainWindow.creating) {
        pump.activations.push_back(state);
    } else {
        HandleActivation(state);
    }
}

int PumpWindowMessages() {
    const FunctionLockGuard guard;
    return PumpWindowMessagesUnlocked();
}

int PumpWindowMessagesUnlocked() {
    if (inKeyInputPass) return 0;
    if (mainWindow.handle) {
        const bool wasPumping = std::exchange(pump.pumping, true);  // a message may lead to another pump
        HandleMessages();
        RunSoundSteps();
        backEnd->ReleaseIdleDeviceObjects();
        if (!pump.closed) ServeMainThreadRequests();
        UpdateMusicHandles();
        RefreshKeyStatesOnce(false);
        TickJoypadVibration();
        ProcessNetworkMessages(true);
        TickLibMemory();
        HandleAudioDeviceChange();
        inKeyInputPass = true;
        ProcessKeyInputPass();
        inKeyInputPass = false;
        pump.pumping = wasPumping;
    }
    return pump.closed ? -1 : 0;
}

}  // namespace qz
