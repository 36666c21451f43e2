/*
 * Changes the screen's size, depth and way of drawing, before the library starts and while it
 * runs, against a simulated display. The tests follow what a change takes along, such as graphs
 * and the draw target, and what is left when the display refuses a mode. Refusals are arranged
 * with FailCall, which makes chosen calls of a system function fail. Many settings can be made
 * just before InitializeLibrary, so the order of calls matters.
 */
#include "LibraryTest.h"
#include "QzGraph.h"
#include "QzGraphicsScreen.h"
#include "QzWindowSystem.h"

namespace {

using namespace qz;

using ScreenChangeTest = LibraryTest;

TEST_F(ScreenChangeTest, ChecksWhatIsAskedFor) {
    for (const SIZE size : {SIZE{0, 480}, {640, -1}}) EXPECT_EQ(RequestScreenMode(size.cx, size.cy, 32, 0), -1);
    // A depth of 24 bits is refused. None of the refused requests may touch the stored size.
    EXPECT_EQ(RequestScreenMode(800, 600, 24, 60), -1);
    EXPECT_EQ(GetScreenSizeSetting(), (SIZE{640, 480}));
    // A depth of 0 is accepted and stands for 16 bits.
    EXPECT_EQ(RequestScreenMode(800, 600, 0, 60), 0);
    EXPECT_EQ(GetScreenColorBits(), 16);
}

TEST_F(ScreenChangeTest, MakesTheScreenAnew) {
    ASSERT_EQ(InitializeLibrary(), 0);
    const int graph = MakeEmptyGraph(8, 8);
    // Asking for the mode already in use must not rebuild the screen, as that would cost the
    // program all its graphs.
    EXPECT_EQ(RequestScreenMode(640, 480, 32, 0), 0);
    EXPECT_TRUE(IsGraphHandleValid(graph)) << "nothing has changed";

    // A real change deletes the graphs and makes the front screen the draw target again, so a
    // program has to load and select anew.
    EXPECT_EQ(RequestScreenMode(320, 200, 16, 0), 0);
    EXPECT_FALSE(IsGraphHandleValid(graph));
    EXPECT_EQ(GetDrawTarget(), frontScreen);
    int width, height, colorBits;
    GetScreenMode(&width, &height, &colorBits);
    EXPECT_EQ(width, 320);
    EXPECT_EQ(height, 200);
    EXPECT_EQ(colorBits, 16);

    SelectDrawTarget(backScreen);
    DrawRectangle(0, 0, 320, 200, PackScreenColor(255, 0, 0), true);
    EXPECT_EQ(PresentBackScreenDirect(), 0);
    const auto shown = win::testing::ReadWindow(GetMainWindowHandle());
    EXPECT_EQ(shown.size, (SIZE{320, 200}));
    // Compares just the top half of the pixel, alpha and red, both of which must be full.
    EXPECT_EQ(shown.pixels.back() >> 16, 0xFFFF);
}

TEST_F(ScreenChangeTest, GoesBackWhenTheNewScreenCantBeShown) {
    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}});
    ChangeWindowMode(false);
    SetFullScreenFitMode(FullScreenFit::Exact);
    ASSERT_EQ(InitializeLibrary(), 0);
    // The rounds build on each other: the first sets 800 x 600, and the others ask in vain for
    // 1024 x 768. With four failures, the new mode uses up two and the old one in 32 bits two
    // more, after which 16 bits succeed.
    const struct {
        int failures;  // of the display: two for each mode that is tried
        int result, width, colorBits;
    } cases[] = {
        {0, 0, 800, 32},  {2, -1, 800, 32},  // back to the old mode
        {4, -1, 800, 16},                    // which isn't possible any more either
        {6, -1, 800, 32}, {8, -1, 800, 32},  // nothing is
    };
    for (const auto& c : cases) {
        // The first call gives the display its own mode back.
        if (c.failures) win::testing::FailCall("ChangeDisplaySettingsExW", 2, c.failures);
        EXPECT_EQ(RequestScreenMode(c.failures ? 1024 : 800, c.failures ? 768 : 600, 32, 0), c.result) << c.failures;
        EXPECT_EQ(GetScreenSizeSetting().cx, c.width) << c.failures;
        EXPECT_EQ(GetScreenColorBits(), c.colorBits) << c.failures;
    }
    // After the last round no mode was left. Drawing, presenting and pumping messages must still
    // return without a running graphics system.
    EXPECT_FALSE(graphicsSystem.running);
    DrawRectangle(0, 0, 9, 9, 0, true);
    PresentBackScreenDirect();
    EXPECT_EQ(PumpWindowMessages(), 0);
}

TEST_F(ScreenChangeTest, TriesTheUsualSizeWhenTheSmallestCantBeShown) {
    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}});
    ChangeWindowMode(false);
    SetFullScreenFitMode(FullScreenFit::Exact);
    RequestScreenMode(800, 600, 32, 0);
    ASSERT_EQ(InitializeLibrary(), 0);
    win::testing::FailCall("ChangeDisplaySettingsExW", 2, 2);
    // The fallback to 640 x 480 has a result of its own, -2, unlike the -1 for going back to the
    // old mode.
    EXPECT_EQ(RequestScreenMode(320, 240, 32, 0), -2);
    EXPECT_EQ(GetScreenSizeSetting(), (SIZE{640, 480}));
}

TEST_F(ScreenChangeTest, EmulatesALowResolution) {
    EXPECT_EQ(EnableLowResolutionEmulation(true), 0);
    // The size asked for is passed over: a height of 0 is no error here, and the screen stays at
    // 320 x 240.
    EXPECT_EQ(RequestScreenMode(800, 0, 32, 0), 0);
    ASSERT_EQ(InitializeLibrary(), 0);
    // Once the library runs, the emulation can't be switched any more.
    EXPECT_EQ(EnableLowResolutionEmulation(false), -1);
    EXPECT_EQ(GetScreenSizeSetting(), (SIZE{320, 240}));
    EXPECT_EQ(fullScreenSettings.scalingFilter, SamplingFilter::Nearest);
}

TEST_F(ScreenChangeTest, ListsTheModesOfEachDisplay) {
    const win::DEVMODEW small{.dmBitsPerPel = 32, .dmPelsWidth = 800, .dmPelsHeight = 600, .dmDisplayFrequency = 75};
    const win::DEVMODEW shallow{.dmBitsPerPel = 8, .dmPelsWidth = 800, .dmPelsHeight = 600};
    win::testing::SetMonitors(
        {{.area = {0, 0, 1920, 1080}}, {.area = {1920, 0, 2720, 600}, .modes = {shallow, small, small}}});
    // Three modes were given, but the one of 8 bits is left out and the repeated one counts once.
    EXPECT_EQ(GetDisplayModeCount(1), 1);
    EXPECT_EQ(GetDisplayModeEntry(0, 1), (DisplayMode{800, 600, 32, 75}));
    for (const int display : {-1, 2}) EXPECT_EQ(GetDisplayModeCount(display), -1);
    // Past the end, before the start, and a display that doesn't exist: all give an empty entry
    // instead of an error.
    for (const auto& [index, display] : {std::pair(1, 1), {-1, 1}, {0, 2}})
        EXPECT_EQ(GetDisplayModeEntry(index, display), DisplayMode{});
}

TEST_F(ScreenChangeTest, DrawsFailBeforeTheStartAndAfterTheEnd) {
    const auto drawAll = [] {
        return std::vector{DrawRectangle(0, 0, 9, 9, 1, true), DrawLineSegment(0, 0, 9, 9, 1),
                           DrawCircleShape(5, 5, 3, 1, true), DrawGraphAt(0, 0, 1, true)};
    };
    EXPECT_EQ(drawAll(), std::vector(4, -1));
    ASSERT_EQ(InitializeLibrary(), 0);
    // Leaves a graph as the draw target when the library ends, so the draws that follow would have
    // a target that is gone.
    ASSERT_EQ(SelectDrawTarget(CreateRenderTargetGraph(16, 16, false)), 0);
    TerminateLibrary();
    EXPECT_EQ(drawAll(), std::vector(4, -1));
    // Setting an area that isn't empty must not make drawing seem possible again.
    SetDrawClipRect(0, 0, 9, 9);
    EXPECT_EQ(drawAll(), std::vector(4, -1));
}

TEST_F(ScreenChangeTest, TheWhiteGraphIsNeverSomebodyElses) {
    ASSERT_EQ(InitializeLibrary(), 0);
    const int old = GetWhiteGraph();
    EXPECT_EQ(GetWhiteGraph(), old);
    ASSERT_EQ(RequestScreenMode(320, 200, 32, 0), 0);
    // The screen change has freed the old number, and this graph takes it on purpose. A remembered
    // handle would now lead to a 20 x 30 graph that belongs to the program, but the white one must
    // be 8 x 8.
    ASSERT_EQ(MakeGraphWithSettings({.wantedHandle = old}, 20, 30), old);
    EXPECT_EQ(FindTargetSize({.graph = GetWhiteGraph()}), (SIZE{8, 8}));
}

TEST_F(ScreenChangeTest, ChoosesWhatDrawsBeforeTheStartOnly) {
    const struct {
        int type, result;
        bool hardware, forbids11, extends9;
    } cases[] = {{0, 0, true, true, false},
                 {1, 0, true, true, false},
                 {2, 0, true, true, true},
                 {3, 0, true, false, true},
                 {4, -1, true, false, true}};
    // Type 4 is refused and leaves the settings of type 3, which is why its row expects the same
    // flags.
    for (const auto& c : cases) {
        EXPECT_EQ(SelectGraphicsApi(c.type), c.result);
        EXPECT_EQ(IsHardwareDrawing(), c.hardware);
        EXPECT_EQ(graphicsSystem.direct3D11Forbidden, c.forbids11) << c.type;
        EXPECT_EQ(graphicsSystem.direct3D9Extended, c.extends9) << c.type;
    }
    EnableHardwareAcceleration(false);
    EXPECT_FALSE(IsHardwareDrawing());
    // False here doesn't mean software drawing: hardware drawing is on again after this call.
    EnableHardwareForDirect3D9(false);
    EXPECT_TRUE(IsHardwareDrawing());
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_FALSE(IsHardwareDrawing()) << "there is no device to draw with";
    // From the start on, these choices are fixed and the setters fail.
    EXPECT_EQ(EnableHardwareAcceleration(false), -1);
    EXPECT_EQ(SelectGraphicsApi(1), -1);
    EXPECT_EQ(SetVSyncWait(false), -1);
}

}  // namespace
