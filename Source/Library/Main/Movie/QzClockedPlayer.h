#pragma once

#include "QzMoviePlayer.h"
#include "QzMovieSound.h"
#include "QzSystem.h"

namespace qz {

// Frames a second, as a fraction. Times are in microseconds, unless another unit is named.
class FrameRate {
public:
    FrameRate() = default;
    FrameRate(uint32_t frames, uint32_t seconds);  // 60 a second when one of them is 0

    int64_t FrameAt(int64_t time, int64_t unitsPerSecond = second) const;
    int64_t StartOf(int64_t frame, int64_t unitsPerSecond = second) const;  // cut off

    static constexpr int64_t second = 1'000'000;

private:
    uint32_t frames_ = 60, seconds_ = 1;
};

// The moment at which the work for a frame is broken off.
class Deadline {
public:
    static Deadline Never() { return Deadline(INT64_MAX); }
    static Deadline In(int64_t microseconds) { return Deadline(Now() + microseconds); }

    int64_t Left() const { return time_ - Now(); }  // in microseconds

private:
    explicit Deadline(int64_t time) : time_(time) {}
    static int64_t Now() { return static_cast<int64_t>(GetMicrosecondCount()); }

    int64_t time_;
};

// A player that follows the library's clock: it asks its decoder for the frame that is due, and plays the sound beside
// it.
class ClockedPlayer : public MoviePlayer {
public:
    void Play(bool loops) override;
    void Pause() override;
    int Seek(int milliseconds) override;
    void SetVolume(int level) override { sound_.SetVolume(level); }
    void SetSpeed(double rate) override;

    bool FollowClock() override;
    void FetchFrame() override;

    int64_t Tell() override { return rate_.StartOf(CurrentFrame(), 1000); }
    bool HasStoppedByItself() override { return false; }
    int TotalFrames() const override { return totalFrames_; }
    int64_t FrameTime() const override { return rate_.StartOf(1); }

protected:
    // What a decoder supplies. AdvanceFrames and SeekFrame only choose the current frame, within the movie; SeekFrame
    // may refuse it.
    virtual void AdvanceFrames(int steps) = 0;
    virtual bool SeekFrame(int frame) = 0;
    virtual int CurrentFrame() const = 0;
    virtual void ReadFrame(Deadline deadline) = 0;  // decodes the current frame into `picture`, unless it is there

    FrameRate rate_;
    int totalFrames_ = 1;
    MovieSound sound_;
    bool soundLoopsAlone_ = false;  // it is longer than the pictures, and isn't cut short when they loop

private:
    void ReadClock();
    void StartSound();
    void GoRound();

    static constexpr int64_t normalSpeed = 1 << 16;

    int64_t elapsed_ = 0;  // of the movie's time, in microseconds
    uint64_t lastReading_ = 0;
    int64_t speed_ = normalSpeed;
    bool running_ = false, loops_ = false;
};

}  // namespace qz
