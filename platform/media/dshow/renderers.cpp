/*
 * Ends a chain of filters: one renderer takes every sample and drops it, the other plays PCM. For
 * the latter, a connection fixes the layout and rate, DoRenderSample turns bytes into stereo
 * frames and queues them, and MixInto takes them out again for the speaker, changing the rate on
 * the way. The queue, the place in it, speed and gain are shared between these calls under one
 * lock. Run fetches the speaker when first needed and registers with it; Pause withdraws.
 */
#include "renderers.h"

#include <algorithm>

namespace win {

namespace {

class NullRenderer : public CBaseRenderer {
public:
    NullRenderer() : CBaseRenderer(CLSID_NullRenderer) {}
    HRESULT CheckMediaType(const AM_MEDIA_TYPE*) override { return S_OK; }
    HRESULT DoRenderSample(IMediaSample*) override { return S_OK; }
};

}  // namespace

extern const ComClass nullRendererClass{CLSID_NullRenderer,
                                        []() -> IUnknown* { return static_cast<IBaseFilter*>(new NullRenderer); }};

HRESULT AudioRenderer::CheckMediaType(const AM_MEDIA_TYPE* type) {
    const auto format = type->ReadFormat<WAVEFORMATEX>();
    const bool isPcm = type->formattype == FORMAT_WaveFormatEx && format && format->wFormatTag == WAVE_FORMAT_PCM;
    return isPcm && SampleLayout::Of(*format) ? S_OK : VFW_E_INVALID_MEDIA_TYPE;
}

HRESULT AudioRenderer::SetMediaType(const AM_MEDIA_TYPE* type) {
    // Read without a test, because ReceiveConnection calls this only after the type has been
    // checked.
    WAVEFORMATEX format = *type->ReadFormat<WAVEFORMATEX>();
    format.cbSize = 0;  // nothing follows this copy
    layout_ = *SampleLayout::Of(format);
    rate_ = format.nSamplesPerSec;
    return S_OK;
}

HRESULT AudioRenderer::DoRenderSample(IMediaSample* sample) {
    BYTE* data = nullptr;
    sample->GetPointer(&data);
    // Only whole frames count: with 4 bytes to a frame, 4098 bytes make 1024 frames and the last 2
    // are dropped.
    const size_t frames = sample->GetActualDataLength() / layout_.FrameSize();
    const std::lock_guard guard(lock_);
    for (size_t frame = 0; frame < frames; ++frame) waiting_.push_back(layout_.Read(data, frame));
    return S_OK;
}

void AudioRenderer::Run() {
    if (!input_.Connected()) return;
    if (!speaker_) speaker_ = Speaker::Get();
    speaker_->Add(*this);
}

void AudioRenderer::Pause() {
    if (speaker_) speaker_->Remove(*this);
}

void AudioRenderer::Flush() {
    const std::lock_guard guard(lock_);
    waiting_.clear();
    place_ = 0;
}

void AudioRenderer::SetSpeed(double speed) {
    const std::lock_guard guard(lock_);
    speed_ = speed;
}

void AudioRenderer::SetGain(float gain) {
    const std::lock_guard guard(lock_);
    gain_ = gain;
}

// The place goes on while no frames wait, so that those which come late are passed over and the rest is in step.
bool AudioRenderer::MixInto(std::span<StereoFrame> block) {
    const std::lock_guard guard(lock_);
    // Waiting frames per speaker frame: 44100 Hz into 48000 Hz is 0.91875 at speed 1 and 1.8375 at
    // speed 2.
    const double step = speed_ * rate_ / speaker_->Rate();
    for (StereoFrame& sum : block) {
        // A value lies between two frames, so the last one waits for its successor. Place 2.25
        // gives three quarters of frame 2 and one quarter of frame 3.
        if (const auto frame = static_cast<size_t>(place_); frame + 1 < waiting_.size()) {
            const StereoFrame from = waiting_[frame], to = waiting_[frame + 1];
            const auto fraction = static_cast<float>(place_ - frame);
            sum.left += (from.left + (to.left - from.left) * fraction) * gain_;
            sum.right += (from.right + (to.right - from.right) * fraction) * gain_;
        }
        place_ += step;
    }
    // With 8 frames waiting and the place at 10.5, all 8 go and the place becomes 2.5, so the next
    // two to arrive are passed over.
    const size_t heard = std::min(static_cast<size_t>(place_), waiting_.size());
    waiting_.erase(waiting_.begin(), waiting_.begin() + heard);
    place_ -= heard;
    return true;
}

}  // namespace win
