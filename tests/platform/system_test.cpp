#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <tuple>

#include "kernel.h"
#include "testing.h"

namespace {

using namespace win;

TEST(Clocks, StandStillForATestUntilItSleeps) {
    win::testing::SetClock(5000);
    EXPECT_EQ(timeGetTime(), 5000u);
    Sleep(700);
    EXPECT_EQ(timeGetTime(), 5700u);

    win::testing::SetPerformanceFrequency(1000);
    int64_t counter = 0;
    EXPECT_TRUE(QueryPerformanceCounter(&counter));
    EXPECT_EQ(counter, 5700);
}

TEST(Dates, FileTimesBecomeLocalDates) {
    setenv("TZ", "JST-9", 1);
    tzset();
    const FILETIME time = ToFileTime({.tv_sec = 1'709'218'799, .tv_nsec = 250'000'000});  // 2024-02-29 14:59:59
    FILETIME local;
    SYSTEMTIME date;
    ASSERT_TRUE(FileTimeToLocalFileTime(&time, &local));
    ASSERT_TRUE(FileTimeToSystemTime(&local, &date));
    EXPECT_EQ(std::tuple(date.wYear, date.wMonth, date.wDay, date.wHour, date.wMinute, date.wSecond, date.wMilliseconds,
                         date.wDayOfWeek),
              std::tuple(2024, 2, 29, 23, 59, 59, 250, 4));
}

TEST(Memory, PagesComeWholeAndGoBack) {
    auto* pages = static_cast<char*>(VirtualAlloc(nullptr, 5000, MEM_COMMIT, PAGE_READWRITE));
    ASSERT_TRUE(pages);
    MEMORY_BASIC_INFORMATION region;
    ASSERT_TRUE(VirtualQuery(pages, &region, sizeof region));
    EXPECT_EQ(region.RegionSize, 8192u);
    std::memset(pages, 1, region.RegionSize);
    EXPECT_TRUE(VirtualFree(pages, 0, MEM_RELEASE));
    EXPECT_FALSE(VirtualFree(pages, 0, MEM_RELEASE));
    EXPECT_EQ(pages[0], 1) << "they stay mapped for the next request";
    EXPECT_EQ(VirtualAlloc(nullptr, 6000, MEM_COMMIT, PAGE_READWRITE), pages);

    win::testing::FailCall("VirtualAlloc");
    EXPECT_FALSE(VirtualAlloc(nullptr, 5000, MEM_COMMIT, PAGE_READWRITE));
}

TEST(Versions, AreTenButSixPointTwoForProgramsThatDontAskFurther) {
    OSVERSIONINFOW version;
    GetVersionExW(&version);
    EXPECT_EQ(std::tuple(version.dwMajorVersion, version.dwMinorVersion), std::tuple(6u, 2u));
    RtlGetVersion(&version);
    EXPECT_EQ(std::tuple(version.dwMajorVersion, version.dwMinorVersion, version.dwBuildNumber),
              std::tuple(10u, 0u, 19045u));

    const auto isAtLeast = [](DWORD major, DWORD minor, BYTE condition = VER_GREATER_EQUAL) {
        OSVERSIONINFOW wanted{.dwMajorVersion = major, .dwMinorVersion = minor};
        const uint64_t mask =
            VerSetConditionMask(VerSetConditionMask(0, VER_MAJORVERSION, condition), VER_MINORVERSION, condition);
        return VerifyVersionInfoW(&wanted, VER_MAJORVERSION | VER_MINORVERSION, mask) != 0;
    };
    EXPECT_TRUE(isAtLeast(10, 0));
    EXPECT_FALSE(isAtLeast(10, 0, VER_GREATER));
    win::testing::SetVersion(2, 6, 3, 9600, u"");
    EXPECT_TRUE(isAtLeast(6, 3));
    EXPECT_FALSE(isAtLeast(6, 4));
}

}  // namespace
