#pragma once

#include <deque>

#include "dshow_classes.h"
#include "samples.h"

namespace win {

// Plays the PCM that it is sent, one sample after the other.
class AudioRenderer final : public CBaseRenderer, SoundSource {
public:
    ~AudioRenderer() override { Pause(); }

    HRESULT CheckMediaType(const AM_MEDIA_TYPE* type) override;
    HRESULT SetMediaType(const AM_MEDIA_TYPE* type) override;
    HRESULT DoRenderSample(IMediaSample* sample) override;

    void Run();  // opens the speaker, unless the renderer isn't connected
    void Pause();
    void Flush();  // forgets what hasn't been heard yet
    void SetSpeed(double speed);
    void SetGain(float gain);

private:
    bool MixInto(std::span<StereoFrame> block) override;

    std::shared_ptr<Speaker> speaker_;
    SampleLayout layout_;
    DWORD rate_ = 0;

    std::mutex lock_;
    std::deque<StereoFrame> waiting_;
    double place_ = 0;  // in those frames
    double speed_ = 1;
    float gain_ = 1;
};

}  // namespace win
