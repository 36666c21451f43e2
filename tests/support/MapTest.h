#pragma once

#include <ostream>
#include <utility>

#include "GameFrame.h"
#include "GameTest.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "InputState.h"
#include "Movement.h"
#include "ScriptMap.h"
#include "TextMap.h"

inline void PrintTo(const Cell& cell, std::ostream* out) { *out << "(" << cell.x << ", " << cell.y << ")"; }

// Plays on maps that are drawn in text, without a screen: events run and characters move.
class MapTest : public GameTest {
protected:
    MapTest() {
        SetupMainInterpreter(mainInterpreter, true);
        screenState.sceneIndex = SceneIndex::Game;
    }

    // For the next row of a table. The game's settings stay.
    static void StartOver() {
        gameMap = {};
        gamePlayer = {};
        gameSystem = {};
        gameVariables = {};
        inputState = {};
        ResetInterpreter(mainInterpreter);
    }

    static void StepFrames(int frames = 1) {
        while (frames-- > 0) UpdateEventsAndMap();
    }

    // Runs it as the main event, for this map event or none, to its end. Gives the frames that this took.
    static int Play(const script::Script& commands, int eventId = -1) {
        constexpr int patience = 10'000;
        mainInterpreter.Start(commands, {gameMap.mapId, eventId});
        int frames = 0;
        for (; !mainInterpreter.IsIdle() && frames < patience; ++frames) StepFrames();
        EXPECT_LT(frames, patience) << "The script doesn't end";
        return frames;
    }

    // Each digit is a direction key that is pressed for a frame; then the player comes to rest.
    static void WalkByKeys(std::string_view directions) {
        for (const char digit : directions) {
            inputState.direction8 = inputState.direction4 = digit - '0';
            StepFrames();
            inputState.direction8 = inputState.direction4 = 0;
            EXPECT_TRUE(FramesUntil([] { return !gamePlayer.UpdateMovingFlag(); }, [] { return StepFrames(), true; }));
        }
    }

    static void PressConfirm() {
        inputState.confirm.pressed = true;
        StepFrames();
        inputState.confirm.pressed = false;
    }

    static Game_Event& Event(int id) { return gameMap.events.at(FindMapEventIndex(gameMap.mapData, id)); }
    static Cell At(const Game_Character& character) { return {character.x, character.y}; }
};
