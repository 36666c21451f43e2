#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

#include "Numbers.h"
#include "ScreenMetrics.h"

inline constexpr int quartersPerPixel = 4;

// In game pixels: the side of a cell of the grid on which characters stand.
inline int HalfTile() { return TileSize() / 2; }

// No position lies further from the origin, however a character jumps around a looping map. This keeps all arithmetic
// on positions within an int.
inline constexpr int largestGridPosition = 1'000'000;
inline constexpr int largestRealPosition = 1 << 28;
constexpr int LimitGridPosition(int64_t cells) {
    return static_cast<int>(std::clamp<int64_t>(cells, -largestGridPosition, largestGridPosition));
}
constexpr int LimitRealPosition(int64_t quarters) {
    return static_cast<int>(std::clamp<int64_t>(quarters, -largestRealPosition, largestRealPosition));
}

// A position on a ring of that length, without a division where it lies there already.
constexpr int OnRing(int64_t position, int length) {
    if (position >= 0 && position < length) return static_cast<int>(position);
    return length > 0 ? FloorRemainder(position, length) : 0;
}

// Of a straight line. Unlike std::hypot, it is the same on every machine.
inline double LengthOf(double across, double down) { return std::sqrt(across * across + down * down); }

// The map along x or y, so that a rule is written once for both.
struct MapAxis {
    int tiles;
    bool loops;
    int screen;  // game pixels

    int Cells() const { return tiles * 2; }
    int Pixels() const { return tiles * TileSize(); }
    int Quarters() const { return Pixels() * quartersPerPixel; }

    int Wrap(int cell) const { return loops ? OnRing(cell, Cells()) : cell; }

    // Whether the cell lies from `first` to `last`, both included, on any lap of a looping map.
    bool IsWithin(int cell, int first, int last) const {
        return loops ? OnRing(cell - first, Cells()) <= last - first : cell >= first && cell <= last;
    }

    // A distance in half tiles, around the edge if that is shorter.
    int Shortest(int distance) const {
        if (!loops) return distance;
        if (std::abs(distance - Cells()) < std::abs(distance)) distance -= Cells();
        if (std::abs(distance + Cells()) < std::abs(distance)) distance += Cells();
        return distance;
    }

    // The display origin as it is on the first lap of a looping map, which it leaves on either side.
    int OnFirstLap(int display) const { return loops ? OnRing(display, Quarters()) : display; }

    // The display origin moved by quarter pixels. It stops at the edges. On a looping map it goes around when it moves
    // back, and runs on when it moves forward.
    int Scrolled(int display, int64_t distance) const {
        const int64_t to = display + distance;
        if (loops) return distance < 0 || to > largestRealPosition ? OnRing(to, Quarters()) : static_cast<int>(to);
        if (distance < 0) return static_cast<int>(std::max<int64_t>(to, 0));
        return static_cast<int>(std::clamp<int64_t>(to, 0, std::max(Pixels() - screen, 0) * quartersPerPixel));
    }
};
