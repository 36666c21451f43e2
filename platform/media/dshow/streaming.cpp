/*
 * Keeps a media time and sends a source's samples by it. The time is a position noted at one
 * moment plus what has passed since, scaled by the rate. The thread asks the source when its next
 * sample is due, sleeps, and steps the source with the lock released. One condition variable wakes
 * the thread, a seek and a waiter for events. Once an event is set, sending stops until a seek
 * that works clears it.
 */
#include "streaming.h"

#include <algorithm>
#include <system_error>

#include "kernel.h"
#include "mfapi.h"

namespace win {

namespace {

constexpr int64_t never = DecodingSource::never;
constexpr int64_t nanosecondsPerUnit = 100;

}  // namespace

Streaming::~Streaming() {
    {
        // Released before the join, as the thread needs the lock to see the flag and leave.
        const std::lock_guard guard(lock_);
        isEnding_ = true;
    }
    changed_.notify_all();
    if (thread_.joinable()) thread_.join();
}

bool Streaming::Run() {
    const std::lock_guard guard(lock_);
    try {
        if (!thread_.joinable()) thread_ = std::thread(&Streaming::Stream, this);
    } catch (const std::system_error&) {
        return false;
    }
    RestartClock();
    running_ = true;
    return true;
}

void Streaming::Pause() {
    const std::lock_guard guard(lock_);
    RestartClock();
    running_ = false;
}

void Streaming::SetRate(double rate) {
    const std::lock_guard guard(lock_);
    RestartClock();
    rate_ = rate;
}

void Streaming::DropClock() {
    const std::lock_guard guard(lock_);
    RestartClock();
    hasClock_ = false;
}

int64_t Streaming::Position() {
    const std::lock_guard guard(lock_);
    const int64_t now = ReadClock();
    if (now >= due_) changed_.notify_all();
    return now;
}

bool Streaming::Seek(int64_t time, const std::function<void()>& flush) {
    std::unique_lock lock(lock_);
    isSeeking_ = true;
    // The thread steps without the lock, and the source takes one caller at a time. With
    // isSeeking_ set the thread starts no further step, so after this wait the source belongs to
    // the seek.
    changed_.wait(lock, [&] { return !isStepping_; });
    flush();
    bool works = source_.Seek(time);
    while (works && source_.NextDue(SoundLead()) <= time) works = source_.Step(time, SoundLead());
    position_ = time;
    event_ = works ? 0 : EC_ERRORABORT;
    isSeeking_ = false;
    changed_.notify_all();
    return works;
}

LONG Streaming::WaitForEvent(LONG milliseconds) {
    std::unique_lock lock(lock_);
    changed_.wait_for(lock, std::chrono::milliseconds(milliseconds), [&] { return event_ != 0; });
    return event_;
}

// Runs in the thread. In a pause it still sends what was due before.
void Streaming::Stream() {
    std::unique_lock lock(lock_);
    while (!isEnding_) {
        // Without a clock a run takes the time as endless, so whatever the source has next is due
        // at once.
        const int64_t lead = SoundLead(), now = running_ && !hasClock_ ? never : ReadClock();
        due_ = isSeeking_ || event_ != 0 ? never : source_.NextDue(lead);
        if (due_ == never || due_ > now) {
            const bool isOver = due_ == never || now == source_.Duration();
            if (isOver && !isSeeking_ && event_ == 0) {
                event_ = EC_COMPLETE;
                changed_.notify_all();
            }
            if (isOver || !running_) {
                changed_.wait(lock);
            } else {
                // At rate 2 a sample 300,000 units ahead is 150,000 units of real time away. The
                // cap keeps a tiny rate from overflowing the cast, and the added unit makes up for
                // its rounding down.
                const double units = std::min<double>((due_ - now) / rate_, mediaTimePerSecond);
                changed_.wait_for(lock, std::chrono::nanoseconds(static_cast<int64_t>(units + 1) * nanosecondsPerUnit));
            }
            continue;
        }
        isStepping_ = true;
        lock.unlock();
        const bool works = source_.Step(now, lead);
        lock.lock();
        isStepping_ = false;
        if (!works) event_ = EC_ERRORABORT;
        if (!works || isSeeking_) changed_.notify_all();
    }
}

int64_t Streaming::ReadClock() const {
    if (!running_ || !hasClock_) return position_;
    const double passed = (ClockNow() - positionTime_) * rate_ / nanosecondsPerUnit;
    // Compared as a double before the cast, so a long run can't overflow. At the end this is
    // exactly the duration, which Stream tests for.
    return passed < source_.Duration() - position_ ? position_ + static_cast<int64_t>(passed) : source_.Duration();
}

int64_t Streaming::SoundLead() const { return static_cast<int64_t>(std::max(rate_, 1.0) * mediaTimePerSecond / 2); }

// Called before each change that lets the clock run on, stand still or go at another rate.
void Streaming::RestartClock() {
    position_ = ReadClock();
    positionTime_ = ClockNow();
    changed_.notify_all();
}

}  // namespace win
