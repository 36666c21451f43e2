#pragma once

#include "dinput.h"
#include "pads.h"

namespace win {

// What all DirectInput devices do alike. What only a pad can do fails here.
class Device : public ReferenceCounted<IDirectInputDevice8W> {
public:
    explicit Device(const DIDATAFORMAT& format) : stateSize_(format.dwDataSize) {}

    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    HRESULT SetDataFormat(const DIDATAFORMAT* format) override;
    HRESULT SetCooperativeLevel(HWND window, DWORD level) override;
    HRESULT SetProperty(DIPROP property, const DIPROPERTY* value) override;
    HRESULT Acquire() override;
    HRESULT Unacquire() override;
    HRESULT Poll() override { return S_OK; }
    HRESULT GetDeviceState(DWORD size, void* state) override;
    HRESULT GetDeviceInfo(DIDEVICEINSTANCEW*) override { return DIERR_UNSUPPORTED; }
    HRESULT GetCapabilities(DIDEVCAPS*) override { return DIERR_UNSUPPORTED; }
    HRESULT CreateEffect(const GUID&, const DIEFFECT*, IDirectInputEffect**, IUnknown*) override {
        return DIERR_UNSUPPORTED;
    }

protected:
    virtual bool IsPluggedIn() const = 0;
    virtual void Read(void* state) = 0;

private:
    bool IsAvailable() const;

    const DWORD stateSize_;
    HWND foregroundWindow_ = nullptr;  // null for a background device
    bool acquired_ = false;
};

Device* MakeKeyboardDevice();
Device* MakeMouseDevice();
Device* MakePadDevice(std::shared_ptr<Pad> pad);
DIDEVICEINSTANCEW DescribePad(const Pad& pad);

}  // namespace win
