/*
 * Runs the library from InitializeLibrary to TerminateLibrary and judges it by return values and
 * by the log it writes. RunForASecond is the plain course, compared with a stored log after
 * ReadLog has removed what differs between runs. The other tests hide modules, make system calls
 * fail or close the window, and check that a failed start leaves no window and that a new start
 * works after an end.
 */
#include <SDL.h>
#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <regex>

#include "LibraryTest.h"
#include "QzStream.h"
#include "QzSystemState.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"
#include "VirtualScreen.h"

namespace {

using namespace qz;

// The log without its time stamps, and with figures of the machine as "#".
std::string ReadLog() {
    const auto bytes = ReadWholeFile(u"Log.txt");
    if (!bytes) return {};
    // The first three bytes are passed over, so a log that exists must have at least that many.
    std::string text(bytes->begin() + 3, bytes->end());
    text = std::regex_replace(text, std::regex("\r"), "");
    // The match takes the line break in front of the stamp with it, and $1 puts it back.
    text = std::regex_replace(text, std::regex("(^|\n)[0-9]+:"), "$1");
    return std::regex_replace(text, std::regex("[0-9]+\\.[0-9]+MB|：[0-9]+|[0-9]+\\.[0-9]+ KHz"), "#");
}

void RunForASecond() {
    EnableHardwareAcceleration(false);  // what devices log depends on the machine
    ASSERT_EQ(InitializeLibrary(), 0);
    // Starting again while already started counts as success, and the single TerminateLibrary
    // below must still end everything.
    EXPECT_EQ(InitializeLibrary(), 0);
    SelectDrawTarget(backScreen);
    for (int frame = 0; frame < 60; ++frame) {
        EXPECT_EQ(PumpWindowMessages(), 0);
        EXPECT_EQ(PresentBackScreenDirect(), 0);
    }
    EXPECT_EQ(TerminateLibrary(), 0);
    EXPECT_EQ(GetMainWindowHandle(), nullptr);

    std::ifstream expected(TEST_DATA "/run.log");
    EXPECT_EQ(ReadLog(), std::string(std::istreambuf_iterator(expected), {}));
}

TEST_F(LibraryTest, RunsAndLeavesNothing) { RunForASecond(); }

TEST_F(LibraryTest, RunsInARealWindow) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    win::testing::SetMonitors({{.area = {0, 0, 1024, 768}}});
    SetMainWindowCaption(folder.filename().c_str());
    RunForASecond();
    EXPECT_STREQ(SDL_GetCurrentVideoDriver(), "x11");
}

TEST_F(LibraryTest, StartsWhereSomethingIsMissing) {
    for (const char* module : {"winmm.dll", "ole32.dll", "shcore.dll", "dwmapi.dll", "ntdll.dll"}) {
        win::testing::HideModule(module);
        // The table keeps the functions it has found, so it is released to make the next start
        // look them up with the module hidden.
        ReleaseWinApiTable();
        EXPECT_EQ(InitializeLibrary(), 0) << module;
        EXPECT_EQ(PumpWindowMessages(), 0) << module;
        EXPECT_EQ(TerminateLibrary(), 0) << module;
        win::testing::Reset();
    }
}

TEST_F(LibraryTest, NeedsAScreen) {
    // Asking for x11 without a display leaves SDL no screen to open a window on.
    setenv("SDL_VIDEODRIVER", "x11", true);
    unsetenv("DISPLAY");
    EXPECT_EQ(InitializeLibrary(), -1);
    EXPECT_NE(ReadLog().find("ウインドウの作成に失敗しました"), std::string::npos);
}

TEST_F(LibraryTest, RefusesToStart) {
    const auto show24Bits = [] {
        win::DEVMODEW mode;
        mode.dmFields = win::DM_BITSPERPEL | win::DM_PELSWIDTH | win::DM_PELSHEIGHT;
        mode.dmBitsPerPel = 24;
        mode.dmPelsWidth = 1024;
        mode.dmPelsHeight = 768;
        // The mode has to be offered by the monitor before it can be switched to.
        win::testing::SetMonitors({{.area = {0, 0, 1024, 768}, .modes = {mode}}});
        win::ChangeDisplaySettingsW(&mode, 0);
    };
    const struct {
        const char* what;
        std::function<void()> prepare;
        const char* log;
    } cases[] = {
        {"no window", [] { win::testing::FailCall("CreateWindowExW"); }, "ウインドウの作成に失敗しました"},
        {"no window class", [] { win::testing::FailCall("RegisterClassExW"); }, "ウインドウの作成に失敗しました"},
        {"no threads", [] { win::testing::FailCall("CreateThread"); }, "スレッドの立ち上げに失敗しました"},
        {"24 bits", show24Bits, "２４ビットカラーモードに対応していません"},
        // Last, because it stays.
        {"another copy", [] { win::testing::AddForeignWindow(u"Q123987Z", {}); }, "二重起動されています"},
    };
    for (const auto& c : cases) {
        // A proper start comes first in each round, which shows that the failure after it is due
        // to what was prepared and that the previous round has left nothing behind.
        EXPECT_EQ(InitializeLibrary(), 0) << "before " << c.what;
        TerminateLibrary();
        c.prepare();
        EXPECT_EQ(InitializeLibrary(), -1) << c.what;
        EXPECT_FALSE(IsLibraryStarted()) << c.what;
        EXPECT_EQ(GetMainWindowHandle(), nullptr) << c.what;
        EXPECT_NE(ReadLog().find(c.log), std::string::npos) << c.what;
        EXPECT_NE(ReadLog().find("QZライブラリの初期化処理失敗"), std::string::npos) << c.what;
        win::testing::Reset();
        win::testing::SetMonitors({});
    }
}

TEST_F(LibraryTest, GoesBackToItsFirstDirectoryThroughTheTableInForce) {
    ASSERT_EQ(InitializeLibrary(), 0);
    // The replacement captures nothing, so it hands the path out through this static.
    static std::u16string changedTo;
    StreamFunctions table = GetStreamFunctions();
    // Notes the directory without entering it, and refuses an empty path.
    table.ChangeDir = [](const std::u16string& path) { return (changedTo = path).empty() ? -1 : 0; };
    SetStreamFunctions(&table);
    TerminateLibrary();
    EXPECT_EQ(changedTo, table.GetDir());
}

TEST_F(LibraryTest, EndsWhenThePlayerClosesTheWindow) {
    ASSERT_EQ(InitializeLibrary(), 0);
    win::PostMessageW(GetMainWindowHandle(), win::WM_CLOSE, 0, 0);
    EXPECT_EQ(PumpWindowMessages(), -1);
    EXPECT_TRUE(IsWindowCloseRequested());
    EXPECT_TRUE(IsEndRequested());
    // The request stays in force: further pumps keep returning -1 until the library is started
    // anew.
    EXPECT_EQ(PumpWindowMessages(), -1);
    EXPECT_EQ(TerminateLibrary(), 0);

    // And starts again.
    EXPECT_EQ(InitializeLibrary(), 0);
    // The close request of the first run must not carry over, or this would be -1.
    EXPECT_EQ(PumpWindowMessages(), 0);
}

}  // namespace
