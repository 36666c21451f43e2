#include <SDL.h>

#include <thread>

#include "InputTest.h"
#include "QzInputState.h"
#include "QzKeyInput.h"
#include "QzWindowSystem.h"
#include "VirtualScreen.h"

namespace {

using namespace qz;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::IsEmpty;

std::vector<int> KeysDown() {
    std::array<uint8_t, keyCodeCount> states;
    GetAllKeyStates(states);
    std::vector<int> down;
    for (int code = 0; code < keyCodeCount; ++code) {
        if (states[code]) down.push_back(code);
    }
    return down;
}

// With DirectInput, and from the system's key state.
class KeysAndMouse : public InputTest, public ::testing::WithParamInterface<bool> {
protected:
    KeysAndMouse() { SetUseDirectInput(GetParam()); }
};
INSTANTIATE_TEST_SUITE_P(DirectInput, KeysAndMouse, ::testing::Bool());

TEST_P(KeysAndMouse, KeysArriveAsTheirCodesAndPadBits) {
    const struct {
        SDL_Scancode place;
        int code, name, bits;
    } cases[] = {
        {SDL_SCANCODE_Z, 0x2C, key::z, 0x10},           {SDL_SCANCODE_DOWN, 0xD0, key::down, 1},
        {SDL_SCANCODE_KP_8, 0x48, key::numpad8, 8},     {SDL_SCANCODE_ESCAPE, 0x01, key::escape, 0x1000},
        {SDL_SCANCODE_SPACE, 0x39, key::space, 0x2000}, {SDL_SCANCODE_RSHIFT, 0x36, key::rightShift, 0},
        {SDL_SCANCODE_F12, 0x58, key::f12, 0},          {SDL_SCANCODE_DELETE, 0xD3, key::del, 0},
    };
    for (const auto& c : cases) {
        player::SetKey(c.place, true);
        NextFrame();
        EXPECT_THAT(KeysDown(), ElementsAre(c.code));
        EXPECT_EQ(IsKeyDown(c.name), 1) << c.code;
        EXPECT_EQ(GetJoypadButtonBits(inputWithKeyboard), c.bits) << c.code;
        EXPECT_EQ(GetJoypadButtonBits(inputWithKeyboard | 1), c.bits) << c.code;
        EXPECT_EQ(GetJoypadButtonBits(inputWithKeyboard | 17) | GetJoypadButtonBits(1), 0);
        player::SetKey(c.place, false);
    }
    EXPECT_EQ(IsKeyDown(-1) | IsKeyDown(256), 0);
}

TEST_P(KeysAndMouse, ATapBetweenTwoFramesIsSeenForOne) {
    for (const bool pumpWhileDown : {false, true}) {
        for (const bool down : {true, false}) {
            player::SetKey(SDL_SCANCODE_X, down);
            player::SetMouseButton(SDL_BUTTON_RIGHT, down);
            if (pumpWhileDown) NextFrame(6);
        }
        NextFrame();
        EXPECT_EQ(GetMouseWheelSteps(true), 0);
        EXPECT_EQ(GetJoypadButtonBits(inputWithKeyboard), 0x20);
        WinApi().Sleep(3);
        EXPECT_THAT(KeysDown(), ElementsAre(key::x));
        EXPECT_EQ(GetMouseButtons(), mouseButton::right);
        NextFrame();
        EXPECT_THAT(KeysDown(), IsEmpty());
        EXPECT_EQ(GetMouseButtons(), 0);
    }
}

TEST_P(KeysAndMouse, OnePressAfterAnotherBetweenTwoFramesIsSeenToo) {
    const auto set = [](bool down) {
        player::SetKey(SDL_SCANCODE_X, down);
        player::SetMouseButton(SDL_BUTTON_RIGHT, down);
    };
    const auto nextFrame = [] {
        NextFrame();
        return std::pair(KeysDown().size() == 1, GetMouseButtons() == mouseButton::right);
    };
    for (const auto& [pumpsWhileUp, staysDown] :
         {std::pair(false, false), {false, true}, {true, false}, {true, true}}) {
        SCOPED_TRACE(testing::Message() << pumpsWhileUp << staysDown);
        set(true);
        EXPECT_EQ(nextFrame(), std::pair(true, true));
        set(false);
        if (pumpsWhileUp) NextFrame(6);
        set(true);
        if (!staysDown) set(false);
        for (const bool down : {false, true, staysDown, staysDown}) EXPECT_EQ(nextFrame(), std::pair(down, down));
        set(false);
        EXPECT_EQ(nextFrame(), std::pair(false, false));
    }
}

TEST_P(KeysAndMouse, NothingStaysPressedWhenTheWindowIsLeft) {
    player::SetKey(SDL_SCANCODE_LEFT, true);
    player::SetMouseButton(SDL_BUTTON_MIDDLE, true);
    NextFrame();
    EXPECT_THAT(KeysDown(), ElementsAre(key::left));
    EXPECT_EQ(GetMouseButtons(), mouseButton::middle);
    player::SetKey(SDL_SCANCODE_LALT, true);
    NextFrame();
    for (const bool focus : {false, true}) {
        player::SetFocus(focus);
        NextFrame();
        EXPECT_THAT(KeysDown(), IsEmpty());
        EXPECT_EQ(GetMouseButtons(), 0);
    }
}

TEST_P(KeysAndMouse, TurnsOverTheInactiveWindowAreNotKeptForLater) {
    player::SetFocus(false);
    NextFrame();
    player::TurnWheel(5);
    NextFrame();
    GetMouseWheelSteps(true);
    player::SetFocus(true);
    player::TurnWheel(1);
    NextFrame();
    EXPECT_EQ(GetMouseWheelSteps(true), 1);
}

TEST_P(KeysAndMouse, TheMouseIsFoundInAScaledWindow) {
    SetWindowScale(1.5);
    player::MoveMouse(300, 150);
    player::TurnWheel(-2);
    NextFrame();
    POINT position;
    GetMousePosition(&position.x, &position.y);
    EXPECT_EQ(position, (POINT{200, 100}));
    SetMousePosition(33, 47);
    GetMousePosition(&position.x, &position.y);
    EXPECT_EQ(position, (POINT{33, 47}));
    EXPECT_EQ(GetMouseWheelSteps(false), -2);
    EXPECT_EQ(GetMouseWheelSteps(true), -2);
    EXPECT_EQ(GetMouseWheelSteps(true), 0);
}

TEST_F(InputTest, StartsOnDemandAndDoesWithoutWhatFails) {
    const struct {
        const char* function;
        int call, times;
        const char* log;
    } cases[] = {
        {"CoCreateInstance", 1, 1, "取得に失敗。DirectInput を使用しません。"},
        {"IDirectInput8W::Initialize", 1, 1, "初期化に失敗。DirectInput を使用しません。"},
        {"IDirectInput8W::CreateDevice", 1, 1, "マウスデバイスの取得に失敗しました"},
        {"IDirectInputDevice8W::Acquire", 1, 2, "初期化... キーボードデバイスの取得に失敗しました"},
        {"IDirectInputDevice8W::SetProperty", 1, 1, "キーボードのプロパティ設定に失敗しました"},
        {"IDirectInputDevice8W::SetEventNotification", 1, 1, "キーボードイベントのセットアップが失敗しました"},
        {"IDirectInputDevice8W::GetDeviceState", 1, 1, "入力関連の終了処理... 完了"},
    };
    for (const auto& c : cases) {
        StopInputSystem();
        win::testing::FailCall(c.function, c.call, c.times);
        EXPECT_EQ(IsKeyDown(key::a), 0);
        EXPECT_THAT(Log(), HasSubstr(c.log));
        for (const bool down : {true, false}) {
            player::SetKey(SDL_SCANCODE_A, down);
            player::SetMouseButton(SDL_BUTTON_LEFT, down);
            NextFrame();
            EXPECT_EQ(IsKeyDown(key::a), down) << c.function;
            EXPECT_EQ(GetMouseButtons(), down) << c.function;
        }
    }
}

TEST_F(InputTest, LogsClicksSoThatPressesAndReleasesAlternate) {
    using enum MouseEventKind;
    Send(win::WM_RBUTTONDOWN, 0, win::MAKELPARAM(10, 20));
    Send(win::WM_RBUTTONDOWN, 0, win::MAKELPARAM(-3, 40));
    Send(win::WM_MBUTTONUP, 0, win::MAKELPARAM(5, 6));
    const MouseLogs& logs = mouseLogs;
    EXPECT_THAT(logs.events, ElementsAre(MouseEvent{Press, 2, 10, 20}, MouseEvent{Release, 2, -100, -100, true},
                                         MouseEvent{Press, 2, -3, 40}, MouseEvent{Release, 4, 5, 6}));
    for (int i = 0; i < 70; ++i) Send(win::WM_LBUTTONDOWN);
    EXPECT_EQ(logs.events.size(), 64u);
    EXPECT_EQ(logs.presses.size(), 64u);
}

TEST_F(InputTest, FollowsFingers) {
    using ::testing::Field;
    const TouchStore& touch = touchStore;
    StoreTouchFrame(0, {{1, 10, 11}, {2, 20, 21}});
    StoreTouchFrame(1, {{3, 30, 31}, {1, 12, 13}});
    int x, y, id;
    EXPECT_EQ(GetTouchPoint(1, &x, &y, &id), 0);
    EXPECT_EQ(std::tuple(x, y, id), std::tuple(12, 13, 1));
    EXPECT_EQ(GetTouchPoint(2, &x, &y) & GetTouchPoint(-1, &x, &y), -1);
    EXPECT_EQ(touch.primary->id, 1);
    EXPECT_EQ(touch.newPoints.size(), 3u);
    EXPECT_THAT(touch.liftedPoints, ElementsAre(Field(&TouchPoint::id, 2)));

    StoreTouchFrame(2, std::vector<TouchPoint>(20));
    EXPECT_EQ(GetTouchPointCount(), 16);
    for (int i = 0; i < 130; ++i) StoreTouchFrame(3, {});
    EXPECT_EQ(touch.frames.size(), 120u);
    EXPECT_FALSE(touch.primary);

    const Uint32 window = SDL_GetWindowID(win::testing::NativeWindow(GetMainWindowHandle()));
    for (const Uint32 type : {SDL_FINGERDOWN, SDL_FINGERUP}) {
        SDL_Event event = {.tfinger = {.type = type, .fingerId = 7, .x = 0.25f, .y = 0.5f, .windowID = window}};
        SDL_PushEvent(&event);
        NextFrame();
        EXPECT_EQ(GetTouchPoint(0, &x, &y, &id), type == SDL_FINGERDOWN ? 0 : -1);
        EXPECT_EQ(std::tuple(x, y, id), std::tuple(160, 240, 7));
    }
}

// Whether it came true within ten seconds of frames.
template <class Condition>
bool Eventually(Condition condition) {
    for (int frame = 0; frame < 1000; ++frame) {
        PumpWindowMessages();
        if (condition()) return true;
        WinApi().Sleep(1);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

TEST_F(LibraryTest, HearsARealKeyboardAndMouse) {
    const VirtualScreen screen;
    ASSERT_TRUE(screen);
    SetMainWindowCaption(folder.filename().c_str());
    SetUseDirectInput(true);
    SetRunInBackgroundFlag(true);
    ASSERT_EQ(InitializeLibrary(), 0);
    const auto act = [](const std::string& what) { EXPECT_EQ(std::system(("xdotool " + what).c_str()), 0) << what; };
    act("search --sync --name " + folder.filename().string() + " windowfocus --sync");
    const RECT client = GetClientArea().onScreen;
    act("mousemove " + std::to_string(client.left + 120) + " " + std::to_string(client.top + 90));
    ASSERT_TRUE(Eventually([] { return IsWindowActive() && SDL_GetKeyboardFocus(); }));
    POINT position;
    GetMousePosition(&position.x, &position.y);
    EXPECT_EQ(position, (POINT{120, 90}));

    act("keydown Up mousedown 1");
    EXPECT_TRUE(
        Eventually([] { return GetJoypadButtonBits(inputWithKeyboard) == padBit::up && GetMouseButtons() == 1; }));
    act("keyup Up mouseup 1 click 4");
    EXPECT_TRUE(Eventually([] { return KeysDown().empty() && !GetMouseButtons() && GetMouseWheelSteps(false) == 1; }));
    act("key z");
    EXPECT_TRUE(Eventually([] { return IsKeyDown(key::z); }));

    const int field = CreateKeyInputHandle(20);
    ActivateKeyInputHandle(field);
    act("key A n n x BackSpace a Return");
    EXPECT_TRUE(Eventually([&] { return GetKeyInputStatus(field) == keyInputStatus::finished; }));
    std::string text;
    CopyKeyInputText(text, field);
    EXPECT_EQ(text, "Anna");
    TerminateLibrary();
}

}  // namespace
