#include <gtest/gtest.h>

#include "QzLog.h"
#include "QzSystemInfo.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"
#include "testing.h"

namespace {

using namespace qz;

TEST(SystemInfo, KnowsTheSystemWhateverItTellsOldPrograms) {
    SetLogOutputEnabled(false);
    const struct {
        unsigned major, minor, build;
        int code;
        const char* hidden = "";
    } cases[] = {
        {6, 0, 6002, 264},
        {6, 1, 7601, 265},
        {6, 2, 9200, 266},
        {6, 3, 9600, 267},
        {10, 0, 19045, 268},
        {10, 0, 22000, 269},
        {6, 2, 9200, 266, "RtlGetVersion"},
        {6, 3, 9600, 267, "RtlGetVersion"},
        {10, 0, 22000, 268, "RtlGetVersion"},
    };
    for (const auto& c : cases) {
        win::testing::SetVersion(2, c.major, c.minor, c.build, u"");
        win::testing::HideFunction(c.hidden);
        ReleaseWinApiTable();
        LogSystemInfo();
        EXPECT_EQ(GetOsVersionCode(), c.code) << c.major << "." << c.minor << " without " << c.hidden;
        win::testing::Reset();
    }
}

}  // namespace
