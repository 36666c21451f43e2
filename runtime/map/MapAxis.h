#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdlib>

inline constexpr int quartersPerPixel = 4;

// No character gets further from the origin, in half tiles, however it jumps around a looping map. This keeps all
// arithmetic on positions within an int.
inline constexpr int largestGridPosition = 1'000'000;
inline constexpr int largestRealPosition = 1 << 28;

// The remainder from 0 to `length` - 1.
constexpr int FloorMod(int64_t value, int length) {
    if (value >= 0 && value < length) return static_cast<int>(value);
    return length > 0 ? static_cast<int>((value % length + length) % length) : 0;
}

// The map along x or y, so that a rule is written once for both.
struct MapAxis {
    int tiles;
    bool loops;
    int tileSize;
    int screen;  // game pixels

    int Cells() const { return tiles * 2; }
    int Pixels() const { return tiles * tileSize; }
    int Quarters() const { return Pixels() * quartersPerPixel; }

    int Wrap(int cell) const { return loops ? FloorMod(cell, Cells()) : cell; }

    // A distance in half tiles, around the edge if that is shorter.
    int Shortest(int distance) const {
        if (!loops) return distance;
        if (std::abs(distance - Cells()) < std::abs(distance)) distance -= Cells();
        if (std::abs(distance + Cells()) < std::abs(distance)) distance += Cells();
        return distance;
    }

    // The display origin moved by quarter pixels: it stops at the edges or goes around.
    int Scrolled(int display, int64_t distance) const {
        const int64_t to = display + distance;
        if (loops) return distance < 0 || to > largestRealPosition ? FloorMod(to, Quarters()) : static_cast<int>(to);
        if (distance < 0) return static_cast<int>(std::max<int64_t>(to, 0));
        return static_cast<int>(std::clamp<int64_t>(to, 0, std::max(Pixels() - screen, 0) * quartersPerPixel));
    }
};
