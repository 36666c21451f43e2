/*
 * Sets the Windows version that the simulated system reports and checks the code and the name that
 * the library derives from it. LogSystemInfo is called before GetOsVersionCode in each round, and
 * the log shows the name. Two further tests cover the memory figures of an early system and log
 * text given in Shift-JIS.
 */
#include <gmock/gmock.h>

#include "LibraryTest.h"
#include "QzLog.h"
#include "QzSystemInfo.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"
#include "testing.h"

namespace {

using namespace qz;

TEST(SystemInfo, KnowsTheSystemWhateverItTellsOldPrograms) {
    SetLogOutputEnabled(false);
    // The last rows hide RtlGetVersion. Versions up to 6.3 are still told apart without it, but
    // build 22000 then gives the same 268 as build 19045 instead of 269.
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
        // Makes the next use look the functions up again, now with the hidden one absent.
        ReleaseWinApiTable();
        LogSystemInfo();
        EXPECT_EQ(GetOsVersionCode(), c.code) << c.major << "." << c.minor << " without " << c.hidden;
        win::testing::Reset();
    }
}

TEST_F(LibraryTest, NamesEarlySystems) {
    const struct {
        unsigned platform, major, minor;
        const char16_t* servicePack;
        std::string name;
        int code;
    } cases[] = {
        {0, 3, 10, u"", "3.1", 0},       {1, 4, 0, u"", "95", 1},     {1, 4, 0, u"C", "95OSR2", 1},
        {1, 4, 10, u"", "98", 2},        {1, 4, 10, u"A", "98SE", 2}, {1, 4, 90, u"", "Me", 3},
        {2, 3, 51, u"", "NT 3.51", 260}, {2, 4, 0, u"", "4.0", 261},  {2, 5, 0, u"", "2000", 262},
        {2, 5, 1, u"", "XP", 263},
    };
    for (const auto& c : cases) {
        win::testing::SetVersion(c.platform, c.major, c.minor, 2600, c.servicePack);
        LogSystemInfo();
        EXPECT_EQ(GetOsVersionCode(), c.code) << c.name;
        EXPECT_THAT(Read("Log.txt"), testing::HasSubstr("Windows" + c.name + " ( Build 2600"));
    }
}

TEST_F(LibraryTest, TellsADebuggerTheFreeMemoryOfAnEarlySystem) {
    static std::vector<std::u16string> lines;
    // Loads the table first; a later first load would overwrite the two replacements.
    WinApi();
    winApiTable.OutputDebugStringW = [](const char16_t* text) { lines.push_back(text); };
    // 4 << 20 bytes are logged as 4.00MB in total, and 3 << 19, which is 1572864, reaches the
    // debugger as 1.50MB free.
    winApiTable.GlobalMemoryStatus = [](win::MEMORYSTATUS* status) { *status = {4 << 20, 3 << 19}; };
    win::testing::SetVersion(1, 4, 10, 0, u"");
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_EQ(std::ranges::count(lines, u"1.50MB\n"), 1);
    EXPECT_THAT(Read("Log.txt"), testing::HasSubstr("メモリ総量:4.00MB"));
}

TEST_F(LibraryTest, LogsShiftJisWhateverTheNarrowCodeIs) {
    // The second byte of this character is also the code of a backslash, so the text must be
    // converted by whole characters.
    AddLogTextShiftJis("\x95\x5C");
    AddLogFormatShiftJis("\x82\xA0%d%s", 7, "\xB1");
    EXPECT_THAT(Read("Log.txt"), testing::EndsWith(":表あ7ｱ\r\n"));
}

}  // namespace
