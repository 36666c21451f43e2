#include <algorithm>
#include <cstdlib>

#include "device.h"
#include "failures.h"
#include "presses.h"
#include "unicode.h"

// A pad as a DirectInput device, and its motors as effects.
namespace win {

namespace {

struct Axis {
    LONG lowest = 0, highest = UINT16_MAX;
    DWORD deadZone = 0;

    // The way from the end of the dead zone to the stop covers half of the range.
    LONG Convert(int raw) const {
        const int64_t dead = int64_t{INT16_MAX} * deadZone / DI_FFNOMINALMAX;
        const int64_t beyond = std::min(std::abs(raw), INT16_MAX) - dead;
        const int64_t middle = (int64_t{lowest} + highest) / 2;
        if (beyond <= 0) return static_cast<LONG>(middle);
        return static_cast<LONG>(middle + ((raw < 0 ? lowest : highest) - middle) * beyond / (INT16_MAX - dead));
    }
};

// What the effects of one device share.
struct Motors {
    std::shared_ptr<Pad> pad;
    std::array<Uint16, 2> speeds{};  // of the slow one and of the fast one
};

class Effect : public ReferenceCounted<IDirectInputEffect> {
public:
    Effect(std::shared_ptr<Motors> motors, int motor, DWORD magnitude)
        : motors_(std::move(motors)), motor_(motor), magnitude_(magnitude) {}

    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    HRESULT SetParameters(const DIEFFECT* effect, DWORD) override {
        magnitude_ = effect->dwMagnitude;
        return Run(running_);
    }
    HRESULT Start(DWORD, DWORD) override { return Run(true); }
    HRESULT Stop() override { return Run(false); }
    HRESULT Unload() override { return Run(false); }

private:
    HRESULT Run(bool run) {
        constexpr Uint32 untilChanged = 0;
        running_ = run;
        auto& [pad, speeds] = *motors_;
        speeds[motor_] = run ? std::min(magnitude_, DI_FFNOMINALMAX) * UINT16_MAX / DI_FFNOMINALMAX : 0;
        if (!pad->joystick) return DIERR_INPUTLOST;
        return SDL_JoystickRumble(pad->joystick, speeds[0], speeds[1], untilChanged) == 0 ? S_OK : E_FAIL;
    }

    const std::shared_ptr<Motors> motors_;
    const int motor_;
    DWORD magnitude_;
    bool running_ = false;
};

class PadDevice : public Device {
public:
    explicit PadDevice(std::shared_ptr<Pad> pad)
        : Device(c_dfDIJoystick), pad_(pad), motors_(std::make_shared<Motors>(Motors{pad})) {}

    HRESULT SetProperty(DIPROP property, const DIPROPERTY* value) override {
        if (property == DIPROP_BUFFERSIZE) return Device::SetProperty(property, value);
        const size_t number = value->dwObj / sizeof(LONG);
        if (number >= axes_.size() || static_cast<int>(number) >= SDL_JoystickNumAxes(pad_->joystick)) {
            return DIERR_OBJECTNOTFOUND;
        }
        Axis& axis = axes_[number];
        if (property == DIPROP_RANGE) {
            axis.lowest = value->lMin;
            axis.highest = value->lMax;
        } else {
            axis.deadZone = std::min(value->dwData, DI_FFNOMINALMAX);
        }
        return S_OK;
    }

    HRESULT SetEventNotification(HANDLE) override {
        return MustFail("IDirectInputDevice8W::SetEventNotification") ? E_FAIL : DI_POLLEDDEVICE;
    }

    HRESULT GetDeviceInfo(DIDEVICEINSTANCEW* instance) override {
        if (MustFail("IDirectInputDevice8W::GetDeviceInfo") || !IsPluggedIn()) return DIERR_INPUTLOST;
        *instance = DescribePad(*pad_);
        return S_OK;
    }

    HRESULT GetCapabilities(DIDEVCAPS* capabilities) override {
        if (MustFail("IDirectInputDevice8W::GetCapabilities") || !IsPluggedIn()) return DIERR_INPUTLOST;
        capabilities->dwButtons = SDL_JoystickNumButtons(pad_->joystick);
        return S_OK;
    }

    HRESULT CreateEffect(const GUID& kind, const DIEFFECT* effect, IDirectInputEffect** made, IUnknown*) override {
        *made = nullptr;
        if (!SDL_JoystickHasRumble(pad_->joystick)) return DIERR_UNSUPPORTED;
        *made = new Effect(motors_, kind == GUID_Sine, effect->dwMagnitude);
        return S_OK;
    }

private:
    bool IsPluggedIn() const override { return pad_->joystick != nullptr; }

    void Read(void* out) override {
        DIJOYSTATE& state = *static_cast<DIJOYSTATE*>(out) = {};
        const int axisCount = std::min<int>(SDL_JoystickNumAxes(pad_->joystick), axes_.size());
        for (int axis = 0; axis < axisCount; ++axis) state.axes[axis] = axes_[axis].Convert(pad_->Axis(axis));
        for (int hat = 0; hat < std::ssize(state.rgdwPOV); ++hat) state.rgdwPOV[hat] = pad_->HatAngle(hat);
        const uint32_t buttons = pad_->Buttons();
        for (size_t button = 0; button < state.rgbButtons.size(); ++button) {
            if (buttons >> button & 1) state.rgbButtons[button] = pressedByte;
        }
    }

    const std::shared_ptr<Pad> pad_;
    const std::shared_ptr<Motors> motors_;
    std::array<Axis, 8> axes_;
};

}  // namespace

Device* MakePadDevice(std::shared_ptr<Pad> pad) { return new PadDevice(std::move(pad)); }

DIDEVICEINSTANCEW DescribePad(const Pad& pad) {
    const char* name = SDL_JoystickName(pad.joystick);
    const std::u16string productName = Utf8ToUtf16(name ? name : "");
    const uint32_t product = uint32_t{SDL_JoystickGetProduct(pad.joystick)} << 16 | SDL_JoystickGetVendor(pad.joystick);
    return {.guidInstance = {static_cast<uint32_t>(pad.id), 1},
            .guidProduct = {product},
            .tszInstanceName = pad.user >= 0 ? u"Controller (XBOX 360 For Windows)" : productName,
            .tszProductName = productName};
}

}  // namespace win
