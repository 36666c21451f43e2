#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "Countdown.h"
#include "Numbers.h"

// The small values that pictures are made of.

// Pictures count angles in tenths of a degree.
inline constexpr int fullTurn = 3600;
inline double ToRadians(int angle) { return angle * 3.1415926535 / (fullTurn / 2); }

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
