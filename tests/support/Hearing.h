#pragma once

#include <algorithm>
#include <chrono>
#include <cmath>
#include <complex>
#include <cstdlib>
#include <fstream>
#include <numbers>
#include <thread>

#include "testing_sound.h"

// What comes out of the platform's sound card, and what a listener makes of it.
namespace hearing {

using Frames = std::vector<win::StereoFrame>;
inline constexpr int cardRate = 48000;

// From now on SDL's sound card is this file. It is complete when the sound has been closed.
inline void PlayIntoFile(const char* path) {
    setenv("SDL_AUDIODRIVER", "disk", true);
    setenv("SDL_DISKAUDIOFILE", path, true);
}

inline Frames ReadFile(const char* path) {
    std::ifstream file(path, std::ios::binary);
    Frames frames;
    for (win::StereoFrame frame; file.read(reinterpret_cast<char*>(&frame), sizeof frame);) frames.push_back(frame);
    return frames;
}

inline double FrequencyOfKey(int key) { return 440 * std::exp2((key - 69) / 12.0); }

// The key of a piano whose frequency is the strongest; 69 is the A of 440 Hz.
inline int StrongestKey(const Frames& frames) {
    std::pair<double, int> strongest{0, -1};
    for (int key = 48; key < 96; ++key) {
        const auto turn = std::polar(1.0, 2 * std::numbers::pi * FrequencyOfKey(key) / cardRate);
        std::complex<double> sum;
        for (const auto& [left, right] : frames) sum = sum * turn + double{left + right};
        if (std::abs(sum) > strongest.first) strongest = {std::abs(sum), key};
    }
    return strongest.second;
}

inline float Peak(const Frames& frames) {
    float peak = 0;
    for (const auto& [left, right] : frames) peak = std::max({peak, std::abs(left), std::abs(right)});
    return peak;
}

// Waits in real time. False when it still isn't so after a long while.
inline bool Eventually(auto isSo) {
    for (int tries = 0; tries < 10000; ++tries) {
        if (isSo()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return false;
}

}  // namespace hearing
