/*
 * Sets the input state by hand, runs script lines that read keys or wait for them, and compares
 * the codes they store. One Step stands for a frame, so a press lasts as long as the test leaves
 * it in inputState.
 */
#include "Game_System.h"
#include "InputState.h"
#include "ScriptTest.h"

using namespace script;

namespace {

using InputCommands = ScriptTest;

TEST_F(InputCommands, TellWhatIsHeldAmongTheKeysThatCount) {
    inputState = {.direction8 = 9,
                  .direction4 = 6,
                  .cancel = {.held = true},
                  .sub = {.held = true},
                  .mouseButtons = 6,
                  .wheel = -2,
                  .keysHeld = 0b10100,
                  .padHeld = 1 << 14};
    // Cancel goes before sub, and sub before a direction, but a key counts only if the line asks
    // for it. Among the keyboard's bits 2 and 4 the lower one answers with 100 + 2, unless the
    // line asks for 104 alone.
    const std::pair<Script, int> cases[] = {
        {line::KeyInput{.target = V(0), .directions = 8, .confirm = 1, .cancel = 1, .sub = 1}, cancelKey},
        {line::KeyInput{.target = V(0), .sub = 1}, subKey},
        {line::KeyInput{.target = V(0), .directions = 8, .confirm = 1}, 9},
        {line::KeyInput{.target = V(0), .directions = 4}, 6},
        {line::KeyInput{.target = V(0), .confirm = 1}, 0},
        {line::DeviceInput{.target = V(0), .device = 0}, 102},
        {line::DeviceInput{.target = V(0), .device = 0, .only = 104}, 104},
        {line::DeviceInput{.target = V(0), .device = 0, .only = INT32_MIN}, 0},
        {line::DeviceInput{.target = V(0), .device = 1}, 315},
        {line::DeviceInput{.target = V(0), .device = 2}, 21},
        {line::DeviceInput{.target = V(0), .device = 3}, -2},
    };
    for (const auto& [script, code] : cases) {
        Play(script);
        EXPECT_EQ(ReadVariable(V(0)), code);
    }
}

TEST_F(InputCommands, OnePressAnswersOneWait) {
    const auto frame = [](const Game_InputState& input) {
        inputState = input;
        Step();
        return Notes();
    };
    constexpr Button pressed{true, true, true}, repeated{true, false, true};
    inputState.confirm = pressed;
    Play(Loop({WaitForKey(V(0)), Note("\\v[0]")}));
    // A press that is already there when the script starts doesn't answer its first wait.
    EXPECT_EQ(Notes(), "");
    EXPECT_EQ(frame({.confirm = pressed}), "10");
    EXPECT_EQ(frame({.confirm = repeated}), "");
    gameSystem.confirmRepeats = 1;
    // The wait itself must survive saving and loading, as must the new setting for repeats.
    mainInterpreter = ThroughASave(mainInterpreter);
    EXPECT_EQ(frame({.confirm = repeated}), "10");
    EXPECT_EQ(frame({.direction4 = 2}), "");
    EXPECT_EQ(frame({.direction4 = 2, .repeatedDirection = 2}), "2");
}

TEST_F(InputCommands, AllowKeysLeavesWhatItIsNotToldAbout) {
    // A -1 keeps the earlier value: up and left stay 0 and right stays 1, while down and confirm
    // are changed.
    Play({line::AllowKeys{0, 0, 0, 1, 1}, line::AllowKeys{-1, 1, -1, -1, 0}});
    const auto [up, down, left, right, confirm] = inputState.allowed;
    EXPECT_THAT((std::array{up, down, left, right, confirm}), testing::ElementsAre(false, true, false, true, false));
}

}  // namespace
