/*
 * Adds echoes to interleaved frames with feedback comb filters, four to a channel, whose outputs
 * are summed and mixed with the dry sound. Prepare sizes the delay lines from the rate,
 * SetParameters derives the gains and feedback from those lengths, and Process then takes one
 * frame at a time.
 */
#include "reverb.h"

#include <algorithm>
#include <cmath>

#include "failures.h"

namespace win {

namespace {

// In seconds. No two of them come round together soon, nor those of two channels.
constexpr double delays[] = {0.0297, 0.0371, 0.0411, 0.0437}, delayPerChannel = 0.0005;
constexpr size_t combsPerChannel = std::size(delays);
constexpr float shortestDecay = 0.1f;
constexpr float inaudible = 1e-20f;  // far smaller numbers are slow to compute with

}  // namespace

void Reverb::Prepare(size_t channels, int rate) {
    rate_ = rate;
    combs_.clear();
    for (size_t channel = 0; channel < channels; ++channel) {
        for (const double delay : delays) {
            // At a rate of 48000 the first comb has 1426 frames in channel 0 and 1450 in channel
            // 1.
            const auto length = static_cast<size_t>(std::ceil((delay + delayPerChannel * channel) * rate));
            combs_.push_back({.line = std::vector<float>(length)});
        }
    }
    // Last, as the feedback depends on the rate and the length of each line.
    SetParameters({});
}

void Reverb::SetParameters(const XAUDIO2FX_REVERB_PARAMETERS& parameters) {
    const float wet = std::clamp(parameters.WetDryMix / 100, 0.0f, 1.0f);
    dryGain_ = 1 - wet;
    // Turns decibels into a factor, -20 into 0.1, and divides by the number of combs because
    // Process adds them up.
    wetGain_ = wet * std::pow(10.0f, parameters.ReverbGain / 20) / combsPerChannel;
    // The lower limit keeps the divisor below above zero. For one second at 48000, a line of 1426
    // frames gets a feedback of 0.001^(1426/48000), about 0.81.
    const float decayFrames = std::fmax(parameters.DecayTime, shortestDecay) * static_cast<float>(rate_);
    // The decay time is that until echoes are 60 dB lower.
    for (Comb& comb : combs_) comb.feedback = std::pow(0.001f, static_cast<float>(comb.line.size()) / decayFrames);
}

void Reverb::Silence() {
    for (Comb& comb : combs_) std::ranges::fill(comb.line, 0);
}

void Reverb::Process(std::span<float> frame) {
    for (size_t channel = 0; channel < frame.size(); ++channel) {
        float echoes = 0;
        // Channel 1 has combs 4 to 7, so a frame must not have more channels than Prepare was
        // given.
        for (Comb& comb : std::span(combs_).subspan(channel * combsPerChannel, combsPerChannel)) {
            float& echo = comb.line[comb.place];
            echoes += echo;
            // The old value has been added to the echoes, so its slot now takes the input and what
            // is fed back, to be heard again one line length later.
            echo = frame[channel] + (std::abs(echo) > inaudible ? echo * comb.feedback : 0);
            comb.place = (comb.place + 1) % comb.line.size();
        }
        frame[channel] = frame[channel] * dryGain_ + echoes * wetGain_;
    }
}

HRESULT CreateAudioReverb(IUnknown** effect) {
    *effect = MustFail("CreateAudioReverb") ? nullptr : new Reverb;
    return *effect ? S_OK : E_FAIL;
}

extern const ComClass audioReverbClass{CLSID_AudioReverb, []() -> IUnknown* { return new Reverb; }};

}  // namespace win
