#include <gmock/gmock.h>

#include "TestWindow.h"
#include "VirtualScreen.h"
#include "desktop.h"
#include "gdi.h"
#include "opengl_window.h"
#include "shared_name.h"
#include "x_library.h"

namespace {

using namespace win;

TEST(Screen, ShowsWindowsThatOtherProgramsFindWhileTheyLive) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    int report[2];
    ASSERT_EQ(pipe(report), 0);
    const pid_t other = fork();
    if (other == 0) {
        const HWND window = MakeWindow();
        const RECT client{0, 0, 640, 480};
        const HDC context = GetDC(window);
        FillRect(context, &client, CreateSolidBrush(RGB(255, 128, 0)));
        ReleaseDC(window, context);
        const auto shown = win::testing::ReadWindow(window);
        const bool good = shown.size == SIZE{640, 480} && shown.pixels[1000] == 0xFFFF8000;
        if (write(report[1], good ? "y" : "n", 1) == 1) pause();
        _exit(1);
    }
    close(report[1]);
    char good = 0;
    EXPECT_EQ(read(report[0], &good, 1), 1);
    EXPECT_EQ(good, 'y');
    EXPECT_TRUE(FindWindowW(u"Test", nullptr));
    EXPECT_FALSE(FindWindowW(u"Another", nullptr));

    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
    EXPECT_FALSE(FindWindowW(u"Test", nullptr));
    const SharedName freeAgain(u"Test");
    EXPECT_TRUE(SharedName::IsHeld(u"Test"));
}

// As when SDL asks for the place of a frame that the window manager has just taken away.
TEST(Screen, MayHaveLostTheWindowThatIsAskedFor) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    ASSERT_TRUE(StartDesktop());
    SDL_SysWMinfo info;
    ASSERT_TRUE(IsUnderX(SDL_CreateWindow("", 0, 0, 64, 48, 0), info));
    const auto [display, window] = info.info.x11;
    const auto translate = FunctionOfX<decltype(XTranslateCoordinates)>("XTranslateCoordinates");
    ::Window child;
    int x, y;
    constexpr ::Window lost = 1;
    EXPECT_FALSE(translate(display, lost, window, 0, 0, &x, &y, &child));
}

TEST(Screen, OfThirtyBitsShowsWhatSoftwareDraws) {
    const VirtualScreen screen({"-screen", "0", "640x480x30"});
    ASSERT_TRUE(screen);
    const HWND window = MakeWindow();
    const RECT client{0, 0, 640, 480};
    const HDC context = GetDC(window);
    const auto brush = CreateSolidBrush(RGB(255, 128, 0));
    FillRect(context, &client, brush);
    DeleteObject(brush);
    ReleaseDC(window, context);
    const auto shown = win::testing::ReadWindow(window);
    ASSERT_FALSE(shown.pixels.empty());
    EXPECT_EQ(shown.pixels[1000], 0xFFFF8000);
}

TEST(Screen, IsNotPaintedThroughASoftwareOpenGl) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    ASSERT_TRUE(StartDesktop());
    SDL_Window* window = SDL_CreateWindow("", 0, 0, 64, 48, 0);
    auto canvas = MakeCanvas(window);
    canvas->client = {64, 48};
    canvas->Fill({0, 0, 64, 48}, {});
    canvas->Show();
    EXPECT_FALSE(SDL_GetRenderer(window));
    EXPECT_FALSE(SDL_GL_GetCurrentContext());
    canvas.reset();
    SDL_Quit();

    EXPECT_TRUE(IsSoftwareOpenGl("llvmpipe (LLVM 15.0.6, 256 bits)"));
    EXPECT_TRUE(IsSoftwareOpenGl("Gallium 0.4 on softpipe"));
    EXPECT_TRUE(IsSoftwareOpenGl("virgl (LLVMPIPE (LLVM 15.0.6, 256 bits))"));
    EXPECT_FALSE(IsSoftwareOpenGl("Some Card 3000 (LLVM 15.0.6, DRM 3.49)"));
}

}  // namespace
