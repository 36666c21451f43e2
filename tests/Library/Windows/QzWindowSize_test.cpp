#include <SDL.h>

#include <functional>

#include "LibraryTest.h"
#include "QzWindowState.h"

namespace {

using namespace qz;

constexpr RECT monitor = {0, 0, 1920, 1080};

class WindowTest : public LibraryTest {
protected:
    WindowTest() { win::testing::SetMonitors({{.area = monitor}}); }

    static RECT Client() { return GetClientArea().onScreen; }
    static SIZE ClientSize() { return {Client().right - Client().left, Client().bottom - Client().top}; }

    // As the player or the desktop does it.
    static void Resize(const RECT& client, SDL_WindowEventID kind = SDL_WINDOWEVENT_NONE) {
        SDL_Window* window = win::testing::NativeWindow(GetMainWindowHandle());
        SDL_SetWindowPosition(window, client.left, client.top);
        SDL_SetWindowSize(window, client.right - client.left, client.bottom - client.top);
        SDL_Event event = {.window = {.type = SDL_WINDOWEVENT, .windowID = SDL_GetWindowID(window)}};
        event.window.event = static_cast<Uint8>(kind);
        SDL_PushEvent(&event);
        PumpWindowMessages();
    }
};

TEST_F(WindowTest, OpensWhereAndAsLargeAsItWasAskedFor) {
    const auto nothing = [] {};
    const auto setPosition = [] { RequestWindowPosition(30, 40); };
    const struct {
        const char* what;
        std::function<void()> prepare;
        RECT client;
        double scale = 1;
        int dpi = 96;
        RECT free = monitor;
    } cases[] = {
        {"in the middle, with its caption", nothing, {640, 311, 1280, 791}},
        {"larger where pixels are finer", nothing, {480, 191, 1440, 911}, 1.5, 144},
        {"at a scale of its own", [] { SetWindowScale(2); }, {320, 71, 1600, 1031}, 2, 144},
        {"at a scale of 1 of its own", [] { SetWindowScale(1); }, {640, 311, 1280, 791}, 1, 144},
        {"without a frame", [] { SelectWindowStyleMode(2); }, {640, 300, 1280, 780}},
        {"with a frame to drag", [] { SetWindowResizable(true, true); }, {640, 311, 1280, 791}},
        {"at a corner", setPosition, {33, 66, 673, 546}},
        {"too large", [] { RequestScreenMode(2000, 1200, 32, 0); }, {0, 0, 2000, 1200}},
        {"above a panel", nothing, {640, 291, 1280, 771}, 1, 96, {0, 0, 1920, 1040}},
        {"on the second display", [] { SelectDisplayIndex(1); }, {2240, 251, 2880, 731}},
    };
    for (const auto& c : cases) {
        windowSettings = {.windowed = true};
        win::testing::SetMonitors(
            {{.area = monitor, .dpi = c.dpi, .workArea = c.free}, {.area = {1920, 0, 3200, 960}}});
        RequestScreenMode(640, 480, 32, 0);
        c.prepare();
        ASSERT_EQ(InitializeLibrary(), 0) << c.what;
        EXPECT_EQ(Client(), c.client) << c.what;
        EXPECT_EQ(GetWindowScale(), c.scale) << c.what;
        TerminateLibrary();
    }
}

TEST_F(WindowTest, StaysOnTheDisplayThatThePlayerMovesItTo) {
    win::testing::SetMonitors({{.area = monitor}, {.area = {1920, 0, 3200, 960}}});
    ASSERT_EQ(InitializeLibrary(), 0);
    Resize({2000, 100, 2640, 580});
    SetWindowScale(1.5);
    EXPECT_EQ(Client(), (RECT{2080, 131, 3040, 851}));
    ChangeWindowMode(false);
    EXPECT_EQ(Client(), (RECT{1920, 0, 3200, 960}));
    ChangeWindowMode(true);
    EXPECT_EQ(Client(), (RECT{2080, 131, 3040, 851}));
    SelectDisplayIndex(0);
    SetWindowScale(1);
    EXPECT_EQ(Client(), (RECT{640, 311, 1280, 791}));
}

TEST_F(WindowTest, StandsInTheMiddleOfWhatATaskbarLeaves) {
    ASSERT_EQ(InitializeLibrary(), 0);
    SelectWindowStyleMode(2);
    const struct {
        RECT taskbar;
        POINT corner;
    } cases[] = {
        {{0, 0, 1920, 40}, {640, 320}},       // at the top
        {{0, 1040, 1920, 1080}, {640, 280}},  // at the bottom
        {{0, 0, 80, 1080}, {680, 300}},       // on the left
        {{1840, 0, 1920, 1080}, {600, 300}},  // on the right
        {{500, 500, 600, 600}, {640, 300}},   // anywhere else
    };
    for (const auto& c : cases) {
        win::testing::AddForeignWindow(u"Shell_TrayWnd", c.taskbar);
        ApplyWindowStyle();
        EXPECT_EQ((POINT{Client().left, Client().top}), c.corner);
    }
}

TEST_F(WindowTest, FollowsItsSettings) {
    SetWindowScale(1e300);
    EXPECT_EQ(GetScaledWindowSize(), (SIZE{32767, 32767}));
    SetWindowScale(1);
    ASSERT_EQ(InitializeLibrary(), 0);
    SetWindowScale(2, -1);
    EXPECT_EQ(ClientSize(), (SIZE{1280, 960}));
    SetWindowScale(0, 0);
    EXPECT_EQ(ClientSize(), (SIZE{640, 480}));
    SetWindowScale(1, 1.5);
    EXPECT_EQ(ClientSize(), (SIZE{640, 720}));

    EXPECT_EQ(SelectWindowStyleMode(12), -1);
    EXPECT_EQ(SelectWindowStyleMode(2), 0);
    RequestWindowPosition(100, 50);
    EXPECT_EQ(Client(), (RECT{100, 50, 740, 770}));
    SetWindowScale(1);
    EXPECT_EQ(Client(), (RECT{640, 300, 1280, 780})) << "a position is asked for once";

    EXPECT_EQ(RequestScreenMode(800, 600, 32, 0), 0);
    EXPECT_EQ(Client(), (RECT{560, 240, 1360, 840}));
}

TEST_F(WindowTest, KeepsThePictureInShapeWhileItIsDragged) {
    SetWindowResizable(true, true);
    ASSERT_EQ(InitializeLibrary(), 0);
    const struct {
        win::WPARAM edge;
        SIZE proposed;  // of the client area
        RECT moved;     // by how much each edge ends up elsewhere
        double scale;
    } cases[] = {
        {win::WMSZ_RIGHT, {960, 480}, {0, 0, 320, 240}, 1.5},
        {win::WMSZ_LEFT, {320, 480}, {320, 0, 0, -240}, 0.5},
        {win::WMSZ_BOTTOM, {640, 960}, {0, 0, 640, 480}, 2},
        {win::WMSZ_TOP, {640, 240}, {0, 240, -320, 0}, 0.5},
        {win::WMSZ_TOPLEFT, {800, 480}, {-160, -120, 0, 0}, 1.25},
        {win::WMSZ_TOPRIGHT, {640, 600}, {0, -120, 160, 0}, 1.25},
        {win::WMSZ_BOTTOMLEFT, {800, 500}, {-160, 0, 0, 120}, 1.25},
        {win::WMSZ_BOTTOMRIGHT, {10, 10}, {0, 0, 21 - 640, 16 - 480}, 21 / 640.0},
        {win::WMSZ_BOTTOM, {640, 5000}, {0, 0, 748, 561}, 1041 / 480.0},  // no higher than the display
    };
    RECT outer;
    WinApi().GetWindowRect(GetMainWindowHandle(), &outer);
    for (const auto& c : cases) {
        const bool left = c.edge == win::WMSZ_LEFT || c.edge == win::WMSZ_TOPLEFT || c.edge == win::WMSZ_BOTTOMLEFT;
        const bool top = c.edge == win::WMSZ_TOP || c.edge == win::WMSZ_TOPLEFT || c.edge == win::WMSZ_TOPRIGHT;
        const int wider = c.proposed.cx - 640, higher = c.proposed.cy - 480;
        RECT place = outer;
        (left ? place.left : place.right) += left ? -wider : wider;
        (top ? place.top : place.bottom) += top ? -higher : higher;
        HandleSizingMessage(c.edge, place);
        EXPECT_EQ(place, (RECT{outer.left + c.moved.left, outer.top + c.moved.top, outer.right + c.moved.right,
                               outer.bottom + c.moved.bottom}))
            << "edge " << c.edge;
        EXPECT_DOUBLE_EQ(GetWindowScale(), c.scale) << "edge " << c.edge;
    }
}

TEST_F(WindowTest, TakesTheSizeThatThePlayerDrags) {
    SetWindowResizable(true, true);
    ASSERT_EQ(InitializeLibrary(), 0);
    const RECT client = Client();
    Resize({client.left, client.top, client.right + 320, client.bottom});
    EXPECT_EQ(ClientSize(), (SIZE{960, 720}));
    // A picture that doesn't grow keeps the window from growing.
    SetWindowResizable(true, false);
    Resize({client.left, client.top, client.left + 1000, client.top + 100});
    EXPECT_EQ(ClientSize(), (SIZE{960, 100}));
}

TEST_F(WindowTest, ShowsThePictureInTheMiddleWhileItIsMaximised) {
    SelectWindowStyleMode(7);
    ASSERT_EQ(InitializeLibrary(), 0);
    for (int i = 0; i < 2; ++i) {
        Resize(monitor, SDL_WINDOWEVENT_MAXIMIZED);
        EXPECT_DOUBLE_EQ(GetWindowScale(), 1079 / 480.0);
        EXPECT_EQ(GetPictureArea(), (RECT{241, 0, 1679, 1079}));
        EXPECT_EQ(ScreenToDrawCoordinates({960, 540}), (POINT{320, 240}));
        Resize({640, 311, 1280, 791}, SDL_WINDOWEVENT_RESTORED);
        EXPECT_EQ(ClientSize(), (SIZE{640, 480}));
        EXPECT_EQ(GetWindowScale(), 1);
    }
    Resize(monitor, SDL_WINDOWEVENT_MAXIMIZED);
    SetWindowScale(1.5);
    EXPECT_EQ(Client(), (RECT{480, 191, 1440, 911})) << "in the middle, at its new size";
}

TEST_F(WindowTest, FollowsADesktopThatMaximisesFirstAndSizesLater) {
    for (const unsigned style : {7, 8}) {
        SelectWindowStyleMode(style);
        ASSERT_EQ(InitializeLibrary(), 0);
        if (style == 7) Resize(Client(), SDL_WINDOWEVENT_MAXIMIZED);
        for (const RECT room : {monitor, RECT{0, 0, 1920, 1040}}) {
            Resize(room);
            EXPECT_EQ(Client(), room) << style;
            EXPECT_DOUBLE_EQ(GetWindowScale(), (room.bottom - 1) / 480.0) << style;
        }
        SetWindowResizable(!windowSettings.resizable, true);
        EXPECT_EQ(GetClientArea().maximized, style == 8);
        EXPECT_DOUBLE_EQ(GetWindowScale(), style == 8 ? 1039 / 480.0 : 1);
        TerminateLibrary();
    }
}

TEST_F(WindowTest, AsksTheSystemForItsScreenWhenNoDisplayIsListed) {
    win::testing::SetMonitors({{.area = monitor, .dpi = 144, .frequency = 75}});
    WinApi();
    winApiTable.GetMonitorInfoW = [](auto, auto*) -> win::BOOL { return false; };
    ASSERT_EQ(CreateMainWindow(), 0);
    EXPECT_EQ(Client(), (RECT{480, 191, 1440, 911}));
    EXPECT_EQ(GetTargetDisplay().colorBits, 32);
    EXPECT_EQ(GetTargetDisplay().refreshRate, 75);
    DestroyMainWindow();
}

TEST_F(WindowTest, ShowsAnEmulatedLowResolutionTwiceAsLarge) {
    EnableLowResolutionEmulation(true);
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_EQ(ClientSize(), (SIZE{640, 480}));
    EXPECT_EQ(GetPictureArea(), (RECT{0, 0, 640, 480}));
    EXPECT_EQ(ScreenToDrawCoordinates({Client().right - 1, Client().bottom - 1}), (POINT{319, 239}));
}

TEST_F(WindowTest, HasTheCaptionThatItWasGiven) {
    const struct { const char *given, *shown; } cases[] = {{nullptr, "QzLib"}, {"", ""}, {"Tale", "Tale"}};
    for (const auto& c : cases) {
        windowSettings = {.windowed = true};
        if (c.given) SetMainWindowCaption(c.given);
        ASSERT_EQ(InitializeLibrary(), 0);
        EXPECT_STREQ(SDL_GetWindowTitle(win::testing::NativeWindow(GetMainWindowHandle())), c.shown);
        TerminateLibrary();
    }
}

TEST_F(WindowTest, FindsThePixelUnderTheMouse) {
    ASSERT_EQ(InitializeLibrary(), 0);
    for (const double scale : {1.0, 1.1, 1.25, 1.5, 2.0, 2.2479}) {
        SetWindowScale(scale);
        for (int x = 0; x < 640; ++x) {
            const POINT pixel = {x, x * 3 / 4};
            ASSERT_EQ(ScreenToDrawCoordinates(DrawToScreenCoordinates(pixel)), pixel) << "at " << scale;
        }
        EXPECT_EQ(ScreenToDrawCoordinates({Client().right - 1, Client().bottom - 1}), (POINT{639, 479}));
    }
}

}  // namespace
