#include <gmock/gmock.h>
#include <sys/prctl.h>

#include "TemporaryFolder.h"
#include "TestWindow.h"
#include "VirtualScreen.h"
#include "desktop.h"
#include "gdi.h"
#include "opengl_window.h"
#include "real_place.h"
#include "shared_name.h"
#include "x_library.h"

namespace {

using namespace win;

class WindowsOfOthers : public TemporaryFolder {};

TEST_F(WindowsOfOthers, AreShownAndFoundWhileTheyLive) {
    setenv("XDG_RUNTIME_DIR", folder.c_str(), true);  // where no other test holds the window's name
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

// Xlib as the layer finds it.
#define X(function) FunctionOfX<decltype(function)>(#function)

TEST(Screen, MayLoseTheWindowToAnotherProgram) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    const HWND window = MakeWindow();
    SDL_SysWMinfo info;
    ASSERT_TRUE(IsUnderX(win::testing::NativeWindow(window), info));
    const auto [display, number] = info.info.x11;
    X(XDestroyWindow)(display, number);
    X(XSync)(display, false);
    SetWindowLongW(window, GWL_STYLE, static_cast<LONG>(WS_POPUP));
    SetWindowPos(window, nullptr, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE);  // SDL would wait for the window without end
    for (int tenth = 0; tenth < 100 && IsWindow(window); ++tenth, usleep(100'000)) Pump();
    EXPECT_FALSE(IsWindow(window));
}

TEST(Screen, ShowsATitleInAnyScript) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    const HWND window = MakeWindow();
    SetWindowTextW(window, u"Tale – 春");
    SDL_SysWMinfo info;
    ASSERT_TRUE(IsUnderX(win::testing::NativeWindow(window), info));
    const auto [display, number] = info.info.x11;
    XTextProperty title;
    ASSERT_TRUE(X(XGetTextProperty)(display, number, &title, X(XInternAtom)(display, "_NET_WM_NAME", false)));
    EXPECT_STREQ(reinterpret_cast<const char*>(title.value), "Tale – 春");
    X(XFree)(title.value);
}

TEST(Screen, ShowsNothingOfAFullScreenPictureAfterwards) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    const RECT all{0, 0, 1280, 960};
    const HWND window = MakeWindow(WS_POPUP, all);
    const HDC context = GetDC(window);
    const auto brush = CreateSolidBrush(RGB(255, 128, 0));
    FillRect(context, &all, brush);
    DeleteObject(brush);
    ReleaseDC(window, context);
    SDL_SysWMinfo info;
    ASSERT_TRUE(IsUnderX(win::testing::NativeWindow(window), info));
    const auto [display, number] = info.info.x11;
    const auto shownColor = [&] {
        XImage* image = X(XGetImage)(display, number, 10, 10, 1, 1, AllPlanes, ZPixmap);
        const unsigned long color = XGetPixel(image, 0, 0);
        XDestroyImage(image);
        return color;
    };
    EXPECT_EQ(shownColor(), 0xFF8000);
    SetWindowPos(window, nullptr, 100, 100, 320, 240, 0);
    EXPECT_EQ(shownColor(), 0);
}

// One that has just started may pass over what was asked before.
TEST(Screen, ShowsAWindowAlthoughTheManagerMissedItsWish) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t manager = fork();
    if (manager == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);  // a test that waits without end is killed
        Display* display = X(XOpenDisplay)(nullptr);
        X(XSelectInput)(display, DefaultRootWindow(display), SubstructureRedirectMask);
        X(XSync)(display, false);
        if (write(ready[1], "y", 1) != 1) _exit(1);
        for (int wishes = 0;;) {
            XEvent event;
            X(XNextEvent)(display, &event);
            if (event.type == MapRequest && ++wishes > 1) X(XMapWindow)(display, event.xmaprequest.window);
        }
    }
    char answer = 0;
    EXPECT_EQ(read(ready[0], &answer, 1), 1);
    const HWND window = MakeWindow();
    EXPECT_TRUE(SDL_GetWindowFlags(win::testing::NativeWindow(window)) & SDL_WINDOW_SHOWN);
    kill(manager, SIGKILL);
    waitpid(manager, nullptr, 0);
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

TEST(Screen, MayGetAnotherMonitor) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    SDL_SysWMinfo info;
    ASSERT_TRUE(IsUnderX(win::testing::NativeWindow(MakeWindow()), info));
    Display* display = info.info.x11.display;
    const auto areas = [] {
        std::vector<RECT> found;
        const auto add = [](HMONITOR, HDC, RECT* area, LPARAM list) -> BOOL {
            reinterpret_cast<std::vector<RECT>*>(list)->push_back(*area);
            return true;
        };
        EnumDisplayMonitors(nullptr, nullptr, add, reinterpret_cast<LPARAM>(&found));
        return found;
    };
    const RECT whole = {0, 0, 1280, 960};
    EXPECT_THAT(areas(), ::testing::ElementsAre(whole));
    void* const library = SDL_LoadObject("libXrandr.so.2");
    const auto set = reinterpret_cast<decltype(XRRSetMonitor)*>(SDL_LoadFunction(library, "XRRSetMonitor"));
    XRRMonitorInfo added = {.x = 1280, .width = 800, .height = 600, .mwidth = 200, .mheight = 150};
    added.name = X(XInternAtom)(display, "added", false);
    set(display, DefaultRootWindow(display), &added);
    EXPECT_THAT(areas(), ::testing::UnorderedElementsAre(whole, RECT{1280, 0, 2080, 600}));
}

// Some window managers add a wish for another size to the drag, and the window would grow without end.
TEST(Screen, LeavesAnEdgeToThePlayerUntilItIsLetGo) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    const HWND window = MakeWindow();
    SDL_Window* native = win::testing::NativeWindow(window);
    reaction = [](UINT message, WPARAM, LPARAM lParam) {
        if (message == WM_SIZING) reinterpret_cast<RECT*>(lParam)->bottom += 60;
    };
    const auto heightWithin = [&](int tenths, LONG height) {
        const auto real = [&] { return RealPlace(native).bottom - RealPlace(native).top; };
        for (; tenths > 0 && real() != height; --tenths, usleep(100'000)) Pump();
        return real();
    };
    ASSERT_EQ(std::system("xdotool mousedown 1"), 0);
    Pump();
    SDL_SetWindowSize(native, 720, 480);  // as the manager does it
    RECT client;
    for (int tenth = 0; tenth < 100 && GetClientRect(window, &client) && client.bottom != 540; ++tenth) {
        Pump();
        usleep(100'000);
    }
    EXPECT_EQ(client.bottom, 540);
    EXPECT_EQ(heightWithin(5, 540), 480);
    ASSERT_EQ(std::system("xdotool mouseup 1"), 0);
    EXPECT_EQ(heightWithin(100, 540), 540);
}

}  // namespace
