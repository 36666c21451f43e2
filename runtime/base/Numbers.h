#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

// Arithmetic on a game's numbers, which may be anything.

// The nearest int.
constexpr int ClampToInt(int64_t value) {
    return static_cast<int>(
        std::clamp<int64_t>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

// The nearest int to the value without its fraction; 0 for NaN.
constexpr int TruncateToInt(double value) {
    if (value != value) return 0;
    return static_cast<int>(
        std::clamp<double>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

// From 0 to below `divisor`, also for negative values. The divisor is positive.
constexpr int FloorRemainder(int64_t value, int divisor) {
    const int remainder = static_cast<int>(value % divisor);
    return remainder < 0 ? remainder + divisor : remainder;
}

// Whether the list has an element of that number.
constexpr bool HasIndex(const auto& list, int64_t index) { return static_cast<uint64_t>(index) < list.size(); }

// Brings the number into a range, both ends included.
constexpr void Limit(int& number, int least, int most) { number = std::clamp(number, least, most); }

// A value on its way from `start` to `target`, with `left` of `length` frames to go; `left` lies from 0 to `length`.
constexpr int CountedDown(int start, int target, int left, int length) {
    return static_cast<int>(target - (int64_t{target} - start) * left / std::max(length, 1));
}
