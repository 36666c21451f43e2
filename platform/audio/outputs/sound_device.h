#pragma once

#include "rate_converter.h"

namespace win {

// A device with a rate of its own, heard through the speaker. The speaker's lock guards it. Its callbacks run under
// that lock, so they may call the device, and none of them runs while a call from elsewhere holds it. Whoever derives
// from it takes it off the speaker before anything of it is destroyed.
class SoundDevice : public SoundSource {
public:
    bool MixInto(std::span<StereoFrame> block) final {
        for (StereoFrame& sum : block) {
            const StereoFrame frame = converter_.Next(step_, [this] { return NextFrame(); });
            sum.left += frame.left;
            sum.right += frame.right;
        }
        return true;
    }

protected:
    ~SoundDevice() = default;

    static bool CanPlayAt(double rate) { return rate >= 100 && rate <= 768'000; }
    void PlayAt(double rate) { step_ = StepBetween(rate, speaker_->Rate()); }
    virtual StereoFrame NextFrame() = 0;

    const std::shared_ptr<Speaker> speaker_ = Speaker::Get();

private:
    RateConverter<StereoFrame> converter_;
    int64_t step_ = oneFrame;
};

}  // namespace win
