#include "xaudio2.h"

#include "failures.h"
#include "modules.h"
#include "single_interface.h"
#include "sound_device.h"
#include "voices.h"

namespace win {

namespace {

constexpr int passesPerSecond = 100;

class Engine final : public SingleInterface<IXAudio2, IID_IXAudio2>, SoundDevice {
public:
    explicit Engine(bool isInitialized) : isInitialized_(isInitialized) {}
    ~Engine() override { speaker_->Remove(*this); }

    HRESULT Initialize(UINT, UINT) override {
        isInitialized_ = !MustFail("IXAudio2::Initialize");
        return isInitialized_ ? S_OK : E_FAIL;
    }

    HRESULT GetDeviceDetails(UINT index, XAUDIO2_DEVICE_DETAILS* details) override {
        if (MustFail("IXAudio2::GetDeviceDetails") || index > 0) return E_INVALIDARG;
        const SoundCard card = speaker_->Card();
        *details = {.OutputFormat = MakeExtensibleWaveFormat(2, card.rate, card.bits, card.bits, card.bits == 32)};
        card.name.copy(details->DisplayName, std::size(details->DisplayName) - 1);
        return S_OK;
    }

    HRESULT CreateMasteringVoice(IXAudio2MasteringVoice** voice, UINT channels, UINT rate, UINT, const char16_t*,
                                 const XAUDIO2_EFFECT_CHAIN* effects, UINT) override {
        *voice = nullptr;
        if (MustFail("IXAudio2::CreateMasteringVoice")) return E_FAIL;
        const auto guard = speaker_->Hold();
        if (!isInitialized_ || !graph_.masters.empty()) return XAUDIO2_E_INVALID_CALL;
        if (channels != XAUDIO2_DEFAULT_CHANNELS || !CanPlayAt(rate) || effects) return E_INVALIDARG;
        graph_.rate = static_cast<int>(rate);
        graph_.passFrames = rate / passesPerSecond;
        *voice = AddMasteringVoice(graph_);
        played_ = graph_.passFrames;
        PlayAt(rate);
        speaker_->Add(*this);
        return S_OK;
    }

    HRESULT CreateSubmixVoice(IXAudio2SubmixVoice** voice, UINT channels, UINT rate, UINT, UINT,
                              const XAUDIO2_VOICE_SENDS* sends, const XAUDIO2_EFFECT_CHAIN* effects) override {
        return Create("IXAudio2::CreateSubmixVoice", voice, channels, [&] {
            return !sends && rate == static_cast<UINT>(graph_.rate) ? AddSubmixVoice(graph_, channels, effects)
                                                                    : nullptr;
        });
    }

    HRESULT CreateSourceVoice(IXAudio2SourceVoice** voice, const WAVEFORMATEX* format, UINT, float highestRatio,
                              IXAudio2VoiceCallback* callback, const XAUDIO2_VOICE_SENDS* sends,
                              const XAUDIO2_EFFECT_CHAIN* effects) override {
        return Create("IXAudio2::CreateSourceVoice", voice, format->nChannels, [&]() -> IXAudio2SourceVoice* {
            const auto layout = SampleLayout::Of(*format);
            if (!layout || !CanPlayAt(format->nSamplesPerSec) || !callback || effects) return nullptr;
            return AddSourceVoice(graph_, *layout, format->nSamplesPerSec, highestRatio, *callback, sends);
        });
    }

private:
    template <class Interface, class Add>
    HRESULT Create(const char* method, Interface** voice, UINT channels, Add add) {
        *voice = nullptr;
        if (MustFail(method)) return E_FAIL;
        const auto guard = speaker_->Hold();
        if (graph_.masters.empty()) return XAUDIO2_E_INVALID_CALL;
        if (channels >= 1 && channels <= XAUDIO2_MAX_AUDIO_CHANNELS) *voice = add();
        return *voice ? S_OK : E_INVALIDARG;
    }

    StereoFrame NextFrame() override {
        if (graph_.masters.empty()) return {};
        VoiceNode& master = *graph_.masters.front();
        if (played_ == graph_.passFrames) {
            master.RunPass();
            for (const auto& voice : graph_.sources) voice->RunPass();
            for (const auto& voice : graph_.submixes) voice->RunPass();
            played_ = 0;
        }
        const float* frame = &master.samples[2 * played_++];
        return {frame[0], frame[1]};
    }

    bool isInitialized_;
    VoiceGraph graph_{*speaker_};
    size_t played_ = 0;  // frames of this pass
};

IUnknown* NewEngineBefore28() { return new Engine(false); }

}  // namespace

HRESULT XAudio2Create(IXAudio2** engine, UINT, UINT) {
    *engine = MustFail("XAudio2Create") ? nullptr : new Engine(true);
    return *engine ? S_OK : E_FAIL;
}

HRESULT CreateAudioVolumeMeter(IUnknown** effect) {
    *effect = nullptr;
    return E_NOTIMPL;
}

extern const ComClass xaudio27Class{CLSID_XAudio2_7, NewEngineBefore28};
extern const ComClass xaudio26Class{CLSID_XAudio2_6, NewEngineBefore28};

static const Export exports[] = {
    {"CreateAudioReverb", CreateAudioReverb},
    {"CreateAudioVolumeMeter", CreateAudioVolumeMeter},
    {"XAudio2Create", XAudio2Create},
};
extern const ExportTable xaudio2Exports{"xaudio2_8.dll", exports};

}  // namespace win
