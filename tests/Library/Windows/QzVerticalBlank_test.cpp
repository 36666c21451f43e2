/*
 * Measures the refresh interval on simulated monitors of several frequencies, then checks that
 * waiting for the vertical blank keeps up with it, and that neither blocks without DirectDraw.
 */
#include "QzVerticalBlank.h"

#include "LibraryTest.h"

namespace {

using namespace qz;

using VerticalBlank = LibraryTest;

TEST_F(VerticalBlank, IsMeasuredAndNoneIsSleptThrough) {
    ASSERT_EQ(InitializeLibrary(), 0);
    for (const int frequency : {50, 144, 500}) {
        win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}, .frequency = frequency}});
        const auto interval = DDraw7_MeasureRefresh();
        ASSERT_TRUE(interval);
        if (frequency < 200) {  // faster ones pass in the pauses of the measurement
            EXPECT_NEAR(PerfCountToMicroseconds(*interval), 1'000'000 / frequency, 20);
        }
        const uint64_t start = GetPerfCounterValue();
        for (int frame = 0; frame < 10; ++frame) DDraw7_WaitVerticalBlank();
        // Ten waits may take ten and a half intervals, 210 ms at 50 Hz. Sleeping through blanks
        // would soon exceed that.
        EXPECT_LE(GetPerfCounterValue() - start, *interval * 21 / 2) << frequency;
    }

    DDraw7_Release();
    const int start = GetMillisecondCount();
    EXPECT_FALSE(DDraw7_MeasureRefresh());
    DDraw7_WaitVerticalBlank();
    EXPECT_LE(GetMillisecondCount() - start, 1);
}

}  // namespace
