#pragma once

#include <cstdint>
#include <string>
#include <vector>

class SaveDataStream;

struct MoveRouteStep {
    uint8_t code = 0;
    std::vector<int32_t> arguments;  // as many as the file gave, which may be fewer than the step needs
    std::string text;

    bool operator==(const MoveRouteStep&) const = default;
};

enum class MoveType : uint8_t { None, Route, Random, Approach };

// How a character moves, and the steps it takes.
struct MoveRouteData {
    enum Option : uint8_t {
        StepAnime = 1,
        WalkAnime = 2,
        DirectionFix = 4,
        Through = 8,
        AbovePriority = 16,
        Tall = 32,
        StartHalfUp = 64,
        StartHalfLeft = 128,
    };
    enum Flag : uint8_t {
        Repeat = 1,
        SkipBlocked = 2,   // a step that can't be taken is left out
        WaitUntilEnd = 4,  // the command that gives the route waits for it
    };
    static constexpr size_t mostSteps = 65'536;

    // An event page hands these five to its character. They are as the file gave them.
    MoveType moveType = MoveType::None;
    uint8_t animSpeed = 3, moveSpeed = 3, moveFrequency = 3;
    uint8_t options = StepAnime | WalkAnime;

    uint8_t flags = SkipBlocked;
    std::vector<MoveRouteStep> steps;

    bool operator==(const MoveRouteData&) const = default;
};

// Routes have one layout in data files and in saves.
void Fields(SaveDataStream& stream, MoveRouteStep& step);
void Fields(SaveDataStream& stream, MoveRouteData& route);
