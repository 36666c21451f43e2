#pragma once

#include "types.h"

// Up to four pads of the usual shape. Each keeps its user index for as long as it is plugged in.
namespace win {

inline constexpr DWORD XUSER_MAX_COUNT = 4;
inline constexpr DWORD ERROR_DEVICE_NOT_CONNECTED = 1167;

inline constexpr WORD XINPUT_GAMEPAD_DPAD_UP = 1, XINPUT_GAMEPAD_DPAD_DOWN = 2, XINPUT_GAMEPAD_DPAD_LEFT = 4,
                      XINPUT_GAMEPAD_DPAD_RIGHT = 8, XINPUT_GAMEPAD_START = 0x10, XINPUT_GAMEPAD_BACK = 0x20,
                      XINPUT_GAMEPAD_LEFT_THUMB = 0x40, XINPUT_GAMEPAD_RIGHT_THUMB = 0x80,
                      XINPUT_GAMEPAD_LEFT_SHOULDER = 0x100, XINPUT_GAMEPAD_RIGHT_SHOULDER = 0x200,
                      XINPUT_GAMEPAD_A = 0x1000, XINPUT_GAMEPAD_B = 0x2000, XINPUT_GAMEPAD_X = 0x4000,
                      XINPUT_GAMEPAD_Y = 0x8000;

struct XINPUT_STATE {
    WORD wButtons = 0;
    BYTE bLeftTrigger = 0, bRightTrigger = 0;
    int16_t sThumbLX = 0, sThumbLY = 0, sThumbRX = 0, sThumbRY = 0;  // Y grows upward
};
struct XINPUT_VIBRATION {
    WORD wLeftMotorSpeed = 0, wRightMotorSpeed = 0;
};

// 0 or an error.
DWORD XInputGetState(DWORD user, XINPUT_STATE* state);
DWORD XInputSetState(DWORD user, XINPUT_VIBRATION* vibration);

}  // namespace win
