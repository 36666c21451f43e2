#pragma once

#include <array>

#include "Movement.h"
#include "RouteStepCode.h"

// What each step of a route does.

// A step in the course of being carried out.
struct RunningStep {
    Game_Character& character;
    std::array<int32_t, 2> arguments;  // with the IDs of "this event" resolved; 0 where the step gave none
    StepTaker move;

    // What an argument stands for, if it is a variable's ID.
    int32_t Value(int argument) const;
};

enum class StepKind {
    Setting,   // the next step follows in the same frame
    Turn,      // takes the frame
    Movement,  // takes the frame, and may be blocked
};

// A code without a meaning is a setting that does nothing.
StepKind CarryOutStep(uint8_t code, const RunningStep& step);

// The ID of this character's own self variable or item in place of that of "this event". Other numbers stay.
int32_t ResolveSelfVariable(int32_t argument, const Game_Character& character);
int32_t ResolveCharacterItem(int32_t argument, const Game_Character& character);
