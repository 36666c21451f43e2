// An author publishes a new version of a game, and players go on from their saves.

#include <gmock/gmock.h>

#include "DataVersions.h"
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_ScreenState.h"
#include "Game_System.h"
#include "Game_Variables.h"
#include "Program.h"
#include "ProgramTest.h"
#include "SaveGame.h"
#include "SavedMeasures.h"
#include "ScriptFlow.h"
#include "ScriptMap.h"
#include "ScriptVariable.h"
#include "TileValue.h"

namespace {

using namespace script;
using testing::ElementsAre;
using testing::HasSubstr;

class UpdatedGameTest : public ProgramTest {
protected:
    static constexpr int wall = 1;

    UpdatedGameTest() {
        game.basic.screenWidth = 320;
        game.basic.screenHeight = 256;
        game.tilesets = {{.imageNames = {"Tiles.png"}, .flags = std::vector<int32_t>(firstChipId + 8)}};
        game.tilesets[0].flags[firstChipId + wall] = TileFlag::Impassable;
    }

    // Plays the old version until its opening has saved the game, and loads the save in the new one.
    void Update(const std::function<void()>& edit) {
        WriteAndStart();
        ASSERT_TRUE(FramesUntil([this] { return SaveExists(name); }));
        EndProgram();
        game.commonEvents.clear();
        edit();
        WriteGame();
        const int tile = game.basic.tileSize;
        WritePicture("Data/Tiles.png", PaintPicture(8 * tile, tile, [](int, int) { return 0xFF208020; }));
        ASSERT_TRUE(Start() && Frames(1) && LoadGame(name));
    }

    static void Resize(MapData& map, int width, int height) {
        map.header.width = width;
        map.header.height = height;
        for (auto& layer : map.layers) layer.assign(width * height, emptyTile);
        map.layers[0].assign(width * height, 0);
    }

    const std::string name = "Save/Old.sav";
};

TEST_F(UpdatedGameTest, ThePlayerIsSeenAndWalksOnWhateverHasChangedItsSize) {
    AddEvent(0, 15, 2, StartType::ActionKey, {});
    for (int x = 14; x < 19; ++x) {
        for (int y = 10; y < 15; ++y) game.maps[0].Tile(0, x, y) = 2;
    }
    const GameData old = game;
    const struct {
        const char* change;
        bool tilesFromFile;
        std::function<void(GameData&)> edit;
    } cases[] = {
        {"nothing", false, [](GameData&) {}},
        {"a smaller screen", false, [](GameData& g) { g.basic.screenWidth = g.basic.screenHeight = 96; }},
        {"a larger screen", false, [](GameData& g) { g.basic.screenWidth = 480; }},
        {"smaller tiles", false, [](GameData& g) { g.basic.tileSize = 16; }},
        {"larger tiles", false, [](GameData& g) { g.basic.tileSize = 48; }},
        {"a smaller map", true,
         [](GameData& g) {
             Resize(g.maps[0], 12, 9);
             g.maps[0].events[0].x = 3;
         }},
        {"a larger map", true, [](GameData& g) { Resize(g.maps[0], 60, 50); }},
        {"a wall where it stood", true,
         [](GameData& g) {
             for (int x = 12; x < 19; ++x) g.maps[0].Tile(0, x, 12) = wall;
         }},
        {"tiles that are walls now", false,
         [](GameData& g) { g.tilesets[0].flags[firstChipId + 2] = TileFlag::Impassable; }},
    };
    for (const auto& [change, tilesFromFile, edit] : cases) {
        SCOPED_TRACE(change);
        game = old;
        AddOpening({Set(Sys(127), tilesFromFile), Transfer(0, 16, 12), line::Save{.file = name}});
        Update([&] { edit(game); });
        ASSERT_TRUE(Frames(1));
        const auto isInMiddle = [](const MapAxis& axis, int display, int real) {
            const int middle = real / quartersPerPixel + HalfTile() - axis.screen / 2;
            return display / quartersPerPixel == std::clamp(middle, 0, std::max(axis.Pixels() - axis.screen, 0));
        };
        EXPECT_TRUE(isInMiddle(gameMap.AxisX(), gameMap.displayX, gamePlayer.realX));
        EXPECT_TRUE(isInMiddle(gameMap.AxisY(), gameMap.displayY, gamePlayer.realY));
        EXPECT_FALSE(gamePlayer.IsGliding() || gameMap.events.at(0).IsGliding());
        EXPECT_LT(gameMap.events.at(0).x, 2 * gameMap.GetMapWidth());
        const int x = gamePlayer.x;
        ASSERT_TRUE(Hold(SDL_SCANCODE_LEFT, 20));
        EXPECT_LT(gamePlayer.x, x);
        EndProgram();
        std::filesystem::remove(name);
    }
}

// It was saved half a tile right of and below (10, 10), where there is a wall.
TEST_F(UpdatedGameTest, ThePlayerWalksOnWithANewBodyAndOtherSteps) {
    constexpr int arrivals = 0;
    game.basic.characterDirections = game.basic.moveDirections = 4;
    for (int x = 0; x < 20; ++x) game.maps[0].Tile(0, x, 10) = wall;
    for (int x = 0; x < 10; ++x) AddEvent(0, x, 11, StartType::PlayerTouch, Add(V(arrivals), 1));
    for (MapEventData& event : game.maps[0].events) event.pages[0].route.options |= MoveRouteData::Through;
    const GameData old = game;
    for (bool BasicGameData::*setting : {&BasicGameData::tallBodies, &BasicGameData::wholeTileSteps}) {
        game = old;
        AddOpening({line::Transfer{.x = 21, .y = 21, .halfTiles = 1}, Wait(2), line::Save{.file = name}});
        Update([&] { game.basic.*setting = true; });
        ASSERT_TRUE(Frames(3) && Hold(SDL_SCANCODE_LEFT, 60));
        EXPECT_GT(ReadVariable(V(arrivals)), 1);
        EndProgram();
        std::filesystem::remove(name);
    }
}

TEST_F(UpdatedGameTest, WhatNoScriptHasChangedIsAsInTheNewVersion) {
    game.basic = {
        .title = game.basic.title, .version = dataVersion::choiceMargins - 1, .screenWidth = 320, .screenHeight = 240};
    AddEvent(0, 1, 1, StartType::ActionKey, {});
    AddOpening({Set(Sys(40), 33), Walk(firstFollowerId, {Go::WholeTileSteps}), line::Save{.file = name}});
    Update([&] {
        game.basic = {.title = game.basic.title, .screenWidth = 640, .screenHeight = 480, .patternCount = 5};
        game.basic.wholeTileSteps = game.basic.tallBodies = true;
        game.maps[0].events[0].pages[0].pattern = 2;
    });
    Game_System fresh;
    ResetSystemDefaults(fresh);
    const auto settings = [](const Game_System& of) {
        return std::vector<int>{of.fontSize,
                                of.rubySize,
                                of.textInputY,
                                of.choices.marginX,
                                of.choices.marginY,
                                of.messages.keyWaitCursorX,
                                of.messages.keyWaitCursorY};
    };
    EXPECT_EQ(settings(gameSystem), settings(fresh));
    EXPECT_EQ(gameSystem.textInputX, 33) << "a script has set it";
    for (const Game_Character* character :
         std::initializer_list<const Game_Character*>{&gamePlayer, &gamePlayer.followers[0], &gameMap.events[0]}) {
        EXPECT_THAT((std::array{character->stepSize, character->pattern, character->standPattern}),
                    ElementsAre(2, 2, 2))
            << character->id;
    }
    EXPECT_TRUE(gamePlayer.tall);
}

TEST_F(UpdatedGameTest, TileSetsAndSheetsMayHaveNewNamesAndSettings) {
    constexpr int changed = firstChipId + 3, fixed = firstChipId + 4;
    game.tilesets.push_back(game.tilesets[0]);
    AddEvent(0, 1, 1, StartType::ActionKey, {});
    game.maps[0].events[0].pages[0].graphicName = "Cat.png";
    for (const bool switched : {false, true}) {
        SCOPED_TRACE(switched);
        AddOpening({switched ? Script{line::SwitchTileset{.tileset = 1}} : Script{},
                    line::ChangeTileSetting{changed, TileFlag::Bush}, line::Save{.file = name}});
        WritePicture("Data/Cat.png", PaintPicture(96, 128, [](int, int) { return 0xFFFFFFFF; }));
        const GameData old = game;
        Update([&] {
            std::filesystem::rename("Data/Cat.png", "Data/Kitten.png");
            game.maps[0].events[0].pages[0].graphicName = "Kitten.png";
            game.tilesets[switched].imageNames[0] = "Hero.png";
            game.tilesets[switched].flags[fixed] = TileFlag::Impassable;
        });
        EXPECT_EQ(gameMap.tilesetImage, "Hero.png");
        EXPECT_EQ(gameMap.tileFlags[changed], TileFlag::Bush);
        EXPECT_EQ(gameMap.tileFlags[fixed], TileFlag::Impassable);
        EXPECT_EQ(gameMap.events[0].graphicName, "Kitten.png");
        TakeErrors();
        EndProgram();
        std::filesystem::remove(name);
        game = old;
        game.commonEvents.pop_back();
    }
}

TEST_F(UpdatedGameTest, ATransferToAMapThatIsGoneIsLeftOut) {
    AddOpening({Set(V(0), 1), Transfer(1, 3, 3), Set(V(1), 5)});
    game.commonEvents.push_back({.trigger = CommonEventTrigger::AlwaysParallel,
                                 .commands = Script{If(V(0), Is::Equal, 1, {Set(V(0), 2), line::Save{.file = name}})}});
    Update([&] {
        game.maps.pop_back();
        std::filesystem::remove("Data/Maps/Sand.mps");
    });
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Sand.mps")));
    ASSERT_TRUE(Frames(5));
    EXPECT_EQ(gameMap.mapId, 0);
    EXPECT_EQ(ReadVariable(V(1)), 5);
}

}  // namespace
