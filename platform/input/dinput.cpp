#include "dinput.h"

#include "device.h"
#include "failures.h"

namespace win {

namespace {

Device* MakeDevice(const GUID& instance) {
    if (instance == GUID_SysKeyboard) return MakeKeyboardDevice();
    if (instance == GUID_SysMouse) return MakeMouseDevice();
    for (const auto& pad : Pads()) {
        if (DescribePad(*pad).guidInstance == instance) return MakePadDevice(pad);
    }
    return nullptr;
}

class DirectInput : public ReferenceCounted<IDirectInput8W> {
public:
    HRESULT QueryInterface(const GUID& interfaceId, void** object) override {
        if (interfaceId != IID_IDirectInput8W) return E_NOINTERFACE;
        AddRef();
        *object = static_cast<IDirectInput8W*>(this);
        return S_OK;
    }

    HRESULT Initialize(HMODULE, DWORD) override { return MustFail("IDirectInput8W::Initialize") ? E_FAIL : S_OK; }

    HRESULT CreateDevice(const GUID& instance, IDirectInputDevice8W** made, IUnknown*) override {
        *made = MustFail("IDirectInput8W::CreateDevice") ? nullptr : MakeDevice(instance);
        return *made ? S_OK : DIERR_OBJECTNOTFOUND;
    }

    HRESULT EnumDevices(DWORD, Callback callback, void* context, DWORD) override {
        std::vector<DIDEVICEINSTANCEW> instances;
        for (const auto& pad : Pads()) instances.push_back(DescribePad(*pad));
        for (const DIDEVICEINSTANCEW& instance : instances) {
            if (callback(&instance, context) == DIENUM_STOP) break;
        }
        return S_OK;
    }
};

}  // namespace

extern const ComClass directInputClass{CLSID_DirectInput8, []() -> IUnknown* { return new DirectInput; }};

}  // namespace win
