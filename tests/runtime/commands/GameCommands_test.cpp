/*
 * Runs scripts that save, load, take screenshots and leave the scene, without the whole program
 * around them. A Load line only makes a request and a Save line an order, so the tests themselves
 * call ServeLoadRequest and WritePendingSaves where the program would.
 */
#include "GameFolder.h"
#include "Game_ScreenState.h"
#include "RunState.h"
#include "SaveGame.h"
#include "ScriptTest.h"

using namespace script;

namespace {

using GameCommands = ScriptTest;

TEST_F(GameCommands, ALoadedGameGoesOnBehindTheLineThatSavedIt) {
    OpenScreen();
    const Script check = {line::CheckSave{V(1), 7}, Note("\\v[1]")};
    // The notes are saved too. The save holds "0f0", and behind it come "1" for the check and "
    // 507" for V(0), Sys(24) and Sys(25). After the load the same lines run again with Sys(24) at
    // 1, which gives " 517" and skips the second load.
    Play({check, line::Load{7}, Note("f\\sys[24]"), Set(V(0), 5), line::Save{7}, check,
          Note(" \\v[0]\\sys[24]\\sys[25]"),
          If(Sys(24), Is::Equal, 0, {Set(V(0), 6), Wait(1), line::Load{0, "Save/SaveData0\\sys[25].sav"}, Note("x")})});
    EXPECT_FALSE(ServeLoadRequest());
    Step();
    EXPECT_EQ(Notes(), "0f01 507");
    // The check already counts the ordered save, but the load needs the file.
    WritePendingSaves();
    Step();
    EXPECT_TRUE(ServeLoadRequest());
    Step();
    EXPECT_EQ(Notes(), "0f01 517");
}

TEST_F(GameCommands, ARefusedLoadLeavesTheNumberOfTheSaveInUse) {
    OpenScreen();
    Write("Save/SaveData08.sav", std::string("damaged"));
    Play({line::Save{7}, line::Load{8}});
    EXPECT_FALSE(ServeLoadRequest());
    EXPECT_TRUE(Reported("could not be read"));
    EXPECT_EQ(ReadVariable(Sys(25)), 7);
}

TEST_F(GameCommands, AParallelEventCannotLoad) {
    Game_Interpreter parallel;
    parallel.Start(Script{line::Load{0}, Note("a")}, {});
    RunInterpreter(parallel);
    EXPECT_TRUE(Reported("parallel"));
    EXPECT_FALSE(IsLoadRequested());
    EXPECT_EQ(Notes(), "a");
}

TEST_F(GameCommands, AScreenshotGoesIntoTheGameFolder) {
    OpenScreen(64, 48);
    Play(line::Screenshot{});
    EXPECT_EQ(ListGameFiles("ScreenShot_*.png").size(), 1u);
}

TEST_F(GameCommands, NothingRunsBehindTheEndOfTheScene) {
    screenState.sceneIndex = SceneIndex::Game;
    Play({line::ReturnToTitle{}, Note("x")});
    EXPECT_EQ(screenState.sceneIndex, SceneIndex::Title);
    EXPECT_EQ(ReadVariable(Sys(113)), 2);
    // The return to the title left this request, and nothing here serves it.
    runState.resetRequested = false;
    Play({line::EndGame{}, Note("x")});
    Step();
    EXPECT_EQ(screenState.sceneIndex, SceneIndex::Quit);
    EXPECT_EQ(Notes(), "");
}

}  // namespace
