#pragma once

#include "QzComPtr.h"
#include "QzSoundVoice.h"
#include "x3daudio.h"
#include "xaudio2.h"

namespace qz {

struct VoiceDestroyer {
    void operator()(win::IXAudio2Voice* voice) const { voice->DestroyVoice(); }
};

template <class Voice>
using VoicePtr = std::unique_ptr<Voice, VoiceDestroyer>;

// What the voices of the open output share.
struct XAudio2System {
    ComPtr<win::IXAudio2> engine;
    VoicePtr<win::IXAudio2MasteringVoice> master;
    int rate = 0;
    int channels = 2;
    win::DWORD speakers = win::SPEAKER_STEREO;
    win::X3DAUDIO_HANDLE room;
    decltype(&win::X3DAudioCalculate) calculate = nullptr;
    decltype(&win::CreateAudioReverb) createReverb = nullptr;  // null before 2.8, where the reverb is a class
};

// A source voice that is fed from the block, and for a 3D sound a reverb of its own. Null on failure.
std::unique_ptr<SoundVoice> CreateXAudio2Voice(const XAudio2System& system, const PcmFormat& format,
                                               std::shared_ptr<WaveDataBlock> block, bool is3D);

}  // namespace qz
