#pragma once

#include <SDL_scancode.h>

#include "CommandLine.h"
#include "GameData.h"
#include "GameTest.h"
#include "Script.h"

// The whole program, run frame by frame on the set clock, with keys pressed as a player would.
class ProgramTest : public GameTest {
protected:
    // The game has two maps of 20 x 15 tiles, of grass and of sand, a hero, and a common event 0 that puts the hero on
    // the first map at (5, 5) and sets V(startedVariable).
    ProgramTest();
    void TearDown() override;

    static constexpr int startedVariable = 999;
    GameData game;

    // A common event that runs once, as the main event, when the game has begun.
    void AddOpening(const script::Script& script);
    void AddEvent(int map, int x, int y, StartType start, const script::Script& script);

    void WriteGame();
    // Of what has been written into the folder. Errors are kept, as in every GameTest, unless the box is asked for.
    enum class Errors { Kept, InTheBox };
    bool Start(const CommandLine& commandLine = {}, Errors errors = Errors::Kept);
    void WriteAndStart() {
        WriteGame();
        ASSERT_TRUE(Start());
    }

    static bool Frames(int count);  // false when the program is to end
    static testing::AssertionResult FramesUntil(const std::function<bool()>& condition) {
        return GameTest::FramesUntil(condition, [] { return Frames(1); });
    }
    static void SetKey(SDL_Scancode key, bool down);
    static bool Hold(SDL_Scancode key, int frames);  // and then a frame without it
    static bool Press(SDL_Scancode key) { return Hold(key, 1); }
};
