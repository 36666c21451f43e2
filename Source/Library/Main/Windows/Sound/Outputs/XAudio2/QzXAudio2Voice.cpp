/*
 * Plays one sound through an XAudio2 source voice whose samples come from a feeder. A flat sound
 * goes straight to the mastering voice; a 3D sound is also sent to a submix voice with a reverb of
 * its own, which has to exist before the source is created. Play and Stop set the feeder's state
 * as well as the voice's, because the feeder stops a voice that it believes is not playing. After
 * a 3D sound ends, TickReverb has to be called regularly to switch its reverb off.
 */
#include "QzXAudio2Voice.h"

#include <algorithm>

#include "QzReverbPresets.h"
#include "QzSystem.h"
#include "QzXAudio2Emitter.h"
#include "QzXAudio2Feeder.h"

namespace qz {

namespace {

using win::FAILED;

// The source voice is created with this as its upper limit, Doppler effect included: a sound of
// 44100 Hz reaches 88200 Hz at most.
constexpr float highestRatio = 2;
constexpr int reverbMilliseconds = 3000;  // for which a sound that has stopped rings on

// The calls in the list have all been made by the time this runs, so one that fails doesn't keep
// the later ones from taking effect.
int ResultOf(std::initializer_list<win::HRESULT> results) { return std::ranges::any_of(results, FAILED) ? -1 : 0; }

class XAudio2Voice : public SoundVoice {
public:
    // A mono sound plays as stereo, so that it can be panned; but not one that has a place in the room.
    XAudio2Voice(const XAudio2System& system, const PcmFormat& format, std::shared_ptr<WaveDataBlock> block, bool is3D)
        : system_(system), format_(format), feeder_(format, std::move(block), format.channels == 1 && !is3D) {}

    // Has the sound's channel count and the output's rate. With no send list of its own, the
    // submix voice plays into the mastering voice.
    bool CreateReverb() {
        ComPtr<win::IUnknown> effect;
        const bool is28 = system_.createReverb != nullptr;
        if (FAILED(is28 ? system_.createReverb(effect.Receive())
                        : effect.Create(win::CLSID_AudioReverb, win::IID_IUnknown))) {
            return false;
        }
        const auto channels = static_cast<win::UINT>(format_.channels);
        const win::XAUDIO2_EFFECT_DESCRIPTOR descriptor{.pEffect = effect, .OutputChannels = channels};
        const win::XAUDIO2_EFFECT_CHAIN chain{1, &descriptor};
        win::IXAudio2SubmixVoice* voice = nullptr;
        if (FAILED(system_.engine->CreateSubmixVoice(&voice, channels, system_.rate, 0, 0, nullptr, &chain)))
            return false;
        reverb_.reset(voice);

        win::XAUDIO2FX_REVERB_PARAMETERS room;
        GetReverbPreset(&room, forestReverb);
        // Versions before 2.8 take a shorter record, so the size must match the version. The
        // effect stays off until the first Play.
        return ResultOf({reverb_->SetEffectParameters(0, &room, is28 ? sizeof room : win::reverbParametersSizeBefore28),
                         reverb_->DisableEffect(0)}) == 0;
    }

    bool CreateSource() {
        const auto [channels, rate, bits] = feeder_.FedFormat();
        const win::WAVEFORMATEX format = win::MakePcmWaveFormat(channels, rate, bits);
        // Without this flag on both sends, the output filters that Place sets would be refused.
        const win::XAUDIO2_SEND_DESCRIPTOR destinations[] = {{win::XAUDIO2_SEND_USEFILTER, system_.master.get()},
                                                             {win::XAUDIO2_SEND_USEFILTER, reverb_.get()}};
        const win::XAUDIO2_VOICE_SENDS sends{std::size(destinations), destinations};
        win::IXAudio2SourceVoice* voice = nullptr;
        // The stereo copy must be ready before the voice is, since the feeder reads from it in the
        // first pass.
        if (!feeder_.MakeStereoCopy() ||
            FAILED(system_.engine->CreateSourceVoice(&voice, &format, 0, highestRatio, &feeder_,
                                                     reverb_ ? &sends : nullptr, nullptr))) {
            return false;
        }
        source_.reset(voice);
        feeder_.Feed(*source_);
        return true;
    }

    std::optional<LockedSpans> Lock(int64_t offset, int64_t size) override { return feeder_.Lock(offset, size); }

    int Unlock(const LockedSpans& spans) override {
        feeder_.Unlock(spans);
        return 0;
    }

    int Play(bool loop) override {
        if (reverb_) reverb_->EnableEffect(0);
        isRinging_ = reverb_ != nullptr;
        stoppedSince_.reset();
        feeder_.SetLoop(loop);
        // This comes before Start: a pass that found the feeder not playing would stop the voice
        // again at its end.
        feeder_.SetPlaying(true);
        if (!FAILED(source_->Start())) return 0;
        feeder_.SetPlaying(false);
        return -1;
    }

    int Stop(ReverbTail tail) override {
        // Asked before the feeder is told to stop, as the answer would be false afterwards. A
        // sound that has already ended by itself keeps its reverb even with CutOff.
        const bool cutsReverb = reverb_ && tail == ReverbTail::CutOff && feeder_.IsPlaying();
        feeder_.SetPlaying(false);
        return ResultOf({source_->Stop(), cutsReverb ? reverb_->DisableEffect(0) : win::S_OK});
    }

    int EndLoop() override {
        feeder_.SetLoop(false);
        return 0;
    }

    int IsPlaying() override { return feeder_.IsPlaying(); }
    int64_t Position() override { return feeder_.Position(); }

    int SetPosition(int64_t offset) override {
        // Queued buffers still hold samples from the old position, so they are dropped before the
        // feeder moves.
        const win::HRESULT result = source_->FlushSourceBuffers();
        feeder_.SetPosition(offset);
        return ResultOf({result});
    }

    int Frequency() override { return frequency_; }

    int SetFrequency(int frequency) override {
        // Zero or less brings back the sound's own rate.
        frequency_ = frequency > 0 ? frequency : format_.rate;
        return ResultOf({ApplyRatio()});
    }

    int SetVolume(const VoiceVolume& volume) override {
        std::vector<float> gains(feeder_.FedFormat().channels);
        for (size_t channel = 0; channel < gains.size(); ++channel) {
            // A mono sound uses its single level for both sides of the stereo copy, and channels
            // beyond the given levels use the first one.
            const bool hasLevel = format_.channels > 1 && channel < volume.levels.size();
            gains[channel] = GainOfLevel(volume.levels[hasLevel ? channel : 0]);
        }
        // Pan only lowers the side it moves away from: 500 puts the left at -500 and leaves the
        // right at 0, and -500 does the reverse.
        if (gains.size() <= 2) gains[0] *= GainOfLevel(std::min(-volume.pan, 0));
        if (gains.size() == 2) gains[1] *= GainOfLevel(std::min(volume.pan, 0));
        return ResultOf({source_->SetChannelVolumes(gains.size(), gains.data())});
    }

    // Meant for a voice created as 3D, since it also sets the send to the reverb.
    int Place(const SoundEmitter& emitter, VoiceVolume&) override {
        const int channels = format_.channels;
        const VoicePlacement placement = PlaceEmitter(system_, emitter, channels);
        win::IXAudio2Voice *master = system_.master.get(), *reverb = reverb_.get();
        // Stored first, because ApplyRatio multiplies by it.
        dopplerFactor_ = placement.dopplerFactor;
        return ResultOf({ApplyRatio(),
                         source_->SetOutputMatrix(master, channels, system_.channels, placement.directMatrix.data()),
                         source_->SetOutputMatrix(reverb, channels, channels, placement.reverbMatrix.data()),
                         source_->SetOutputFilterParameters(master, &placement.directFilter),
                         source_->SetOutputFilterParameters(reverb, &placement.reverbFilter)});
    }

    // The time runs from the first tick that finds the sound over, not from the end itself. If
    // that tick is at 10000, the reverb is still on at 12999 and is switched off at 13000. Without
    // a reverb the answer is false throughout.
    bool TickReverb() override {
        if (!isRinging_ || feeder_.IsPlaying()) return isRinging_;
        const int now = GetMillisecondCount();
        if (!stoppedSince_) stoppedSince_ = now;
        isRinging_ = MillisecondsBetween(*stoppedSince_, now) < reverbMilliseconds;
        if (!isRinging_) reverb_->DisableEffect(0);
        return isRinging_;
    }

private:
    win::HRESULT ApplyRatio() {
        // A sound of 44100 Hz set to 22050 with a Doppler factor of 1.1 gets the ratio 0.55.
        return source_->SetFrequencyRatio(static_cast<float>(1.0 * frequency_ / format_.rate) * dopplerFactor_);
    }

    const XAudio2System& system_;
    const PcmFormat format_;
    // Initialized from format_, which must therefore stay declared before it.
    int frequency_ = format_.rate;
    float dopplerFactor_ = 1;
    bool isRinging_ = false;           // from a play until its reverb has had its time
    std::optional<int> stoppedSince_;  // a millisecond count

    // The source voice needs the other two for as long as it lives.
    XAudio2Feeder feeder_;
    VoicePtr<win::IXAudio2SubmixVoice> reverb_;
    VoicePtr<win::IXAudio2SourceVoice> source_;
};

}  // namespace

std::unique_ptr<SoundVoice> CreateXAudio2Voice(const XAudio2System& system, const PcmFormat& format,
                                               std::shared_ptr<WaveDataBlock> block, bool is3D) {
    auto voice = std::make_unique<XAudio2Voice>(system, format, std::move(block), is3D);
    // The reverb comes first because the source's list of sends points to it.
    return (!is3D || voice->CreateReverb()) && voice->CreateSource() ? std::move(voice) : nullptr;
}

}  // namespace qz
