/*
 * Draws whole map scenes and judges them in three ways: against stored pictures, against another
 * arrangement that must look the same, and by single pixels whose colour tells what lies on top.
 * Each test builds its map with ShowMap, changes the global game state afterwards, and then draws.
 * Other tests cover tiles and images that are missing or wrong, graphics that are deleted under
 * the scene, and extreme numbers in the state.
 */
#include "CharacterEffects.h"
#include "GraphicCache.h"
#include "InputState.h"
#include "MapTransfer.h"
#include "MaskScreens.h"
#include "Movement.h"
#include "PictureList.h"
#include "RandomSource.h"
#include "RunState.h"
#include "SceneTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Twelve columns by nine rows. The looping test repeats these numbers as constants, and the walk
// depends on where the water and the bushes are.
const std::vector<std::string> garden = {
    "   .........",  //
    "...O..~~~...",  //
    "...|..~~~~..",  //
    ".......~....",  //
    ".ww.......#.",  //
    ".ww.......#.",  //
    "......O...#.",  //
    "......|.....",  //
    "............",
};

TEST_F(SceneTest, AWalkGivesTheSamePositionsAndPicturesEachTime) {
    // Behind the post, against the water, into the bushes, and far enough for the map to scroll.
    const std::pair<int, int> legs[] = {{6, 16}, {6, 60}, {2, 23}, {4, 29}, {3, 20}, {6, 45}};
    for (int round = 0; round < 2; ++round) {
        // One event wanders at random, so the second round can only match the first with the same
        // seed and a fresh system state.
        SetRandomSeed(7);
        gameSystem = {};
        gameSystem.panorama.number = 0;
        ShowMap(garden, {Figure(0, 9, 6)});
        gameMap.events[0].moveType = MoveType::Random;
        gameMap.events[0].moveFrequency = 1;
        gamePlayer.SetCharacterGraphic("hero.png");
        gamePlayer.followers[0].SetCharacterGraphic("friend.png");
        gamePlayer.followers[0].SetCharacterChipLayer("hat.png", 1);
        gamePlayer.moveSpeed = 3;
        // The place is given in half tiles, so the walk begins at pixel 16, 32.
        TransferMap(0, 2, 4);

        std::vector<std::pair<int, int>> positions;
        std::vector<TestPicture> pictures;
        for (const auto& [direction, frames] : legs) {
            inputState.direction8 = inputState.direction4 = direction;
            Update(frames);
            positions.emplace_back(gamePlayer.realX / 4, gamePlayer.realY / 4);
            pictures.push_back(Draw());
        }
        // The player makes two pixels a frame: 16 frames lead from x 16 to 48. The second leg ends
        // early at 80, beside the water in column 6. The third stops at y 78, between two half
        // tiles, so the fourth spends a frame on reaching 80 and its other 28 on 56 pixels to the
        // left.
        const std::vector<std::pair<int, int>> expected = {{48, 32}, {80, 32},  {80, 78},
                                                           {24, 80}, {64, 120}, {154, 120}};
        EXPECT_EQ(positions, expected);
        EXPECT_TRUE(LooksLike(Sheet(pictures, 3), TEST_DATA "/walk.png", 0));
    }
}

TEST_F(SceneTest, ZoomShakeLoopsFogAndToneLookRight) {
    const auto zoom = [](int percent) { gameMap.StartZoom(64, 48, percent, 0); };
    const std::function<void()> views[] = {
        [&] { zoom(170); },
        [&] { zoom(60); },
        [&] { zoom(170), gameSystem.smoothMapZoom = 1; },
        [] { screenMetrics.scale = 2, gameMap.displayX = 64, gameMap.displayY = 100; },
        [] { gameMap.loopX = gameMap.loopY = true, gameMap.displayX = 600, gameMap.displayY = 420; },
        [] { gameMap.StartShake(true, true, 4, 9, 100), Update(4); },
        [] { gameSystem.fog.number = 1, gameSystem.fogOpacity = 160; },
        [] { gameSystem.fog.number = 1, gameSystem.fogBlend = 2, gameSystem.fogOpacity = 80; },
        [] {
            StartScreenTone({-160, -120, 0}, 0);
            Update();
        },
    };
    std::vector<TestPicture> pictures;
    for (const auto& setUp : views) {
        // Fog, tone and smoothing from the view before are part of gameSystem and go with it. The
        // scale and the sampling filter are kept elsewhere and need their own reset.
        gameSystem = {};
        screenMetrics.scale = 1;
        qz::SetSamplingFilter(qz::SamplingFilter::Nearest);
        gameSystem.panorama.number = 0;
        gameSystem.cameraLock = 1;
        ShowMap(garden, {Figure(0, 3, 2), Figure(1, 2, 4, "hero.png"), Figure(2, 4, 3)});
        // The view is set up on the finished map, as it changes the zoom, the loops and the
        // display position of gameMap.
        setUp();
        Update();
        pictures.push_back(Draw());
    }
    EXPECT_TRUE(LooksLike(Sheet(pictures, 3), TEST_DATA "/views.png"));
}

// Wherever the screen lies to a quarter of a pixel, also with wide figures at its edges and a picture on the ground.
TEST_F(SceneTest, ALoopingMapLooksLikeItsLapsSideBySide) {
    constexpr int columns = 12, rows = 9, laps = 4;
    // The colour rises by 5 per column, so a shift by one pixel shows. The last column adds 47 * 5
    // = 235, which still fits into the blue channel.
    Paint("wide$.png", 3 * tile, 5, [](int x, int) { return red + x * 5; });
    std::vector<std::string> unrolled;
    for (int row = 0; row < laps * rows; ++row) {
        unrolled.emplace_back();
        for (int lap = 0; lap < laps; ++lap) unrolled.back() += garden[row % rows];
    }
    for (int round = 0; round < 40; ++round) {
        // The two views below start one lap apart, so they must look alike. The looping one begins
        // up to half a lap before the map's corner and also goes past its far edge, while the
        // unrolled one stays well inside its four laps.
        const int left = round * 37 % (2 * columns * tile), top = round * 23 % (2 * rows * tile);
        const auto view = [&](const std::vector<std::string>& map, int copies, int fromX, int fromY) {
            std::vector<MapEventData> figures;
            // Numbers run through all copies of a row before the next row, which keeps the drawing
            // order of overlapping figures the same as on the single map. With 16 copies, id 17 is
            // row 1, copy 1, at column 4 + 12 = 16.
            for (int id = 0; id < rows * copies; ++id) {
                const int row = id / copies, copy = id % copies;
                figures.push_back(Figure(id, row * 4 % 11 + copy % laps * columns, row + copy / laps * rows,
                                         row % 3 ? "friend.png" : "wide$.png"));
            }
            ShowMap(map, figures);
            for (int copy = 0; copy < copies; ++copy) {
                ShowPictures(-1 - copy, -1 - copy,
                             {.source = "white$.png",
                              .mapLinked = true,
                              .x = (copy % laps * columns + 5) * tile,
                              .y = (copy / laps * rows + 4) * tile});
            }
            gameMap.loopX = gameMap.loopY = copies == 1;
            // Sixteen rounds in a row go through each pairing of quarter pixels in x and y.
            gameMap.displayX = fromX * quartersPerPixel + round % quartersPerPixel;
            gameMap.displayY = fromY * quartersPerPixel + round / 4 % quartersPerPixel;
            const TestPicture drawn = Draw();
            // The unrolled map shows sixteen pictures and the looping one a single picture, so
            // leftovers would spoil the next round.
            ClearPictures(pictureList, true);
            return drawn;
        };
        EXPECT_TRUE(view(garden, 1, left - columns * tile / 2, top - rows * tile / 2) ==
                    view(unrolled, laps * laps, left + columns * tile / 2, top + rows * tile / 2))
            << "round " << round;
    }
}

TEST_F(SceneTest, AnEventFarFromTheScreenIsDrawnWhenItReachesIn) {
    Paint("wide$.png", 40 * tile, tile, [](int, int) { return white; });
    const auto event = []() -> Game_Event& { return gameMap.events[0]; };
    // The event stands in column 19, out of view, and each reason brings it in by another route: a
    // wider image, a shake, a walk, a new place, a shift of the map, or a zoom that fits four
    // times as many tiles across the screen. Deciding by its place alone whether to draw it would
    // miss some of them.
    const std::function<void()> reasons[] = {
        [&] { event().SetCharacterGraphic("wide$.png"), UpdateMapScene(); },
        [&] { StartCharacterShake(event(), 19 * tile, 0, 2, 2), Update(2); },
        [&] { event().SetGridPosition(0, 0), event().moveSpeed = 6, Update(15); },
        [&] { event().PlaceCharacter(1, 0, PlaceUnit::Tiles); },
        [&] { MoveCharacterPixels(event(), -15 * tile, 0); },
        [] { gameMap.shakeOffsetX = -15 * tile; },
        [] { gameMap.zoomPercent = 25; },
    };
    for (const auto& reason : reasons) {
        ShowMap({std::string(20, ' ')}, {Figure(0, 19, 0, "white$.png")});
        event().through = true;
        const TestPicture empty = Draw();
        reason();
        EXPECT_TRUE(Draw() != empty) << "case " << &reason - reasons;
    }
}

TEST_F(SceneTest, ABirdIsSeenHoweverFarBelowTheScreenItsPlaceIs) {
    TestPicture standing;
    // Each tile further down is made up for by a tile of altitude, so the figure stays in row 4 of
    // the picture. At a rise of 11 it stands in row 15 and is lifted back by 11 tiles.
    for (int rise = 0; rise < 12; ++rise) {
        ShowMap(std::vector<std::string>(20, "."), {Figure(0, 0, 4 + rise, "white$.png")});
        gameMap.events[0].altitude = rise * tile;
        // A shadow would stay behind on the ground and make the pictures differ.
        gameMap.events[0].shadowNumber = noShadow;
        if (rise == 0) standing = Draw();
        EXPECT_TRUE(Draw() == standing) << rise;
    }
}

TEST_F(SceneTest, TheLayersOfACellKeepTheirOrderAroundACharacter) {
    constexpr int flat = 0, upright = TileFlag::Upright, above = TileFlag::AboveCharacters;
    const struct {
        std::array<int, 3> flags;  // of a red, a green and a blue tile, from the bottom
        int layers, characterOffset;
        uint32_t seen;
    } cases[] = {{{flat, flat, flat}, 3, 0, white},    {{upright, flat, flat}, 3, 0, blue},
                 {{upright, flat, flat}, 3, 4, white}, {{upright, flat, flat}, 1, -4, red},
                 {{above, flat, flat}, 3, 4, blue},    {{flat, above | upright, flat}, 2, 4, green}};
    for (const int scroll : {0, 5, 8, 15, 16, 31, -9}) {
        for (const auto& c : cases) {
            ShowMap(std::vector<std::string>(9, "...."), {Figure(0, 1, 3, "white$.png")});
            // A negative scroll shows rows from the map's other end, which takes a looping map.
            gameMap.loopY = scroll < 0;
            gameMap.displayY = scroll * 4;
            // Real positions are in quarter pixels, so this moves the figure by whole pixels from
            // the middle of the cell, where the colour is taken.
            gameMap.events[0].realY += c.characterOffset * 4;
            for (int layer = 0; layer < c.layers; ++layer) {
                gameMap.mapData.Tile(layer, 1, 3) = Red + layer;
                gameMap.tileFlags[TileId(Red + layer)] = c.flags[layer];
            }
            EXPECT_EQ(PureColorAt(24, 56 - scroll), c.seen) << "case " << &c - cases << " scrolled by " << scroll;
        }
    }
}

TEST_F(SceneTest, TilesWithoutAnImageNeitherShowNorHoldUpOthers) {
    for (const int32_t nothing : {8, 99'999, emptyTile, 199'999, AutotileValue(2), 3'300'000, INT_MAX}) {
        ShowMap({"  "}, {Figure(0, 1, 0, "white$.png")});
        gameMap.tileFlags.resize(50);
        // If one of these flags counted for a tile without an image, the red tile lying on it
        // would be lifted over the white figure.
        for (int id : {0, 2, 40}) gameMap.tileFlags[id] = TileFlag::AboveCharacters;
        gameMap.mapData.layers[0] = {nothing, nothing};
        gameMap.mapData.Tile(1, 1, 0) = Red;
        EXPECT_EQ(PureColorAt(8, 8), black) << nothing;
        EXPECT_EQ(PureColorAt(24, 8), white) << nothing;
    }
}

TEST_F(SceneTest, CharactersCoverEachOtherByListRowAndOrder) {
    for (const auto& [name, color] : {std::pair("red$.png", red), {"green$.png", green}, {"blue$.png", blue}}) {
        Paint(name, tile, tile, [color](int, int) { return color; });
    }
    const auto event = [](int index) -> Game_Event& { return gameMap.events[index]; };
    // The player is made transparent rather than removed, so the followers stay where they are.
    const auto hidePlayer = [] { gamePlayer.opacity = 0; };
    // All stand on one cell. The player covers the followers, they cover the events, and of two
    // events the later one wins. Eight quarter pixels lower is enough to come in front, unless the
    // character is marked as through, which puts it behind the others.
    const std::pair<std::function<void()>, uint32_t> cases[] = {
        {[] {}, white},
        {hidePlayer, blue},
        {[&] { hidePlayer(), gameSystem.party.showsFollowers = false; }, green},
        {[&] { event(0).realY += 8; }, red},
        {[&] { event(0).realY += 8, event(0).through = true; }, white},
        {[&] { gamePlayer.through = true; }, green},
        {[&] { event(0).realY -= 8, event(0).abovePriority = true; }, red},
        {[&] { event(0).abovePriority = gamePlayer.abovePriority = true; }, red},
    };
    for (const auto& c : cases) {
        gameSystem = {};
        ShowMap(garden, {Figure(0, 4, 4, "red$.png"), Figure(1, 4, 4, "green$.png")});
        gamePlayer.PlaceCharacter(4, 4, PlaceUnit::Tiles);
        gamePlayer.RefreshParty();
        gamePlayer.SetCharacterGraphic("white$.png");
        gamePlayer.followers[4].SetCharacterGraphic("blue$.png");
        c.first();
        EXPECT_EQ(PureColorAt(72, 68), c.second) << "case " << &c - cases;
    }
}

TEST_F(SceneTest, TilesAndCharactersEachAskForTheMask) {
    ShowMap({".."}, {Figure(0, 1, 0, "white$.png")});
    FillMaskScreen(true);
    gameSystem.tileMaskMode = 1;
    // The mask is filled everywhere, so what asks for it disappears: first the tiles while the
    // figure stays, then the figure while the green ground shows in its place.
    EXPECT_EQ(PureColorAt(8, 8), black);
    EXPECT_EQ(PureColorAt(24, 8), white);
    gameSystem.tileMaskMode = -1;
    gameMap.events[0].maskMode = 1;
    EXPECT_EQ(PureColorAt(24, 2), green);
}

TEST_F(SceneTest, TheSceneOutlivesItsImages) {
    gameSystem.panorama.number = 0;
    ShowMap(garden, {Figure(0, 3, 3)});
    gameMap.events[0].SetCharacterChipLayer("hat.png", 2);
    const TestPicture before = Draw();
    DeleteAllCachedGraphics();
    // Another image goes into the emptied cache first, so a scene that still used an old entry
    // could end up drawing the fog.
    LoadGraphic("fog.png");
    EXPECT_EQ(Draw(), before);
    qz::DeleteAllGraphHandles();
    ReLoadGraphic(GraphicsReload::ModeChanged);
    EXPECT_EQ(Draw(), before);
}

TEST_F(SceneTest, WrongTileSetImagesAreReportedOnceAndANegativeTileEndsTheGame) {
    tilesets[0].imageNames = {"hero.png", "white$.png", "none.png"};
    ShowMap(garden);
    Draw();
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("not 128 pixels! => Horizontal 48"),
                                          HasSubstr("W16 x H16 Pixels (Set 16 x 80)"), HasSubstr("none.png")));
    // The main image is 96 pixels high, which makes 6 rows. Each counts as 8 tiles although the
    // image is only three wide, and 32 numbers come before them.
    EXPECT_EQ(gameMap.tileFlags.size(), 32u + 8 * 6);

    // Two cells are wrong but one message is expected, as drawing stops at the first. The message
    // counts layers from 1, so index 2 is layer 3.
    gameMap.mapData.Tile(2, 3, 4) = gameMap.mapData.Tile(2, 4, 4) = -5;
    EXPECT_FALSE(DrawMapScene());
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("-5   Coordinate(Layer 3 X:3 Y:4)")));
    EXPECT_TRUE(runState.stopRequested);
    EXPECT_EQ(runState.exitCode, 1);
}

TEST_F(SceneTest, EventsCanAskAboutAutotiles) {
    ShowMap({"~."});
    gameMap.mapData.Tile(1, 0, 0) = AutotileValue(1, 4213);
    gameMap.frameCounter = 79;
    const auto answers = [](int x2, int y2, bool quarterMode) {
        std::vector<int> all;
        for (int question = 0; question < 7; ++question) {
            all.push_back(DecodeAutotileId(static_cast<AutotileQuestion>(question), 9, x2, y2, 1, quarterMode));
        }
        return all;
    };
    // The places are in half cells, so 1, 1 is the lower right quarter of the first cell. Without
    // quarter mode the whole shape is given with each digit raised by one, 4213 as 5324; with it
    // only that quarter's digit, 3 as 4.
    EXPECT_THAT(answers(1, 1, false), ElementsAre(5324, 2, 2, -1, 40, 9, 6));
    EXPECT_THAT(answers(1, 1, true), ElementsAre(4, 2, 2, 1 + 7 * 4 + 3, 40, 9, 6));
    EXPECT_THAT(answers(2, 0, true), ElementsAre(1, 1, 0, -1, 0, 9, 6));
    // Half cell 4 belongs to cell 2, outside this map of two cells.
    EXPECT_THAT(answers(4, 0, true), testing::Each(-1));
}

// The sanitizers are the judges.
TEST_F(SceneTest, NoNumberOfAGameOrASaveBreaksTheDrawing) {
    EXPECT_TRUE(DrawMapScene()) << "before any map";
    gameSystem.panorama.number = gameSystem.fog.number = 1;
    ShowMap(garden, {Figure(0, 2, 4), Figure(1, 4, 3)});
    Game_Event& event = gameMap.events[0];
    event.flash.left = event.pulse.period = 5;
    Draw();
    Game_System& system = gameSystem;
    int* const numbers[] = {
        &gameMap.zoomPercent,  &gameMap.zoomCenterX,  &gameMap.zoomCenterY,    &gameMap.shakeOffsetX,
        &gameMap.shakeOffsetY, &gameMap.frameCounter, &system.spriteOffsetY,   &system.fogBlend,
        &system.fogOpacity,    &system.fog.speedX,    &system.panorama.speedY, &system.panorama.parallaxDivisor,
        &system.smoothMapZoom, &event.direction,      &event.pattern,          &event.opacity,
        &event.blendMode,      &event.fixedCell,      &event.graphicNumber,    &event.chipKind,
        &event.flash.left,     &event.flash.total,    &event.flashColor,       &event.pulse.period,
        &event.pulse.counter,  &event.pulse.mode};
    const int values[] = {INT_MIN, -100'000, -1, 0, 1, 3, 150, 100'000, INT_MAX};
    // The fixed seed makes a failing round come back in the next run.
    SetRandomSeed(1);
    for (int round = 0; round < 1500; ++round) {
        std::vector<std::pair<int*, int>> changed;
        for (int* number : numbers) {
            // About four of the 26 numbers change in a round, so the extremes also meet each other
            // while the rest stays usable.
            if (RandomSource() % 6 != 0) continue;
            changed.emplace_back(number, std::exchange(*number, values[RandomSource() % std::size(values)]));
        }
        UpdateMapScene();
        ASSERT_TRUE(DrawMapScene());
        // Putting the old values back keeps the rounds apart; otherwise the state would soon
        // consist of extremes only.
        for (const auto& [number, old] : changed) *number = old;
    }
}

}  // namespace
