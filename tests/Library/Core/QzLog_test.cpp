/*
 * Drives the log through its public calls and then compares the whole of Log.txt, byte by byte,
 * with what should stand there. The fixture sets a fake clock to 1000 before it opens the log, so
 * stamps count from that moment and can be written into the tests. The folder is new for a test,
 * and ReadLog fetches the file from it by full path, even after the current folder has moved.
 */
#include "QzLog.h"

#include <sstream>
#include <thread>
#include <vector>

#include "QzChar.h"
#include "QzLogSystem.h"
#include "QzSystemState.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"
#include "TemporaryFolder.h"
#include "testing.h"

namespace {

using namespace qz;

const std::string signature = "\xEF\xBB\xBF";

class Log : public TemporaryFolder {
protected:
    Log() {
        win::testing::SetClock(1000);
        OpenLogFile();
    }
    std::string ReadLog() const { return Read(folder / "Log.txt"); }
};

TEST_F(Log, WritesStampsIndentsAndLineEnds) {
    SetCharCode(charCode::utf8);
    // The stamp is the time since the log was opened: 2234 - 1000 = 1234.
    win::testing::SetClock(2234);
    {
        const LogIndent outer, inner;
        AddLogTextUtf16(u"abc\n");
    }
    // Both guards have already taken the indent back to zero. One decrease more must not push it
    // below, so the next line starts without a tab.
    DecreaseLogIndent();
    AddLogTextUtf16(u"初期化...");
    AddLogText("成功\n");
    // The first bare "\n" becomes "\r\n", and the "\r\n" that is there already isn't doubled; the
    // "\n" behind it stays bare. As the text ends without a line end, the next one joins it
    // without a stamp.
    AddLogTextUtf16(u"a\nb\r\nc\nd");
    AddLogTextUtf16(u"");
    EXPECT_EQ(AddErrorLogFormatUtf16(u"%s %d", u"😀", 7), -1);
    AddLogTextUtf16(u"\n");
    EXPECT_EQ(ReadLog(), signature +
                             "1234:\t\tabc\r\n"
                             "1234:初期化...成功\r\n"
                             "1234:a\r\nb\r\nc\nd😀 7\r\n"
                             "1234:\r\n");
}

TEST_F(Log, BeginsAnewAndStaysInItsFolder) {
    // Neither this indent nor the unfinished line may reach the new log: "new" gets its own stamp
    // and no tab.
    IncreaseLogIndent();
    AddLogTextUtf16(u"old");
    CloseLogFile();
    std::filesystem::current_path("/");
    AddLogTextUtf16(u"new\n");
    EXPECT_EQ(ReadLog(), signature + "0:new\r\n");
}

TEST_F(Log, KeepsTheLastErrorWhenSwitchedOff) {
    SetLogOutputEnabled(false);
    EXPECT_EQ(AddLogTextUtf16WithError(0x1010001, u"no\n"), -1);
    EXPECT_EQ(AddErrorLogText("no\n"), -1);
    EXPECT_EQ(ReadLog(), signature);
    const LastErrorInfo error = GetLastErrorInfo();
    EXPECT_EQ(error.code, 0x1010001);
    EXPECT_EQ(error.text, u"no\n");
}

TEST_F(Log, IsEmptyWithoutAClock) {
    ReleaseWinApiTable();
    win::testing::HideModule("winmm.dll");
    EXPECT_EQ(AddLogTextUtf16(u"lost\n"), 0);
    EXPECT_EQ(ReadLog(), signature);
}

TEST_F(Log, LosesItsTextWhenTheFileCannotBeMade) {
    CloseLogFile();
    std::filesystem::remove(folder / "Log.txt");
    // A folder that has the file's name keeps the file from being created.
    std::filesystem::create_directory(folder / "Log.txt");
    EXPECT_EQ(AddLogTextUtf16(u"lost\n"), 0);
    EXPECT_EQ(AddErrorLogTextUtf16(u"lost\n"), -1);
}

TEST_F(Log, KeepsTextsOfManyThreadsApart) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([] {
            for (int line = 0; line < 100; ++line) AddLogTextUtf16(u"one whole line\n");
        });
    }
    // Clearing the vector joins the threads, so the log is complete before it is read.
    threads.clear();
    std::istringstream log(ReadLog());
    int lines = 0;
    // getline takes away the "\n" alone, so a whole line still ends in "\r".
    for (std::string line; std::getline(log, line); ++lines) EXPECT_TRUE(line.ends_with(":one whole line\r")) << line;
    EXPECT_EQ(lines, 800);
}

}  // namespace
