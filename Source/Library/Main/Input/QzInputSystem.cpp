#include "QzInputSystem.h"

#include "QzInputClients.h"
#include "QzInputState.h"
#include "QzWindowSystem.h"

namespace qz {

InputSettings inputSettings;

namespace {

struct InputSystemState {
    bool started = false;
    bool flagA = false, flagB = false;
} inputSystem;

// At the start as well as at the end, because the window reports clicks and touches also while input doesn't run.
void ForgetAllInput() {
    ForgetPresses();
    ClearMouseLogs();
    ForgetTouches();
    ReleaseJoypads();
}

}  // namespace

int SetUseDirectInput(bool use) {
    inputSettings.useDirectInput = use;
    inputSettings.noDirectInput = !use;
    return 0;
}

int StartInputSystem() {
    if (inputSystem.started) return 0;
    inputSystem = {.started = true};
    ForgetAllInput();
    return SetupInputDevices();
}

int StopInputSystem() {
    if (!inputSystem.started) return 0;
    ShutdownInputDevices();
    ForgetAllInput();
    inputSystem = {};
    return 0;
}

bool IsInputRunning() { return inputSystem.started; }

int EnsureInputSystem() { return IsClosingForDisplayChange() || !GetMainWindowHandle() ? 0 : StartInputSystem(); }

std::optional<int> BeginInputQuery() {
    WaitWhileInactive();
    if (inputSystem.started) return std::nullopt;
    return EnsureInputSystem();
}

int SetInputFlagA(bool set) {
    inputSystem.flagA = set;
    return 0;
}

int SetInputFlagB(bool set) {
    inputSystem.flagB = set;
    return 0;
}

}  // namespace qz
