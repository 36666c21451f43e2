#include <gmock/gmock.h>

#include "BasicGameData.h"
#include "CharacterEffects.h"
#include "MapTest.h"

namespace {

using testing::ElementsAre, testing::HasSubstr;
using CharacterTest = MapTest;

TEST_F(CharacterTest, PatternsGoThroughTheirCycle) {
    struct Case {
        int patternCount;
        bool looping;
        const char* patterns;
        int frames;  // to a pattern, at three quarters of the speed
    };
    for (const Case& row : {Case{3, false, "21012101", 14}, {5, false, "34321012", 7}, {3, true, "20120120", 14}}) {
        basicGameData.patternCount = row.patternCount;
        basicGameData.loopingAnimation = row.looping;
        Game_Character figure;
        figure.stepAnime = true;
        std::string seen;
        for (int frame = 0; frame < 8 * row.frames; ++frame) {
            const int before = figure.pattern;
            figure.StepCharacter();
            if (figure.pattern != before) seen += std::to_string(figure.pattern);
        }
        EXPECT_EQ(seen, row.patterns);
    }
}

TEST_F(CharacterTest, AWalkerFallsBackToItsStandingPatternUnlessItWalksOnTheSpot) {
    TextMap({"@..."}).Enter();
    WalkByKeys("66");
    EXPECT_EQ(gamePlayer.pattern, 2);
    StepFrames(10);
    EXPECT_EQ(gamePlayer.pattern, 1);
    Play(script::line::SpriteMode{.character = playerId, .walksOnTheSpot = 1});
    StepFrames(32);
    EXPECT_EQ(gamePlayer.pattern, 0);
}

TEST_F(CharacterTest, GlidesTakeTheSpeedOfTheirTable) {
    struct Case {
        int id, speed, frameUnit, direction, diagonalPercent, frames;
    };
    basicGameData.eventSpeeds[3] = 16;
    for (const Case& row : {Case{playerId, 3, 1, 6, 100, 8},
                            {1, 3, 1, 6, 100, 4},
                            {playerId, 3, 2, 2, 50, 4},
                            {playerId, 3, 1, 3, 50, 16},
                            {playerId, 3, 1, 3, -7, 64},
                            {playerId, 99, 1, 6, 100, 1}}) {
        TextMap({"@.1.", "...."}).Enter();
        screenMetrics.frameUnit = row.frameUnit;
        gameSystem.diagonalSpeedX = gameSystem.diagonalSpeedY = row.diagonalPercent;
        Game_Character& walker = *FindCharacter(row.id);
        walker.moveSpeed = row.speed;
        Move(walker, row.direction, true);
        int frames = 0;
        for (; walker.UpdateMovingFlag(); ++frames) walker.StepCharacter();
        EXPECT_EQ(frames, row.frames);
    }
}

TEST_F(CharacterTest, EffectsRunTheirCourse) {
    Game_Character figure;
    const auto course = [&](int frames, auto value) {
        std::vector<int> seen;
        while (frames-- > 0) figure.StepCharacter(), seen.push_back(std::invoke(value, figure));
        return seen;
    };
    StartCharacterShake(figure, 8, 0, 2, 4);
    EXPECT_THAT(course(10, &Game_Character::shakeOffsetX), ElementsAre(0, -4, -8, -4, 0, 4, 8, 4, 0, 0));
    StartCharacterShake(figure, 0, 6, INT32_MAX, 2);
    EXPECT_THAT(course(8, &Game_Character::shakeOffsetY), ElementsAre(0, 6, 0, -6, 0, 6, 0, -6));
    EXPECT_GE(figure.shake.swings, endlessShake);

    StartCharacterPulse(figure, 200, 100, -5, 2, BlinkCycle::backAndForth);
    EXPECT_EQ(figure.pulseColor, 0xC86400);
    EXPECT_THAT(course(5, [](const Game_Character& c) { return c.pulse.counter; }), ElementsAre(1, 2, 3, 0, 1));

    StartCharacterOpacityOffset(figure, -200, 4);
    EXPECT_THAT(course(2, &Game_Character::OpacityOffset), ElementsAre(-50, -100));
    StartCharacterOpacityOffset(figure, 0, 2);
    EXPECT_THAT(course(3, &Game_Character::OpacityOffset), ElementsAre(-50, 0, 0));
}

TEST_F(CharacterTest, TheNameTellsTheKindOfSheetAndLayersEndWithAName) {
    Game_Character figure;
    for (const auto& [name, kind] :
         {std::pair{"CatTX.png", 2}, {"Cat$.png", -1}, {"CatT.PNG", 1}, {"Cat.png", 0}, {"T.png/$.PNG", -1}}) {
        figure.SetCharacterGraphic(name);
        EXPECT_EQ(figure.chipKind, kind) << name;
    }
    figure.SetCharacterChipLayer("Hat.png", 3);
    figure.SetCharacterChipLayer("Cape.png", -4);
    EXPECT_THAT(figure.layerNames, ElementsAre("Cape.png", "", "Hat.png"));
    figure.SetCharacterChipLayer("", 3);
    EXPECT_THAT(figure.layerNames, ElementsAre("Cape.png"));
}

TEST_F(CharacterTest, APlaceBeyondTheMapIsReportedAndMovedInside) {
    using enum PlaceUnit;
    const struct {
        int looping;
        PlaceUnit unit;
        Cell asked, taken;
        bool reported;
    } cases[] = {
        {0, HalfTiles, {8, 6}, {8, 6}, false},    {0, HalfTiles, {10, 5}, {8, 5}, true},
        {0, HalfTiles, {9, 7}, {8, 6}, true},     {0, Tiles, {-1, 3}, {0, 6}, true},
        {0, Tiles, {2, INT32_MAX}, {4, 6}, true}, {3, HalfTiles, {9, -3}, {9, 5}, false},
    };
    for (const auto& [looping, unit, asked, taken, reported] : cases) {
        TextMap map(5, 4);
        map.looping = looping;
        map.Enter();
        gamePlayer.PlaceCharacter(asked.x, asked.y, unit);
        StepFrames();
        EXPECT_EQ(At(gamePlayer), taken);
        EXPECT_THAT(TakeErrors(), testing::Contains(HasSubstr("[4,3]")).Times(reported ? 1 : 0));
    }
}

}  // namespace
