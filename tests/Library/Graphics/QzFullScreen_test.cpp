/*
 * Checks how a full-screen picture finds its monitor, display mode and place on the screen, on a
 * simulated Windows desktop. Most tests set monitors, let the library collect them and look at the
 * choice it stores; the last ones start the whole library and see whether the display really
 * switched. Monitors, settings and failing calls have to be in place before the library call that
 * reads them.
 */
#include "LibraryTest.h"
#include "QzGraphicsScreen.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"

namespace qz {
// GoogleTest finds this through the namespace of DisplayMode, so it must stay in qz and not move
// into the unnamed namespace below.
void PrintTo(const DisplayMode& mode, std::ostream* out) {
    *out << mode.width << "x" << mode.height << " " << mode.colorBits << " bits " << mode.refreshRate << " Hz";
}
}  // namespace qz

namespace {

using namespace qz;

std::vector<win::DEVMODEW> MakeModes(const std::vector<DisplayMode>& modes) {
    std::vector<win::DEVMODEW> made;
    for (const DisplayMode& mode : modes) {
        // The casts are needed because braces don't allow narrowing from int to DWORD; fields that
        // aren't named become zero.
        made.push_back({.dmBitsPerPel = static_cast<win::DWORD>(mode.colorBits),
                        .dmPelsWidth = static_cast<win::DWORD>(mode.width),
                        .dmPelsHeight = static_cast<win::DWORD>(mode.height),
                        .dmDisplayFrequency = static_cast<win::DWORD>(mode.refreshRate)});
    }
    return made;
}

using Displays = LibraryTest;

TEST_F(Displays, FullScreenChoosesADisplayModeForThePicture) {
    using enum FullScreenFit;
    const DisplayMode own = {1920, 1080, 32, 60};
    const std::vector<DisplayMode> usual = {
        {640, 480, 16, 60}, {640, 480, 32, 60}, {640, 480, 32, 75}, {1280, 960, 32, 60}, {1920, 1080, 32, 60}};
    // An unmatched request falls back by steps: 640x480 at 50 Hz takes the same size at 60 Hz,
    // twice the size is taken where that is the nearest of the same shape, and 500x400 ends at the
    // desktop's own mode. The used fit then differs from the requested one. Equal pixel counts, as
    // 1920x1080 and 1080x1920, are decided by the color bits.
    const struct {
        const char* what;
        FullScreenFit requested;
        DisplayMode screen;
        std::vector<DisplayMode> modes;
        DisplayMode chosen;
        FullScreenFit used;
        RECT view;
    } cases[] = {
        {"as it is", None, {640, 480, 32, 60}, usual, own, None, {240, 0, 1680, 1080}},
        {"as it is, wide", None, {640, 240, 32, 60}, usual, own, None, {0, 180, 1920, 900}},
        {"large enough", Desktop, {640, 480, 32, 60}, usual, own, Desktop, {240, 0, 1680, 1080}},
        {"too small",
         Desktop,
         {2000, 1000, 32, 60},
         {{2560, 1440, 32, 60}, {640, 480, 32, 60}},
         {2560, 1440, 32, 60},
         Largest,
         {0, 80, 2560, 1360}},
        {"exact", Exact, {640, 480, 32, 0}, usual, {640, 480, 32, 60}, Exact, {0, 0, 640, 480}},
        {"exact, 16 bits", Exact, {640, 480, 16, 60}, usual, {640, 480, 16, 60}, Exact, {0, 0, 640, 480}},
        {"exact, with its rate", Exact, {640, 480, 32, 75}, usual, {640, 480, 32, 75}, Exact, {0, 0, 640, 480}},
        {"another rate", Exact, {640, 480, 32, 50}, usual, {640, 480, 32, 60}, Largest, {0, 0, 640, 480}},
        {"twice as large",
         Exact,
         {640, 480, 32, 60},
         {{1920, 1440, 32, 60}, {1280, 960, 32, 60}, {1280, 480, 32, 60}},
         {1280, 960, 32, 60},
         Largest,
         {0, 0, 1280, 960}},
        {"nothing like it", Exact, {500, 400, 32, 60}, usual, own, Desktop, {285, 0, 1635, 1080}},
        {"largest", Largest, {640, 480, 32, 60}, usual, own, Largest, {240, 0, 1680, 1080}},
        {"largest, 16 bits", Largest, {640, 480, 16, 60}, usual, own, Largest, {240, 0, 1680, 1080}},
        {"largest of as many bits",
         Largest,
         {640, 480, 16, 60},
         {{1920, 1080, 32, 60}, {1080, 1920, 16, 60}},
         {1080, 1920, 16, 60},
         Largest,
         {0, 555, 1080, 1365}},
    };
    SetLogOutputEnabled(false);
    for (const auto& c : cases) {
        // Order matters: the monitors must exist before they are collected, and both the screen
        // and the requested fit must be set before a mode is chosen.
        win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}, .modes = MakeModes(c.modes)}});
        CollectDisplayInfo();
        RequestScreenMode(c.screen.width, c.screen.height, c.screen.colorBits, c.screen.refreshRate);
        fullScreenSettings.requestedFit = c.requested;
        ChooseFullScreenDisplayMode();
        EXPECT_EQ(fullScreenSettings.mode, c.chosen) << c.what;
        EXPECT_EQ(fullScreenSettings.fit, c.used) << c.what;
        // The picture keeps its shape and is centered: 640x480 on 1920x1080 grows by min(3, 2.25)
        // to 1440x1080, which leaves 240 on each side.
        EXPECT_EQ(ComputeFullScreenViewRect(), c.view) << c.what;
    }
}

TEST_F(Displays, FullScreenGoesToTheDisplayThatWasChosen) {
    SetLogOutputEnabled(false);
    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}, {.area = {1920, 0, 3200, 1024}}});
    EXPECT_EQ(GetDisplayCount(), 2);
    EXPECT_TRUE(GetTargetDisplay().isPrimary);
    EXPECT_EQ(SelectDisplayIndex(2), -1);
    // An index of -1 means the display under the cursor. Right and bottom edges don't belong to an
    // area, so (1920, 1023) is in the second monitor's first column and last row, while one row
    // lower is on no monitor and fails.
    WinApi().SetCursorPos(1920, 1023);
    EXPECT_EQ(SelectDisplayIndex(-1), 0);
    EXPECT_EQ(GetTargetDisplay().width, 1280);
    WinApi().SetCursorPos(1920, 1024);
    EXPECT_EQ(SelectDisplayIndex(-1), -1);

    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}});
    CollectDisplayInfo();
    EXPECT_EQ(GetTargetDisplay().width, 1920) << "the chosen one is gone";
}

TEST_F(Displays, TheDesktopStandsInWhereNoMonitorIsKnown) {
    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}, {.area = {1920, 0, 3200, 1024}}});
    win::testing::SetVersion(1, 4, 10, 0, u"");
    EXPECT_EQ(GetDisplayCount(), 1);
    EXPECT_EQ(GetTargetDisplay().deviceName, u"DISPLAY");
    EXPECT_EQ(GetTargetDisplay().desktop, (RECT{0, 0, 1920, 1080}));
    EXPECT_GT(GetDisplayModeCount(0), 0);

    win::testing::SetVersion(2, 10, 0, 19045, u"");
    // With the monitor queries failing, collecting reports -1, yet choosing a mode must still work
    // from the size of the desktop.
    win::testing::FailCall("GetMonitorInfoW", 1, 100);
    EXPECT_EQ(CollectDisplayInfo(), -1);
    ChooseFullScreenDisplayMode();
    EXPECT_EQ(fullScreenSettings.mode, (DisplayMode{1920, 1080, 32, 60}));
    EXPECT_EQ(ComputeFullScreenViewRect(), (RECT{240, 0, 1680, 1080}));
}

// Makes its settings in the constructor so that they are in place before a test calls
// InitializeLibrary.
class FullScreenTest : public LibraryTest {
protected:
    FullScreenTest() {
        win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}});
        ChangeWindowMode(false);
        SetFullScreenFitMode(FullScreenFit::Exact);
    }
};

TEST_F(FullScreenTest, StartsWithTheNextBestDisplayMode) {
    // The failures show how many attempts there are: with hardware the second may still succeed
    // and two failures end the start, while software has a third attempt.
    const struct {
        bool software;
        int failures, result;
    } cases[] = {{false, 0, 0}, {false, 1, 0}, {false, 2, -1}, {true, 2, 0}, {true, 3, -1}};
    for (const auto& c : cases) {
        EnableHardwareAcceleration(!c.software);
        RequestScreenMode(640, 480, 16, 60);
        if (c.failures) win::testing::FailCall("ChangeDisplaySettingsExW", 1, c.failures);
        EXPECT_EQ(InitializeLibrary(), c.result) << c.software << c.failures;
        // The width tells whether the switch took place: 640 after a success, the desktop's 1920
        // after a failure.
        EXPECT_EQ(WinApi().GetSystemMetrics(win::SM_CXSCREEN), c.result == 0 ? 640 : 1920);
        TerminateLibrary();
        // Forgets any prepared failures, so that they don't count in the next round.
        win::testing::Reset();
    }
}

TEST_F(FullScreenTest, StartsWith32BitsWhereThereAreNo16) {
    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}, .modes = MakeModes({{640, 480, 32, 60}})}});
    RequestScreenMode(640, 480, 16, 60);
    EXPECT_EQ(InitializeLibrary(), 0);
    // The color depth reported is that of the mode found, not the 16 bits that were requested.
    EXPECT_EQ(GetScreenColorBits(), 32);
}

}  // namespace
