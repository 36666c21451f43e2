#pragma once

#include <algorithm>
#include <cstdlib>

#include "Numbers.h"

// Effects that go back and forth, for characters and pictures alike. They count updates, whatever the frame unit.

// A shake of so many swings or frames, or more, never ends.
inline constexpr int endlessShake = 100'000;

// Each swing goes out to the amplitude and back, and the next one to the other side.
struct ShakeMotion {
    int x = 0, y = 0;     // the amplitude, in pixels
    int swings = 0;       // that are left
    int swingFrames = 0;  // of the way out, and again of the way back; at least 1 while there are swings
    int counter = 0;      // frames left of this swing

    // How far it has swung along an axis with this amplitude.
    int64_t Displacement(int64_t amplitude) const {
        if (swings < 1) return 0;
        const int64_t frames = swingFrames;
        const int64_t distance =
            counter < frames ? amplitude * counter / frames : amplitude - amplitude * (counter - frames) / frames;
        return swings % 2 == 1 ? distance : -distance;
    }

    // One update.
    void Advance() {
        if (swings < 1 || --counter > 0) return;
        counter = ClampToInt(int64_t{2} * swingFrames);
        swings = swings >= endlessShake ? swings ^ 1 : swings - 1;
    }

    bool operator==(const ShakeMotion&) const = default;
};

// A strength that falls from full to nothing within a period, and then rises again or leaps back.
struct BlinkCycle {
    enum Mode { backAndForth = 0, sawTooth = 1 };
    int period = 0;  // frames; it blinks while there are any
    int counter = 0, mode = backAndForth;

    // From 0 to `period`.
    int64_t Strength() const { return std::min<int64_t>(std::abs(int64_t{counter} - period), period); }

    // One update.
    void Advance() {
        if (period < 1) return;
        counter = FloorRemainder(int64_t{counter} + 1, mode == backAndForth ? ClampToInt(int64_t{2} * period) : period);
    }

    bool operator==(const BlinkCycle&) const = default;
};
