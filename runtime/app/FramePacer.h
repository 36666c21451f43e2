#pragma once

#include <cstdint>

// Keeps the game at its speed on every display and machine. Frames are due at fixed moments, so the time that showing
// one waits for the display is taken off the wait for the next, and a sleep that is a little off needs no busy wait to
// mend it. A machine that can't keep up draws fewer frames and updates them all.
class FramePacer {
public:
    // Sleeps until the next frame is due, and says whether to draw it. `drawRate` is the share that the player wants
    // drawn.
    bool WaitForFrame(int frameUnit, float drawRate);

    // Counted in the last whole second.
    int UpdatesPerSecond() const { return lastSecond_.updates; }
    int DrawsPerSecond() const { return lastSecond_.draws; }

private:
    bool ChooseToDraw(bool behind, float drawRate);
    void Count(int64_t now, bool draws);

    int64_t due_ = 0;  // times are microseconds
    float drawCredit_ = 1;
    int skippedInARow_ = 0;

    struct Counts {
        int updates = 0, draws = 0;
    };
    Counts thisSecond_, lastSecond_{60, 60};
    int64_t secondStart_ = 0;
};
