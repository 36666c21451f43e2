#pragma once

#include <optional>

#include "container.h"

namespace win {

// Turns the timestamps of a stream's frames or packets into times: in units of 100 ns, from the start of the movie, and
// without the leaps that damage or the joining of two files leave.
class Timeline {
public:
    Timeline() = default;
    // `usualDuration` is that of a piece that doesn't tell its own.
    Timeline(const Container& container, const AVStream& stream, int64_t usualDuration);

    // The time of the next piece. One without a stamp follows the one before. Both arguments are in the stream's units.
    int64_t Place(int64_t stamp, int64_t duration = 0);
    int64_t End() const { return end_; }                     // of the latest piece
    bool IsSteady() const { return origin_ && !hasLeapt_; }  // it has met stamps, and no leap

    // The timestamp that a time has in the file. It is right only while the timeline is steady.
    int64_t StampOf(int64_t time) const;
    void Jump() { hasJumped_ = true; }          // after a seek: the next timestamp is trusted, wherever it lies
    bool IsLost() const { return hasJumped_; }  // no timestamp has come since Jump

private:
    int64_t TimeOf(int64_t units) const;

    AVRational unit_{1, 1};
    bool hasStamps_ = false;
    int64_t usualDuration_ = 0, longestGap_ = 0;
    std::optional<int64_t> origin_;  // the time by its stamp of the start
    int64_t shift_ = 0;              // that undoes the leaps
    int64_t end_ = 0;
    bool hasLeapt_ = false, hasJumped_ = false;
};

// How long the pictures and the sound of a file last. The duration in its header is often a guess, or dates from before
// it was cut.
struct TrackLengths {
    int64_t video = 0, audio = 0;
    bool hasSteadyTimes = true;  // the stamps of its pictures can be used for jumps
};
// Measures a file with video that was just opened. It leaves the file read to its end.
TrackLengths MeasureTracks(Container& container, int64_t frameTime);

}  // namespace win
