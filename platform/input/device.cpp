#include "device.h"

#include "desktop.h"
#include "failures.h"

namespace win {

HRESULT Device::SetDataFormat(const DIDATAFORMAT* format) {
    const bool fails = MustFail("IDirectInputDevice8W::SetDataFormat") || format->dwDataSize != stateSize_;
    return fails ? DIERR_INVALIDPARAM : S_OK;
}

HRESULT Device::SetCooperativeLevel(HWND window, DWORD level) {
    if (MustFail("IDirectInputDevice8W::SetCooperativeLevel")) return E_FAIL;
    foregroundWindow_ = level & DISCL_FOREGROUND ? window : nullptr;
    return S_OK;
}

HRESULT Device::SetProperty(DIPROP property, const DIPROPERTY*) {
    const bool fails = MustFail("IDirectInputDevice8W::SetProperty") || property != DIPROP_BUFFERSIZE;
    return fails ? DIERR_UNSUPPORTED : S_OK;
}

HRESULT Device::Acquire() {
    acquired_ = !MustFail("IDirectInputDevice8W::Acquire") && IsAvailable();
    return acquired_ ? S_OK : DIERR_OTHERAPPHASPRIO;
}

HRESULT Device::Unacquire() {
    acquired_ = false;
    return S_OK;
}

HRESULT Device::GetDeviceState(DWORD size, void* state) {
    if (size != stateSize_) return DIERR_INVALIDPARAM;
    if (!acquired_) return DIERR_NOTACQUIRED;
    if (MustFail("IDirectInputDevice8W::GetDeviceState") || !IsAvailable()) {
        acquired_ = false;
        return DIERR_INPUTLOST;
    }
    Read(state);
    return S_OK;
}

bool Device::IsAvailable() const {
    return IsPluggedIn() && (!foregroundWindow_ || (IsAlive(foregroundWindow_) && foregroundWindow_->active));
}

}  // namespace win
