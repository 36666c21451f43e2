#include "QzInputSystem.h"

#include "QzInputClients.h"
#include "QzInputState.h"
#include "QzWindowSystem.h"

namespace qz {

// Never destroyed: when the process ends without the library's end, the pads' devices may be gone before it.
InputSystemState& inputSystem = *new InputSystemState;
InputSettings inputSettings;

int SetUseDirectInput(bool use) {
    inputSettings.useDirectInput = use;
    inputSettings.noDirectInput = !use;
    return 0;
}

int StartInputSystem() {
    if (inputSystem.started) return 0;
    inputSystem = {.started = true};
    return SetupInputDevices();
}

int StopInputSystem() {
    if (!inputSystem.started) return 0;
    ShutdownInputDevices();
    inputSystem = {};
    return 0;
}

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
