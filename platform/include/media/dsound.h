#pragma once

#include "com.h"
#include "wave_format.h"

// Sound buffers that the system mixes. Offsets and sizes are bytes, volumes and pans hundredths of a decibel. Any
// thread may call a buffer.
namespace win {

inline constexpr GUID CLSID_DirectSound{0x47D4D946, 0x62E8, 0x11CF, {0x93, 0xBC, 0x44, 0x45, 0x53, 0x54, 0, 0}};
inline constexpr GUID IID_IDirectSound{0x279AFA83, 0x4981, 0x11CE, {0xA5, 0x21, 0, 0x20, 0xAF, 0x0B, 0xE5, 0x60}};

inline constexpr HRESULT DSERR_CONTROLUNAVAIL = static_cast<HRESULT>(0x8878001E);
inline constexpr HRESULT DSERR_INVALIDCALL = static_cast<HRESULT>(0x88780032);
inline constexpr HRESULT DSERR_BADFORMAT = static_cast<HRESULT>(0x88780064);
inline constexpr HRESULT DSERR_NODRIVER = static_cast<HRESULT>(0x88780078);
inline constexpr HRESULT DSERR_UNINITIALIZED = static_cast<HRESULT>(0x887800AA);

inline constexpr DWORD DSSCL_PRIORITY = 2;
inline constexpr DWORD DSBPLAY_LOOPING = 1;
inline constexpr DWORD DSBSTATUS_PLAYING = 1;
inline constexpr LONG DSBVOLUME_MIN = -10000, DSBPAN_RIGHT = 10000;

inline constexpr DWORD DSCAPS_PRIMARYMONO = 1, DSCAPS_PRIMARYSTEREO = 2;
inline constexpr DWORD DSCAPS_PRIMARY8BIT = 4, DSCAPS_PRIMARY16BIT = 8;
inline constexpr DWORD DSCAPS_SECONDARYMONO = 0x100, DSCAPS_SECONDARYSTEREO = 0x200;
inline constexpr DWORD DSCAPS_SECONDARY8BIT = 0x400, DSCAPS_SECONDARY16BIT = 0x800;
struct DSCAPS {
    DWORD dwSize = sizeof(DSCAPS);
    DWORD dwFlags = 0;
    DWORD dwMinSecondarySampleRate = 0, dwMaxSecondarySampleRate = 0;
    DWORD dwTotalHwMemBytes = 0, dwFreeHwMemBytes = 0;
};

inline constexpr DWORD DSBCAPS_PRIMARYBUFFER = 1, DSBCAPS_STATIC = 2, DSBCAPS_LOCSOFTWARE = 8;
inline constexpr DWORD DSBCAPS_CTRLFREQUENCY = 0x20, DSBCAPS_CTRLPAN = 0x40, DSBCAPS_CTRLVOLUME = 0x80;
inline constexpr DWORD DSBCAPS_GLOBALFOCUS = 0x8000, DSBCAPS_GETCURRENTPOSITION2 = 0x10000;
struct DSBUFFERDESC {
    DWORD dwSize = sizeof(DSBUFFERDESC);
    DWORD dwFlags = 0;
    DWORD dwBufferBytes = 0;                    // 0 for the primary buffer
    const WAVEFORMATEX* lpwfxFormat = nullptr;  // null for the primary buffer
};

// The primary buffer has no samples: it only takes a format.
struct IDirectSoundBuffer : IUnknown {
    virtual HRESULT SetFormat(const WAVEFORMATEX* format) = 0;

    // The second stretch is where the first wraps around the end. What was written is heard from Unlock on.
    virtual HRESULT Lock(DWORD offset, DWORD size, void** first, DWORD* firstSize, void** second, DWORD* secondSize,
                         DWORD flags) = 0;
    virtual HRESULT Unlock(void* first, DWORD firstSize, void* second, DWORD secondSize) = 0;

    // Plays from the current position. A buffer that has played to its end is at 0 again.
    virtual HRESULT Play(DWORD reserved, DWORD priority, DWORD flags) = 0;
    virtual HRESULT Stop() = 0;
    virtual HRESULT GetStatus(DWORD* status) = 0;
    virtual HRESULT GetCurrentPosition(DWORD* play, DWORD* write) = 0;  // either may be null
    virtual HRESULT SetCurrentPosition(DWORD offset) = 0;

    // Each needs its flag in the description of the buffer.
    virtual HRESULT GetFrequency(DWORD* frequency) = 0;
    virtual HRESULT SetFrequency(DWORD frequency) = 0;  // 0: the rate of its format
    virtual HRESULT SetVolume(LONG volume) = 0;         // 0 at most
    virtual HRESULT SetPan(LONG pan) = 0;               // lowers the other side; below 0 is left
};

struct IDirectSound : IUnknown {
    virtual HRESULT Initialize(const GUID* device) = 0;
    virtual HRESULT SetCooperativeLevel(HWND window, DWORD level) = 0;
    virtual HRESULT GetCaps(DSCAPS* capabilities) = 0;
    virtual HRESULT CreateSoundBuffer(const DSBUFFERDESC* description, IDirectSoundBuffer** buffer,
                                      IUnknown* outer) = 0;
};

// In "DSound.DLL".
using LPDSENUMCALLBACKW = BOOL (*)(GUID* device, const char16_t* description, const char16_t* module, void* context);
HRESULT DirectSoundEnumerateW(LPDSENUMCALLBACKW callback, void* context);

}  // namespace win
