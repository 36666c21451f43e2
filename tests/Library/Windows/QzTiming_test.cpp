/*
 * Checks that waits last as long as the chosen clock says, that closing the window cuts one short,
 * and that a fatal error still shuts the library down. The simulated clock makes the durations
 * exact.
 */
#include <gtest/gtest.h>

#include "QzClock.h"
#include "QzLog.h"
#include "QzWindowSystem.h"
#include "TemporaryFolder.h"
#include "testing.h"
#include "user.h"

namespace {

using namespace qz;

// The multimedia timer is used when it is the finer clock or the only one, and then all counts are its own.
TEST(Timing, WaitsFollowTheClockThatWasChosen) {
    SetLogOutputEnabled(false);
    win::testing::SetClock(0);
    // A counter at 100 Hz ticks every 10 ms, coarser than the timer, and 0 means there is none, so
    // just the first one is used.
    for (const int64_t frequency : {10'000'000, 100, 0}) {
        win::testing::SetPerformanceFrequency(frequency);
        EXPECT_EQ(ChooseClock(), 0);
        EXPECT_EQ(UsedClock().isCounter, frequency == 10'000'000);
        const int start = GetMillisecondCount();
        EXPECT_EQ(WaitMilliseconds(16), 0);
        EXPECT_EQ(MillisecondsBetween(start, GetMillisecondCount()), 16) << frequency;
    }
}

class Library : public TemporaryFolder {
protected:
    Library() { ChangeWindowMode(true); }
};

TEST_F(Library, EndsAWaitWhenItsWindowCloses) {
    win::testing::SetClock(0);
    ASSERT_EQ(InitializeLibrary(), 0);
    // Posted before the wait begins, so the wait must handle messages to notice it.
    win::PostMessageW(GetMainWindowHandle(), win::WM_CLOSE, 0, 0);
    const int start = GetMillisecondCount();
    EXPECT_EQ(WaitMilliseconds(10'000), 0);
    EXPECT_LT(MillisecondsBetween(start, GetMillisecondCount()), 100);
    TerminateLibrary();
}

TEST_F(Library, EndsInOrderAfterAFatalError) {
    const auto runAndFail = [] {
        InitializeLibrary();
        ExitWithErrorFormat(u"out of %s", u"paper");
    };
    // The body runs in a child process, so its log is what remains to be read here.
    EXPECT_EXIT(runAndFail(), testing::ExitedWithCode(255), "");
    const std::string log = Read("Log.txt");
    const size_t message = log.find("out of paper\r\n");
    EXPECT_NE(message, std::string::npos);
    // Searching from the message onwards proves the order.
    EXPECT_NE(log.find("ウィンドウ関連の終了処理", message), std::string::npos);
}

}  // namespace
