#pragma once

#include "single_interface.h"
#include "task_memory.h"
#include "wave_format.h"

// The sound devices of the machine, and a stream of samples to one. Times count units of 100 ns.
namespace win {

inline constexpr GUID CLSID_MMDeviceEnumerator{
    0xBCDE0395, 0xE52F, 0x467C, {0x8E, 0x3D, 0xC4, 0x57, 0x92, 0x91, 0x69, 0x2E}};
inline constexpr GUID IID_IMMDeviceEnumerator{
    0xA95664D2, 0x9614, 0x4F35, {0xA7, 0x46, 0xDE, 0x8D, 0xB6, 0x36, 0x17, 0xE6}};
inline constexpr GUID IID_IMMNotificationClient{
    0x7991EEC9, 0x7E89, 0x4D85, {0x83, 0x90, 0x6C, 0x70, 0x3C, 0xEC, 0x60, 0xC0}};
inline constexpr GUID IID_IAudioClient{0x1CB9AD4C, 0xDBFA, 0x4C32, {0xB1, 0x78, 0xC2, 0xF5, 0x68, 0xA7, 0x03, 0xB2}};
inline constexpr GUID IID_IAudioClock{0xCD63314F, 0x3FBA, 0x4A1B, {0x81, 0x2C, 0xEF, 0x96, 0x35, 0x87, 0x28, 0xE7}};
inline constexpr GUID IID_IAudioRenderClient{
    0xF294ACFC, 0x3146, 0x4483, {0xA7, 0xBF, 0xAD, 0xDC, 0xA7, 0xC2, 0x60, 0xE2}};
inline constexpr GUID PKEY_Device_FriendlyName{0x7D000A01};

inline constexpr HRESULT AUDCLNT_E_NOT_INITIALIZED = static_cast<HRESULT>(0x88890001);
inline constexpr HRESULT AUDCLNT_E_ALREADY_INITIALIZED = static_cast<HRESULT>(0x88890002);
inline constexpr HRESULT AUDCLNT_E_BUFFER_TOO_LARGE = static_cast<HRESULT>(0x88890006);
inline constexpr HRESULT AUDCLNT_E_UNSUPPORTED_FORMAT = static_cast<HRESULT>(0x88890008);
inline constexpr HRESULT AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED = static_cast<HRESULT>(0x88890019);

using REFERENCE_TIME = int64_t;
inline constexpr REFERENCE_TIME referenceTimesPerSecond = 10'000'000;

enum EDataFlow { eRender, eCapture };
enum ERole { eConsole, eMultimedia, eCommunications };
enum AUDCLNT_SHAREMODE { AUDCLNT_SHAREMODE_SHARED, AUDCLNT_SHAREMODE_EXCLUSIVE };
inline constexpr DWORD AUDCLNT_STREAMFLAGS_EVENTCALLBACK = 0x40000;
inline constexpr DWORD STGM_READ = 0;

struct IAudioRenderClient : IUnknown {
    virtual HRESULT GetBuffer(UINT frames, BYTE** data) = 0;  // refuses more frames than there is room for
    virtual HRESULT ReleaseBuffer(UINT frames, DWORD flags) = 0;
};

// The stream has played for `position` / `frequency` seconds.
struct IAudioClock : IUnknown {
    virtual HRESULT GetFrequency(uint64_t* frequency) = 0;
    virtual HRESULT GetPosition(uint64_t* position, uint64_t* performanceCounter) = 0;
};

// It plays from Start until it and its services are released.
struct IAudioClient : IUnknown {
    virtual HRESULT GetDevicePeriod(REFERENCE_TIME* standard, REFERENCE_TIME* minimum) = 0;
    virtual HRESULT GetMixFormat(WAVEFORMATEX** format) = 0;  // for CoTaskMemFree
    virtual HRESULT IsFormatSupported(AUDCLNT_SHAREMODE mode, const WAVEFORMATEX* format, WAVEFORMATEX** closest) = 0;

    // After AUDCLNT_E_BUFFER_SIZE_NOT_ALIGNED, GetBufferSize tells the next size that would do.
    virtual HRESULT Initialize(AUDCLNT_SHAREMODE mode, DWORD flags, REFERENCE_TIME duration, REFERENCE_TIME period,
                               const WAVEFORMATEX* format, const GUID* group) = 0;
    virtual HRESULT GetBufferSize(UINT* frames) = 0;
    virtual HRESULT GetCurrentPadding(UINT* frames) = 0;  // those that wait to be played
    virtual HRESULT SetEventHandle(HANDLE event) = 0;     // set whenever a whole buffer may be written
    virtual HRESULT GetService(const GUID& interfaceId, void** object) = 0;
    virtual HRESULT Start() = 0;
};

struct IPropertyStore : IUnknown {
    virtual HRESULT GetValue(const GUID& key, PROPVARIANT* value) = 0;
};

struct IMMDevice : IUnknown {
    virtual HRESULT Activate(const GUID& interfaceId, DWORD context, PROPVARIANT* parameters, void** object) = 0;
    virtual HRESULT OpenPropertyStore(DWORD access, IPropertyStore** store) = 0;
};

// Called on any thread, but not after it has been unregistered.
struct IMMNotificationClient : IUnknown {
    virtual HRESULT OnDeviceStateChanged(const char16_t* device, DWORD state) = 0;
    virtual HRESULT OnDeviceAdded(const char16_t* device) = 0;
    virtual HRESULT OnDeviceRemoved(const char16_t* device) = 0;
    virtual HRESULT OnDefaultDeviceChanged(EDataFlow flow, ERole role, const char16_t* device) = 0;
    virtual HRESULT OnPropertyValueChanged(const char16_t* device, const GUID& key) = 0;
};

// A machine without a sound card has a silent device in its place, which keeps time.
struct IMMDeviceEnumerator : IUnknown {
    virtual HRESULT GetDefaultAudioEndpoint(EDataFlow flow, ERole role, IMMDevice** device) = 0;
    virtual HRESULT RegisterEndpointNotificationCallback(IMMNotificationClient* client) = 0;  // adds no reference
    virtual HRESULT UnregisterEndpointNotificationCallback(IMMNotificationClient* client) = 0;
};

}  // namespace win
