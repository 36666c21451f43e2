#include <gmock/gmock.h>

#include "TestWindow.h"
#include "kernel.h"

namespace {

using namespace win;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

SIZE ClientSize(HWND window) {
    RECT client;
    EXPECT_TRUE(GetClientRect(window, &client));
    return {client.right, client.bottom};
}

void PushWindowEvent(HWND window, SDL_WindowEventID id) {
    PushEvent(window, SDL_WINDOWEVENT, [&](SDL_Event& event) { event.window.event = static_cast<Uint8>(id); });
}

TEST(Window, TellsItsPlaceOnlyWhenItChanged) {
    const HWND window = MakeWindow();
    RECT outer;
    GetWindowRect(window, &outer);
    const auto move = [&](int x, int y, int width, int height) {
        heard.clear();
        MoveWindow(window, outer.left + x, outer.top + y, outer.right - outer.left + width,
                   outer.bottom - outer.top + height, true);
        return heard;
    };
    EXPECT_THAT(move(0, 0, 0, 0), IsEmpty());
    EXPECT_THAT(move(-200, 1, 0, 0), ElementsAre(Message{WM_MOVE, 0, MAKELPARAM(-100, 101)}));
    EXPECT_THAT(move(-200, 1, 20, 0), ElementsAre(Message{WM_SIZE, SIZE_RESTORED, MAKELPARAM(660, 480)}));
    Pump();
    EXPECT_EQ(ClientSize(window), (SIZE{660, 480}));
}

TEST(Window, GrowsByItsFrameWhenTheStyleLosesIt) {
    const HWND window = MakeWindow();
    RECT outer;
    GetWindowRect(window, &outer);
    SetWindowLongW(window, GWL_STYLE, static_cast<LONG>(WS_POPUP));
    SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_FRAMECHANGED);
    EXPECT_EQ(ClientSize(window), (SIZE{outer.right - outer.left, outer.bottom - outer.top}));
}

TEST(Window, LetsTheProgramCorrectASizeThatThePlayerDrags) {
    const HWND window = MakeWindow();
    reaction = [](UINT message, WPARAM, LPARAM lParam) {
        if (message == WM_SIZING) reinterpret_cast<RECT*>(lParam)->bottom += 60;
    };
    SDL_SetWindowSize(win::testing::NativeWindow(window), 720, 480);
    Pump();
    ASSERT_EQ(heard.size(), 2u);
    EXPECT_EQ(heard[0].message, WM_SIZING);
    EXPECT_EQ(heard[0].wParam, WMSZ_RIGHT);
    EXPECT_EQ(heard[1], (Message{WM_SIZE, SIZE_RESTORED, MAKELPARAM(720, 540)}));
    int width, height;
    SDL_GetWindowSize(win::testing::NativeWindow(window), &width, &height);
    EXPECT_EQ((SIZE{width, height}), (SIZE{720, 540}));
}

TEST(Window, IsActiveUntilTheDesktopTakesTheFocusForGood) {
    const HWND window = MakeWindow();
    EXPECT_EQ(GetForegroundWindow(), window);

    PushWindowEvent(window, SDL_WINDOWEVENT_FOCUS_LOST);
    PushWindowEvent(window, SDL_WINDOWEVENT_FOCUS_GAINED);
    Pump();
    EXPECT_THAT(heard, IsEmpty());

    PushWindowEvent(window, SDL_WINDOWEVENT_MINIMIZED);
    PushWindowEvent(window, SDL_WINDOWEVENT_FOCUS_LOST);
    Pump();
    EXPECT_THAT(heard,
                ElementsAre(Message{WM_SIZE, SIZE_MINIMIZED, MAKELPARAM(640, 480)},
                            Message{WM_ACTIVATE, MAKELPARAM(WA_INACTIVE, true), 0}, Message{WM_ACTIVATEAPP, 0, 0}));
    heard.clear();

    PushWindowEvent(window, SDL_WINDOWEVENT_RESTORED);
    PushWindowEvent(window, SDL_WINDOWEVENT_FOCUS_GAINED);
    Pump();
    EXPECT_THAT(heard, ElementsAre(Message{WM_SIZE, SIZE_RESTORED, MAKELPARAM(640, 480)}, Message{WM_ACTIVATEAPP, 1, 0},
                                   Message{WM_ACTIVATE, WA_ACTIVE, 0}));
}

TEST(Window, ClosesThroughItsMessages) {
    const HWND window = MakeWindow();
    reaction = [](UINT message, WPARAM, LPARAM) {
        if (message == WM_DESTROY) PostQuitMessage(7);
    };
    EXPECT_FALSE(UnregisterClassW(u"Test", nullptr));
    PushWindowEvent(window, SDL_WINDOWEVENT_CLOSE);
    MSG message;
    std::vector<UINT> taken;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        taken.push_back(message.message);
        DispatchMessageW(&message);
    }
    EXPECT_THAT(taken, ElementsAre(WM_CLOSE, WM_QUIT));
    EXPECT_EQ(message.wParam, 7u);
    EXPECT_FALSE(GetWindowRect(window, nullptr));
    EXPECT_TRUE(UnregisterClassW(u"Test", nullptr));
}

TEST(Window, FailsAsATestWants) {
    win::testing::FailCall("RegisterClassExW");
    EXPECT_FALSE(MakeWindow());
    win::testing::FailCall("CreateWindowExW");
    EXPECT_FALSE(MakeWindow());
    EXPECT_TRUE(MakeWindow());
}

TEST(FindWindow, SeesOwnAndForeignWindows) {
    const HWND window = MakeWindow();
    EXPECT_EQ(FindWindowW(u"Test", nullptr), window);
    EXPECT_FALSE(FindWindowW(u"Shell_TrayWnd", nullptr));
    win::testing::AddForeignWindow(u"Shell_TrayWnd", {0, 1040, 1920, 1080});
    RECT bar;
    EXPECT_TRUE(GetWindowRect(FindWindowW(u"Shell_TrayWnd", nullptr), &bar));
    EXPECT_EQ(bar.top, 1040);
}

TEST(Messages, ComeInOrderAndPassFilters) {
    const HWND window = MakeWindow();
    PostQuitMessage(0);
    PostMessageW(window, WM_COMMAND, 1, 0);
    PostMessageW(nullptr, WM_COMMAND, 2, 0);
    const auto take = [](HWND filter, UINT flags = PM_REMOVE) {
        MSG message;
        return PeekMessageW(&message, filter, 0, 0, flags) ? static_cast<int>(message.message * 16 + message.wParam)
                                                           : 0;
    };
    EXPECT_EQ(take(nullptr, PM_NOREMOVE), WM_COMMAND * 16 + 1);
    EXPECT_EQ(take(threadMessagesOnly), WM_COMMAND * 16 + 2);
    EXPECT_EQ(take(window), WM_COMMAND * 16 + 1);
    EXPECT_EQ(take(window), 0);
    EXPECT_EQ(take(nullptr), WM_QUIT * 16);
    EXPECT_EQ(take(nullptr), 0);
}

TEST(Messages, TimersFireInTheirTimeUntilTheyAreStopped) {
    const HWND window = MakeWindow();
    static int fired = 0;
    win::testing::SetClock(0);
    SetTimer(window, 0x7FFF, 32, [](HWND, UINT, uintptr_t id, DWORD) { fired += id == 0x7FFF; });
    const auto after = [](DWORD milliseconds) {
        Sleep(milliseconds);
        Pump();
        return fired;
    };
    EXPECT_EQ(after(31), 0);
    EXPECT_EQ(after(1), 1);
    EXPECT_EQ(after(31), 1);
    EXPECT_EQ(after(100), 2);
    KillTimer(window, 0x7FFF);
    EXPECT_EQ(after(100), 2);
}

TEST(Messages, PaintingIsAskedForOnceEvenWhereNothingCanBeDrawn) {
    const HWND window = MakeWindow();
    int asked = 0;
    reaction = [&](UINT message, WPARAM, LPARAM) {
        PAINTSTRUCT paint;
        if (message != WM_PAINT) return;
        ++asked;
        win::testing::FailCall("GetDC");
        EXPECT_FALSE(BeginPaint(window, &paint));
        EndPaint(window, &paint);
    };
    PushWindowEvent(window, SDL_WINDOWEVENT_EXPOSED);
    Pump();
    EXPECT_EQ(asked, 1);
}

}  // namespace
