/*
 * Finds from a frame number the time within the loop, which two daytimes to mix and how dark it
 * is.
 */
#include "Moment.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

struct Change {
    Daytime from, to;
    double start, end;  // in seconds
};
constexpr Change changes[] = {
    {Daytime::Evening, Daytime::Night, 28, 46},
    {Daytime::Night, Daytime::Morning, 82, 96},
    {Daytime::Morning, Daytime::Evening, 102, 118},
};

}  // namespace

Moment::Moment(int frame) : seconds(static_cast<double>(frame % loopFrames) / framesPerSecond) {
    from = to = Daytime::Evening;
    // The changes must stand in order of time, since the first one still to come ends the search.
    // At 90 s the first is done and leaves Night on both sides; the second is 8 of its 14 seconds
    // on, so `change` is about 0.57.
    for (const Change& next : changes) {
        if (seconds < next.start) break;
        const bool done = seconds >= next.end;
        from = done ? next.to : next.from;
        to = next.to;
        change = done ? 0 : Part(next.start, next.end);
    }
    dark = Part(14, 44) * (1 - Part(80, 94));
}

double Moment::Part(double start, double end) const { return std::clamp((seconds - start) / (end - start), 0.0, 1.0); }

double Moment::Round(int times, double start) const {
    // `times` is a whole number, so the loop's end meets its beginning.
    const double rounds = seconds * times / loopSeconds + start;
    return rounds - std::floor(rounds);
}

double Moment::Swing(int times, double start) const { return std::sin(2 * std::numbers::pi * Round(times, start)); }
