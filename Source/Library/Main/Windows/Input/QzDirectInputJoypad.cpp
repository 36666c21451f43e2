#include "QzDirectInputJoypad.h"

#include <algorithm>

#include "QzWindowSystem.h"

namespace qz {

namespace {

using win::FAILED;

win::DWORD OffsetOf(int axis) { return axis * sizeof(win::LONG); }

JoypadFullState ToFullState(const win::DIJOYSTATE& pad) {
    const auto& [x, y, z, rx, ry, rz, slider1, slider2] = pad.axes;
    return {x, y, z, rx, ry, rz, {slider1, slider2}, pad.rgdwPOV, pad.rgbButtons};
}

void SendToEffect(win::IDirectInputEffect& effect, JoypadMotor& motor, bool mayRun, int now) {
    const int power = mayRun ? motor.CurrentPower() : 0;
    const bool due = motor.IsDueAgain(now), differs = power != motor.sentPower;
    if (!differs && (power > 0) == motor.sentPlaying && !due) return;

    const win::DIEFFECT parameters{.dwFlags = win::DIEFF_CARTESIAN | win::DIEFF_OBJECTOFFSETS,
                                   .dwMagnitude = static_cast<win::DWORD>(power)};
    if (power == 0) {
        if (motor.sentPlaying || due) effect.Stop();
        if (differs || due) effect.SetParameters(&parameters, win::DIEP_TYPESPECIFICPARAMS);
    } else if (motor.sentPlaying) {
        effect.SetParameters(&parameters, win::DIEP_TYPESPECIFICPARAMS | win::DIEP_NORESTART);
    } else {
        effect.SetParameters(&parameters, win::DIEP_TYPESPECIFICPARAMS);
        effect.Start(win::INFINITE, 0);
    }
    motor.sentPower = power;
    motor.sentPlaying = power > 0;
    motor.lastSendTime = now;
}

}  // namespace

DirectInputJoypad::~DirectInputJoypad() {
    for (const auto& effect : effects) {
        if (!effect) continue;
        effect->Stop();
        effect->Unload();
    }
}

// A device that can't be had again keeps its state.
int DirectInputJoypad::Read(int now) {
    if (now == lastReadTime && !device.HasChanged()) return 0;
    lastReadTime = now;
    win::DIJOYSTATE pad;
    device->Poll();
    bool read = !FAILED(device->GetDeviceState(sizeof pad, &pad));
    if (!read) {
        if (!PumpAndStayListed()) return -1;
        if (AcquireOrShare()) {
            if (!PumpAndStayListed()) return -1;
            read = !FAILED(device->GetDeviceState(sizeof pad, &pad));
        }
    }
    if (read) state = ToFullState(pad);
    device.ForgetChange();
    return 0;
}

void DirectInputJoypad::ApplyDeadZone() {
    for (int axis = 0; axis < axisCount; ++axis) SetAxisDeadZone(axis);
}

void DirectInputJoypad::Reacquire() {
    device->Unacquire();
    if (inputSettings.padsInBackground || !IsWindowActive() || FAILED(device.TakeAlone())) device.Share();
    AcquireOrShare();
}

void DirectInputJoypad::SendVibration(int now) {
    for (size_t motor = 0; motor < motors.size(); ++motor) {
        if (effects[motor]) SendToEffect(*effects[motor].Get(), motors[motor], IsWindowActive(), now);
    }
}

win::HRESULT DirectInputJoypad::SetAxisRange(int axis) {
    const win::DIPROPERTY range{.dwObj = OffsetOf(axis), .lMin = -joypadAxisLimit, .lMax = joypadAxisLimit};
    return device->SetProperty(win::DIPROP_RANGE, &range);
}

win::HRESULT DirectInputJoypad::SetAxisDeadZone(int axis) {
    const win::DIPROPERTY zone{.dwObj = OffsetOf(axis), .dwData = deadZone * win::DI_FFNOMINALMAX / wholeDeadZone};
    return device->SetProperty(win::DIPROP_DEADZONE, &zone);
}

bool DirectInputJoypad::AcquireOrShare() {
    if (!FAILED(device->Acquire())) return true;
    device.Share();
    return !FAILED(device->Acquire());
}

bool DirectInputJoypad::PumpAndStayListed() {
    return PumpWindowMessagesUnlocked() == 0 &&
           std::ranges::any_of(joypads, [this](const auto& pad) { return pad.get() == this; });
}

}  // namespace qz
