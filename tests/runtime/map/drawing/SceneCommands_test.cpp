/*
 * Runs script commands through an interpreter and checks what they leave in the map, the screen
 * state and the drawn picture. A helper plays the frames a script waits for and returns their
 * number, so the waiting of a command can be tested as well as its effect.
 */
#include "Game_Interpreter.h"
#include "SceneTest.h"
#include "ScriptScreen.h"
#include "Transition.h"

namespace {

using namespace script;
using testing::ElementsAre;

class SceneCommandsTest : public SceneTest {
protected:
    // The frames that it took.
    static int Run(const Script& script) {
        Game_Interpreter interpreter;
        interpreter.Start(script, {});
        int frames = 0;
        for (RunInterpreter(interpreter); !interpreter.IsIdle() && frames < 100; RunInterpreter(interpreter)) {
            Update();
            UpdateTransition();
            DrawTransition();
            ++frames;
        }
        return frames;
    }

    static std::vector<int32_t> Row(int y) {
        std::vector<int32_t> values;
        for (int x = 0; x < gameMap.GetMapWidth(); ++x) values.push_back(gameMap.mapData.Tile(1, x, y));
        return values;
    }
};

TEST_F(SceneCommandsTest, WrittenAutotilesJoinTheirNeighbours) {
    ShowMap({".....", "..~..", "....."});
    EXPECT_EQ(Row(1)[2], 200'000);
    Run(line::SetMapTile{1, 3, 1, 999, 1, 1, -1});
    // The width of 999 is cut off at the map's edge. The four digits are the quarters of a cell,
    // and 2 means joined sideways: cell 2 joins on its right only, and the map's edge counts as a
    // neighbour for cell 4.
    EXPECT_THAT(Row(1), ElementsAre(emptyTile, emptyTile, 200'202, 202'222, 202'222));
    // Six rows from -5 reach only row 0. There 1 means joined up or down, and 3 in the cell below
    // means joined both ways.
    Run(line::SetMapTile{1, 3, -5, 1, 6, 1, -1});
    EXPECT_EQ(Row(0)[3], 201'111);
    EXPECT_EQ(Row(1)[3], 203'322);

    gameMap.loopX = true;
    Run(line::SetMapTile{1, 0, 1, 1, 1, firstChipId + Wall, -1});
    Run(line::SetMapTile{1, 2, 1, 1, 1, 1, 4444});
    // On a looping map the right neighbour of cell 4 is the wall in cell 0, no longer the edge, so
    // its right quarters turn to 0.
    EXPECT_THAT(Row(1), ElementsAre(Wall, emptyTile, 204'444, 203'322, 202'020));

    const auto layers = gameMap.mapData.layers;
    // None of these may write: there is no layer 3, -1 is no tile, INT_MIN with a width of -1
    // overflows when added, and column 5 is not wrapped round to 0.
    Run({line::SetMapTile{3, 0, 0, 9, 9, 0, 0}, line::SetMapTile{1, 0, 0, 9, 9, -1, 0},
         line::SetMapTile{1, INT_MIN, 0, -1, 9, 0, 0}, line::SetMapTile{1, 5, 0, 9, 9, 0, 0}});
    EXPECT_EQ(gameMap.mapData.layers, layers);
}

TEST_F(SceneCommandsTest, TileFlagsAndTileSetsChangeWhatIsSeen) {
    ShowMap({".~"}, {Figure(0, 0, 0, "white$.png")});
    Run(line::ChangeTileSetting{firstChipId + Grass, TileFlag::AboveCharacters});
    EXPECT_EQ(PureColorAt(8, 8), green);
    Run({line::ChangeTileSetting{firstChipId + Grass, -1}, line::ChangeTileSetting{-1, 1}});
    EXPECT_EQ(PureColorAt(8, 8), white);

    Paint("lava.png", tile, 5 * tile, [](int, int) { return red; });
    tilesets.push_back(tilesets[0]);
    tilesets[1].imageNames[1] = "lava.png";
    EXPECT_EQ(Run(line::SwitchTileset{1}), 0);
    EXPECT_TRUE(HasIndex(gameMap.tileFlags, firstChipId + Blue)) << "or it would be a wall until the frame ends";
    EXPECT_EQ(PureColorAt(24, 8), red);
}

TEST_F(SceneCommandsTest, ScreenCommandsSetTheirEffectsAndWait) {
    ShowMap({"."});
    CreateTransitionScreens();
    // Only the tone waits, so its 12 frames count and the flash's 50 do not.
    EXPECT_EQ(Run({Flash(1, 2, 3, 50), Tone(-10, 20, 999, 12, true)}), 12);
    // The 999 is limited to 255.
    EXPECT_THAT(gameSystem.tone.target, ElementsAre(-10, 20, 255));
    EXPECT_THAT(gameSystem.flash.color, ElementsAre(1, 2, 3));

    EXPECT_EQ(Run({line::SetTransition{-2, 8, true}, ChangeOver(line::FreezeScreen{true})}), 8);
    EXPECT_EQ(gameSystem.transition.imageId, crossFadeTransition);
    EXPECT_TRUE(screenState.transition.frozen);
    Run({line::Transition{}, line::EndTransition{}, line::FreezeScreen{false}});
    EXPECT_TRUE(!screenState.transition.frozen && !screenState.transition.active);

    Run({line::ColorFilter{0, 1, 90, -20, 30, 5}, line::BlurFilter{1, 99, 7}});
    EXPECT_THAT(gameSystem.mapFilter.hsbTarget, ElementsAre(90, -20, 30));
    // The first argument chooses the map with 0 or the screen with 1, and a blur of 99 is limited
    // to 16.
    EXPECT_EQ(gameSystem.screenFilter.blurTarget, 16);
    Run(line::RemoveFilters{});
    EXPECT_EQ(gameSystem.filterOn, 0);
}

}  // namespace
