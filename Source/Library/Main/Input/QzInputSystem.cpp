#include "QzInputSystem.h"

namespace qz {

int StartInputSystem() { return 0; }
int StopInputSystem() { return 0; }
int SetupJoypads() { return 0; }
int ReacquireInputDevices() { return 0; }
int RefreshJoypadVibration() { return 0; }
int TickJoypadVibration() { return 0; }
int RefreshKeyStatesOnce(bool) { return 0; }
int StoreTouchFrame(int64_t, const std::vector<TouchPoint>&) { return 0; }

int StartKeyInputModule() { return 0; }
int EndKeyInputModule() { return 0; }
int ProcessKeyInputPass() { return 0; }
int PushInputCharacter(char16_t) { return -1; }
bool IsImeOpen() { return false; }
bool IsImeComposing() { return false; }

}  // namespace qz
