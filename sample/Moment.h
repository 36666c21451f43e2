#pragma once

#include "Palette.h"

inline constexpr int framesPerSecond = 60;
inline constexpr int loopSeconds = 120;
inline constexpr int loopFrames = loopSeconds * framesPerSecond;

// A moment of the scene. Everything moves as a function of it: any frame can be drawn at any time, and the last one
// goes over into the first.
struct Moment {
    explicit Moment(int frame);

    double seconds;     // since the loop began
    Daytime from, to;   // the light goes over from one to the other
    double change = 0;  // how far it has gone
    double dark;        // 0 by day, 1 at night

    // How much of the time between two seconds has passed, 0 to 1.
    double Part(double start, double end) const;
    // From 0 to just below 1, so many times in a loop.
    double Round(int times, double start = 0) const;
    // Between -1 and 1 and back, so many times in a loop.
    double Swing(int times, double start = 0) const;
};
