#pragma once

#include <condition_variable>
#include <functional>
#include <thread>

#include "sources.h"

namespace win {

// The clock of a graph, and the thread that has its source send each sample when it is due. The clock goes by the
// performance counter; the thread sleeps until the next sample, or until a caller that reads the clock finds it due.
class Streaming {
public:
    explicit Streaming(DecodingSource& source) : source_(source) {}  // which must outlive it
    ~Streaming();

    bool Run();  // false when there is no thread to be had
    void Pause();
    void SetRate(double rate);
    void DropClock();  // from now on a run is as fast as the filters are

    int64_t Position();
    // Only while it doesn't run. Calls `flush` for the renderers, and sends what is due at that time, on the caller's
    // thread.
    bool Seek(int64_t time, const std::function<void()>& flush);

    LONG WaitForEvent(LONG milliseconds);  // EC_COMPLETE, EC_ERRORABORT, or 0 when the time ran out

private:
    void Stream();

    // The callers of these hold the lock.
    int64_t ReadClock() const;
    int64_t SoundLead() const;
    void RestartClock();

    DecodingSource& source_;
    std::thread thread_;

    std::mutex lock_;
    std::condition_variable changed_;
    int64_t position_ = 0, positionTime_ = 0;  // and when it was taken, in nanoseconds
    double rate_ = 1;
    int64_t due_ = DecodingSource::never;  // what the thread waits for
    LONG event_ = 0;
    bool hasClock_ = true, running_ = false;
    bool isStepping_ = false, isSeeking_ = false, isEnding_ = false;
};

}  // namespace win
