#pragma once

#include <algorithm>
#include <array>

#include "Numbers.h"

// The frames of a change from a start to a target.
struct Countdown {
    int total = 0, left = 0;

    void Start(int frames) { total = left = frames; }
    void Advance() { left -= left > 0; }

    // Where a value stands by now. Whole numbers round toward the target.
    int Between(int start, int target) const {
        if (left <= 0 || start == target) return target;
        return CountedDown(start, target, Rest(), Length());
    }
    double Between(double start, double target) const {
        if (left <= 0 || start == target) return target;
        return target + (start - target) * Rest() / Length();
    }
    // The total, but at least 1.
    int Length() const { return std::max(total, 1); }
    // The frames that are left, from 0 to Length().
    int Rest() const { return std::clamp(left, 0, Length()); }

    bool operator==(const Countdown&) const = default;
};

// Whole numbers that go to their targets together.
template <size_t count, int neutral = 0>
struct TimedValues {
    using Values = std::array<int, count>;

    Values target = Neutral(), start = Neutral();
    Countdown frames;

    Values Current() const {
        Values current;
        for (size_t i = 0; i < count; ++i) current[i] = frames.Between(start[i], target[i]);
        return current;
    }

    // Starts them from where they are now toward new targets.
    void MoveTo(const Values& values, int length) {
        start = Current();
        target = values;
        frames.Start(length);
    }

    bool operator==(const TimedValues&) const = default;

private:
    static constexpr Values Neutral() {
        Values values;
        values.fill(neutral);
        return values;
    }
};
