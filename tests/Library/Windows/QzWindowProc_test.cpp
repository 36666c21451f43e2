#include <SDL.h>
#include <gmock/gmock.h>

#include "../Graphics/RecordingBackEnd.h"
#include "LibraryTest.h"
#include "Player.h"
#include "QzFont.h"
#include "QzMask.h"
#include "QzScreenLog.h"
#include "QzWindowState.h"

namespace {

using namespace qz;

class MessageTest : public LibraryTest {
protected:
    MessageTest() { EXPECT_EQ(InitializeLibrary(), 0); }

    static win::LRESULT Send(win::UINT message, win::WPARAM wParam = 0, win::LPARAM lParam = 0) {
        return WinSendMessage(GetMainWindowHandle(), message, wParam, lParam);
    }
};

TEST_F(MessageTest, KeepsTheScreenOn) {
    EXPECT_FALSE(SDL_IsScreenSaverEnabled());
    EXPECT_EQ(Send(win::WM_SYSCOMMAND, win::SC_SCREENSAVE | 2), 1);
    EXPECT_EQ(Send(win::WM_SYSCOMMAND, win::SC_MONITORPOWER), 1);
    TerminateLibrary();
    EXPECT_TRUE(SDL_IsScreenSaverEnabled());
}

TEST_F(MessageTest, CountsTheWheelAnewWhenItTurnsBack) {
    const int turns[] = {120, 120, -120, -60, 0, 60};
    const int sums[] = {120, 240, -120, -180, -180, 60};
    for (size_t i = 0; i < std::size(turns); ++i) {
        Send(win::WM_MOUSEWHEEL, win::MAKELPARAM(0, turns[i]));
        EXPECT_EQ(GetWindowMouseWheel().vertical, sums[i]) << "turn " << i;
    }
    EXPECT_EQ(GetWindowMouseWheel().horizontal, 0);
}

TEST_F(MessageTest, GivesTextFieldsTheCharactersThatTheyKnow) {
    const struct {
        win::UINT message;
        int code, character;  // 0: none
        int wait = 100;       // milliseconds since the last one
    } cases[] = {
        {win::WM_CHAR, 'a', 'a'},
        {win::WM_CHAR, 'a', 0, 30},  // once more by itself
        {win::WM_CHAR, 'b', 'b', 0},
        {win::WM_CHAR, 0x3042, 0x3042},
        {win::WM_CHAR, '\n', '\r'},
        {win::WM_CHAR, 0x08, 0x08},
        {win::WM_CHAR, 0x02, 0},
        {win::WM_KEYDOWN, win::VK_LEFT, 0x1D},
        {win::WM_KEYDOWN, win::VK_LEFT, 0, 40},
        {win::WM_KEYDOWN, win::VK_LEFT, 0x1D, 41},
        {win::WM_KEYDOWN, 'A', 0},
    };
    for (const auto& c : cases) {
        WinApi().Sleep(c.wait);
        EXPECT_EQ(GetTypedCharacter(c.message, c.code).value_or(0), c.character) << "code " << c.code;
    }
}

TEST_F(MessageTest, LetsTheProgramAnswerFirst) {
    SetWindowMessageHook([](win::HWND, unsigned message, win::WPARAM, win::LPARAM) -> std::optional<win::LRESULT> {
        if (message != win::WM_CLOSE) return std::nullopt;
        return 7;
    });
    EXPECT_EQ(Send(win::WM_CLOSE), 7);
    EXPECT_EQ(PumpWindowMessages(), 0);
    EXPECT_FALSE(IsWindowCloseRequested());
    // The end of the library takes the window all the same.
    EXPECT_EQ(TerminateLibrary(), 0);
    EXPECT_FALSE(WinFindWindow(u"Q123987Z", nullptr));
}

TEST_F(MessageTest, EndsWhereNothingCanBeDrawnAnyMore) {
    Send(win::WM_DISPLAYCHANGE, 16);
    EXPECT_EQ(PumpWindowMessages(), 0);
    Send(win::WM_DISPLAYCHANGE, 8);
    EXPECT_EQ(PumpWindowMessages(), -1);
}

TEST_F(MessageTest, HidesTheCursorOverThePictureOnly) {
    const RECT client = GetClientArea().onScreen;
    const auto isShownAt = [](int x, int y) {
        WinApi().SetCursorPos(x, y);
        Send(win::WM_SETCURSOR, 0, win::HTCLIENT);  // as whenever the mouse moves
        return SDL_ShowCursor(SDL_QUERY) == SDL_ENABLE;
    };
    EXPECT_TRUE(isShownAt(client.left, client.top));
    SetCursorVisible(0);
    EXPECT_FALSE(GetCursorVisibleFlag());
    EXPECT_FALSE(isShownAt(client.left, client.top));
    EXPECT_TRUE(isShownAt(client.left, client.top - 1));
    EXPECT_FALSE(isShownAt(client.right - 1, client.bottom - 1));
    SetCursorVisible(1);
    EXPECT_TRUE(isShownAt(client.left, client.top));

    // The mouse may lie still meanwhile.
    for (const int shown : {SDL_DISABLE, SDL_ENABLE}) {
        SetCursorVisible(shown);
        PumpWindowMessages();
        EXPECT_EQ(SDL_ShowCursor(SDL_QUERY), shown);
    }
}

TEST_F(MessageTest, PaintsWhatWasUncovered) {
    const auto pixel = [] { return win::testing::ReadWindow(GetMainWindowHandle()).pixels[0]; };
    SelectDrawTarget(backScreen);
    DrawRectangle(0, 0, 640, 480, PackScreenColor(10, 20, 30), true);
    EXPECT_EQ(pixel(), 0xFF000000);
    Send(win::WM_PAINT);
    EXPECT_EQ(pixel(), 0xFF0A141E);
}

TEST_F(MessageTest, ListsDroppedFilesWhenItIsToldToTakeThem) {
    const auto drop = [](int count) {
        const Uint32 window = SDL_GetWindowID(win::testing::NativeWindow(GetMainWindowHandle()));
        for (int i = 0; i <= count; ++i) {
            SDL_Event event = {.drop = {.type = i < count ? SDL_DROPFILE : SDL_DROPCOMPLETE,
                                        .file = i < count ? SDL_strdup("/maps/森.mps") : nullptr,
                                        .windowID = window}};
            SDL_PushEvent(&event);
        }
        PumpWindowMessages();
        return GetDroppedFiles().size();
    };
    EXPECT_EQ(drop(1), 0u);
    windowSettings.acceptsFiles = true;
    ApplyDragAcceptFiles();
    ASSERT_EQ(drop(2), 2u);
    EXPECT_EQ(GetDroppedFiles()[1], u"Z:\\maps\\森.mps");
    EXPECT_EQ(drop(999), 1000u);
    TerminateLibrary();
    EXPECT_TRUE(GetDroppedFiles().empty());
}

TEST_F(MessageTest, MakesTheMaskOfTheFrontScreenFollowAMove) {
    ASSERT_EQ(SetupMaskScreen(), 0);
    struct : RecordingBackEnd {
        int UpdateMaskTarget() override {
            states.push_back(GetUseMaskScreenFlag());
            return 0;
        }
        std::vector<bool> states;
    } device;
    RequestWindowPosition(10, 10);
    EXPECT_THAT(device.states, testing::ElementsAre(false, true));
}

TEST_F(MessageTest, DrawsTheScreenLogOverTheFrameOnceItIsShown) {
    const auto countWhite = [] {
        PresentBackScreen();
        return std::ranges::count(win::testing::ReadWindow(GetMainWindowHandle()).pixels, 0xFFFFFFFF);
    };
    SelectDrawTarget(backScreen);
    SetDrawClipRect(300, 300, 310, 310);
    SetBrightColor(9, 9, 9);
    ChangeDrawBlendMode(BlendMode::Alpha, 9);
    screenLog.lines = u"Log";
    EXPECT_EQ(countWhite(), 0);
    screenLog.shown = true;
    EXPECT_GT(countWhite(), 20);
    EXPECT_EQ(drawState.area, (RECT{300, 300, 310, 310}));
    EXPECT_EQ(drawState.brightColor, 0x090909u);
    EXPECT_EQ(drawState.blendMode, BlendMode::Alpha);

    const int font = screenLog.font;
    TerminateScreenLog();
    EXPECT_FALSE(IsScreenLogShown() || IsValidFontHandle(font));
    TerminateLibrary();
    EXPECT_EQ(InitializeScreenLog(), -1);
    EnableHardwareAcceleration(false);
    win::testing::FailCall("IDirectDraw7::Initialize");
    ASSERT_EQ(InitializeLibrary(), 0);
    EXPECT_FALSE(screenLog.active);
}

}  // namespace
