#pragma once

#include "QzInputDevices.h"

namespace qz {

// A pad that DirectInput serves. QzDirectInputJoypadSetup.cpp makes them.
class DirectInputJoypad : public JoypadRecord {
public:
    static constexpr int axisCount = 6;

    ~DirectInputJoypad() override;

    int Read(int now) override;
    void ApplyDeadZone() override;
    void Reacquire() override;
    bool HasMotor(int motor) const override { return static_cast<bool>(effects[motor]); }
    void SendVibration(int now) override;

    win::HRESULT SetAxisRange(int axis);
    win::HRESULT SetAxisDeadZone(int axis);

    InputDevice device;
    std::array<ComPtr<win::IDirectInputEffect>, 2> effects;  // of each motor

private:
    bool AcquireOrShare();
    bool PumpAndStayListed();
};

}  // namespace qz
