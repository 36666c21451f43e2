#pragma once

#include <cmath>
#include <numbers>
#include <span>
#include <vector>

// Sine tones at half the full scale, and what is left of them.
namespace tones {

inline std::vector<float> Make(double frequency, int rate, size_t length) {
    std::vector<float> samples(length);
    for (size_t i = 0; i < length; ++i) samples[i] = 0.5 * std::sin(2 * std::numbers::pi * frequency * i / rate);
    return samples;
}

// From the first place where the samples rise through 0 to the last.
template <class Sample>
double FrequencyOf(std::span<Sample> samples, int rate) {
    std::vector<double> rises;
    for (size_t i = 1; i < samples.size(); ++i) {
        const double before = samples[i - 1], after = samples[i];
        if (before < 0 && after >= 0) rises.push_back(i - after / (after - before));
    }
    return rises.size() < 2 ? 0 : (rises.size() - 1) * rate / (rises.back() - rises.front());
}

// Against a tone as it is made.
inline double DecibelsOf(std::span<const float> samples) {
    double energy = 0;
    for (const float sample : samples) energy += sample * sample;
    return 10 * std::log10(energy / samples.size() / 0.125);
}

}  // namespace tones
