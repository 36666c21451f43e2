#include "GameFrame.h"

#include <gmock/gmock.h>

#include "GameReset.h"
#include "GameWindow.h"
#include "Game_Interpreter.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "InputState.h"
#include "PictureInfo.h"
#include "Program.h"
#include "ProgramTest.h"
#include "QzGraphics.h"
#include "SaveGame.h"
#include "ScreenFilter.h"
#include "ScreenTone.h"
#include "ScriptFlow.h"
#include "ScriptMap.h"
#include "ScriptMessage.h"
#include "ScriptPicture.h"
#include "ScriptScreen.h"
#include "ScriptVariable.h"
#include "Transition.h"

namespace {

using namespace script;

// Screen effects and transitions in the frames of the whole program.
class GameFrameTest : public ProgramTest {
protected:
    GameFrameTest() {
        game.basic.screenWidth = 256;
        game.basic.screenHeight = 192;
        WritePicture("Data/Rule.png", PaintPicture(256, 192, [](int x, int) { return 0xFF000000 | x * 0x010101; }));
        game.AddSystemRow(systemType::transitions, {"Rule.png"});
    }
    static int Green() { return TakePicture({0, 0, 1, 1}).At(0, 0) >> 8 & 255; }
};

TEST_F(GameFrameTest, AFilteredScreenFadesThroughBlackFromWhereItWas) {
    constexpr int length = 8;
    AddOpening({line::ColorFilter{.layer = 1, .brightness = -40}, line::SetTransition{-1, length}, Wait(10),
                Transfer(1, 5, 5, 0, 2)});
    WriteAndStart();
    int before = 0;
    ASSERT_TRUE(FramesUntil([&] {
        if (gameMap.mapId != 1) before = Green();
        return gameMap.mapId == 1;
    }));
    for (int left = length - 2; left >= 0; --left) {
        EXPECT_NEAR(Green(), before * left / length, 2) << left;
        ASSERT_TRUE(Frames(1));
    }
}

TEST_F(GameFrameTest, ANewMapFadesInFromTheFirstFrameOn) {
    AddOpening({Tone(-255, -255, -255, 0), Transfer(1, 3, 3), Tone(0, 0, 0, 10)});
    WriteAndStart();
    ASSERT_TRUE(FramesUntil([] { return gameMap.mapId == 1; }));
    for (int frame = 0, before = 0; frame < 12; ++frame) {
        EXPECT_NEAR(Green(), before, 20) << frame;
        before = Green();
        ASSERT_TRUE(Frames(1));
    }
    EXPECT_GT(Green(), 100);
}

TEST_F(GameFrameTest, ANewMapStaysDarkAfterAFadeToBlack) {
    for (const int frameRate : {60, 30, 20}) {
        game.basic.frameRate = frameRate;
        game.commonEvents.resize(1);
        AddOpening({Tone(-255, -255, -255, 12, true), Transfer(1, 3, 3), Wait(9)});
        WriteAndStart();
        ASSERT_TRUE(FramesUntil([] { return gameMap.mapId == 1; }));
        EXPECT_EQ(Green(), 0) << frameRate;
        EndProgram();
    }
}

TEST_F(GameFrameTest, NoLightFlashesUpBetweenTwoCaves) {
    const Script dark = Tone(-150, -150, -150, 0), light = Tone(0, 0, 0, 0);
    AddOpening({dark, Wait(5), light, Transfer(1, 3, 3), dark, Wait(5), light, Transfer(0, 3, 3)});
    AddEvent(0, 9, 9, StartType::Parallel, {If(V(0), Is::Equal, 1, dark), Wait(99)});
    AddEvent(1, 9, 9, StartType::Parallel, {Set(V(0), 1), Wait(99)});
    WriteAndStart();
    ASSERT_TRUE(Frames(6));
    for (int frame = 0; frame < 12; ++frame) {
        EXPECT_LT(Green(), 100) << frame << " on map " << gameMap.mapId;
        ASSERT_TRUE(Frames(1));
    }
    EXPECT_EQ(gameMap.mapId, 0);
}

// Also in the first frame of a game that the page has saved.
TEST_F(GameFrameTest, WhatANewMapsPageArrangesIsSeenFromTheFirstFrameOn) {
    const std::pair<const char*, Script> cases[] = {
        {"the light", Tone(-150, -150, -150, 0)},
        {"the view", line::Scroll{80, 40, Game_Map::scrollAtOnce}},
        {"the zoom", Effect(MapEffectKind::Zoom, 128, 96, 150)},
        {"who is there", Set(V(1), 1)},
        {"who has gone", line::EraseEvent{0, 0}},
    };
    for (int x = 0; x < 20; x += 3) game.maps[1].Tile(0, x, x % 5) = 0;
    for (const auto& [what, arranges] : cases) {
        game.commonEvents.resize(1);
        game.maps[1].events.clear();
        AddEvent(1, 5, 2, StartType::ActionKey, {});
        game.maps[1].events[0].pages[0].conditions = {{V(1), Comparison::Equal, 0}};
        AddEvent(1, 1, 1, StartType::Parallel, {arranges, line::Save{1}, Wait(999)});
        AddOpening({Wait(2), Transfer(1, 3, 3)});
        WriteAndStart();
        ASSERT_TRUE(FramesUntil([] { return gameMap.mapId == 1; }));
        const TestPicture first = TakePicture();
        ASSERT_TRUE(Frames(4));
        const TestPicture arranged = TakePicture();
        EXPECT_TRUE(first == arranged) << what;
        RequestLoad(SaveSlotName(1));
        ASSERT_TRUE(Frames(1));
        EXPECT_TRUE(TakePicture() == arranged) << what << ", after a load";
        EndProgram();
    }
}

TEST_F(GameFrameTest, AKeptScreenIsThePresentOneAndIsNotTintedOrFilteredAgain) {
    AddOpening({Tone(-60, -30, 40, 0), line::ColorFilter{.hue = 90}, line::ColorFilter{.layer = 1, .brightness = -40},
                line::BlurFilter{1, 2}, ShowShape(1, "<SQUARE>", 40, 30, {.x = 50, .y = 50}), Message(" ")});
    WriteAndStart();
    ASSERT_TRUE(Frames(6) && screenState.windows.windowBusy);
    const TestPicture before = TakePicture();
    const int green = Green();

    StartTransition();
    ASSERT_TRUE(Frames(2));
    EXPECT_NEAR(Green(), green, 1);
    EndTransition();
    ASSERT_TRUE(Frames(1));
    FreezeScreen();
    ASSERT_TRUE(Frames(1));
    EXPECT_TRUE(TakePicture() == before);
    RemoveScreenFilters();
    ASSERT_TRUE(Frames(1));
    EXPECT_EQ(Green(), green);

    StartScreenTone({-255, -255, -255}, 0);
    ASSERT_TRUE(Frames(2));
    EXPECT_EQ(Green(), 0);
}

TEST_F(GameFrameTest, ALoadedGameHasTheMaskThatItWasSavedWith) {
    WritePicture("Data/Hole.png", PaintPicture(16, 8, [](int, int) { return 0xFF000000; }));
    AddOpening({ShowShape(1, "<SQUARE>", 256, 192, {}), Effect(1, PictureEffectKind::MaskOn),
                Effect(MaskEffectKind::ProtectAll), Effect(MaskEffectKind::PutImage, "Hole.png", 50, 60)});
    WriteAndStart();
    ASSERT_TRUE(Frames(4) && SaveGame("Now.sav"));
    const TestPicture saved = TakePicture();
    ASSERT_TRUE(StartNewGame() && LoadGame("Now.sav") && Frames(1));
    EXPECT_TRUE(TakePicture() == saved);
}

TEST_F(GameFrameTest, TransitionsEndOnTheSamePictureWhateverComesBetween) {
    AddOpening({line::SetTransition{0, 4, true}, Tone(-60, 0, 40, 6), line::ColorFilter{.hue = 90, .frames = 6},
                Wait(2), Transfer(1, 5, 5, 0, 2), line::Transition{true}, ChangeOver({Flash(255, 0, 0, 3), Wait(4)})});
    WriteAndStart();
    const auto play = [](const bool& moment, void (*disturb)()) {
        EXPECT_TRUE(StartNewGame() && FramesUntil([&] { return moment; }));
        disturb();
        EXPECT_TRUE(Frames(1) &&
                    FramesUntil([] { return mainInterpreter.IsIdle() && !screenState.transition.active; }));
        SetFrameSkip(0);
        EXPECT_TRUE(Frames(5) && DrawGameFrame());
        return std::pair(TakePicture(), qz::GetGraphHandleCount());
    };
    const std::pair<const char*, void (*)()> disturbances[] = {
        {"frames are skipped", [] { SetFrameSkip(2); }},
        {"the mode changes", ToggleFullScreen},
        {"a save is loaded", [] { SaveGame("Now.sav"), RequestLoad("Now.sav"); }},
        {"the data are read again", ReloadGameData},
    };
    const auto undisturbed = play(screenState.transition.fadesToBlack, [] {});
    for (const auto& [name, disturb] : disturbances) {
        for (const bool prepared : {false, true}) {
            SCOPED_TRACE(name + std::string(prepared ? " before the start" : " on the way to black"));
            const auto [picture, graphs] =
                play(prepared ? screenState.transition.prepared : screenState.transition.fadesToBlack, disturb);
            EXPECT_TRUE(picture == undisturbed.first);
            EXPECT_EQ(graphs, undisturbed.second);
        }
    }
}

TEST_F(GameFrameTest, NoWindowIsAnsweredUnseenOnTheWayToBlack) {
    const std::pair<const char*, Script> questions[] = {{"message", Message("Halt!\\!")},
                                                        {"choice", Choice({"Yes", "No"}, {}, {.cancel = 1})}};
    for (const auto& [name, question] : questions) {
        SCOPED_TRACE(name);
        game.commonEvents.resize(1);
        AddOpening({line::SetTransition{-1, 30}, Wait(5), Transfer(1, 5, 5, 0, 2), question, Set(V(1), 1), Wait(999)});
        WriteAndStart();
        ASSERT_TRUE(FramesUntil([] { return screenState.transition.fadesToBlack; }));
        while (screenState.transition.counter > 4) ASSERT_TRUE(Press(SDL_SCANCODE_Z) && Press(SDL_SCANCODE_X));
        EXPECT_TRUE(Frames(10) && screenState.windows.windowBusy);
        EXPECT_EQ(ReadVariable(V(1)), 0);
        ASSERT_TRUE(Press(SDL_SCANCODE_Z) && Frames(5) && Press(SDL_SCANCODE_Z) && Frames(2));
        EXPECT_EQ(ReadVariable(V(1)), 1);
        EndProgram();
    }
}

TEST_F(GameFrameTest, APreparedTransitionEndsWithTheScriptThatWasToStartIt) {
    const Script endless = Loop(Set(V(9), 1)), abort = {Wait(10), line::AbortMainEvent{}};
    const Script prepare = {Wait(5), line::PrepareTransition{}}, start = {line::Transition{}, Wait(999)};
    const auto page = [](const Script& script) {
        return EventPage{.startType = StartType::Parallel, .commands = script};
    };
    const struct {
        const char* name;
        Script opening, parallel;
        bool startsAfterwards;
        Script next = {};  // a main event of the same map
    } cases[] = {
        {"the main event is aborted", {prepare, Wait(999)}, abort, false},
        {"it is ended for too many commands", {prepare, Wait(5), endless}, {}, false},
        {"the page is replaced", Wait(1), {prepare, Set(V(1), 1), Wait(999)}, false},
        {"the event is erased", Wait(1), {prepare, line::EraseEvent{thisEventId, 0}, Wait(999)}, false},
        {"it has come to its end", prepare, {Wait(40), start}, true},
        {"another event goes on", {prepare, Wait(999)}, {abort, Set(V(2), 1), Wait(999)}, true, {Wait(20), start}},
        {"another event talks", {prepare, Wait(999)}, {abort, Set(V(2), 1), Wait(999)}, false, Message("Lost!")},
        {"another event has been talking", Message("Wait!"), {prepare, Set(V(1), 1), Wait(999)}, false},
        {"another event asks", {prepare, Wait(999)}, {abort, Set(V(2), 1), Wait(999)}, false, WaitForKey(V(3))},
        {"who aborts it goes on", {prepare, Wait(999)}, {abort, Wait(1), start}, true},
        {"who aborts it has prepared anew",
         {prepare, Wait(999)},
         {Wait(9), line::PrepareTransition{}, abort, Wait(20), start},
         true},
    };
    for (const auto& [name, opening, parallel, startsAfterwards, next] : cases) {
        SCOPED_TRACE(name);
        game.commonEvents.resize(1);
        AddOpening(opening);
        MapEventData event{.id = 0, .x = 1, .y = 1, .pages = {page(parallel), page(Wait(1))}};
        event.pages[1].conditions = {{V(1), Comparison::Equal, 1}};
        MapEventData other{.id = 1, .x = 1, .y = 2, .pages = {{.startType = StartType::Autorun, .commands = next}}};
        other.pages[0].conditions = {{V(2), Comparison::Equal, 1}};
        game.maps[0].events = {event, other};
        WriteAndStart();
        ASSERT_TRUE(FramesUntil([] { return screenState.transition.prepared; }));
        ASSERT_TRUE(FramesUntil([] { return !screenState.transition.prepared; }));
        EXPECT_EQ(screenState.transition.active, startsAfterwards);
        TakeErrors();
        EndProgram();
    }
}

TEST_F(GameFrameTest, PicturesOfTextTakeTheSameCourseHoweverFewFramesAreDrawn) {
    AddOpening(
        {Wait(5), ShowText(1, "One\\.\\.two\\sp[10]three"), ShowText(2, "One\\.two", {.opacity = 0}), Wait(999)});
    WriteAndStart();
    const auto course = [](int frameSkip, int framesBefore = 0) {
        EXPECT_TRUE(StartNewGame() && Frames(framesBefore));
        SetFrameSkip(frameSkip);
        EXPECT_TRUE(FramesUntil([] { return GetPictureInfo(1, 9) == 1; }));
        std::string shown;
        for (int frame = 0; frame < 80; ++frame) {
            for (const int picture : {1, 2}) shown += std::to_string(GetPictureInfo(picture, 10));
            EXPECT_TRUE(Frames(1));
        }
        SetFrameSkip(0);
        return shown;
    };
    const std::string whole = course(0);
    EXPECT_THAT(whole, testing::AllOf(testing::StartsWith("0"), testing::EndsWith("11")));
    for (const int frameSkip : {1, 2}) {
        for (int framesBefore = 0; framesBefore < 3; ++framesBefore) EXPECT_EQ(course(frameSkip, framesBefore), whole);
    }
}

TEST_F(GameFrameTest, DataThatAreReadAgainLeaveNothingOfAnEventThatIsGone) {
    AddOpening({line::FreezeScreen{true}, line::AllowKeys{}, line::PrepareTransition{}, Wait(999)});
    WriteAndStart();
    ASSERT_TRUE(FramesUntil([] { return screenState.transition.prepared; }));
    ReloadGameData();
    EXPECT_FALSE(screenState.transition.prepared || screenState.transition.frozen);
    EXPECT_TRUE(inputState.allowed.up && inputState.allowed.confirm);
}

using EventOrderTest = ProgramTest;

// A parallel event says something, does something and says more. The right key is held all the while.
TEST_F(EventOrderTest, ThePlayerStandsFromAParallelEventsFirstWindowToItsLast) {
    constexpr int talks = 0, chosen = 1;
    const Script talk = If(V(talks), Is::Equal, 1,
                           {Message("One"), Set(V(chosen), 1), Message("Two"), Set(V(chosen), 2),
                            Choice({"This", "That"}, {Case(0, Set(V(chosen), 3))}), Set(V(talks), 2),
                            Choice({"This", "That"}, {}), Message("Three"), Set(V(talks), 3)});
    for (const bool byPage : {false, true}) {
        if (byPage) {
            game.commonEvents.pop_back();
            AddEvent(0, 0, 0, StartType::Parallel, talk);
        } else {
            game.commonEvents.push_back({"Talk", CommonEventTrigger::AlwaysParallel, {}, talk});
        }
        WriteAndStart();
        ASSERT_TRUE(Frames(5));
        WriteVariable(V(talks), 1);
        SetKey(SDL_SCANCODE_RIGHT, true);
        ASSERT_TRUE(Frames(12));
        const int x = gamePlayer.x;
        while (ReadVariable(V(talks)) < 3) {
            EXPECT_EQ(gamePlayer.x, x) << ReadVariable(V(chosen)) << (byPage ? " by a page" : "");
            if (gamePlayer.x != x) break;
            ASSERT_TRUE(Press(SDL_SCANCODE_RETURN));
        }
        ASSERT_TRUE(Frames(3));
        EXPECT_GT(gamePlayer.x, x);
        SetKey(SDL_SCANCODE_RIGHT, false);
        EndProgram();
    }
}

TEST_F(EventOrderTest, APageMayLeadOnAtOnceAndNoteThatItHas) {
    constexpr int visited = 0, scenes = 1;
    AddEvent(1, 1, 1, StartType::Parallel, {If(V(visited), Is::Equal, 0, {Transfer(0, 3, 3), Set(V(visited), 1)})});
    AddEvent(0, 1, 1, StartType::Parallel, {Wait(9), Add(V(scenes), 1), Transfer(1, 3, 3)});
    AddOpening({Transfer(1, 3, 3)});
    WriteAndStart();
    ASSERT_TRUE(Frames(100));
    EXPECT_EQ(ReadVariable(V(scenes)), 1);
    EXPECT_EQ(gameMap.mapId, 1);
}

TEST_F(EventOrderTest, NoBackdropOfAWindowStandsInTheNextScene) {
    const Script square = ShowShape(1, "<SQUARE>", 9, 9, {});
    const Script backdrop = If(Sys(12), Is::Equal, 1, square, If(Sys(20), Is::Equal, 0, square, ErasePictures(1)));
    const auto isShown = [] { return GetPictureInfo(1, 9) == 1; };
    for (const Script& window : {Script(Message("Go on!")), Choice({"Go on"}, {})}) {
        game.commonEvents.resize(1);
        AddOpening({window, Transfer(1, 3, 3)});
        game.commonEvents.push_back({"Backdrop", CommonEventTrigger::AlwaysParallel, {}, backdrop});
        WriteAndStart();
        ASSERT_TRUE(FramesUntil(isShown) && Frames(20));
        SetKey(SDL_SCANCODE_RETURN, true);
        ASSERT_TRUE(FramesUntil([] { return gameMap.mapId == 1; }));
        EXPECT_FALSE(isShown());
        SetKey(SDL_SCANCODE_RETURN, false);
        EndProgram();
    }
}

TEST_F(EventOrderTest, ThePressThatLoadsAGameIsNoneForThatGame) {
    constexpr int saves = 0, blows = 1, hasSave = 2, key = 3;
    const Script wait = line::KeyInput{.target = V(key), .wait = 1, .confirm = 1};
    game.commonEvents.push_back({"Sword", CommonEventTrigger::AlwaysParallel, {}, Script{wait, Add(V(blows), 1)}});
    AddEvent(0, 5, 6, StartType::ActionKey, {Add(V(saves), 1), Wait(3), line::Save{1}});
    AddOpening({line::CheckSave{V(hasSave), 1}, If(V(hasSave), Is::Equal, 1, {wait, line::Load{1}})});
    WriteAndStart();
    ASSERT_TRUE(Frames(5) && Hold(SDL_SCANCODE_DOWN, 20) && Press(SDL_SCANCODE_RETURN) && Frames(9));
    ASSERT_TRUE(StartNewGame() && Frames(5));
    ASSERT_TRUE(Press(SDL_SCANCODE_RETURN) && Frames(9));
    EXPECT_EQ(ReadVariable(V(saves)), 1);
    EXPECT_EQ(ReadVariable(V(blows)), 1);
}

TEST_F(EventOrderTest, ParallelEventsRunInTheFrameOfARefusedLoad) {
    constexpr int clock = 0, elapsed = 1;
    game.commonEvents.push_back({"Clock", CommonEventTrigger::AlwaysParallel, {}, Add(V(clock), 1)});
    AddOpening({Wait(3), Set(V(clock), 0), line::Load{1}, Set(V(elapsed), V(clock)), Wait(999)});
    Write("Save/SaveData01.sav", std::string("damaged"));
    WriteAndStart();
    ASSERT_TRUE(Frames(9));
    EXPECT_EQ(ReadVariable(V(elapsed)), 1);
    EXPECT_EQ(TakeErrors().size(), 1U);
}

TEST_F(EventOrderTest, ALoadedGameKnowsNothingOfTheMessageThatAskedForIt) {
    constexpr int backdrops = 0, faces = 1;
    const Script hud{If(Sys(12), Is::Equal, 1, Add(V(backdrops), 1)),
                     If(Sys(20), Is::GreaterOrEqual, 0, Add(V(faces), 1))};
    game.commonEvents.push_back({"HUD", CommonEventTrigger::AlwaysParallel, {}, hud});
    AddOpening({line::Save{1}, If(Sys(24), Is::Equal, 0, {Message("Load?"), Choice({"Yes"}, Case(0, line::Load{1}))})});
    WriteAndStart();
    ASSERT_TRUE(FramesUntil([] { return ReadVariable(V(faces)) > 0; }));
    ASSERT_TRUE(FramesUntil([] { return Press(SDL_SCANCODE_RETURN) && ReadVariable(Sys(24)) == 1; }));
    EXPECT_EQ(ReadVariable(V(backdrops)), 0);
    EXPECT_EQ(ReadVariable(V(faces)), 0);
}

}  // namespace
