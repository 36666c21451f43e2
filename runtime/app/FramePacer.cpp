#include "FramePacer.h"

#include <algorithm>
#include <utility>

#include "QzSystem.h"
#include "SystemWin.h"

namespace {

constexpr int64_t second = 1'000'000, millisecond = 1'000;

// A little less than a sixtieth of a second: a display of 60 Hz sets the pace, and every refresh gets its frame.
constexpr int64_t tick = 16'651;
// So much lateness is forgiven in each frame. Displays of 59.94 Hz would else cost a frame every few seconds.
constexpr int64_t forgiven = 80;
// After a longer stop, as for loading or an error box, the game goes on from now and doesn't rush to catch up.
constexpr int64_t longestCatchUp = second / 4;
constexpr int mostSkippedInARow = 5;

int64_t Now() { return static_cast<int64_t>(qz::GetMicrosecondCount()); }

}  // namespace

bool FramePacer::WaitForFrame(int frameUnit, float drawRate) {
    const int64_t length = tick * frameUnit, now = Now();
    if (due_ == 0 || now - due_ > longestCatchUp + length) due_ = now;
    const int64_t early = due_ - now;
    if (early >= millisecond / 2) SleepMilliseconds(static_cast<int>((early + millisecond / 2) / millisecond));
    due_ += length + std::clamp<int64_t>(-early, 0, forgiven);

    const bool draws = ChooseToDraw(-early > 2 * length, drawRate);
    Count(now, draws);
    return draws;
}

bool FramePacer::ChooseToDraw(bool behind, float drawRate) {
    drawCredit_ = std::min(drawCredit_ + drawRate, 1.0f);
    const bool draws = drawCredit_ >= 1 && (!behind || skippedInARow_ >= mostSkippedInARow);
    if (draws) drawCredit_ = 0;
    skippedInARow_ = draws ? 0 : skippedInARow_ + 1;
    return draws;
}

void FramePacer::Count(int64_t now, bool draws) {
    if (secondStart_ == 0) secondStart_ = now;
    if (const int64_t passed = now - secondStart_; passed >= second) {
        const auto perSecond = [&](int count) { return static_cast<int>((count * second + passed / 2) / passed); };
        const Counts counts = std::exchange(thisSecond_, {});
        lastSecond_ = {perSecond(counts.updates), perSecond(counts.draws)};
        secondStart_ = now;
    }
    ++thisSecond_.updates;
    thisSecond_.draws += draws;
}
