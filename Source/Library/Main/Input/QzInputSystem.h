#pragma once

#include <cstdint>
#include <vector>

#include "QzInput.h"

// Input, as the start and the end of the library, its message pump and its window call it. Functions give 0 unless they
// say otherwise.
namespace qz {

int StartInputSystem();
int StopInputSystem();
int ReacquireInputDevices();  // when the window became active or inactive

int SetupJoypads();            // finds the pads anew; -1 when input is not running
int ReleaseJoypads();          // -1 when input is not running
int RefreshJoypadVibration();  // sends the motors' states to the pads
int TickJoypadVibration();     // the same, after stopping those whose time is over

// 1 when the keys were read. The message pump calls it without `pump`, and that ends a frame for keys and buttons.
int RefreshKeyStatesOnce(bool pump);

// `button` is a bit of mouseButton. The logs take nothing more once they are full.
enum class MouseEventKind { Press, Release };
int LogMouseButtonDown(int button, int x, int y);
int LogMouseButtonEvent(int button, int x, int y, MouseEventKind kind);

struct TouchPoint {
    int id = 0, x = 0, y = 0;
    int device = 0;
};
int StoreTouchFrame(int64_t microseconds, std::vector<TouchPoint> points);  // the first 16 count

// Two messages of the window set these.
inline constexpr unsigned inputFlagAMessage = 0x46F, inputFlagBMessage = 0x470;
int SetInputFlagA(bool set);
int SetInputFlagB(bool set);

}  // namespace qz
