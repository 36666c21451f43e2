#pragma once

#include <cstdint>
#include <vector>

// Input and text fields, as the start and the end of the library, its message pump and its window call them.
namespace qz {

// Keyboard, mouse, touch and pads.
int StartInputSystem();
int StopInputSystem();
int SetupJoypads();
int ReacquireInputDevices();
int RefreshJoypadVibration();
int TickJoypadVibration();
int RefreshKeyStatesOnce(bool pump);
struct TouchPoint {
    int id = 0, x = 0, y = 0;
};
int StoreTouchFrame(int64_t microseconds, const std::vector<TouchPoint>& points);

// Text fields.
int StartKeyInputModule();
int EndKeyInputModule();
int ProcessKeyInputPass();
int PushInputCharacter(char16_t unit);  // -1 when there is no more room
bool IsImeOpen();
bool IsImeComposing();

}  // namespace qz
