#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "QzTypes.h"

// The pixels of lines, circles and ovals, for every back end. Those of round shapes are relative to the centre.
namespace qz {

struct Line {
    int x1, y1, x2, y2;
};

// Cuts the line to the area, and moves its ends along it. The end point may lie one pixel outside, because it isn't
// drawn. False when it can't be seen.
bool ClipLine(Line& line, const RECT& area);

// Walks from the end of the longer axis to that of the shorter one, like a circle of the longer radius whose steps
// along the shorter axis are thinned out.
class OvalWalk {
public:
    // Neither radius may be 0.
    OvalWalk(int64_t longRadius, int64_t shortRadius)
        : longOffset(longRadius),
          shortRadius_(shortRadius),
          full_(longRadius * longRadius / shortRadius),
          next_(3 - 2 * longRadius),
          afterNext_(3 - 4 * longRadius) {}

    void Step() {
        grew = fell = false;
        if (next_ < 0) {
            SkipQuietSteps();
            GrowShort();
            next_ += 4 * shortOffset + 2;
            afterNext_ += 4 * shortOffset;
            return;
        }
        fell = true;
        --longOffset;
        if (afterNext_ >= 0) {
            next_ -= 4 * longOffset;
            afterNext_ += 2 - 4 * longOffset;
            return;
        }
        GrowShort();
        next_ += 4 * (shortOffset - longOffset) + 2;
        afterNext_ += 4 * (shortOffset - longOffset) + 2;
    }
    bool FallsNext() const { return next_ >= 0; }

    int64_t longOffset, shortOffset = 0;
    bool grew = false, fell = false;  // in the last step: the short offset, the long one

private:
    // Skips the steps that change neither offset. In thin ovals these are by far the most.
    void SkipQuietSteps() {
        const int64_t perStep = 4 * shortOffset + 2;
        const int64_t steps = std::min((-next_ - 1) / perStep, (full_ - filled_ - 1) / shortRadius_);
        next_ += steps * perStep;
        afterNext_ += steps * 4 * shortOffset;
        filled_ += steps * shortRadius_;
    }

    void GrowShort() {
        filled_ += shortRadius_;
        if (filled_ < full_) return;
        filled_ -= full_;
        ++shortOffset;
        grew = true;
    }

    int64_t shortRadius_, full_, filled_ = 0;
    int64_t next_, afterNext_;
};

// Calls row(y, halfWidth) once for each row of a filled oval. Signs of the radii don't count, and a radius of 0 gives
// none.
template <class Row>
void ForEachOvalRow(int radiusX, int radiusY, Row row) {
    const int64_t x = std::abs(int64_t{radiusX}), y = std::abs(int64_t{radiusY});
    if (x == 0 || y == 0) return;
    const auto bothSides = [&](int64_t offset, int64_t halfWidth) {
        row(-offset, halfWidth);
        if (offset != 0) row(offset, halfWidth);
    };
    if (x >= y) {
        OvalWalk walk(x, y);
        row(0, x);
        for (walk.Step(); walk.longOffset >= 0; walk.Step()) {
            if (walk.grew) bothSides(walk.shortOffset, walk.longOffset);
        }
    } else {
        OvalWalk walk(y, x);
        for (walk.Step(); walk.longOffset >= 0; walk.Step()) {
            if (walk.FallsNext()) bothSides(walk.longOffset, walk.shortOffset);
        }
    }
}

// Calls point(x, y) for the outline. Where its quarters meet some points come twice.
template <class Point>
void ForEachOvalPoint(int radiusX, int radiusY, Point point) {
    const int64_t x = std::abs(int64_t{radiusX}), y = std::abs(int64_t{radiusY});
    if (x == 0 || y == 0) return;
    const auto pointAt = [&](int64_t along, int64_t across) { x >= y ? point(along, across) : point(across, along); };
    OvalWalk walk(x >= y ? x : y, x >= y ? y : x);
    pointAt(-walk.longOffset, 0);
    pointAt(walk.longOffset, 0);
    for (walk.Step(); walk.longOffset > 0; walk.Step()) {
        if (!walk.grew && !walk.fell) continue;
        for (const int64_t across : {walk.shortOffset, -walk.shortOffset}) {
            pointAt(-walk.longOffset, across);
            pointAt(walk.longOffset, across);
        }
    }
    pointAt(0, -walk.shortOffset);
    pointAt(0, walk.shortOffset);
}

// The same for a circle, whose eighths meet: the points on its diagonals may come twice, and the one of radius 0 comes
// four times. Filled circles are filled ovals, except for radius 0.
template <class Point>
void ForEachCirclePoint(int radius, Point point) {
    int64_t y = radius, next = 3 - 2 * y;
    for (int64_t x = 0; x <= y; ++x) {
        const int64_t eighths[][2] = {{y, x}, {x, y}};
        for (const auto& [across, down] : eighths) {
            point(-across, down);
            point(across, -down);
            if (x == 0) continue;
            point(across, down);
            point(-across, -down);
        }
        next += next < 0 ? 4 * x + 6 : 4 * (x - y--) + 10;
    }
}

// Ovals with a longer radius aren't walked around: only their rows that can be seen are worked out.
inline constexpr int longestWalk = 46340;  // the longest radius whose square fits an int

// How far one row of an oval reaches from the centre to each side.
struct OvalRow {
    int64_t halfWidth;  // -1: the row misses the oval
    int64_t inside;     // the last pixel that its outline leaves free; -1: none
};
inline OvalRow FindLargeOvalRow(double radiusX, double radiusY, int64_t row) {
    const auto halfWidthAt = [&](double height) -> int64_t {
        const double part = height / radiusY;
        return part > 1 ? -1 : std::llround(radiusX * std::sqrt(1 - part * part));
    };
    const auto height = static_cast<double>(std::abs(row));
    const int64_t halfWidth = halfWidthAt(std::max(height - 0.5, 0.0));
    // The outline reaches inward to where the next row begins.
    return {halfWidth, std::min(halfWidthAt(height + 0.5), halfWidth - 1)};
}

// Calls run(y, left, right) for the pixels of such an oval in the rows from `top` to before `bottom`, both ends
// included.
template <class Run>
void ForEachLargeOvalRun(double radiusX, double radiusY, bool fill, int64_t top, int64_t bottom, Run run) {
    for (int64_t row = top; row < bottom; ++row) {
        const auto [halfWidth, inside] = FindLargeOvalRow(radiusX, radiusY, row);
        if (halfWidth < 0) continue;
        if (fill || inside < 0) {
            run(row, -halfWidth, halfWidth);
        } else {
            run(row, -halfWidth, -inside - 1);
            run(row, inside + 1, halfWidth);
        }
    }
}

}  // namespace qz
