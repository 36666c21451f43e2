/*
 * Shows a picture in a real window on a virtual screen and checks where it ends up and whether the
 * mouse finds its way back into it. DrawPicture paints the screen blue with a small red box,
 * FindColor reads the window to locate each colour, and PointAt moves the mouse onto the box.
 * Check joins the three, so that picture and mouse are tested with the same scale and margins.
 */
#include <SDL.h>

#include <algorithm>

#include "LibraryTest.h"
#include "QzWinAPI.h"
#include "QzWindowSystem.h"
#include "VirtualScreen.h"
#include "testing_desktop.h"

namespace {

using namespace qz;

// What a real window shows, in its own pixels: the rectangle around everything of one colour.
RECT FindColor(uint32_t color) {
    const auto shown = win::testing::ReadWindow(GetMainWindowHandle());
    // Starts inside out, so the first pixel found sets all four sides. If the colour isn't there,
    // this odd rectangle is returned and matches no expected picture. Right and bottom lie one
    // past the last pixel.
    RECT found = {shown.size.cx, shown.size.cy, 0, 0};
    for (int y = 0; y < shown.size.cy; ++y) {
        for (int x = 0; x < shown.size.cx; ++x) {
            if (shown.pixels[static_cast<size_t>(y) * shown.size.cx + x] != color) continue;
            found = {std::min(found.left, x), std::min(found.top, y), std::max(found.right, x + 1),
                     std::max(found.bottom, y + 1)};
        }
    }
    return found;
}

// The mouse on the real desktop, over the middle of a rectangle of the real window.
void PointAt(const RECT& area) {
    int left, top;
    SDL_GetWindowPosition(win::testing::NativeWindow(GetMainWindowHandle()), &left, &top);
    // The area is in pixels of the window, the mouse in those of the desktop, hence the window's
    // position is added.
    SDL_WarpMouseGlobal(left + (area.left + area.right) / 2, top + (area.top + area.bottom) / 2);
}

class PresentTest : public LibraryTest {
protected:
    // A name of its own: windows on real screens find others of their name, and don't open.
    PresentTest() {
        SetMainWindowCaption(folder.filename().c_str());
        WinApi().SetCursorPos(0, 0);  // from now on the real mouse counts
    }
    // Runs before the members are destroyed, so the virtual screen is still there while the
    // desktop closes.
    void TearDown() override {
        LibraryTest::TearDown();
        win::testing::CloseDesktop();  // before its server ends
    }

    static void DrawPicture() {
        SelectDrawTarget(backScreen);
        int width, height;
        GetScreenMode(&width, &height, nullptr);
        DrawRectangle(0, 0, width, height, PackScreenColor(0, 0, 255), true);
        // Drawn after the blue, which would cover it. The middle of the box is (110, 60), the
        // point that Check expects from the mouse.
        DrawRectangle(100, 50, 120, 70, PackScreenColor(255, 0, 0), true);
        EXPECT_EQ(PresentBackScreenDirect(), 0);
    }

    // Where the picture is seen, and that the mouse meets what it points at.
    static void Check(const char* what, const RECT& picture) {
        DrawPicture();
        // The red box inside doesn't matter, since FindColor gives the outline of all the blue.
        EXPECT_EQ(FindColor(0xFF0000FF), picture) << what;
        // Aims at the box where it is seen, not where it was drawn. Turning this point back into
        // (110, 60) undoes both scale and margins.
        PointAt(FindColor(0xFFFF0000));
        POINT mouse;
        WinApi().GetCursorPos(&mouse);
        EXPECT_EQ(ScreenToDrawCoordinates(mouse), (POINT{110, 60})) << what;
    }

    const VirtualScreen screen;  // of 1280 x 960
};

TEST_F(PresentTest, ShowsTheWholePictureAndFindsTheMouseInEveryMode) {
    ASSERT_TRUE(screen);
    // Full screens keep the shape of the picture on 1280 x 960. A size of 640 x 400 is doubled to
    // 1280 x 800, and the 160 rows left over give 80 above and below. With 640 x 360 it is 1280 x
    // 720 and 120 rows on each side; 800 x 600 fits exactly at 1.6.
    const struct {
        const char* what;
        bool windowed;
        double scale;
        FullScreenFit fit;
        SIZE size;
        RECT picture;
    } cases[] = {
        {"window", true, 1, FullScreenFit::None, {640, 480}, {0, 0, 640, 480}},
        {"larger", true, 1.5, FullScreenFit::None, {640, 480}, {0, 0, 960, 720}},
        {"display as it is", false, 1, FullScreenFit::None, {640, 400}, {0, 80, 1280, 880}},
        {"display large enough", false, 1, FullScreenFit::Desktop, {640, 400}, {0, 80, 1280, 880}},
        {"own mode", false, 1, FullScreenFit::Exact, {800, 600}, {0, 0, 1280, 960}},
        {"own mode, twice as large", false, 1, FullScreenFit::Exact, {640, 360}, {0, 120, 1280, 840}},
        {"largest mode", false, 1, FullScreenFit::Largest, {640, 400}, {0, 80, 1280, 880}},
    };
    for (const auto& c : cases) {
        // The settings are made while the library isn't running, and each round ends it again for
        // the next one.
        ChangeWindowMode(c.windowed);
        SetWindowScale(c.scale);
        SetFullScreenFitMode(c.fit);
        RequestScreenMode(c.size.cx, c.size.cy, 32, 0);
        ASSERT_EQ(InitializeLibrary(), 0) << c.what;
        Check(c.what, c.picture);
        TerminateLibrary();
    }
}

// Switches between window and full screen without a restart. Blue left over outside the picture
// would widen the rectangle that is found.
TEST_F(PresentTest, LeavesNothingBesideThePictureWhenTheModeChanges) {
    ASSERT_TRUE(screen);
    RequestScreenMode(640, 400, 32, 0);
    ASSERT_EQ(InitializeLibrary(), 0);
    Check("window", {0, 0, 640, 400});
    ChangeWindowMode(false);
    Check("full screen", {0, 80, 1280, 880});
    ChangeWindowMode(true);
    Check("window again", {0, 0, 640, 400});
}

// Here the size changes while the full screen is open, so scale and margins must be worked out
// anew: first none, then 120 rows above and below.
TEST_F(PresentTest, AFullScreenWithItsOwnModeFollowsAChangeOfTheScreen) {
    ASSERT_TRUE(screen);
    ChangeWindowMode(false);
    SetFullScreenFitMode(FullScreenFit::Exact);
    ASSERT_EQ(InitializeLibrary(), 0);
    ASSERT_EQ(RequestScreenMode(800, 600, 32, 0), 0);
    Check("larger", {0, 0, 1280, 960});
    ASSERT_EQ(RequestScreenMode(640, 360, 32, 0), 0);
    Check("smaller", {0, 120, 1280, 840});
}

// Draws to the front screen are shown by PumpWindowMessages, without a call to present them.
TEST_F(PresentTest, ShowsTheFrontScreenByItself) {
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_EQ(GetDrawTarget(), frontScreen);
    DrawRectangle(0, 0, 640, 480, PackScreenColor(255, 0, 0), true);
    PumpWindowMessages();
    // Still black: a pump right after the draw doesn't show it yet.
    EXPECT_EQ(win::testing::ReadWindow(GetMainWindowHandle()).pixels[0], 0xFF000000);
    // Enough time for the next pump to bring the front screen to the window.
    WinApi().Sleep(32);
    PumpWindowMessages();
    EXPECT_EQ(win::testing::ReadWindow(GetMainWindowHandle()).pixels[0], 0xFFFF0000);
}

}  // namespace
