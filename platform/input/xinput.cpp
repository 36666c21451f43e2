#include "xinput.h"

#include <algorithm>

#include "failures.h"
#include "modules.h"
#include "pads.h"

namespace win {

namespace {

constexpr std::pair<SDL_GameControllerButton, WORD> buttons[] = {
    {SDL_CONTROLLER_BUTTON_DPAD_UP, XINPUT_GAMEPAD_DPAD_UP},
    {SDL_CONTROLLER_BUTTON_DPAD_DOWN, XINPUT_GAMEPAD_DPAD_DOWN},
    {SDL_CONTROLLER_BUTTON_DPAD_LEFT, XINPUT_GAMEPAD_DPAD_LEFT},
    {SDL_CONTROLLER_BUTTON_DPAD_RIGHT, XINPUT_GAMEPAD_DPAD_RIGHT},
    {SDL_CONTROLLER_BUTTON_START, XINPUT_GAMEPAD_START},
    {SDL_CONTROLLER_BUTTON_BACK, XINPUT_GAMEPAD_BACK},
    {SDL_CONTROLLER_BUTTON_LEFTSTICK, XINPUT_GAMEPAD_LEFT_THUMB},
    {SDL_CONTROLLER_BUTTON_RIGHTSTICK, XINPUT_GAMEPAD_RIGHT_THUMB},
    {SDL_CONTROLLER_BUTTON_LEFTSHOULDER, XINPUT_GAMEPAD_LEFT_SHOULDER},
    {SDL_CONTROLLER_BUTTON_RIGHTSHOULDER, XINPUT_GAMEPAD_RIGHT_SHOULDER},
    {SDL_CONTROLLER_BUTTON_A, XINPUT_GAMEPAD_A},
    {SDL_CONTROLLER_BUTTON_B, XINPUT_GAMEPAD_B},
    {SDL_CONTROLLER_BUTTON_X, XINPUT_GAMEPAD_X},
    {SDL_CONTROLLER_BUTTON_Y, XINPUT_GAMEPAD_Y},
};

Pad* PadOf(DWORD user) {
    for (const auto& pad : Pads()) {
        if (pad->user >= 0 && static_cast<DWORD>(pad->user) == user) return pad.get();
    }
    return nullptr;
}

int16_t Upward(int16_t downward) { return downward == INT16_MAX ? INT16_MIN : std::min(-downward, INT16_MAX); }

BYTE Trigger(int16_t value) { return std::max<int>(value, 0) >> 7; }

}  // namespace

DWORD XInputGetState(DWORD user, XINPUT_STATE* state) {
    Pad* pad = PadOf(user);
    if (!pad || MustFail("XInputGetState")) return ERROR_DEVICE_NOT_CONNECTED;
    const auto axis = [&](SDL_GameControllerAxis which) { return pad->ControllerAxis(which); };
    *state = {.bLeftTrigger = Trigger(axis(SDL_CONTROLLER_AXIS_TRIGGERLEFT)),
              .bRightTrigger = Trigger(axis(SDL_CONTROLLER_AXIS_TRIGGERRIGHT)),
              .sThumbLX = axis(SDL_CONTROLLER_AXIS_LEFTX),
              .sThumbLY = Upward(axis(SDL_CONTROLLER_AXIS_LEFTY)),
              .sThumbRX = axis(SDL_CONTROLLER_AXIS_RIGHTX),
              .sThumbRY = Upward(axis(SDL_CONTROLLER_AXIS_RIGHTY))};
    for (const auto& [button, bit] : buttons) {
        if (pad->ControllerButton(button)) state->wButtons |= bit;
    }
    return 0;
}

DWORD XInputSetState(DWORD user, XINPUT_VIBRATION* vibration) {
    const Pad* pad = PadOf(user);
    if (!pad) return ERROR_DEVICE_NOT_CONNECTED;
    constexpr Uint32 untilChanged = 0;
    SDL_GameControllerRumble(pad->controller, vibration->wLeftMotorSpeed, vibration->wRightMotorSpeed, untilChanged);
    return 0;
}

static const Export exports[] = {
    {"XInputGetState", XInputGetState},
    {"XInputSetState", XInputSetState},
};
extern const ExportTable xinputExports{"xinput1_4.dll", exports};

}  // namespace win
