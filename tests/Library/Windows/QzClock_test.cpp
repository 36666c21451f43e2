/*
 * Checks the conversions of the clock and its fallbacks against a simulated time: first with a
 * performance counter of 10 MHz, then with milliseconds alone, then with no clock at all. The
 * local date is compared with the standard library's.
 */
#include <gtest/gtest.h>

#include <chrono>
#include <ctime>

#include "QzClock.h"
#include "QzSystem.h"
#include "QzWinAPI.h"
#include "testing.h"

namespace {

using namespace qz;

TEST(Clock, ConvertsCountsExactlyHoweverLarge) {
    ASSERT_EQ(UsedClock().frequency, 10'000'000u);
    EXPECT_EQ(MillisecondsToPerfCount(16), 160'000u);
    // A count is 100 ns here. Multiplying 2^56 by a million before dividing would overflow 64
    // bits, so the conversion must not go that way.
    for (const uint64_t count : {uint64_t{12'345}, (uint64_t{1} << 40) - 1, uint64_t{1} << 40, uint64_t{1} << 56}) {
        EXPECT_EQ(PerfCountToMicroseconds(count), count / 10);
        EXPECT_EQ(PerfCountToNanoseconds(count), count * 100);
    }
}

TEST(Clock, MillisecondsStartAgainWithoutEverBeingNegative) {
    win::testing::SetClock(0x7FFFFFFF);
    const int earlier = GetMillisecondCount();
    WinApi().Sleep(6);
    // 0x7FFFFFFF plus 6 is 0x80000005; without the top bit that leaves 5, and the difference
    // across the wrap is still 6.
    EXPECT_EQ(GetMillisecondCount(), 5);
    EXPECT_EQ(MillisecondsBetween(earlier, GetMillisecondCount()), 6);
}

TEST(Clock, CountsMillisecondsWithoutAPerformanceCounter) {
    win::testing::SetPerformanceFrequency(0);
    win::testing::SetClock(5000);
    EXPECT_EQ(GetPerfCounterValue(), 5000u);
    EXPECT_EQ(GetMicrosecondCount(), 5'000'000u);
    EXPECT_EQ(MillisecondsToPerfCount(16), 16u);
}

TEST(Clock, SaysThatThereIsNone) {
    win::testing::SetPerformanceFrequency(0);
    win::testing::HideModule("winmm.dll");
    EXPECT_EQ(GetMillisecondCount(), -1);
    EXPECT_EQ(GetMicrosecondCount(), uint64_t(-1));
    EXPECT_EQ(GetPerfCounterValue(), 0u);
}

TEST(Clock, TellsTheLocalDate) {
    using std::chrono::system_clock;  // std::time is a little late
    const time_t now = system_clock::to_time_t(system_clock::now());
    const DateData date = GetLocalDateTime();
    const time_t later = system_clock::to_time_t(system_clock::now());
    const auto toDate = [](time_t time) {
        const tm* local = std::localtime(&time);
        return DateData{local->tm_year + 1900, local->tm_mon + 1, local->tm_mday,
                        local->tm_hour,        local->tm_min,     local->tm_sec};
    };
    // The second may change between the calls, so either neighbour will do.
    EXPECT_TRUE(date == toDate(now) || date == toDate(later));
}

}  // namespace
