#include "PictureEffects.h"

#include "PictureGeometry.h"
#include "PictureTest.h"
#include "ScreenMetrics.h"

namespace {

using PictureEffectsTest = PictureTest;
using Values = PictureEffectValues;
using testing::ElementsAre;

TEST_F(PictureEffectsTest, EachEffectHasTheRightValueInEveryFrame) {
    struct Case {
        const char* what;
        PictureEffect effect;
        int (*read)(const Values&);
        std::vector<int> frames;
        PictureEffect before{};  // has run for two frames
    };
    const auto redOf = [](const Values& values) { return values.color[0]; };
    const auto blueOf = [](const Values& values) { return values.color[2]; };
    const auto shiftOf = [](const Values& values) { return values.shift.x; };
    const auto pivotOf = [](const Values& values) { return values.pivot.x; };
    const Case cases[] = {
        {"flash", {Fx::Flash, 100, 0, 0, 3}, redOf, {255, 170, 85, 0, 0}},
        {"pulse", {Fx::Pulse, 200, 0, 0, 4}, redOf, {0, 127, 255, 127, 0, 0}},
        {"pulse of one frame", {Fx::Pulse, 200, 0, 0, 1}, redOf, {0, 0}},
        {"tint", {Fx::Tint, 999, 0, 0, 2}, redOf, {0, 255, 510, 510}},
        {"tint below neutral", {Fx::Tint, 0, 0, -200}, blueOf, {-510}},
        {"flash on a tint", {Fx::Flash, 100, 0, 0, 2}, redOf, {153, 25, -102}, {Fx::Tint, -40}},
        {"blink", {Fx::Blink, 100, 0, 0, 2}, redOf, {255, 127, 0, 127, 255, 127}},
        {"saw", {Fx::SawBlink, 100, 0, 0, 3}, redOf, {255, 170, 85, 255}},
        {"shift from where it is", {Fx::Shift, 0, 0, 0, 2}, shiftOf, {20, 10, 0}, {Fx::Shift, 40, 0, 0, 4}},
        {"a length below 0", {Fx::Shift, 7, 0, 0, -5}, shiftOf, {7, 7}},
        {"three swings", {Fx::Shake, 8, 0, 3, 2}, shiftOf, {0, 4, 8, 4, 0, -4, -8, -4, 0, 4, 8, 4, 0, 0, 0}},
        {"endless swings", {Fx::Shake, 8, 0, 100'000, 1}, shiftOf, {0, -8, 0, 8, 0, -8, 0, 8}},
        {"a first pivot jumps", {Fx::PivotScale, 60, 0, 200, 2}, pivotOf, {60, 60}},
        {"a second one slides", {Fx::PivotScale, 60, 0, 200, 2}, pivotOf, {20, 40, 60}, {Fx::PivotScale, 20, 0, 50}},
        {"pivot scale", {Fx::PivotScale, 0, 0, 200, 2}, [](const Values& v) { return v.pivotScale; }, {100, 150, 200}},
        {"breath", {Fx::Breathing, 10, 0, 2, 2}, [](const Values& v) { return v.breath.x; }, {0, 5, 10, 5, 0, 0, 0, 5}},
        {"zoom", {Fx::Zoom, 0, 50, 0, 2}, [](const Values& v) { return v.zoom.y; }, {100, 75, 50, 50}},
        {"orbit", {Fx::Orbit, 0, 9, 0, 3}, [](const Values& v) { return v.orbit.y; }, {0, 3, 6, 9}},
        {"angle", {Fx::AngleOffset, -900, 0, 0, 2}, [](const Values& v) { return v.angle; }, {0, -450, -900}},
        {"opacity", {Fx::OpacityOffset, -100, 0, 0, 2}, [](const Values& v) { return v.opacity; }, {0, -50, -100}},
        {"reset", {Fx::Reset}, redOf, {0}, {Fx::Tint, 100}},
    };
    for (const Case& test : cases) {
        Clear();
        Game_Picture& picture = Show(1);
        Effect(1, test.before);
        Update(2);
        Effect(1, test.effect);
        std::vector<int> seen;
        for (; seen.size() < test.frames.size(); Update()) seen.push_back(test.read(picture.effects.Make().Evaluate()));
        EXPECT_EQ(seen, test.frames) << test.what;
    }
}

TEST_F(PictureEffectsTest, AnimationsRunThroughTheCells) {
    const std::pair<PictureEffect, std::string> cases[] = {
        {{Fx::AnimateOnce, 1, 3, 0, 2}, "1122333333"},
        {{Fx::AnimateLoop, 4, 2, 0, 1}, "4324324"},
        {{Fx::AnimateBackAndForth, 1, 4, 0, 1}, "1234321234"},
        {{Fx::AnimateLoop, 3, 6, 0, 1}, "344434"},
        {{Fx::AnimateLoop, 2, 3, 0, 0}, "111"},
    };
    for (const auto& [effect, cells] : cases) {
        Clear();
        Game_Picture& picture = Show(1, {.source = "four.png", .divX = 2, .divY = 2});
        Effect(1, effect);
        std::string seen;
        for (; seen.size() < cells.size(); Update()) seen += std::to_string(PlacePicture(picture).cell);
        EXPECT_EQ(seen, cells);
    }
}

TEST_F(PictureEffectsTest, MovesDelaysAndEffectsTakeTheSameTimeAtHalfTheFrameRate) {
    for (const int unit : {1, 2}) {
        screenMetrics.frameUnit = unit;
        Clear();
        Game_Picture& picture = Show(1);
        Effect(1, {Fx::Shift, 100, 0, 0, 60});
        Change(1, {.operation = Op::Move, .x = 100, .opacity = 55, .frames = 60});
        Change(1, {.operation = Op::Erase, .frames = 20, .delay = 40});
        Update(30 / unit);
        EXPECT_EQ(Ask(1, Info::X), 50);
        EXPECT_EQ(Ask(1, Info::Opacity), 155);
        EXPECT_EQ(picture.effects->Evaluate().shift.x, 50);
        Update(10 / unit);
        EXPECT_FALSE(picture.erasing);
        Update(20 / unit - 1);
        EXPECT_EQ(Ask(1, Info::InUse), 1);
        Update();
        EXPECT_EQ(FindPicture(1), nullptr);
    }
}

TEST_F(PictureEffectsTest, DelayedCommandsRunInTheOrderOfTheirTimesAtEveryFrameRate) {
    for (const int unit : {1, 2, 3}) {
        screenMetrics.frameUnit = unit;
        Clear();
        Show(1);
        for (const auto& [x, delay] : {std::pair(60, 6), std::pair(55, 6), std::pair(50, 5)}) {
            Change(1, {.operation = Op::Move, .x = x, .delay = delay});
        }
        Update(7);
        EXPECT_EQ(Ask(1, Info::X), 55) << unit;
    }
}

TEST_F(PictureEffectsTest, TheShortestEffectsRunAtTheLowestFrameRateToo) {
    screenMetrics.frameUnit = 3;
    Game_Picture& picture = Show(1);
    for (const Fx flash : {Fx::Flash, Fx::Pulse}) {
        Effect(1, {flash, 100, 0, 0, 2});
        Update(1);
        EXPECT_EQ(picture.effects->Evaluate().color[0], 127);
        Update(1);
        EXPECT_EQ(picture.effects->Evaluate().color[0], 0);
    }
    Effect(1, {Fx::AnimateLoop, 2, 3, 0, 2});
    Update(1);
    EXPECT_EQ(picture.effects->animation.pattern, 3);
}

TEST_F(PictureEffectsTest, ANewPictureFadesInAtItsPlaceAndALaterCommandStartsWhereItIs) {
    Show(1, {.source = "red.png", .x = 100, .opacity = 200, .frames = 10});
    Update(5);
    EXPECT_EQ(Ask(1, Info::X), 100);
    EXPECT_EQ(Ask(1, Info::Opacity), 100);
    Update(5);
    Show(1, {.source = "blue.png", .x = 200, .opacity = keep, .frames = 10});
    Update(4);
    EXPECT_EQ(Ask(1, Info::X), 140);
    Change(
        1,
        {.operation = Op::Move, .x = 0, .opacity = keep, .frames = 10});  // from where this frame would have taken it
    Update(2);
    EXPECT_EQ(Ask(1, Info::X), 120);
    EXPECT_EQ(Ask(1, Info::Opacity), 200);

    // A text and a shape are new each time.
    for (PictureSettings settings : {PictureSettings{Op::ShowString, "100"}, Shape("<SQUARE>", 20, 10, {})}) {
        Clear();
        settings.x = settings.y = 90;
        Show(1, settings);
        settings.x = settings.y = 0;
        settings.relative = true;
        settings.frames = 10;
        Show(1, settings);
        Update(5);
        EXPECT_THAT((std::array{Ask(1, Info::X), Ask(1, Info::Y)}), ElementsAre(90, 90));
        EXPECT_EQ(Ask(1, Info::Opacity), 128);
    }
}

TEST_F(PictureEffectsTest, AFadingPictureTellsWhereItIsAndHowMuchIsLeftOfIt) {
    Show(1, {.source = "blue.png", .opacity = 200});
    Change(1, {.operation = Op::Move, .x = 60, .opacity = 200, .zoomX = 50, .zoomY = 50, .angle = 7, .frames = 3});
    Update(4);
    Erase(1, 4);
    for (const int opacity : {200, 150, 100, 50}) {
        EXPECT_THAT((std::array{Ask(1, Info::Opacity), Ask(1, Info::X), Ask(1, Info::ZoomX), Ask(1, Info::Angle)}),
                    ElementsAre(opacity, 60, 50, 7));
        EXPECT_NEAR(Drawn(70, 15), opacity, 2);
        Update();
    }
}

}  // namespace
