#pragma once

#include "QzComPtr.h"
#include "QzInputState.h"
#include "QzWinAPI.h"
#include "dinput.h"
#include "xinput.h"

// The system's input devices.
namespace qz {

// A DirectInput device, and the event by which it says that its state changed.
class InputDevice {
public:
    InputDevice() = default;
    ~InputDevice() { Close(); }
    InputDevice(const InputDevice&) = delete;
    InputDevice& operator=(const InputDevice&) = delete;

    win::HRESULT Open(const GUID& instance);
    void Close();
    explicit operator bool() const { return static_cast<bool>(device_); }
    win::IDirectInputDevice8W* operator->() const { return device_.Get(); }

    win::HRESULT Share();      // to be read also while the window is inactive
    win::HRESULT TakeAlone();  // to be read only while it is active, and by no other program

    win::HRESULT MakeEvent();
    win::HRESULT AttachEvent();
    bool HasChanged() const;
    void ForgetChange();

    // Acquires the device again when it was lost.
    template <class State>
    bool Read(State& state) {
        const auto read = [&] { return !win::FAILED(device_->GetDeviceState(sizeof state, &state)); };
        return read() || (!win::FAILED(device_->Acquire()) && read());
    }

private:
    ComPtr<win::IDirectInputDevice8W> device_;
    win::HANDLE event_ = nullptr;
};

struct XInputModule {
    win::HMODULE module = nullptr;
    decltype(&win::XInputGetState) GetState = nullptr;
    decltype(&win::XInputSetState) SetState = nullptr;
};

struct InputDevices {
    bool isSetUp = false;  // with or without DirectInput
    XInputModule xinput;
    ComPtr<win::IDirectInput8W> directInput;
    InputDevice mouse, keyboard;
};
extern InputDevices& inputDevices;  // written by QzInputDevices.cpp

void MakeKeyboardReadDue();  // lets the next read happen even within the same millisecond
void DropDeviceWheelTurns();

// These add to the list of pads.
void SetupXInputJoypads();
void SetupDirectInputJoypads();
void SetupMultimediaJoypads();

// Whether the system knows a device of this product as one for XInput. False whenever it can't be asked.
bool CheckXInputDeviceByWmi(const GUID& product);

}  // namespace qz
