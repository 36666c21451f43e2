#include "QzClockedPlayer.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qz {

namespace {

// In microseconds. When the machine is too slow for a movie, an update waits no longer than this for the right frame,
// and shows the latest one that is there.
constexpr int64_t longestUpdate = 30'000;

// Gives value * times / by, but no more than 2^60: no movie is that long, and sums of such times can't overflow.
int64_t Scale(int64_t value, __int128 times, __int128 by) {
    return static_cast<int64_t>(std::clamp<__int128>(value * times / by, 0, int64_t{1} << 60));
}

}  // namespace

FrameRate::FrameRate(uint32_t frames, uint32_t seconds) {
    if (frames == 0 || seconds == 0) return;
    frames_ = frames;
    seconds_ = seconds;
}

int64_t FrameRate::FrameAt(int64_t time, int64_t unitsPerSecond) const {
    return Scale(time, frames_, seconds_ * unitsPerSecond);
}

int64_t FrameRate::StartOf(int64_t frame, int64_t unitsPerSecond) const {
    return Scale(frame, seconds_ * unitsPerSecond, frames_);
}

void ClockedPlayer::Play(bool loops) {
    running_ = true;
    loops_ = loops;
    StartSound();
    lastReading_ = GetMicrosecondCount();
}

void ClockedPlayer::Pause() {
    running_ = false;
    sound_.Pause();
}

int ClockedPlayer::Seek(int milliseconds) {
    const int64_t time = milliseconds * int64_t{1000}, frame = rate_.FrameAt(time);
    if (frame >= totalFrames_) return -1;
    ReadClock();
    if (elapsed_ / 1000 == milliseconds && frame == CurrentFrame()) return 0;
    if (!SeekFrame(static_cast<int>(frame))) return -1;

    // Sound and clock wait for the picture.
    sound_.Seek(milliseconds);
    ReadFrame(Deadline::Never());
    elapsed_ = time;
    if (running_) Play(loops_);
    return 0;
}

void ClockedPlayer::SetSpeed(double rate) {
    ReadClock();
    speed_ = std::max<int64_t>(std::llround(rate * normalSpeed), 1);
    sound_.SetSpeed(rate);
}

bool ClockedPlayer::FollowClock() {
    ReadClock();
    const int64_t frame = rate_.FrameAt(elapsed_);
    const int last = totalFrames_ - 1, steps = static_cast<int>(std::min<int64_t>(frame, last)) - CurrentFrame();
    if (loops_ && frame > last) {
        GoRound();
    } else if (steps > 0) {
        AdvanceFrames(steps);
    } else if (!loops_ && CurrentFrame() == last && !sound_.IsPlaying()) {
        Pause();
    }
    return running_;
}

void ClockedPlayer::FetchFrame() { ReadFrame(Deadline::In(longestUpdate)); }

void ClockedPlayer::ReadClock() {
    if (!running_) return;
    const uint64_t now = GetMicrosecondCount();
    elapsed_ += Scale(static_cast<int64_t>(now - std::exchange(lastReading_, now)), speed_, normalSpeed);
    if (!loops_) elapsed_ = std::min(elapsed_, rate_.StartOf(totalFrames_) + 1);
}

void ClockedPlayer::StartSound() { sound_.Play(loops_ && soundLoopsAlone_); }

void ClockedPlayer::GoRound() {
    elapsed_ %= std::max<int64_t>(rate_.StartOf(totalFrames_), 1);
    const auto frame = static_cast<int>(rate_.FrameAt(elapsed_));
    SeekFrame(frame);
    if (soundLoopsAlone_ && sound_.IsPlaying()) return;
    sound_.Seek(rate_.StartOf(frame, 1000));
    StartSound();
}

}  // namespace qz
