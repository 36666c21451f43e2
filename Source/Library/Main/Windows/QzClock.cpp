/*
 * Measures time in ticks of one clock, chosen for the whole library, and converts these ticks to
 * and from common units. The clock is picked at first use, and ChooseClock may replace it after a
 * measurement. Counts taken before such a change can't be compared with later ones, as both origin
 * and frequency may differ. GetMillisecondCount stands apart and reads the multimedia timer
 * whatever the choice.
 */
#include "QzClock.h"

#include <algorithm>
#include <cstdint>

#include "QzLog.h"
#include "QzMath.h"
#include "QzSystem.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

// The clock behind GetPerfCounterValue: the performance counter, or else the multimedia timer, which counts
// milliseconds.
struct Clock {
    uint64_t frequency = 1000;
    bool isCounter = false;
};

// A frequency left at 0 means that there is no counter; the defaults then describe the timer.
Clock FindClock() {
    int64_t frequency = 0;
    WinApi().QueryPerformanceFrequency(&frequency);
    return frequency ? Clock{static_cast<uint64_t>(frequency), true} : Clock{};
}

// Gives a reference, so that ChooseClock can replace the clock for all users.
Clock& UsedClock() {
    static Clock clock = FindClock();
    return clock;
}

int64_t Counter() {
    int64_t value = 0;
    WinApi().QueryPerformanceCounter(&value);
    return value;
}

struct ClockChanges {
    int timer = 0, counter = 0;
};

// How often each clock changes until one of them has done so 60 times, or a second is over.
ClockChanges CountClockChanges() {
    ClockChanges changes;
    const win::DWORD start = WinApi().timeGetTime();
    win::DWORD lastTime = start;
    int64_t lastCounter = Counter();
    // The difference of unsigned times stays right when the timer wraps round to 0.
    while (changes.timer < 60 && changes.counter < 60 && lastTime - start <= 1000) {
        const win::DWORD time = WinApi().timeGetTime();
        const int64_t counter = Counter();
        changes.timer += time != lastTime;
        changes.counter += counter != lastCounter;
        lastTime = time;
        lastCounter = counter;
    }
    return changes;
}

}  // namespace

int ChooseClock() {
    Clock& clock = UsedClock();
    // Looks again, so that an earlier decision for the timer doesn't stand in the way of the
    // counter.
    clock = FindClock();
    if (!WinApi().timeGetTime) return 0;

    win::TIMECAPS capabilities{};
    WinApi().timeGetDevCaps(&capabilities, sizeof capabilities);
    // Asks for the finest period before the timer is measured; the request stays in force
    // afterwards.
    WinApi().timeBeginPeriod(capabilities.wPeriodMin);
    if (!clock.isCounter) return 0;

    AddLogTextUtf16(u"タイマーの精度を検査します\n");
    const ClockChanges changes = CountClockChanges();
    AddLogFormatUtf16(u"精度結果 更新回数 マルチメディアタイマー：%d  パフォーマンスカウンター：%d", changes.timer,
                      changes.counter);
    AddLogTextUtf16(u" ");
    // A tie goes to the performance counter.
    if (changes.timer > changes.counter) {
        AddLogFormatUtf16(u"Multi Media Timer を使用します Timer 精度 : %d.00 ms ", capabilities.wPeriodMin);
        clock = {};
    } else {
        AddLogFormatUtf16(u"パフォーマンスカウンターを使用します タイマー精度 : %lf KHz ", clock.frequency / 1000.0);
    }
    return AddLogTextUtf16(u" \n");
}

int GetMillisecondCount() {
    // The top bit is cut off so that the result is never negative, apart from the -1 without a
    // timer. It starts again at 0 after about 24.9 days.
    return WinApi().timeGetTime ? static_cast<int>(WinApi().timeGetTime() & 0x7FFFFFFF) : -1;
}

uint64_t GetPerfCounterValue() {
    if (UsedClock().isCounter) return Counter();
    return WinApi().timeGetTime ? WinApi().timeGetTime() : 0;
}

uint64_t GetMicrosecondCount() {
    // Converted to the unsigned result, -1 becomes the largest value.
    if (!UsedClock().isCounter && !WinApi().timeGetTime) return -1;
    return PerfCountToMicroseconds(GetPerfCounterValue());
}

uint64_t MillisecondsToPerfCount(uint64_t milliseconds) {
    // At 10,000,000 ticks a second, 5 milliseconds are 50,000 ticks.
    return MultiplyDivide(milliseconds, UsedClock().frequency, 1000);
}

uint64_t PerfCountToMicroseconds(uint64_t count) { return MultiplyDivide(count, 1'000'000, UsedClock().frequency); }

uint64_t PerfCountToNanoseconds(uint64_t count) { return MultiplyDivide(count, 1'000'000'000, UsedClock().frequency); }

DateData GetLocalDateTime() {
    win::SYSTEMTIME now;
    WinApi().GetLocalTime(&now);
    return {now.wYear, now.wMonth, now.wDay, now.wHour, now.wMinute, now.wSecond};
}

// Handles messages between short sleeps, then sleeps once more, and spins through the rest to end
// on time. A result other than 0 from the message pump ends the wait early.
int WaitMilliseconds(int milliseconds) {
    constexpr int quietEnd = 4;       // no messages are handled in the last milliseconds
    constexpr int latestWaking = 1;   // a sleep may take a little longer than it should
    const uint64_t start = GetPerfCounterValue();
    const uint64_t length = MillisecondsToPerfCount(std::max(milliseconds, 0));
    // Whole milliseconds, rounded down: 0 means that less than one is left, and -1 that the time
    // is over. A length of 0 or below gives -1 at once.
    const auto left = [=] {
        const uint64_t passed = GetPerfCounterValue() - start;
        return passed < length ? static_cast<int>(PerfCountToMicroseconds(length - passed) / 1000) : -1;
    };
    while (left() >= quietEnd) {
        if (PumpWindowMessagesUnlocked() != 0) return 0;
        WinApi().Sleep(1);
    }
    // With 3 left it sleeps for 2, and the loop below spins through the remainder.
    if (const int sleep = left() - latestWaking; sleep > 0) WinApi().Sleep(sleep);
    while (left() >= 0) {
    }
    return 0;
}

}  // namespace qz
