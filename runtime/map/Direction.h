#pragma once

#include <cstdint>

// Directions are the digits of a number pad. They stay plain numbers, since games read and write them as such: any
// other number points nowhere.
struct Direction {
    enum : int { None = 0, DownLeft = 1, Down, DownRight, Left, Right = 6, UpLeft, Up, UpRight };
};

// -1, 0 or 1 along each axis; y grows downward.
constexpr int DeltaX(int direction) { return direction < 1 || direction > 9 ? 0 : (direction - 1) % 3 - 1; }
constexpr int DeltaY(int direction) { return direction < 1 || direction > 9 ? 0 : 1 - (direction - 1) / 3; }

constexpr int SignOf(int64_t value) { return (value > 0) - (value < 0); }

// The direction with the signs of these distances.
constexpr int DirectionOf(int64_t x, int64_t y) {
    return x == 0 && y == 0 ? int{Direction::None} : 5 + SignOf(x) - 3 * SignOf(y);
}

constexpr int Opposite(int direction) { return DirectionOf(-DeltaX(direction), -DeltaY(direction)); }
constexpr int HorizontalPart(int direction) { return DirectionOf(DeltaX(direction), 0); }
constexpr int VerticalPart(int direction) { return DirectionOf(0, DeltaY(direction)); }
constexpr bool IsDiagonal(int direction) { return DeltaX(direction) != 0 && DeltaY(direction) != 0; }
constexpr bool IsDirection(int direction) { return DeltaX(direction) != 0 || DeltaY(direction) != 0; }
