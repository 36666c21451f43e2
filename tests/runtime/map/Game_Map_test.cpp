/*
 * Exercises the view of the map: scrolling, shaking, zooming, the panorama behind it, and a
 * transfer that fails. A test starts an effect on the shared gameMap, lets StepFrames carry the
 * game on, and compares the view after the first frame and at the end. The panorama test writes a
 * row of the map table before it enters the map, since entering is what reads the row.
 */
#include <gmock/gmock.h>

#include "MapTest.h"
#include "MapTransfer.h"
#include "SoundManager.h"

namespace {

using testing::ElementsAre, testing::SizeIs;
using GameMapTest = MapTest;

// The corner of the view in quarter pixels: a map of 30 tiles is 960 pixels wide, the screen 640,
// so the view stops at 320 * 4 = 1280.
Cell Display() { return {gameMap.displayX, gameMap.displayY}; }

TEST_F(GameMapTest, ScrollsKeepTheirPaceAndStopAtTheEdges) {
    struct Case {
        int looping;
        Cell distance;
        int speed, frames;
        // Both axes arrive together: 300 and 400 take the same 34 frames and keep their ratio, 9
        // to 12, in the first one. The lowest speed still moves 1 a frame. With looping 1 the view
        // wraps: 30 * 32 * 4 = 3840, less 32, is 3808.
        Cell afterFirst, end;
    };
    const Case cases[] = {
        {0, {640, 0}, 2, 80, {8, 0}, {640, 0}},
        {0, {300, 400}, 3, 34, {9, 12}, {300, 400}},
        {0, {1, 900}, 8, 1, {1, 900}, {1, 900}},
        {0, {0, 0}, 2, 0, {}, {}},
        {0, {INT32_MAX, INT32_MIN}, INT32_MAX, 1, {1280, 0}, {1280, 0}},
        {0, {3, 0}, INT32_MIN, 3, {1, 0}, {3, 0}},
        {1, {-64, 0}, 4, 2, {3808, 0}, {3776, 0}},
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(&row - cases);
        TextMap map(30, 30);
        map.looping = row.looping;
        map.Enter();
        gameMap.displayX = 0;
        gameMap.StartMapScroll(row.distance.x, row.distance.y, row.speed);
        EXPECT_EQ(gameMap.ScrollFramesLeft(), row.frames);
        StepFrames(1);
        EXPECT_EQ(Display(), row.afterFirst);
        StepFrames(row.frames - 1);
        EXPECT_EQ(Display(), row.end);
    }
}

TEST_F(GameMapTest, AShakeSwingsAndComesToRestInTheMiddle) {
    // The offset grows by 2.5 a frame and is cut to whole pixels. The 7 frames run out at offset
    // 7, and the shake still swings home through 5 and 2.
    gameMap.StartShake(true, false, 5, 5, 7);
    std::vector<int> offsets;
    for (int frame = 0; frame < 12; ++frame) StepFrames(), offsets.push_back(gameMap.shakeOffsetX);
    EXPECT_THAT(offsets, ElementsAre(2, 5, 7, 10, 12, 10, 7, 5, 2, 0, 0, 0));

    gameMap.StartShake(false, true, INT32_MAX, INT32_MAX, endlessShake);
    StepFrames(3);
    EXPECT_EQ(gameMap.shakeY.duration, endlessShake);
    EXPECT_NE(gameMap.shakeOffsetY, 0);
    gameMap.StartShake(false, true, 0, 0, 0);
    StepFrames();
    EXPECT_EQ(gameMap.shakeOffsetY, 0);
}

TEST_F(GameMapTest, AZoomGoesOnFromWhereTheLastOneStands) {
    const auto zoom = [] { return std::array{gameMap.zoomCenterX, gameMap.zoomCenterY, gameMap.zoomPercent}; };
    // From 100 percent there is no old centre to come from: the map would swing.
    gameMap.StartZoom(400, 40, 300, 4);
    // A quarter of the way from 100 to 300 is 150, while the centre is there at once. The next
    // zoom is halfway after one of its two frames: 150 to 50 gives 100, and 400 to 0 gives 200.
    StepFrames(1);
    EXPECT_THAT(zoom(), ElementsAre(400, 40, 150));
    gameMap.StartZoom(0, 0, 50, 2);
    StepFrames(1);
    EXPECT_THAT(zoom(), ElementsAre(200, 20, 100));
    StepFrames(2);
    EXPECT_EQ(gameMap.zoomPercent, 50);
    gameMap.StartZoom(0, 0, -5, 0);
    StepFrames(1);
    EXPECT_EQ(gameMap.zoomPercent, 0);
}

TEST_F(GameMapTest, WhatMovesTheViewAtOnceIsNotLostToASlowMoveAfterIt) {
    TextMap(40, 40).Enter();
    gameMap.displayX = gameMap.displayY = 0;
    gameMap.StartMapScroll(400, 0, Game_Map::scrollAtOnce);
    gameMap.StartMapScroll(0, 16, 2);
    gameMap.StartZoom(0, 0, 300, 0);
    gameMap.StartZoom(0, 0, 100, 4);
    StepFrames(1);
    // The slow scroll starts from 400, not from 0. Likewise the zoom starts from 300 and loses 200
    // / 4 = 50 a frame.
    EXPECT_EQ(Display(), (Cell{400, 8}));
    EXPECT_EQ(gameMap.zoomPercent, 250);
    StepFrames(3);
    EXPECT_EQ(Display(), (Cell{400, 16}));
    EXPECT_EQ(gameMap.zoomPercent, 100);
}

TEST_F(GameMapTest, TheMapsRowGivesItsPanorama) {
    const auto enter = [](int row, const char* text) {
        ResizeDbType(systemDatabase, systemType::maps, 1);
        // Field 4 takes a picture's row, or -2 to keep the panorama, or -3 to take it from the
        // text in field 7: name, two speeds and divisor, one to a line.
        SetDbNumber(systemDatabase, systemType::maps, 0, 4, row);
        SetDbString(systemDatabase, systemType::maps, 0, 7, text);
        TextMap(1, 1).Enter();
        const BackdropSettings& shown = gameSystem.panorama;
        return std::tuple(shown.number, shown.text, shown.speedX, shown.speedY, shown.parallaxDivisor);
    };
    EXPECT_EQ(enter(4, "ignored"), std::tuple(4, "", 0, 0, 0));
    EXPECT_EQ(enter(-3, "Sky.png\r\n -2\r\n3x\r\n5\r\n9"), std::tuple(4, "Sky.png", -2, 3, 5));
    EXPECT_TRUE(screenState.panoramaTextChanged);
    EXPECT_EQ(enter(-2, ""), std::tuple(4, "Sky.png", -2, 3, 5));
    EXPECT_TRUE(screenState.panoramaTextChanged);
    enter(4, "");
    EXPECT_FALSE(screenState.panoramaTextChanged) << "A text that a script wrote for the old map doesn't come along";
    EXPECT_EQ(enter(-3, "01sky.png"), std::tuple(4, "01sky.png", 0, 0, 0));
    EXPECT_EQ(enter(-3, ""), std::tuple(-1, "", 0, 0, 0));
}

TEST_F(GameMapTest, AMapThatCannotBeLoadedEndsTheGame) {
    TextMap({"@1"}).Enter();
    EXPECT_FALSE(TransferMap(7, 0, 0));
    EXPECT_EQ(screenState.sceneIndex, SceneIndex::Quit);
    EXPECT_THAT(TakeErrors(), SizeIs(1));
    // The old map must still be whole after the failure, as a frame runs on it.
    StepFrames();
    EXPECT_THAT(gameMap.events, SizeIs(1));
}

}  // namespace
