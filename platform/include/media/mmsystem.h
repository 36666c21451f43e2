#pragma once

#include "wave_format.h"

// The oldest ways to make a sound, in "winmm.dll": a queue of samples, and commands that play a MIDI file.
namespace win {

using MMRESULT = UINT;
inline constexpr MMRESULT MMSYSERR_NOERROR = 0, MMSYSERR_ERROR = 1, MMSYSERR_INVALPARAM = 11;
inline constexpr MMRESULT WAVERR_BADFORMAT = 32, WAVERR_STILLPLAYING = 33, WAVERR_UNPREPARED = 34;

using HWAVEOUT = class WaveOut*;
inline constexpr UINT WAVE_MAPPER = 0xFFFFFFFF;  // the default device
inline constexpr DWORD CALLBACK_FUNCTION = 0x30000;
inline constexpr UINT WOM_OPEN = 0x3BB, WOM_CLOSE = 0x3BC, WOM_DONE = 0x3BD;
inline constexpr DWORD WHDR_PREPARED = 2, WHDR_INQUEUE = 0x10;

struct WAVEHDR {
    BYTE* lpData = nullptr;
    DWORD dwBufferLength = 0;
    DWORD dwFlags = 0;
    DWORD dwLoops = 0;
};

// WOM_DONE comes on any thread, with the header that has been played. It may be written again from there.
using WAVEOUTPROC = void (*)(HWAVEOUT device, UINT message, void* instance, WAVEHDR* header, uintptr_t unused);

MMRESULT waveOutOpen(HWAVEOUT* device, UINT deviceId, const WAVEFORMATEX* format, WAVEOUTPROC callback, void* instance,
                     DWORD flags);
MMRESULT waveOutPrepareHeader(HWAVEOUT device, WAVEHDR* header, UINT headerSize);
MMRESULT waveOutUnprepareHeader(HWAVEOUT device, WAVEHDR* header, UINT headerSize);  // refuses one in the queue
MMRESULT waveOutWrite(HWAVEOUT device, WAVEHDR* header, UINT headerSize);
MMRESULT waveOutReset(HWAVEOUT device);  // every header in the queue is done when it returns
MMRESULT waveOutClose(HWAVEOUT device);  // refuses while the queue holds a header

using MCIDEVICEID = UINT;
using MCIERROR = DWORD;  // 0 is none
inline constexpr MCIERROR MCIERR_INVALID_DEVICE_ID = 257, MCIERR_UNRECOGNIZED_COMMAND = 261, MCIERR_HARDWARE = 262,
                          MCIERR_INVALID_FILE = 296;
inline constexpr UINT MCI_OPEN = 0x803, MCI_CLOSE = 0x804, MCI_PLAY = 0x806;
inline constexpr DWORD MCI_NOTIFY = 1, MCI_FROM = 4, MCI_OPEN_ELEMENT = 0x200;
inline constexpr WPARAM MCI_NOTIFY_SUCCESSFUL = 1;

struct MCI_OPEN_PARMS {
    MCIDEVICEID wDeviceID = 0;                   // filled in by the call
    const char16_t* lpstrElementName = nullptr;  // the path of a MIDI file
};

struct MCI_PLAY_PARMS {
    HWND dwCallback = nullptr;  // with MCI_NOTIFY it is posted MM_MCINOTIFY when the song has played to its end
    DWORD dwFrom = 0;           // with MCI_FROM, in milliseconds
};

// For one thread. `parameters` is the record of the command; MCI_CLOSE has none, and posts nothing.
MCIERROR mciSendCommandW(MCIDEVICEID device, UINT command, DWORD flags, void* parameters);

}  // namespace win
