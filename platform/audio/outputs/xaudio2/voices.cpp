/*
 * Mixes a graph of voices in passes of a fixed number of frames. In RunPass a voice renders into
 * its samples, adds them to the samples of the voices it sends to, and clears them for the next
 * pass; so sources must run before submixes, and both before the master's frames are taken. The
 * graph owns the voices: the Add functions put them in, DestroyVoice takes them out. Setters
 * change a voice under the speaker's lock, which keeps them apart from a pass.
 */
#include "voices.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "failures.h"
#include "rate_converter.h"
#include "reverb.h"

namespace win {

namespace {

// One channel goes to all; of several, each goes to the one of its number.
std::vector<float> PlainMatrix(size_t from, size_t to) {
    // A row for each target channel, a column for each source channel. From 1 to 2 gives {1, 1},
    // from 2 to 2 gives {1, 0, 0, 1}, and from 2 to 1 gives {1, 0}, which drops the second
    // channel.
    std::vector<float> matrix(from * to);
    for (size_t row = 0; row < to; ++row) {
        if (from == 1 || row < from) matrix[row * from + (from == 1 ? 0 : row)] = 1;
    }
    return matrix;
}

// What all voices can do.
template <class VoiceInterface>
class Voice : public VoiceInterface, public VoiceNode {
public:
    using VoiceNode::VoiceNode;

    // Sends are matched by this pointer, since the interface and the VoiceNode are separate bases
    // and their addresses can differ.
    IXAudio2Voice* Interface() override { return this; }

    HRESULT SetChannelVolumes(UINT channels, const float* volumes) override {
        if (channels != channels_) return XAUDIO2_E_INVALID_CALL;
        return Do("IXAudio2Voice::SetChannelVolumes", [&] { volumes_.assign(volumes, volumes + channels); });
    }

    HRESULT SetOutputMatrix(IXAudio2Voice* destination, UINT from, UINT to, const float* matrix) override {
        Send* send = FindSend(destination);
        // The matrix was sized for both voices in Connect, so with the right source count the
        // product matches only if the target count is right too.
        if (!send || from != channels_ || from * to != send->matrix.size()) return XAUDIO2_E_INVALID_CALL;
        return Do("IXAudio2Voice::SetOutputMatrix", [&] { std::copy_n(matrix, from * to, send->matrix.begin()); });
    }

    HRESULT SetOutputFilterParameters(IXAudio2Voice* destination, const XAUDIO2_FILTER_PARAMETERS* filter) override {
        Send* send = FindSend(destination);
        // A send has a filter only if it was made with XAUDIO2_SEND_USEFILTER.
        if (!send || !send->filter) return XAUDIO2_E_INVALID_CALL;
        return Do("IXAudio2Voice::SetOutputFilterParameters", [&] { *send->filter = *filter; });
    }

    // The answer of voices that take no effects; SubmixVoice overrides all three.
    HRESULT SetEffectParameters(UINT, const void*, UINT) override { return XAUDIO2_E_INVALID_CALL; }
    HRESULT EnableEffect(UINT) override { return XAUDIO2_E_INVALID_CALL; }
    HRESULT DisableEffect(UINT) override { return XAUDIO2_E_INVALID_CALL; }

    void DestroyVoice() override {
        // Erasing the voice destroys this object, so the graph and the pointer are copied to
        // locals that outlast it. Voices that send to this one must be destroyed before it,
        // because their sends keep plain pointers.
        VoiceGraph& graph = graph_;
        const VoiceNode* self = this;
        const auto guard = graph.speaker.Hold();
        for (auto* voices : {&graph.sources, &graph.submixes, &graph.masters}) {
            std::erase_if(*voices, [=](auto& voice) { return voice.get() == self; });
        }
    }

protected:
    template <class Action>
    HRESULT Do(const char* method, Action action) {
        // Fails before the action runs, so an ordered failure changes nothing.
        if (MustFail(method)) return E_FAIL;
        const auto guard = graph_.speaker.Hold();
        action();
        return S_OK;
    }
};

class MasteringVoice final : public Voice<IXAudio2MasteringVoice> {
public:
    explicit MasteringVoice(VoiceGraph& graph) : Voice(graph, 2) {}

    HRESULT GetChannelMask(DWORD* mask) override {
        *mask = SPEAKER_STEREO;
        return S_OK;
    }

private:
    // With false, RunPass skips the sends and only clears the samples, ready for the next sum.
    bool Render() override { return false; }  // the engine has taken its frames
};

class SubmixVoice final : public Voice<IXAudio2SubmixVoice> {
public:
    using Voice::Voice;

    ~SubmixVoice() override {
        // Gives back the reference that QueryInterface took in TakeEffect.
        if (reverb_) reverb_->Release();
    }

    bool TakeEffect(const XAUDIO2_EFFECT_DESCRIPTOR& effect) {
        void* reverb = nullptr;
        // Only a Reverb is accepted, recognized by its private id. The channels are compared
        // first, so that a mismatch takes no reference.
        if (effect.OutputChannels != channels_ || FAILED(effect.pEffect->QueryInterface(reverbId, &reverb)))
            return false;
        reverb_ = static_cast<Reverb*>(static_cast<IUnknown*>(reverb));
        reverb_->Prepare(channels_, graph_.rate);
        isEnabled_ = effect.InitialState;
        return true;
    }

    HRESULT SetEffectParameters(UINT effect, const void* parameters, UINT size) override {
        XAUDIO2FX_REVERB_PARAMETERS record;
        if (!Has(effect) || (size != sizeof record && size != reverbParametersSizeBefore28)) return E_INVALIDARG;
        // A shorter record fills only the front, and the fields behind it keep the values that the
        // local one starts with.
        std::memcpy(static_cast<void*>(&record), parameters, size);
        return Do("IXAudio2Voice::SetEffectParameters", [&] { reverb_->SetParameters(record); });
    }

    HRESULT EnableEffect(UINT effect) override {
        return Has(effect) ? Do("IXAudio2Voice::EnableEffect", [&] { isEnabled_ = true; }) : E_INVALIDARG;
    }

    HRESULT DisableEffect(UINT effect) override {
        if (!Has(effect)) return E_INVALIDARG;
        return Do("IXAudio2Voice::DisableEffect", [&] {
            isEnabled_ = false;
            // Otherwise the old echoes would sound when the effect is enabled again.
            reverb_->Silence();
        });
    }

private:
    bool Has(UINT effect) const { return effect == 0 && reverb_; }

    bool Render() override {
        // The samples are interleaved, so each step hands one frame to the reverb. It runs on
        // silent input too, which lets echoes ring on after the sources stop.
        for (size_t first = 0; isEnabled_ && first < samples.size(); first += channels_) {
            reverb_->Process(std::span(samples).subspan(first, channels_));
        }
        return true;
    }

    Reverb* reverb_ = nullptr;
    bool isEnabled_ = false;
};

// Plays a queue of the caller's buffers at an adjustable ratio. Only the records are copied, so
// the audio data must stay valid until OnBufferEnd, and the callback object must outlive the
// voice.
class SourceVoice final : public Voice<IXAudio2SourceVoice> {
public:
    SourceVoice(VoiceGraph& graph, SampleLayout layout, int rate, float highestRatio, IXAudio2VoiceCallback& callback)
        : Voice(graph, layout.channels),
          layout_(layout),
          rate_(rate),
          highestRatio_(highestRatio),
          callback_(callback) {}

    HRESULT Start() override {
        return Do("IXAudio2SourceVoice::Start", [&] { isStarted_ = true; });
    }

    HRESULT Stop() override {
        // The queue, the place in it and the converter stay as they are, so Start resumes where it
        // stopped.
        return Do("IXAudio2SourceVoice::Stop", [&] { isStarted_ = false; });
    }

    HRESULT SubmitSourceBuffer(const XAUDIO2_BUFFER* buffer) override {
        // TakeFrame ends a buffer only when the bytes played equal its size. With frames of 4
        // bytes, a buffer of 10 would go from 8 to 12 and never end.
        if (buffer->AudioBytes == 0 || buffer->AudioBytes % layout_.FrameSize() != 0) return XAUDIO2_E_INVALID_CALL;
        return Do("IXAudio2SourceVoice::SubmitSourceBuffer", [&] { queue_.push_back(*buffer); });
    }

    HRESULT FlushSourceBuffers() override {
        return Do("IXAudio2SourceVoice::FlushSourceBuffers", [&] {
            // The count is taken first, so buffers that OnBufferEnd submits meanwhile are kept.
            for (size_t left = queue_.size(); left > 0; --left) EndFirstBuffer();
            // Drops the frames the converter still holds, or a trace of the flushed sound would
            // blend into the next.
            converter_ = {};
        });
    }

    HRESULT SetFrequencyRatio(float ratio) override {
        constexpr float lowestRatio = 1.0f / 1024;
        // The lower bound is applied first, and fmax also turns a NaN into it. With a highest
        // ratio of 2, a ratio of 3 becomes 2.
        return Do("IXAudio2SourceVoice::SetFrequencyRatio",
                  [&] { ratio_ = std::fmin(std::fmax(ratio, lowestRatio), highestRatio_); });
    }

private:
    using Frame = std::array<float, XAUDIO2_MAX_AUDIO_CHANNELS>;

    bool Render() override {
        if (!isStarted_) return false;
        const int64_t step = StepBetween(rate_ * double{ratio_}, graph_.rate);
        // The frames played are added because the loop below subtracts whole buffers, the first
        // one included. If 480 frames of 4 bytes are needed and 100 are played, that is 2320
        // bytes; a single buffer of 2000 leaves 320 lacking.
        int64_t lacking = (converter_.FramesNeeded(step, graph_.passFrames) + played_) * layout_.FrameSize();
        for (const XAUDIO2_BUFFER& buffer : queue_) lacking -= buffer.AudioBytes;

        // Comes before the frames are taken, so a buffer submitted in this callback is still in
        // time for the pass. A surplus is reported as 0.
        callback_.OnVoiceProcessingPassStart(std::max<int64_t>(lacking, 0));
        for (size_t first = 0; first < samples.size(); first += channels_) {
            const Frame frame = converter_.Next(step, [this] { return TakeFrame(); });
            std::copy_n(frame.begin(), channels_, &samples[first]);
        }
        callback_.OnVoiceProcessingPassEnd();
        return true;
    }

    Frame TakeFrame() {
        Frame frame{};
        // An empty queue gives silence, and the voice goes on running.
        if (queue_.empty()) return frame;
        for (size_t channel = 0; channel < channels_; ++channel) {
            frame[channel] = layout_.ReadChannel(queue_.front().pAudioData, played_, channel);
        }
        // The frame is already copied, so the callback may free the buffer's data.
        if (++played_ * layout_.FrameSize() == queue_.front().AudioBytes) EndFirstBuffer();
        return frame;
    }

    void EndFirstBuffer() {
        // Saved before the record is popped. The queue is up to date when the callback runs, so it
        // can submit the next buffer.
        void* context = queue_.front().pContext;
        queue_.pop_front();
        played_ = 0;
        callback_.OnBufferEnd(context);
    }

    const SampleLayout layout_;
    const int rate_;
    const float highestRatio_;
    IXAudio2VoiceCallback& callback_;
    std::deque<XAUDIO2_BUFFER> queue_;
    size_t played_ = 0;  // frames of the first buffer
    RateConverter<Frame> converter_;
    float ratio_ = 1;
    bool isStarted_ = false;
};

template <class Kind>
Kind* Keep(std::vector<std::unique_ptr<VoiceNode>>& voices, std::unique_ptr<Kind> voice) {
    // The pointer stays valid when the vector grows, since only the unique_ptr moves and not the
    // voice.
    return static_cast<Kind*>(voices.emplace_back(std::move(voice)).get());
}

}  // namespace

VoiceNode::VoiceNode(VoiceGraph& graph, size_t channels)
    : samples(graph.passFrames * channels), graph_(graph), channels_(channels), volumes_(channels, 1) {}

bool VoiceNode::Connect(const XAUDIO2_VOICE_SENDS* sends) {
    // Without a list the voice goes to the first master. That one is looked up in either case, so
    // a mastering voice must exist before any voice is connected.
    const XAUDIO2_SEND_DESCRIPTOR toMaster{.pOutputVoice = graph_.masters.front()->Interface()};
    const auto list = sends ? std::span(sends->pSends, sends->SendCount) : std::span(&toMaster, 1);
    for (const auto& [flags, destination] : list) {
        for (const auto* voices : {&graph_.submixes, &graph_.masters}) {
            const auto found = std::ranges::find(*voices, destination, &VoiceNode::Interface);
            if (found == voices->end()) continue;
            const std::vector<float> silence(channels_);
            sends_.push_back({found->get(), PlainMatrix(channels_, (*found)->channels_), {}, silence, silence});
            if (flags & XAUDIO2_SEND_USEFILTER) sends_.back().filter.emplace();
        }
    }
    // An unknown destination adds no send, so the counts differ and the result is false. An empty
    // list is valid and leaves the voice unheard.
    return sends_.size() == list.size();
}

void VoiceNode::RunPass() {
    if (Render()) {
        for (Send& send : sends_) AddTo(send);
    }
    // Senders add to these samples, so they must start each pass at zero. This also drops what a
    // voice that rendered nothing was sent.
    std::ranges::fill(samples, 0);
}

VoiceNode::Send* VoiceNode::FindSend(IXAudio2Voice* destination) {
    const auto found = std::ranges::find(sends_, destination, [](Send& send) { return send.destination->Interface(); });
    return found == sends_.end() ? nullptr : &*found;
}

void VoiceNode::AddTo(Send& send) {
    const size_t rows = send.destination->channels_;
    for (size_t frame = 0; frame < graph_.passFrames; ++frame) {
        for (size_t channel = 0; channel < channels_; ++channel) {
            // Filtered once per channel and frame, outside the loop over rows, as each call moves
            // the filter's state on.
            const float sample = send.Filter(channel, samples[frame * channels_ + channel] * volumes_[channel]);
            for (size_t row = 0; row < rows; ++row) {
                send.destination->samples[frame * rows + row] += sample * send.matrix[row * channels_ + channel];
            }
        }
    }
}

// A state-variable filter.
float VoiceNode::Send::Filter(size_t channel, float sample) {
    if (!filter) return sample;
    // The low part uses the band of the frame before, and the band then uses the new low part, so
    // the order matters. With Frequency and OneOverQ both 1, a steady input of 1 comes out of
    // silence as 0, 1, 1.
    low[channel] += filter->Frequency * band[channel];
    band[channel] += filter->Frequency * (sample - low[channel] - filter->OneOverQ * band[channel]);
    return low[channel];
}

IXAudio2MasteringVoice* AddMasteringVoice(VoiceGraph& graph) {
    return Keep(graph.masters, std::make_unique<MasteringVoice>(graph));
}

IXAudio2SubmixVoice* AddSubmixVoice(VoiceGraph& graph, size_t channels, const XAUDIO2_EFFECT_CHAIN* effects) {
    auto voice = std::make_unique<SubmixVoice>(graph, channels);
    // No chain is fine, but a chain must hold exactly one effect, and one that TakeEffect accepts.
    if (effects && (effects->EffectCount != 1 || !voice->TakeEffect(*effects->pEffectDescriptors))) return nullptr;
    // The result needs no check, since the first master is always found.
    voice->Connect(nullptr);
    return Keep(graph.submixes, std::move(voice));
}

IXAudio2SourceVoice* AddSourceVoice(VoiceGraph& graph, SampleLayout layout, int rate, float highestRatio,
                                    IXAudio2VoiceCallback& callback, const XAUDIO2_VOICE_SENDS* sends) {
    auto voice = std::make_unique<SourceVoice>(graph, layout, rate, highestRatio, callback);
    // If a destination is unknown, the voice is destroyed here and never enters the graph.
    return voice->Connect(sends) ? Keep(graph.sources, std::move(voice)) : nullptr;
}

}  // namespace win
