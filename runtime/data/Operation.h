#pragma once

#include <cstdint>

// What the calculation command does with its two numbers. Angles are in tenths of a degree.
enum class Operation : int32_t {
    Add,
    Subtract,
    Multiply,
    Divide,
    Remainder,
    And,
    Or,
    Xor,
    Smaller,
    Larger,
    Distance,
    RandomBetween,
    Angle,
    Sine,
    Cosine,
    SquareRoot,
};
