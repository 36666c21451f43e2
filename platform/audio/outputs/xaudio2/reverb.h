#pragma once

#include <span>
#include <vector>

#include "single_interface.h"
#include "xaudio2.h"

namespace win {

inline constexpr GUID reverbId{0x7D0A2001};

// A simple reverb of a few comb filters for each channel. It follows the mix of wet and dry, the gain and the decay
// time.
class Reverb final : public SingleInterface<IUnknown, reverbId> {
public:
    void Prepare(size_t channels, int rate);  // call it first
    void SetParameters(const XAUDIO2FX_REVERB_PARAMETERS& parameters);
    void Silence();
    void Process(std::span<float> frame);

private:
    struct Comb {
        std::vector<float> line;
        size_t place = 0;
        float feedback = 0;
    };

    std::vector<Comb> combs_;  // those of a channel side by side
    int rate_ = 0;
    float dryGain_ = 1, wetGain_ = 0;
};

}  // namespace win
