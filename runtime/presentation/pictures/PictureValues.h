#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "Numbers.h"

// The small values that pictures are made of.

// Pictures count angles in tenths of a degree.
inline constexpr int fullTurn = 3600;
inline double ToRadians(int angle) { return angle * 3.1415926535 / (fullTurn / 2); }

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
    int Length() const { return std::max(total, 1); }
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

    // From where they are now.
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

// Red, green and blue.
using PictureColor = std::array<int, 3>;
// A colour as games give it has channels from 0 to twice this.
inline constexpr int neutralChannel = 100;

// As a save holds it: 0xRRGGBB.
inline int PackPictureColor(const PictureColor& color) { return color[0] << 16 | color[1] << 8 | color[2]; }
inline PictureColor UnpackPictureColor(int packed) { return {packed >> 16 & 255, packed >> 8 & 255, packed & 255}; }

template <class Number>
struct PicturePoint {
    Number x = 0, y = 0;

    bool operator==(const PicturePoint&) const = default;
};

// Top left, top right, bottom left, bottom right.
using PictureCorners = std::array<PicturePoint<int>, 4>;

inline PicturePoint<double> CenterOf(const PictureCorners& corners) {
    PicturePoint<double> sum;
    for (const auto& [x, y] : corners) sum = {sum.x + x, sum.y + y};
    return {sum.x / 4, sum.y / 4};
}

template <class Number>
struct PictureBox {
    Number left = 0, top = 0, right = 0, bottom = 0;

    bool operator==(const PictureBox&) const = default;
};

inline PictureCorners CornersOf(const PictureBox<double>& box) {
    const int left = TruncateToInt(box.left), right = TruncateToInt(box.right);
    const int top = TruncateToInt(box.top), bottom = TruncateToInt(box.bottom);
    return {{{left, top}, {right, top}, {left, bottom}, {right, bottom}}};
}

// Turns a point about the origin, clockwise on the screen.
class Rotation {
public:
    explicit Rotation(int angle) : sine_(std::sin(ToRadians(angle))), cosine_(std::cos(ToRadians(angle))) {}
    PicturePoint<double> operator()(double x, double y) const {
        return {cosine_ * x - sine_ * y, sine_ * x + cosine_ * y};
    }

private:
    double sine_, cosine_;
};
