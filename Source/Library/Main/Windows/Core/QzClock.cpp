/*
 * Reads the time from the performance counter, or from the multimedia timer when the counter
 * reports no frequency, and converts between counts and units of time. The readings and the
 * conversions share one stored clock, so a count taken before UseClock replaces it no longer fits
 * the frequency that the conversions use.
 */
#include "QzClock.h"

#include "QzMath.h"
#include "QzSystem.h"
#include "QzWinAPI.h"

namespace qz {

Clock FindClock() {
    int64_t frequency = 0;
    WinApi().QueryPerformanceFrequency(&frequency);
    return frequency ? Clock{static_cast<uint64_t>(frequency), true} : Clock{};
}

static Clock& ChosenClock() {
    static Clock clock = FindClock();
    return clock;
}

const Clock& UsedClock() { return ChosenClock(); }
void UseClock(const Clock& clock) { ChosenClock() = clock; }

// The mask keeps the value from being negative, which leaves -1 for a missing timer. The count
// starts again from 0 after 2^31 milliseconds, about 24.8 days.
int GetMillisecondCount() { return WinApi().timeGetTime ? static_cast<int>(WinApi().timeGetTime() & INT32_MAX) : -1; }

uint64_t GetPerfCounterValue() {
    if (!UsedClock().isCounter) return WinApi().timeGetTime ? WinApi().timeGetTime() : 0;
    int64_t value = 0;
    WinApi().QueryPerformanceCounter(&value);
    return value;
}

uint64_t GetMicrosecondCount() {
    if (!UsedClock().isCounter && !WinApi().timeGetTime) return -1;
    return PerfCountToMicroseconds(GetPerfCounterValue());
}

uint64_t MillisecondsToPerfCount(uint64_t milliseconds) {
    // At a frequency of 10,000,000, 5 milliseconds make 50,000 counts.
    return MultiplyDivide(milliseconds, UsedClock().frequency, 1000);
}

uint64_t PerfCountToMicroseconds(uint64_t count) { return MultiplyDivide(count, 1'000'000, UsedClock().frequency); }

uint64_t PerfCountToNanoseconds(uint64_t count) { return MultiplyDivide(count, 1'000'000'000, UsedClock().frequency); }

DateData GetLocalDateTime() {
    win::SYSTEMTIME now;
    WinApi().GetLocalTime(&now);
    return {now.wYear, now.wMonth, now.wDay, now.wHour, now.wMinute, now.wSecond};
}

}  // namespace qz
