#pragma once

#include <cstdint>

class SaveDataStream;

enum class Comparison : uint8_t { Greater, GreaterOrEqual, Equal, LessOrEqual, Less, NotEqual, HasBits };

constexpr bool Holds(int left, Comparison comparison, int right) {
    switch (comparison) {
        case Comparison::Greater:
            return left > right;
        case Comparison::GreaterOrEqual:
            return left >= right;
        case Comparison::Equal:
            return left == right;
        case Comparison::LessOrEqual:
            return left <= right;
        case Comparison::Less:
            return left < right;
        case Comparison::NotEqual:
            return left != right;
        case Comparison::HasBits:
            return (left & right) == right;
    }
    return false;
}

// What must hold for an event page to be the active one, or for a common event to start by itself.
struct Condition {
    int variable = 0;  // a variable ID
    Comparison comparison = Comparison::Equal;
    int value = 0;  // a number or a variable ID
    bool enabled = true;
};

void Fields(SaveDataStream& stream, Condition& condition);
