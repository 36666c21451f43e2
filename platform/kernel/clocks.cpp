// The performance counter, the multimedia timer and sleeping, on a clock that a test may set.
#include <sched.h>

#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>

#include "kernel.h"
#include "modules.h"
#include "testing.h"

namespace win {

namespace {

constexpr int64_t nanosecondsPerSecond = 1'000'000'000;
constexpr int64_t nanosecondsPerMillisecond = 1'000'000;

// A test's clock; negative while the real one is in use. Each look at it takes a little time, so that loops which
// wait for a moment end.
std::atomic<int64_t> virtualNow = -1;
constexpr int64_t lookDuration = 100;  // in nanoseconds
std::atomic<int64_t> frequency = 10'000'000;

}  // namespace

int64_t ClockNow() {
    if (virtualNow >= 0) return virtualNow += lookDuration;
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * nanosecondsPerSecond + now.tv_nsec;
}

void SleepFor(int64_t duration) {
    const bool onVirtualClock = virtualNow >= 0;
    if (onVirtualClock) virtualNow += duration;
    if (duration == 0 || onVirtualClock) {
        sched_yield();
    } else {
        std::this_thread::sleep_for(std::chrono::nanoseconds(duration));
    }
}

namespace testing {

void SetClock(int64_t milliseconds) { virtualNow = milliseconds * nanosecondsPerMillisecond; }
void SetPerformanceFrequency(int64_t countsPerSecond) { frequency = countsPerSecond; }

}  // namespace testing

void Sleep(DWORD milliseconds) { SleepFor(milliseconds * nanosecondsPerMillisecond); }

BOOL QueryPerformanceFrequency(int64_t* countsPerSecond) {
    *countsPerSecond = frequency;
    return frequency != 0;
}

BOOL QueryPerformanceCounter(int64_t* counter) {
    const int64_t now = ClockNow();
    *counter = now / nanosecondsPerSecond * frequency + now % nanosecondsPerSecond * frequency / nanosecondsPerSecond;
    return frequency != 0;
}

DWORD timeGetTime() { return static_cast<DWORD>(ClockNow() / nanosecondsPerMillisecond); }

UINT timeGetDevCaps(TIMECAPS* capabilities, UINT) {
    *capabilities = {.wPeriodMin = 1, .wPeriodMax = 1'000'000};
    return 0;
}

// Timers are always at their finest here.
UINT timeBeginPeriod(UINT) { return 0; }
UINT timeEndPeriod(UINT) { return 0; }

static const Export kernel32[] = {
    {"QueryPerformanceCounter", QueryPerformanceCounter},
    {"QueryPerformanceFrequency", QueryPerformanceFrequency},
    {"Sleep", Sleep},
};
extern const ExportTable clockExports{"kernel32.dll", kernel32};

static const Export winmm[] = {
    {"timeBeginPeriod", timeBeginPeriod},
    {"timeEndPeriod", timeEndPeriod},
    {"timeGetDevCaps", timeGetDevCaps},
    {"timeGetTime", timeGetTime},
};
extern const ExportTable winmmExports{"winmm.dll", winmm};

}  // namespace win
