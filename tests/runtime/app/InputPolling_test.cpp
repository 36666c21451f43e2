#include "InputPolling.h"

#include <complex>
#include <numbers>

#include "ChoiceWindow.h"
#include "Game_System.h"
#include "InputState.h"
#include "Player.h"
#include "ProgramTest.h"
#include "QzInput.h"
#include "ScriptMessage.h"

namespace {

using InputPollingTest = ProgramTest;

void Aim(player::Pad& pad, double degreesBelowRight, double reach) {
    const auto way = std::polar(reach * INT16_MAX, degreesBelowRight * std::numbers::pi / 180);
    pad.SetAxis(SDL_CONTROLLER_AXIS_LEFTX, static_cast<int>(way.real()));
    pad.SetAxis(SDL_CONTROLLER_AXIS_LEFTY, static_cast<int>(way.imag()));
}

TEST_F(InputPollingTest, TheLaterOfTwoDirectionsCounts) {
    WriteAndStart();
    const struct {
        SDL_Scancode key;
        bool down;
        int direction8, direction4, repeated;
    } steps[] = {
        {SDL_SCANCODE_LEFT, true, 4, 4, 4},  {SDL_SCANCODE_KP_8, true, 7, 8, 8},  {SDL_SCANCODE_Q, true, 7, 8, 0},
        {SDL_SCANCODE_RIGHT, true, 8, 8, 0}, {SDL_SCANCODE_LEFT, false, 9, 6, 6}, {SDL_SCANCODE_RIGHT, false, 8, 8, 8},
        {SDL_SCANCODE_KP_8, false, 0, 0, 0},
    };
    for (const auto& [key, down, direction8, direction4, repeated] : steps) {
        SetKey(key, down);
        ASSERT_TRUE(Frames(1));
        EXPECT_EQ(std::tuple(inputState.direction8, inputState.direction4, inputState.repeatedDirection),
                  std::tuple(direction8, direction4, repeated))
            << key << " " << down;
    }
}

TEST_F(InputPollingTest, AConfiguredKeyRepeatsWhileItIsHeld) {
    WriteAndStart();
    gameSystem.keyConfig.keyboardCodes = {100 + qz::key::a, INT_MIN, 356};
    gameSystem.keyRepeatDelay = 4;
    gameSystem.keyRepeatInterval = 2;
    SetKey(SDL_SCANCODE_A, true);
    std::string seen;
    while (seen.size() < 9 && Frames(1))
        seen += inputState.confirm.pressed ? 'P' : inputState.confirm.repeated ? 'r' : '-';
    EXPECT_EQ(seen, "P---r-r-r");

    SetKey(SDL_SCANCODE_A, false);
    SetKey(SDL_SCANCODE_Z, true);
    ASSERT_TRUE(Frames(1));
    EXPECT_FALSE(inputState.confirm.held);
}

TEST_F(InputPollingTest, AKeyThatGetsItsMeaningWhileItIsHeldWasNotPressedForThat) {
    WriteAndStart();
    SetKey(SDL_SCANCODE_A, true);
    ASSERT_TRUE(Frames(1));
    gameSystem.keyConfig.keyboardCodes[0] = 100 + qz::key::a;
    SetKey(SDL_SCANCODE_DOWN, true);
    ASSERT_TRUE(Frames(1));
    EXPECT_TRUE(inputState.confirm.held);
    EXPECT_FALSE(inputState.confirm.pressed || inputState.confirm.repeated);
    SetKey(SDL_SCANCODE_A, false);
    ASSERT_TRUE(Frames(1));
    SetKey(SDL_SCANCODE_A, true);
    ASSERT_TRUE(Frames(1));
    EXPECT_TRUE(inputState.confirm.pressed);
}

TEST_F(InputPollingTest, TheGameChoosesWhetherStickAndHatGiveDirections) {
    WriteAndStart();
    player::Pad pad(player::Pad::controller);
    ASSERT_TRUE(Frames(3));
    pad.SetAxis(SDL_CONTROLLER_AXIS_LEFTX, -8000);
    pad.SetButton(SDL_CONTROLLER_BUTTON_DPAD_UP, true);
    pad.SetButton(SDL_CONTROLLER_BUTTON_B, true);
    for (const auto& [stick, hat, direction] :
         {std::tuple(true, true, 7), {true, false, 4}, {false, true, 8}, {false, false, 0}}) {
        gameSystem.leftStickGivesDirections = stick;
        gameSystem.hatGivesDirections = hat;
        ASSERT_TRUE(Frames(2));
        EXPECT_EQ(inputState.direction8, direction);
    }
    EXPECT_TRUE(inputState.cancel.held);
}

TEST_F(InputPollingTest, AStickPointsWhereItsAngleDoes) {
    WriteAndStart();
    player::Pad pad(player::Pad::controller);
    ASSERT_TRUE(Frames(3));
    const struct {
        double degreesBelowRight, reach;
        int direction8, direction4;
    } cases[] = {{0, 0.14, 0, 0}, {0, 1, 6, 6},  {21, 1, 6, 6},    {24, 0.3, 3, 6}, {43, 1, 3, 6}, {47, 1, 3, 2},
                 {66, 1, 3, 2},   {69, 1, 2, 2}, {190, 0.2, 4, 4}, {240, 1, 7, 8},  {280, 1, 8, 8}};
    for (const auto& [degrees, reach, direction8, direction4] : cases) {
        Aim(pad, degrees, reach);
        ASSERT_TRUE(Frames(2));
        EXPECT_EQ(std::pair(inputState.direction8, inputState.direction4), std::pair(direction8, direction4))
            << degrees;
    }
}

TEST_F(InputPollingTest, AThumbThatRollsOverADiagonalMovesAChoiceOnce) {
    AddOpening(script::Choice({"Bread", "Cheese", "Wine", "Nothing"}, {}));
    WriteAndStart();
    player::Pad pad(player::Pad::controller);
    ASSERT_TRUE(FramesUntil([] { return choiceWindow.open; }) && Frames(9));
    const auto key = [](SDL_Scancode place, bool down) { return [=] { SetKey(place, down); }; };
    const auto button = [&](int which, bool down) { return [&pad, which, down] { pad.SetButton(which, down); }; };
    const auto stick = [&](double degrees, double reach) {
        return [&pad, degrees, reach] { Aim(pad, degrees, reach); };
    };
    const std::vector<std::function<void()>> rolls[] = {
        {key(SDL_SCANCODE_KP_2, true), key(SDL_SCANCODE_KP_6, true), key(SDL_SCANCODE_KP_6, false),
         key(SDL_SCANCODE_KP_2, false)},
        {button(SDL_CONTROLLER_BUTTON_DPAD_DOWN, true), button(SDL_CONTROLLER_BUTTON_DPAD_LEFT, true),
         button(SDL_CONTROLLER_BUTTON_DPAD_LEFT, false), button(SDL_CONTROLLER_BUTTON_DPAD_DOWN, false)},
        {stick(47, 1), stick(43, 1), stick(47, 1), stick(0, 0)},
    };
    for (const auto& roll : rolls) {
        const int before = choiceWindow.cursorIndex;
        for (const auto& step : roll) {
            step();
            ASSERT_TRUE(Frames(2));
            EXPECT_EQ(choiceWindow.cursorIndex, before + 1)
                << "roll " << &roll - rolls << ", step " << &step - &roll[0];
        }
    }
}

TEST_F(InputPollingTest, AChoiceThatThePlayerWalksIntoTakesTheKeyForOneThatWasJustPressed) {
    AddEvent(0, 5, 7, StartType::PlayerTouch, script::Choice({"Go in", "Stay"}, {}));
    WriteAndStart();
    SetKey(SDL_SCANCODE_DOWN, true);
    ASSERT_TRUE(FramesUntil([] { return choiceWindow.open && choiceWindow.openingDelay == 0; }));
    ASSERT_TRUE(Frames(gameSystem.keyRepeatDelay));
    EXPECT_EQ(choiceWindow.cursorIndex, 0);
    ASSERT_TRUE(Frames(1));
    EXPECT_EQ(choiceWindow.cursorIndex, 1);
}

}  // namespace
