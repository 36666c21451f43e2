#pragma once

#include <cstddef>

#include "com.h"
#include "wave_format.h"

// An engine that mixes voices, in passes of 10 ms. Source voices play queues of buffers into submix voices and into
// the one mastering voice, which is heard. Version 2.8 is "XAudio2_8.dll"; the versions before it are classes. Any
// thread may call a voice, and so may its callback.
namespace win {

inline constexpr GUID CLSID_XAudio2_7{0x5A508685, 0xA254, 0x4FBA, {0x9B, 0x82, 0x9A, 0x24, 0xB0, 3, 6, 0xAF}};
inline constexpr GUID CLSID_XAudio2_6{0xDB05EA35, 0x0329, 0x4D4B, {0xA5, 0x3A, 0x6D, 0xEA, 0xD0, 0x3D, 0x38, 0x52}};
inline constexpr GUID CLSID_AudioReverb{0x6A93130E, 0x1D53, 0x41D1, {0xA9, 0xCF, 0xE7, 0x58, 0x80, 0x0B, 0xB1, 0x79}};
inline constexpr GUID IID_IXAudio2{0x8BCF1F58, 0x9FE7, 0x4583, {0x8A, 0xC6, 0xE2, 0xAD, 0xC4, 0x65, 0xC8, 0xBB}};

inline constexpr HRESULT XAUDIO2_E_INVALID_CALL = static_cast<HRESULT>(0x88960001);

inline constexpr UINT XAUDIO2_DEFAULT_PROCESSOR = 1, XAUDIO2_DEFAULT_CHANNELS = 0, XAUDIO2_MAX_AUDIO_CHANNELS = 32;
inline constexpr UINT XAUDIO2_SEND_USEFILTER = 0x80;
inline constexpr UINT AudioCategory_GameEffects = 6;
inline constexpr DWORD SPEAKER_STEREO = 3, SPEAKER_LOW_FREQUENCY = 8;

enum XAUDIO2_FILTER_TYPE { LowPassFilter };

struct XAUDIO2_FILTER_PARAMETERS {
    XAUDIO2_FILTER_TYPE Type = LowPassFilter;
    float Frequency = 1;  // 2 sin(π × cut-off / rate). With both at 1 everything passes, a frame later
    float OneOverQ = 1;
};

// The parameters of the reverb. Gains are decibels, delays milliseconds.
struct XAUDIO2FX_REVERB_PARAMETERS {
    float WetDryMix = 100;  // percent
    UINT ReflectionsDelay = 0;
    BYTE ReverbDelay = 0, RearDelay = 0;
    BYTE PositionLeft = 0, PositionRight = 0, PositionMatrixLeft = 0, PositionMatrixRight = 0;
    BYTE EarlyDiffusion = 0, LateDiffusion = 0;
    BYTE LowEQGain = 0, LowEQCutoff = 0, HighEQGain = 0, HighEQCutoff = 0;
    float RoomFilterFreq = 0, RoomFilterMain = 0, RoomFilterHF = 0;
    float ReflectionsGain = 0, ReverbGain = 0;
    float DecayTime = 1;  // the seconds in which it falls by 60 dB
    float Density = 0, RoomSize = 0;
    BOOL DisableLateField = false;
};

inline constexpr UINT reverbParametersSizeBefore28 = offsetof(XAUDIO2FX_REVERB_PARAMETERS, DisableLateField);

// A matrix has a row for each channel of the destination. Calls about effects are for a submix voice.
struct IXAudio2Voice {
    virtual HRESULT SetChannelVolumes(UINT channels, const float* volumes) = 0;
    virtual HRESULT SetOutputMatrix(IXAudio2Voice* destination, UINT sourceChannels, UINT destinationChannels,
                                    const float* matrix) = 0;
    virtual HRESULT SetOutputFilterParameters(IXAudio2Voice* destination, const XAUDIO2_FILTER_PARAMETERS* filter) = 0;
    virtual HRESULT SetEffectParameters(UINT effect, const void* parameters, UINT size) = 0;
    virtual HRESULT EnableEffect(UINT effect) = 0;
    virtual HRESULT DisableEffect(UINT effect) = 0;  // what comes in goes on as it is
    virtual void DestroyVoice() = 0;                 // after those that send to it; no callback runs when it returns

protected:
    ~IXAudio2Voice() = default;
};

struct IXAudio2SubmixVoice : IXAudio2Voice {};

struct IXAudio2MasteringVoice : IXAudio2Voice {
    virtual HRESULT GetChannelMask(DWORD* mask) = 0;
};

struct XAUDIO2_BUFFER {
    UINT Flags = 0;
    UINT AudioBytes = 0;
    const BYTE* pAudioData = nullptr;  // it is read until the buffer ends
    void* pContext = nullptr;
};

struct IXAudio2SourceVoice : IXAudio2Voice {
    virtual HRESULT Start() = 0;
    virtual HRESULT Stop() = 0;  // the queue stays
    virtual HRESULT SubmitSourceBuffer(const XAUDIO2_BUFFER* buffer) = 0;
    virtual HRESULT FlushSourceBuffers() = 0;            // every buffer in the queue ends
    virtual HRESULT SetFrequencyRatio(float ratio) = 0;  // limited to the most that the voice was made for
};

// A voice that has been started tells of each pass, on any thread. Its buffers are read only inside of one.
struct IXAudio2VoiceCallback {
    virtual void OnVoiceProcessingPassStart(UINT bytesRequired) = 0;  // the bytes that the queue lacks for this pass
    virtual void OnVoiceProcessingPassEnd() = 0;
    virtual void OnBufferEnd(void* context) = 0;

protected:
    ~IXAudio2VoiceCallback() = default;
};

struct XAUDIO2_SEND_DESCRIPTOR {
    UINT Flags = 0;
    IXAudio2Voice* pOutputVoice = nullptr;
};

struct XAUDIO2_VOICE_SENDS {
    UINT SendCount = 0;
    const XAUDIO2_SEND_DESCRIPTOR* pSends = nullptr;
};

struct XAUDIO2_EFFECT_DESCRIPTOR {
    IUnknown* pEffect = nullptr;  // a reverb; the voice takes a reference
    BOOL InitialState = true;
    UINT OutputChannels = 0;
};

struct XAUDIO2_EFFECT_CHAIN {
    UINT EffectCount = 0;  // one at most
    const XAUDIO2_EFFECT_DESCRIPTOR* pEffectDescriptors = nullptr;
};

struct XAUDIO2_DEVICE_DETAILS {
    char16_t DisplayName[256] = {};
    WAVEFORMATEXTENSIBLE OutputFormat;
};

// The mastering voice comes first. A voice without a list of sends goes to it. The engine outlives its voices.
struct IXAudio2 : IUnknown {
    // These two are for the versions before 2.8.
    virtual HRESULT Initialize(UINT flags, UINT processor) = 0;
    virtual HRESULT GetDeviceDetails(UINT index, XAUDIO2_DEVICE_DETAILS* details) = 0;

    virtual HRESULT CreateMasteringVoice(IXAudio2MasteringVoice** voice, UINT channels, UINT rate, UINT flags = 0,
                                         const char16_t* device = nullptr,
                                         const XAUDIO2_EFFECT_CHAIN* effects = nullptr,
                                         UINT category = AudioCategory_GameEffects) = 0;
    virtual HRESULT CreateSubmixVoice(IXAudio2SubmixVoice** voice, UINT channels, UINT rate, UINT flags, UINT stage,
                                      const XAUDIO2_VOICE_SENDS* sends, const XAUDIO2_EFFECT_CHAIN* effects) = 0;
    virtual HRESULT CreateSourceVoice(IXAudio2SourceVoice** voice, const WAVEFORMATEX* format, UINT flags,
                                      float highestRatio, IXAudio2VoiceCallback* callback,
                                      const XAUDIO2_VOICE_SENDS* sends, const XAUDIO2_EFFECT_CHAIN* effects) = 0;
};

// In "XAudio2_8.dll", with the functions of x3daudio.h.
HRESULT XAudio2Create(IXAudio2** engine, UINT flags, UINT processor);
HRESULT CreateAudioReverb(IUnknown** effect);
HRESULT CreateAudioVolumeMeter(IUnknown** effect);  // there is none: E_NOTIMPL

}  // namespace win
