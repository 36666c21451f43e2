#pragma once

#include <array>
#include <optional>
#include <string>

#include "com.h"

// Keyboard, mouse and game controllers as devices whose whole state is read at once.
namespace win {

inline constexpr DWORD DIRECTINPUT_VERSION = 0x0800;
inline constexpr HRESULT DI_POLLEDDEVICE = 2;  // a success: the device changes only when it is polled
inline constexpr HRESULT DIERR_INPUTLOST = static_cast<HRESULT>(0x8007001E);
inline constexpr HRESULT DIERR_NOTACQUIRED = static_cast<HRESULT>(0x8007000C);
inline constexpr HRESULT DIERR_INVALIDPARAM = static_cast<HRESULT>(0x80070057);
inline constexpr HRESULT DIERR_OBJECTNOTFOUND = static_cast<HRESULT>(0x80070002);
inline constexpr HRESULT DIERR_OTHERAPPHASPRIO = static_cast<HRESULT>(0x80070005);
inline constexpr HRESULT DIERR_UNSUPPORTED = static_cast<HRESULT>(0x80004001);

// A key or button is down while bit 7 of its byte is set. One that was pressed and released between two reads shows as
// down in the second.
using DIKEYBOARDSTATE = std::array<BYTE, 256>;  // by the keys' places

struct DIMOUSESTATE2 {
    LONG lX = 0, lY = 0, lZ = 0;  // since the last read; 120 for each notch of the wheel
    std::array<BYTE, 8> rgbButtons{};
};

struct DIJOYSTATE {
    std::array<LONG, 8> axes{};                   // X, Y, Z, Rx, Ry, Rz and two sliders
    std::array<LONG, 4> rgdwPOV{-1, -1, -1, -1};  // hundredths of a degree
    std::array<BYTE, 32> rgbButtons{};
};

struct DIDATAFORMAT {
    DWORD dwDataSize;
};
inline constexpr DIDATAFORMAT c_dfDIKeyboard{sizeof(DIKEYBOARDSTATE)}, c_dfDIMouse2{sizeof(DIMOUSESTATE2)},
    c_dfDIJoystick{sizeof(DIJOYSTATE)};

// A foreground device can be read only while its window is active.
inline constexpr DWORD DISCL_EXCLUSIVE = 1, DISCL_NONEXCLUSIVE = 2, DISCL_FOREGROUND = 4, DISCL_BACKGROUND = 8;

enum DIPROP { DIPROP_BUFFERSIZE, DIPROP_RANGE, DIPROP_DEADZONE };
struct DIPROPERTY {
    DWORD dwObj = 0;   // of an axis: its offset in DIJOYSTATE
    DWORD dwData = 0;  // a dead zone is 0 to 10000
    LONG lMin = 0, lMax = 0;
};

struct DIDEVICEINSTANCEW {
    GUID guidInstance, guidProduct;
    std::u16string tszInstanceName, tszProductName;
};
struct DIDEVCAPS {
    DWORD dwButtons = 0;
};

// Effects push along X and Y. This layer lets a constant force run the slow motor and a sine the fast one.
inline constexpr DWORD DI_FFNOMINALMAX = 10000;
inline constexpr DWORD DIEB_NOTRIGGER = 0xFFFFFFFF;
inline constexpr DWORD DIEFF_OBJECTOFFSETS = 2, DIEFF_CARTESIAN = 0x10, DIEFF_POLAR = 0x20;
inline constexpr DWORD DIEP_TYPESPECIFICPARAMS = 0x100, DIEP_NORESTART = 0x40000000;

struct DIENVELOPE {
    DWORD dwAttackLevel, dwAttackTime, dwFadeLevel, dwFadeTime;  // times in microseconds
};
struct DIEFFECT {
    DWORD dwFlags = 0, dwDuration = 0, dwGain = 0, dwTriggerButton = 0;
    std::optional<DIENVELOPE> envelope;
    DWORD dwMagnitude = 0, dwPeriod = 0;
};

struct IDirectInputEffect : IUnknown {
    virtual HRESULT SetParameters(const DIEFFECT* effect, DWORD flags) = 0;
    virtual HRESULT Start(DWORD iterations, DWORD flags) = 0;
    virtual HRESULT Stop() = 0;
    virtual HRESULT Unload() = 0;
};

struct IDirectInputDevice8W : IUnknown {
    virtual HRESULT SetDataFormat(const DIDATAFORMAT* format) = 0;
    virtual HRESULT SetCooperativeLevel(HWND window, DWORD level) = 0;
    virtual HRESULT SetProperty(DIPROP property, const DIPROPERTY* value) = 0;
    virtual HRESULT SetEventNotification(HANDLE event) = 0;  // it is set whenever the state changes; null: no more
    virtual HRESULT Acquire() = 0;
    virtual HRESULT Unacquire() = 0;
    virtual HRESULT Poll() = 0;
    virtual HRESULT GetDeviceState(DWORD size, void* state) = 0;  // only while it is acquired
    virtual HRESULT GetDeviceInfo(DIDEVICEINSTANCEW* instance) = 0;
    virtual HRESULT GetCapabilities(DIDEVCAPS* capabilities) = 0;
    virtual HRESULT CreateEffect(const GUID& kind, const DIEFFECT* effect, IDirectInputEffect** made,
                                 IUnknown* outer) = 0;
};

inline constexpr DWORD DI8DEVCLASS_GAMECTRL = 4;
inline constexpr DWORD DIEDFL_ATTACHEDONLY = 1;
inline constexpr BOOL DIENUM_STOP = 0, DIENUM_CONTINUE = 1;

struct IDirectInput8W : IUnknown {
    using Callback = BOOL (*)(const DIDEVICEINSTANCEW* instance, void* context);

    virtual HRESULT Initialize(HMODULE program, DWORD version) = 0;
    virtual HRESULT CreateDevice(const GUID& instance, IDirectInputDevice8W** made, IUnknown* outer) = 0;
    // A pad that XInput serves too is listed under the instance name that all such pads have.
    virtual HRESULT EnumDevices(DWORD deviceClass, Callback callback, void* context, DWORD flags) = 0;
};

// The ids are this layer's own.
inline constexpr GUID CLSID_DirectInput8{0x7D100001}, IID_IDirectInput8W{0x7D100002};
inline constexpr GUID GUID_SysKeyboard{0x7D100003}, GUID_SysMouse{0x7D100004};
inline constexpr GUID GUID_ConstantForce{0x7D100005}, GUID_Sine{0x7D100006};

}  // namespace win
