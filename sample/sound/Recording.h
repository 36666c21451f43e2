#pragma once

#include <array>
#include <vector>

#include "Output.h"
#include "Score.h"

// Sound in two channels, to which voices are added. It is a ring: what rings on past its end sounds at its start, so
// that a loop has no seam.
class Recording {
public:
    static constexpr int rate = 32'000;

    explicit Recording(double seconds) : samples_(static_cast<size_t>(seconds * rate)) {}
    // With `silence` seconds behind the last bar, for what isn't played in a loop.
    explicit Recording(const Score& score, double silence = 0);

    // Adds what `voice` gives for each second from 0 to `length`, in their order.
    void Add(double start, double length, double pan, auto voice) {
        const float left = static_cast<float>(1 - pan) / 2, right = 1 - left;
        size_t at = static_cast<size_t>(start * rate) % samples_.size();
        for (int i = 0; i < length * rate; ++i) {
            const float value = static_cast<float>(voice(static_cast<double>(i) / rate));
            samples_[at][0] += value * left;
            samples_[at][1] += value * right;
            if (++at == samples_.size()) at = 0;
        }
    }

    // As a WAVE file whose loudest sample is `peak` of the loudest that there can be.
    Bytes WaveFile(double peak) const;

private:
    void AddRoom();

    std::vector<std::array<float, 2>> samples_;
};

// Noise that is always the same, from -1 to 1 at most. `brightness`, up to 1, says how much of its hiss is left.
class Noise {
public:
    double Next(double brightness) {
        state_ = state_ * 1664525 + 1013904223;
        for (double input = state_ / 2147483648.0 - 1; double& level : levels_)
            input = level += brightness * (input - level);
        return levels_[1];
    }

private:
    uint32_t state_ = 1;
    double levels_[2]{};
};
