#pragma once

#include "dsound.h"

// MIDI songs as segments, which a loader makes and a performance plays, one at a time. For one thread.
namespace win {

inline constexpr GUID CLSID_DirectMusicLoader{0xD2AC2892, 0xB39B, 0x11D1, {0x87, 4, 0, 0x60, 8, 0x93, 0xB1, 0xBD}};
inline constexpr GUID CLSID_DirectMusicPerformance{0xD2AC2881, 0xB39B, 0x11D1, {0x87, 4, 0, 0x60, 8, 0x93, 0xB1, 0xBD}};
inline constexpr GUID CLSID_DirectMusic{0x636B9F10, 0x0C7D, 0x11D1, {0x95, 0xB2, 0, 0x20, 0xAF, 0xDC, 0x74, 0x21}};
inline constexpr GUID IID_IDirectMusicLoader8{
    0x19E7C08C, 0x0A44, 0x4E6A, {0xA1, 0x16, 0x59, 0x5A, 0x7C, 0xD5, 0xDE, 0x8C}};
inline constexpr GUID IID_IDirectMusicPerformance8{
    0x679C4137, 0xC62E, 0x4147, {0xB2, 0xB4, 0x9D, 0x56, 0x9A, 0xCB, 0x25, 0x4C}};
inline constexpr GUID IID_IDirectMusic{0x6536115A, 0x7B2D, 0x11D2, {0xBA, 0x18, 0, 0, 0xF8, 0x75, 0xAC, 0x12}};
inline constexpr GUID IID_IDirectMusic8{0x2D3629F7, 0x813D, 0x4939, {0x85, 8, 0xF0, 0x5C, 0x6B, 0x75, 0xFD, 0x97}};
inline constexpr GUID IID_IDirectMusicSegment8{0x7D0D3001};
inline constexpr GUID GUID_PerfMasterVolume{0x7D0D3002};  // a LONG, in hundredths of a decibel

inline constexpr DWORD DMUS_PC_INPUTCLASS = 0, DMUS_PC_OUTPUTCLASS = 1;

struct DMUS_PORTCAPS {
    DWORD dwSize = sizeof(DMUS_PORTCAPS);
    DWORD dwClass = DMUS_PC_INPUTCLASS;
    char16_t wszDescription[128] = {};
};

struct IDirectMusic : IUnknown {
    virtual HRESULT EnumPort(DWORD index, DMUS_PORTCAPS* capabilities) = 0;  // S_FALSE behind the last one
};

struct IDirectMusic8 : IDirectMusic {};

struct IDirectMusicSegment8 : IUnknown {
    // The performance begins to load the instruments, with its first song. A song that is played waits for them.
    virtual HRESULT Download(IUnknown* performance) = 0;
    virtual HRESULT Unload(IUnknown* performance) = 0;
};

struct DMUS_OBJECTDESC {
    DWORD dwSize = sizeof(DMUS_OBJECTDESC);
    int64_t llMemLength = 0;
    const BYTE* pbMemData = nullptr;  // a MIDI file; it is not needed afterwards
};

// It keeps a reference to each object that it has made, until it is told to release it.
struct IDirectMusicLoader8 : IUnknown {
    virtual HRESULT GetObject(const DMUS_OBJECTDESC* description, const GUID& interfaceId, void** object) = 0;
    virtual HRESULT ReleaseObjectByUnknown(IUnknown* object) = 0;
};

inline constexpr DWORD DMUS_APATH_SHARED_STEREOPLUSREVERB = 1, DMUS_APATH_DYNAMIC_STEREO = 8;
inline constexpr DWORD DMUS_AUDIOF_ALL = 0x3F;
inline constexpr DWORD DMUS_AUDIOPARAMS_FEATURES = 1, DMUS_AUDIOPARAMS_SAMPLERATE = 4;

struct DMUS_AUDIOPARAMS {
    DWORD dwSize = sizeof(DMUS_AUDIOPARAMS);
    BOOL fInitNow = false;
    DWORD dwValidData = 0;
    DWORD dwFeatures = 0;
    DWORD dwSampleRate = 0;
};

// Everything happens at once: times and flags are 0. Where a segment may be null, that means whichever plays.
struct IDirectMusicPerformance8 : IUnknown {
    // Hands out a DirectSound object that is ready for buffers. The other calls need this one first.
    virtual HRESULT InitAudio(IDirectMusic** music, IDirectSound** sound, HWND window, DWORD pathType, DWORD channels,
                              DWORD features, const DMUS_AUDIOPARAMS* parameters) = 0;
    virtual HRESULT GetGlobalParam(const GUID& type, void* value, DWORD size) = 0;
    virtual HRESULT PlaySegment(IDirectMusicSegment8* segment, DWORD flags, int64_t startTime) = 0;
    virtual HRESULT StopEx(IUnknown* segment, int64_t stopTime, DWORD flags) = 0;
    virtual HRESULT Stop(IDirectMusicSegment8* segment, void* state, LONG stopTime, DWORD flags) = 0;
    // S_OK or S_FALSE. A song that has ended before anybody asked gives S_OK once.
    virtual HRESULT IsPlaying(IDirectMusicSegment8* segment, void* state) = 0;
    virtual HRESULT CloseDown() = 0;
};

}  // namespace win
