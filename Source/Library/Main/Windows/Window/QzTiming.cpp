#include "QzClock.h"
#include "QzLog.h"
#include "QzSystem.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"

// The choice of the finer clock, and waiting while the messages are handled.
namespace qz {

namespace {

struct ClockChanges {
    int timer = 0, counter = 0;
};

// How often each clock changes until one of them has done so often enough, or the time is over.
ClockChanges CountClockChanges() {
    constexpr int enough = 60;
    constexpr win::DWORD mostMilliseconds = 1000;
    ClockChanges changes;
    const win::DWORD start = WinApi().timeGetTime();
    win::DWORD lastTime = start;
    uint64_t lastCounter = GetPerfCounterValue();
    while (changes.timer < enough && changes.counter < enough && lastTime - start < mostMilliseconds) {
        const win::DWORD time = WinApi().timeGetTime();
        const uint64_t counter = GetPerfCounterValue();
        changes.timer += time != lastTime;
        changes.counter += counter != lastCounter;
        lastTime = time;
        lastCounter = counter;
    }
    return changes;
}

}  // namespace

int ChooseClock() {
    const Clock clock = FindClock();
    UseClock(clock);
    if (!WinApi().timeGetTime) return 0;

    win::TIMECAPS capabilities{};
    WinApi().timeGetDevCaps(&capabilities, sizeof capabilities);
    WinApi().timeBeginPeriod(capabilities.wPeriodMin);
    if (!clock.isCounter) return 0;

    AddLogTextUtf16(u"タイマーの精度を検査します\n");
    const ClockChanges changes = CountClockChanges();
    AddLogFormatUtf16(u"精度結果 更新回数 マルチメディアタイマー：%d  パフォーマンスカウンター：%d", changes.timer,
                      changes.counter);
    AddLogTextUtf16(u" ");
    if (changes.timer > changes.counter) {
        AddLogFormatUtf16(u"Multi Media Timer を使用します Timer 精度 : %d.00 ms ", capabilities.wPeriodMin);
        UseClock({});
    } else {
        AddLogFormatUtf16(u"パフォーマンスカウンターを使用します タイマー精度 : %lf KHz ", clock.frequency / 1000.0);
    }
    return AddLogTextUtf16(u" \n");
}

int WaitMilliseconds(int milliseconds) {
    // A pump, and a sleep of a millisecond, may take this many microseconds.
    constexpr int pumpTime = 4000, sleepTime = 1200;
    const uint64_t start = GetPerfCounterValue();
    const auto passed = [start] { return int64_t(PerfCountToMicroseconds(GetPerfCounterValue() - start)); };
    const int64_t end = int64_t{milliseconds} * 1000;
    while (passed() < end - pumpTime) {
        if (PumpWindowMessagesUnlocked() != 0) return 0;
        WinApi().Sleep(1);
    }
    while (passed() < end - sleepTime) WinApi().Sleep(1);
    while (passed() < end) {
    }
    return 0;
}

}  // namespace qz
