/*
 * Drives the main window through losing and regaining focus, minimizing, moving, closing and
 * repainting, and checks what the library does meanwhile. Waits is the measuring tool: it runs a
 * call that may block and lets a timer perform the act that should release it, so its result tells
 * whether the call stood still. Leave and ComeBack just queue SDL events, so something that
 * handles them, such as Pump, has to follow. The later tests look at the display mode, the sound,
 * the graphs and the presents that depend on the window's state.
 */
#include <SDL.h>

#include <functional>

#include "HandOutput.h"
#include "LibraryTest.h"
#include "QzGraphLoad.h"
#include "QzSound.h"
#include "QzWindowState.h"
#include "WaveFiles.h"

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
    static void Leave() { PushEvent(SDL_WINDOWEVENT_FOCUS_LOST); }
    static void ComeBack() { PushEvent(SDL_WINDOWEVENT_FOCUS_GAINED); }

    // Whether the program stood still until the player did something about it.
    static bool Waits(const std::function<void()>& work, const std::function<void()>& act = ComeBack) {
        // The timer callback captures nothing, so the act reaches it through this static. Each
        // call overwrites what an earlier one may have left.
        static std::function<void()> actLater;
        actLater = act;
        constexpr int afterSomeTime = 1000;
        WinApi().SetTimer(GetMainWindowHandle(), 1, afterSomeTime,
                          [](win::HWND window, win::UINT, uintptr_t, win::DWORD) {
                              WinApi().KillTimer(window, 1);
                              // Emptying the static marks that the timer fired while the work was
                              // still running. If the work returns within the second, the timer is
                              // killed below, the act stays in place and Waits gives false.
                              std::exchange(actLater, nullptr)();
                          });
        work();
        WinApi().KillTimer(GetMainWindowHandle(), 1);
        return !actLater;
    }
};

void Pump() { EXPECT_EQ(PumpWindowMessages(), 0); }
void Draw() { EXPECT_EQ(DrawRectangle(0, 0, 9, 9, 0, true), 0); }

TEST_F(ActivationTest, StandsStillWhileTheWindowIsInactive) {
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_FALSE(Waits(Pump));
    Leave();
    EXPECT_TRUE(Waits(Pump));
    EXPECT_TRUE(IsWindowActive());
    PushEvent(SDL_WINDOWEVENT_MINIMIZED);
    EXPECT_TRUE(Waits(Pump, [] { PushEvent(SDL_WINDOWEVENT_RESTORED); }));

    // The flag is read while the window is already inactive: pumping and drawing go on with it,
    // and as soon as it is cleared the next draw waits, without another focus event.
    SetRunInBackgroundFlag(true);
    Leave();
    EXPECT_FALSE(Waits(Pump));
    EXPECT_FALSE(Waits(Draw));
    EXPECT_FALSE(IsWindowActive());
    SetRunInBackgroundFlag(false);
    EXPECT_TRUE(Waits(Draw));
}

TEST_F(ActivationTest, ComesBackAlsoToWhatAMessageLedTo) {
    ASSERT_EQ(InitializeLibrary(), 0);
    // The hook loses the focus and pumps again from inside a message, so the inner pump is the one
    // that waits. One ComeBack must release both it and the outer pump.
    SetWindowMessageHook([](win::HWND, unsigned message, win::WPARAM, win::LPARAM) -> std::optional<win::LRESULT> {
        if (message != win::WM_COMMAND) return std::nullopt;
        Leave();
        Pump();
        return 0;
    });
    WinPostMessage(GetMainWindowHandle(), win::WM_COMMAND, 0, 0);
    EXPECT_TRUE(Waits(Pump));
}

TEST_F(ActivationTest, CanBeClosedWhileItIsInactive) {
    ASSERT_EQ(InitializeLibrary(), 0);
    Leave();
    // Closing also ends the wait, but the pump then reports -1 instead of 0.
    EXPECT_TRUE(Waits([] { EXPECT_EQ(PumpWindowMessages(), -1); }, [] { PushEvent(SDL_WINDOWEVENT_CLOSE); }));
    EXPECT_TRUE(IsWindowCloseRequested());
    EXPECT_EQ(TerminateLibrary(), 0);

    // And the library can end by itself.
    ASSERT_EQ(InitializeLibrary(), 0);
    // No timer is set here to bring the window back, so a TerminateLibrary that waited for the
    // focus would hang the test.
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
    // Being static, it can be used in the act below, which captures nothing.
    static const auto displayWidth = [] { return WinApi().GetSystemMetrics(win::SM_CXSCREEN); };
    EXPECT_EQ(displayWidth(), 640);
    Leave();
    // The checks run inside the act because the desktop's own width, 1920, is in force just while
    // the pump stands still. After the restore it is 640 again.
    EXPECT_TRUE(Waits(Pump, [] {
        EXPECT_TRUE(GetClientArea().minimized);
        EXPECT_EQ(displayWidth(), 1920);
        PushEvent(SDL_WINDOWEVENT_RESTORED);
        ComeBack();
    }));
    EXPECT_EQ(displayWidth(), 640);
    EXPECT_EQ(TerminateLibrary(), 0);
    EXPECT_EQ(displayWidth(), 1920);
}

TEST_F(ActivationTest, PausesTheSoundOfAFullScreenOnlyWithDirectDraw) {
    win::testing::SetProcessorCount(1);
    ChangeWindowMode(false);
    SetFullScreenFitMode(FullScreenFit::Exact);
    // Lets Pump return although the focus is gone, so that the sound can be heard in that state.
    SetRunInBackgroundFlag(true);
    EnableHardwareAcceleration(false);
    for (const bool hasDirectDraw : {true, false}) {
        if (!hasDirectDraw) win::testing::FailCall("IDirectDraw7::Initialize");
        ASSERT_EQ(InitializeLibrary(), 0);
        ASSERT_EQ(HandOutput::Start(), 0);
        const std::string file = wave::File(wave::Ramp(100, 200));
        PlaySoundHandle(LoadSoundFromMemoryImage(file.data(), file.size(), 1), SoundPlayType::Once);
        Leave();
        Pump();
        // The first sample is silent exactly when DirectDraw could be initialized. Without it the
        // library still starts, and the sound plays on.
        EXPECT_EQ(HandOutput::Hear(1)[0] == 0, hasDirectDraw);
        TerminateLibrary();
    }
}

TEST_F(ActivationTest, ClosesTheWindowWhenNothingCouldRestoreTheGraphs) {
    SetFullScreenFitMode(FullScreenFit::Exact);
    SetRunInBackgroundFlag(true);
    EnableHardwareAcceleration(false);
    for (const bool windowed : {true, false}) {
        for (const bool hasHandler : {true, false}) {
            ChangeWindowMode(windowed);
            ASSERT_EQ(InitializeLibrary(), 0);
            // InitializeLibrary must have left a handler in place, since the rounds that keep it
            // expect no close.
            if (!hasHandler) RemoveGraphRestoreHandler();
            // Picks a depth that differs from the present one, 16 for 32 and otherwise 32, so that
            // the message tells of a real change.
            const int otherDepth = GetScreenColorBits() == 32 ? 16 : 32;
            WinSendMessage(GetMainWindowHandle(), windowed ? win::WM_DISPLAYCHANGE : win::WM_ACTIVATE,
                           windowed ? otherDepth : 0, 0);
            EXPECT_EQ(mainWindow.closePosted, !hasHandler) << windowed;
            TerminateLibrary();
        }
    }
}

TEST_F(ActivationTest, ShowsUncoveredPartsTogetherALittleLater) {
    ASSERT_EQ(InitializeLibrary(), 0);
    SelectDrawTarget(backScreen);
    Pump();
    const auto presents = [](const auto& act) {
        // A present is recognized by its new time stamp, so the act needs no hook into the
        // drawing.
        const uint64_t before = presentState.presentTime;
        act();
        return presentState.presentTime != before;
    };
    const auto uncoverPart = [] { OnWindowPaint(nullptr, {0, 0, 9, 9}, false); };
    EXPECT_TRUE(presents([] { OnWindowPaint(nullptr, {0, 0, 640, 480}, false); }));
    // The whole window was shown at once, but a part is put off: not after 0 ms, nor after the
    // pause of 60, but with the one that follows 10 ms later. The last part, after 60 again, is
    // left waiting for the loop below.
    for (const int wait : {0, 60, 10, 60}) {
        WinApi().Sleep(wait);
        EXPECT_EQ(presents(uncoverPart), wait == 10);
    }
    // The part left over is shown while the first pump stands still. In the second round nothing
    // is waiting, so the same pump presents nothing.
    for (const bool partWaits : {true, false}) {
        Leave();
        EXPECT_EQ(presents([] { Waits(Pump); }), partWaits);
    }
}

}  // namespace
