#include "QzWinAPI.h"

#include <gtest/gtest.h>

#include "testing.h"

namespace {

using namespace qz;

TEST(WinApi, LoadsOnFirstUseAndAgainAfterItsRelease) {
    EXPECT_FALSE(winApiTableLoaded);
    ASSERT_TRUE(WinApi().Sleep);
    EXPECT_EQ(WinApi().GetCurrentThreadId(), win::GetCurrentThreadId());

    EXPECT_EQ(ReleaseWinApiTable(), 0);
    EXPECT_EQ(ReleaseWinApiTable(), 0);
    EXPECT_FALSE(winApiTable.Sleep);
    EXPECT_TRUE(WinApi().Sleep);
}

TEST(WinApi, LeavesASlotNullForWhatTheSystemLacks) {
    win::testing::HideModule("SHCORE.dll");
    win::testing::HideFunction("Sleep");
    EXPECT_FALSE(WinApi().SetProcessDpiAwareness);
    EXPECT_FALSE(WinApi().Sleep);
    EXPECT_TRUE(WinApi().CloseHandle);
}

TEST(WinApi, FindsEverythingThatIsListed) {
#define MODULE(name)
#define FUNCTION(name) EXPECT_TRUE(WinApi().name) << #name;
#define TEXT_FUNCTION(name) FUNCTION(name##W)
#include "QzWinAPI.def"
}

}  // namespace
