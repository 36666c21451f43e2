#include <gmock/gmock.h>

#include <chrono>
#include <functional>

#include "GraphicsDriver.h"
#include "LibraryTest.h"
#include "ManagedScreen.h"
#include "QzGraphicsState.h"
#include "QzInput.h"
#include "QzRect.h"
#include "QzWindowState.h"
#include "canvas.h"
#include "real_place.h"

// The window under a window manager, judged by what the screen shows.
namespace {

using namespace qz;

constexpr int width = 400, height = 250;

SIZE SizeOf(const RECT& area) { return {Width(area), Height(area)}; }
void Tell(const std::string& command) { EXPECT_EQ(std::system(command.c_str()), 0) << command; }
void TellManager(const std::string& change) { Tell("wmctrl -F -r Managed " + change); }

class ManagedWindow : public LibraryTest {
protected:
    void SetUp() override { ASSERT_TRUE(screen); }

    bool Start(GraphicsApi api) {
        SetMainWindowCaption("Managed");
        SelectWindowStyleMode(7);
        SetWindowResizable(true, true);
        SetRunInBackgroundFlag(true);
        RequestScreenMode(width, height, 32, 0);
        SetAllowDirect3D11(api == GraphicsApi::Direct3D11);
        EnableHardwareAcceleration(api != GraphicsApi::Software);
        return InitializeLibrary() == 0 && graphicsSystem.api == api;
    }

    // The picture's top left quarter has a colour of its own.
    void PlayFrame() const {
        PumpWindowMessages();
        SelectDrawTarget(backScreen);
        DrawRectangle(0, 0, width, height, otherColor, true);
        DrawRectangle(0, 0, width / 2, height / 2, quarterColor, true);
        PresentBackScreenDirect();
    }

    // Plays frames until `fault` gives an empty text, and gives its last one.
    std::string Eventually(const std::function<std::string()>& fault) const {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        for (;; usleep(50'000)) {
            for (int frame = 0; frame < 2; ++frame) PlayFrame();
            const std::string text = fault();
            if (text.empty() || std::chrono::steady_clock::now() > end) return text;
        }
    }

    static RECT RealClient() { return win::RealPlace(win::testing::NativeWindow(GetMainWindowHandle())); }

    static POINT PointerOnScreen() {
        const POINT inWindow = win::PointerIn(win::testing::NativeWindow(GetMainWindowHandle()));
        return {RealClient().left + inWindow.x, RealClient().top + inWindow.y};
    }

    // Where the screen must show the picture.
    static RECT PictureOnScreen() {
        const RECT real = RealClient(), picture = GetPictureArea();
        const SIZE client = SizeOf(GetClientArea().onScreen);
        const SDL_Rect fitted = win::FitInto(client, SizeOf(real));
        const auto x = [&](int inClient) { return real.left + fitted.x + inClient * fitted.w / client.cx; };
        const auto y = [&](int inClient) { return real.top + fitted.y + inClient * fitted.h / client.cy; };
        return {x(picture.left), y(picture.top), x(picture.right), y(picture.bottom)};
    }

    std::string FindFaultInPicture(const RECT& area) const {
        const std::vector<uint32_t> pixels = screen.Look();
        if (pixels.empty()) return "there is no screen";
        for (int y = 0; y < ManagedScreen::height; y += 3) {
            for (int x = 0; x < ManagedScreen::width; x += 3) {
                const uint32_t pixel = pixels[y * ManagedScreen::width + x] & 0xFFFFFF;
                const int right = 2 * x - area.left - area.right, down = 2 * y - area.top - area.bottom;
                const int outside = std::max(std::abs(right) - Width(area), std::abs(down) - Height(area));
                // Edges may be smoothed, and rounded either way.
                if (std::abs(outside) < 5 || std::abs(std::max(right, down)) < 9) continue;
                const bool isRight = outside > 0 ? pixel != quarterColor && pixel != otherColor
                                                 : pixel == (std::max(right, down) < 0 ? quarterColor : otherColor);
                if (!isRight)
                    return "a wrong pixel, and the picture: " + testing::PrintToString(std::pair(POINT{x, y}, area));
            }
        }
        return "";
    }

    std::string FindFaultInPointer(const RECT& picture) const {
        for (const int quarters : {2, 3}) {
            Tell("xdotool mousemove " + std::to_string(picture.left + Width(picture) * quarters / 4) + " " +
                 std::to_string(picture.top + Height(picture) * quarters / 4));
            PlayFrame();
            POINT read;
            GetMousePosition(&read.x, &read.y);
            if (std::abs(read.x - width * quarters / 4) > 1 || std::abs(read.y - height * quarters / 4) > 1) {
                return "the pointer reads " + testing::PrintToString(read);
            }
        }
        return "";
    }

    // A height of 0 is left to the manager. `fitted`: the real size is not that of the library.
    std::string FindFault(SIZE size, bool fitted = false) const {
        const RECT real = RealClient(), held = GetClientArea().onScreen, picture = PictureOnScreen();
        if (Width(real) != size.cx || (size.cy && Height(real) != size.cy) || GetClientArea().minimized ||
            (fitted ? POINT{real.left, real.top} != POINT{held.left, held.top} : real != held)) {
            return "the real and the held client area: " + testing::PrintToString(std::pair(real, held));
        }
        const std::string fault = FindFaultInPicture(picture);
        return fault.empty() ? FindFaultInPointer(picture) : fault;
    }

    uint32_t quarterColor = 0x0000FF, otherColor = 0xFF0000;
    ManagedScreen screen{folder};
    GraphicsDriver driver;
};

struct Drawer {
    const char* name;
    GraphicsApi api;
};
void PrintTo(const Drawer& drawer, std::ostream* out) { *out << drawer.name; }

class ManagedWindowWith : public ManagedWindow, public testing::WithParamInterface<Drawer> {};
INSTANTIATE_TEST_SUITE_P(Each, ManagedWindowWith,
                         testing::Values(Drawer{"Software", GraphicsApi::Software},
                                         Drawer{"Direct3D11", GraphicsApi::Direct3D11},
                                         Drawer{"Direct3D9", GraphicsApi::Direct3D9}),
                         testing::PrintToStringParamName());

struct Step {
    const char* what;
    std::function<void()> act;
    SIZE size;
    bool fitted = false;
    bool returns = false;  // to its first place
};

TEST_P(ManagedWindowWith, FollowsThePlayerAndTheManager) {
    const auto maximize = [] { TellManager("-b add,maximized_vert,maximized_horz"); };
    const auto leaveAndReturn = [this](const char* away, const char* back) {
        return [=, this] {
            Tell(away);
            EXPECT_EQ(Eventually([] { return GetClientArea().minimized ? "" : "it stays"; }), "");
            Tell(back);
        };
    };
    const auto minimize = leaveAndReturn("xdotool search --name ^Managed$ windowminimize", "wmctrl -F -a Managed");
    const auto visitFullScreen = [this] {
        EXPECT_EQ(ChangeWindowMode(false), 0);
        const auto findFault = [] { return Width(RealClient()) == ManagedScreen::width ? "" : "it stays"; };
        EXPECT_EQ(Eventually(findFault), "");
        EXPECT_EQ(ChangeWindowMode(true), 0);
    };
    // The wider side leads, also in the last step, when the button is released.
    const auto dragCorner = [this] {
        const RECT real = RealClient();
        const auto move = [&](int x, int y) {
            return " mousemove " + std::to_string(real.right + x) + " " + std::to_string(real.bottom + 2 + y);
        };
        Tell("xdotool" + move(0, 0) + " mousedown 1");
        const auto findFault = [&] {
            Tell("xdotool" + move(60, 5) + move(100, 10));  // again, because the manager takes its time to follow
            return Width(RealClient()) == 700 ? "" : "it stays";
        };
        EXPECT_EQ(Eventually(findFault), "");
        Tell("xdotool mouseup 1");
    };
    constexpr SIZE maximized = {ManagedScreen::width, 0};
    const Step steps[] = {
        {"at first", [] {}, {width, height}},
        {"minimised and back", minimize, {width, height}},
        {"maximised", maximize, maximized},
        {"minimised and back, maximised", minimize, maximized},
        {"to another workspace and back", leaveAndReturn("wmctrl -s 1", "wmctrl -s 0"), maximized},
        {"restored", [] { TellManager("-b remove,maximized_vert,maximized_horz"); }, {width, height}, false, true},
        {"maximised again", maximize, maximized},
        {"scaled while maximised", [] { SetWindowScale(1.5); }, {600, 375}},
        {"at the left edge", [] { TellManager("-e 0,0,100,-1,-1"); }, {600, 375}},
        {"kept wider than it asks for",
         [] { TellManager("-b add,maximized_horz"); },
         {ManagedScreen::width, 375},
         true},
        {"let go", [] { TellManager("-b remove,maximized_horz"); }, {600, 375}},
        {"in full screen and back, where its edges must still be there", visitFullScreen, {600, 375}},
        {"dragged by a corner", dragCorner, {700, 437}},
        {"minimised and back, dragged", minimize, {700, 437}},
    };
    ASSERT_TRUE(Start(GetParam().api));
    std::optional<RECT> firstPlace;
    for (const Step& step : steps) {
        step.act();
        ASSERT_EQ(Eventually([&] { return FindFault(step.size, step.fitted); }), "") << step.what;
        if (!firstPlace) firstPlace = RealClient();
        if (step.returns) {
            EXPECT_EQ(RealClient(), *firstPlace) << step.what;
        }
    }
    EXPECT_EQ(IsOpenGlLoaded(), GetParam().api != GraphicsApi::Software);
}

TEST_P(ManagedWindowWith, GoesToEveryKindOfFullScreenAndBack) {
    ASSERT_TRUE(Start(GetParam().api));
    ASSERT_EQ(Eventually([&] { return FindFault({width, height}); }), "");
    const RECT place = RealClient();
    SDL_Window* native = win::testing::NativeWindow(GetMainWindowHandle());
    for (const auto fit : {FullScreenFit::None, FullScreenFit::Desktop, FullScreenFit::Exact, FullScreenFit::Largest}) {
        SCOPED_TRACE(static_cast<int>(fit));
        SetFullScreenFitMode(fit);
        ASSERT_EQ(ChangeWindowMode(false), 0);
        constexpr SIZE all = {ManagedScreen::width, ManagedScreen::height};
        ASSERT_EQ(Eventually([&] { return FindFault(all, fit == FullScreenFit::Exact); }), "");
        EXPECT_FALSE(SDL_GetWindowFlags(native) & SDL_WINDOW_BORDERLESS) << "the manager hides the frame by itself";
        const POINT pointer = PointerOnScreen();
        ASSERT_EQ(ChangeWindowMode(true), 0);
        EXPECT_EQ(PointerOnScreen(), pointer);
        ASSERT_EQ(Eventually([&] { return FindFault({width, height}); }), "");
        EXPECT_EQ(RealClient(), place);
        EXPECT_EQ(graphicsSystem.api, GetParam().api);
    }
}

TEST_F(ManagedWindow, KeepsItsTitleBarOnTheScreen) {
    SetWindowScale(4);  // larger than the screen
    ASSERT_TRUE(Start(GraphicsApi::Software));
    const auto findFault = [] {
        int bar = 0;
        SDL_GetWindowBordersSize(win::testing::NativeWindow(GetMainWindowHandle()), &bar, nullptr, nullptr, nullptr);
        const RECT real = RealClient();
        return bar > 0 && POINT{real.left, real.top} == POINT{0, bar} ? "" : testing::PrintToString(real);
    };
    ASSERT_EQ(Eventually(findFault), "");
    ASSERT_EQ(ChangeWindowMode(false), 0);
    ASSERT_EQ(Eventually([] { return RealClient().top == 0 ? "" : "it stays"; }), "");
    ASSERT_EQ(ChangeWindowMode(true), 0);
    EXPECT_EQ(Eventually(findFault), "");
}

// What lies beneath is white, and would flash up whenever the program takes its time to paint.
TEST_F(ManagedWindow, IsBlackInFullScreenUntilItIsPainted) {
    win::WNDCLASSEXW windowClass;
    windowClass.lpszClassName = u"Unpainted";
    windowClass.lpfnWndProc = win::DefWindowProcW;
    win::RegisterClassExW(&windowClass);
    const win::HWND window = win::CreateWindowExW(0, u"Unpainted", u"", win::WS_POPUP | win::WS_CAPTION, 100, 100,
                                                  width, height, nullptr, nullptr, nullptr, nullptr);
    win::ShowWindow(window, win::SW_SHOW);
    win::SetWindowLongW(window, win::GWL_STYLE, win::WS_POPUP);
    win::SetWindowPos(window, nullptr, 0, 0, ManagedScreen::width, ManagedScreen::height, 0);
    const auto isBlack = [&] {
        const std::vector<uint32_t> pixels = screen.Look();
        return !pixels.empty() && std::ranges::all_of(pixels, [](uint32_t pixel) { return pixel % (1 << 24) == 0; });
    };
    for (int tries = 0; tries < 400 && !isBlack(); ++tries) usleep(50'000);
    EXPECT_TRUE(isBlack());
}

TEST_F(ManagedWindow, IsPaintedBySoftwareWhereTheDriverRefusesAContext) {
    setenv("LIBGL_ALWAYS_INDIRECT", "1", true);
    EXPECT_FALSE(Start(GraphicsApi::Direct3D11));
    EXPECT_EQ(graphicsSystem.api, GraphicsApi::Software);
    EXPECT_EQ(Eventually([&] { return FindFault({width, height}); }), "");
    EXPECT_THAT(win::testing::TakeGraphicsErrors(), testing::SizeIs(1));
}

TEST_F(ManagedWindow, IsPaintedByADeviceAndBySoftwareInTurn) {
    ASSERT_TRUE(Start(GraphicsApi::Direct3D11));
    for (const GraphicsApi api :
         {GraphicsApi::Software, GraphicsApi::Direct3D9, GraphicsApi::Software, GraphicsApi::Direct3D11}) {
        // Each change of mode starts the graphics anew, in the same window.
        win::testing::Reset();
        if (api != GraphicsApi::Direct3D11) win::testing::HideModule("d3d11.dll");
        if (api == GraphicsApi::Software) win::testing::HideModule("d3d9.dll");
        ChangeScreenMode({.force = true});
        ASSERT_EQ(graphicsSystem.api, api);
        std::swap(quarterColor, otherColor);
        ASSERT_EQ(Eventually([&] { return FindFault({width, height}); }), "");
    }
}

}  // namespace
