#pragma once

#include "RunState.h"

// A game decides how long a frame takes and how much memory it fills. Whatever works through a game's commands or
// pictures lets the program look up now and then, so that the player can always leave.

// The check that runs now and then; the watchdog sets it. It may pump window messages and show an error box; no frame
// runs.
inline void (*lookUp)() = [] {};
inline int stepsUntilLookingUp = 0;

// To be called between two steps of such work. False when the work is to stop, because the game is over.
inline bool MayGoOn() {
    constexpr int stepsBetweenLooks = 16;
    if (--stepsUntilLookingUp <= 0) [[unlikely]] {
        stepsUntilLookingUp = stepsBetweenLooks;
        lookUp();
    }
    return !IsGameOver();
}

// The same for work that no key may leave half done, such as reading a file: only its memory is watched. Throws
// std::bad_alloc when the game takes too much, as if the machine had no more; the program then ends.
inline void (*watchMemory)() = [] {};
