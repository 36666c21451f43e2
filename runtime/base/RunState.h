#pragma once

#include <string>

// The program's version times 100, and so the newest version of game data that it knows.
inline constexpr int programVersion = 320;

enum class ResetReason { None, Key, Command };

// What holds for the whole run of the program, across every return to the title.
struct RunState {
    bool testPlay = false;
    bool stopRequested = false;   // the program ends with this frame
    bool resetRequested = false;  // the game begins anew after it
    int exitCode = 0;
    ResetReason lastReset = ResetReason::None;  // what led back to the title
    int drawsPerSecond = 60, updatesPerSecond = 60;
    std::string titleOverride;  // stands in the window's caption in place of the game's title
};
inline RunState runState;

inline bool TestPlayMode() { return runState.testPlay; }

// Whatever runs events leaves off then, and errors are no longer shown.
inline bool IsGameOver() { return runState.stopRequested || runState.resetRequested; }

inline void RequestReset(ResetReason reason) {
    runState.resetRequested = true;
    runState.lastReset = reason;
}

// Ends the program in order, with this frame.
inline void RequestStop(int exitCode) {
    runState.stopRequested = true;
    if (exitCode != 0) runState.exitCode = exitCode;
}
