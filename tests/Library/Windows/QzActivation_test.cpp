#include <SDL.h>

#include <atomic>
#include <thread>

#include "LibraryTest.h"
#include "QzWindowState.h"

namespace {

using namespace qz;

class ActivationTest : public LibraryTest {
protected:
    static void PushEvent(SDL_WindowEventID kind) {
        const Uint32 window = SDL_GetWindowID(win::testing::NativeWindow(GetMainWindowHandle()));
        SDL_Event event = {.window = {.type = SDL_WINDOWEVENT, .windowID = window}};
        event.window.event = static_cast<Uint8>(kind);
        SDL_PushEvent(&event);
    }

    static void Leave() {
        PushEvent(SDL_WINDOWEVENT_FOCUS_LOST);
        PumpWindowMessages();
    }

    // Whether the program stood still until the player came back to it, or did something else to the window.
    template <class Work>
    static bool Waits(Work work, SDL_WindowEventID comingBack = SDL_WINDOWEVENT_FOCUS_GAINED) {
        std::atomic back = false;
        std::thread player([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            back = true;
            PushEvent(comingBack);
        });
        work();
        const bool waited = back;
        player.join();
        PumpWindowMessages();
        return waited;
    }
};

TEST_F(ActivationTest, StandsStillWhileTheWindowIsInactive) {
    ASSERT_EQ(InitializeLibrary(), 0);
    const auto pump = [] { EXPECT_EQ(PumpWindowMessages(), 0); };
    const auto draw = [] { DrawRectangle(0, 0, 9, 9, 0, true); };
    EXPECT_FALSE(Waits(pump));
    EXPECT_FALSE(Waits(draw));
    Leave();
    EXPECT_TRUE(Waits(pump));
    EXPECT_TRUE(IsWindowActive());
    Leave();
    EXPECT_TRUE(Waits(draw));

    PushEvent(SDL_WINDOWEVENT_MINIMIZED);
    EXPECT_TRUE(Waits(pump, SDL_WINDOWEVENT_RESTORED));

    SetRunInBackgroundFlag(true);
    Leave();
    EXPECT_FALSE(Waits(pump));
    EXPECT_FALSE(Waits(draw));
}

TEST_F(ActivationTest, ComesBackAlsoToWhatAMessageLedTo) {
    ASSERT_EQ(InitializeLibrary(), 0);
    SetWindowMessageHook([](win::HWND, unsigned message, win::WPARAM, win::LPARAM) -> std::optional<win::LRESULT> {
        if (message != win::WM_COMMAND) return std::nullopt;
        Leave();
        DrawRectangle(0, 0, 9, 9, 0, true);
        return 0;
    });
    WinPostMessage(GetMainWindowHandle(), win::WM_COMMAND, 0, 0);
    EXPECT_TRUE(Waits([] { PumpWindowMessages(); }));
}

TEST_F(ActivationTest, CanBeClosedWhileItIsInactive) {
    ASSERT_EQ(InitializeLibrary(), 0);
    Leave();
    EXPECT_TRUE(Waits([] { EXPECT_EQ(PumpWindowMessages(), -1); }, SDL_WINDOWEVENT_CLOSE));
    EXPECT_TRUE(IsWindowCloseRequested());
    EXPECT_EQ(TerminateLibrary(), 0);

    // And the library can end by itself.
    ASSERT_EQ(InitializeLibrary(), 0);
    Leave();
    EXPECT_EQ(TerminateLibrary(), 0);
}

TEST_F(ActivationTest, StandsStillWhileTheWindowIsMoved) {
    ASSERT_EQ(InitializeLibrary(), 0);
    const auto send = [](win::UINT message) { WinSendMessage(GetMainWindowHandle(), message, 0, 0); };
    send(win::WM_ENTERSIZEMOVE);
    EXPECT_FALSE(IsWindowActive());
    send(win::WM_EXITSIZEMOVE);
    EXPECT_TRUE(IsWindowActive());
}

TEST_F(ActivationTest, GivesTheDisplayBackWhileFullScreenIsInactive) {
    win::testing::SetMonitors({{.area = {0, 0, 1920, 1080}}});
    ChangeWindowMode(false);
    SetFullScreenFitMode(FullScreenFit::Exact);
    ASSERT_EQ(InitializeLibrary(), 0);
    const auto displayWidth = [] { return WinApi().GetSystemMetrics(win::SM_CXSCREEN); };
    EXPECT_EQ(displayWidth(), 640);
    Leave();
    EXPECT_TRUE(GetClientArea().minimized);
    EXPECT_EQ(displayWidth(), 1920);
    PushEvent(SDL_WINDOWEVENT_RESTORED);
    PushEvent(SDL_WINDOWEVENT_FOCUS_GAINED);
    EXPECT_EQ(PumpWindowMessages(), 0);
    EXPECT_EQ(displayWidth(), 640);
    EXPECT_EQ(TerminateLibrary(), 0);
    EXPECT_EQ(displayWidth(), 1920);
}

}  // namespace
