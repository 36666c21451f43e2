#include "PictureGeometry.h"

#include "BasicGameData.h"
#include "Game_Map.h"
#include "Game_System.h"
#include "GlyphCache.h"
#include "InputState.h"
#include "PictureTest.h"
#include "ScreenMetrics.h"

namespace {

class PictureGeometry : public PictureTest {
protected:
    // 20 x 10 tiles of 32 pixels.
    static void LookAtMap(int x, int y, bool loops = false) {
        gameMap.mapData.header.width = 20;
        gameMap.mapData.header.height = 10;
        gameMap.loopX = gameMap.loopY = loops;
        gameMap.displayX = 4 * x;
        gameMap.displayY = 4 * y;
    }

    static int Hit(int x, int y) {
        inputState.mouseX = x;
        inputState.mouseY = y;
        return Ask(1, Info::UnderMouse);
    }
};

constexpr PictureCorners square{{{100, 100}, {140, 100}, {100, 140}, {140, 140}}};

TEST_F(PictureGeometry, SettingsMovesAndEffectsPutTheBoxWhereItBelongs) {
    struct Case {
        const char* what;
        PictureSettings shown;
        PictureBox<int> box;  // of a turned image: its reference point, twice
        std::vector<PictureSettings> then{};
        std::vector<PictureEffect> effects{};
        int frames = 0;
    };
    const PictureSettings move{.operation = Op::Move, .x = 100, .y = 60, .zoomX = 200, .zoomY = 200, .frames = 30};
    const Case cases[] = {
        {"top left", {.x = 10, .y = 20}, {10, 20, 110, 70}},
        {"centre", {.anchor = Anchor::Center}, {-50, -25, 50, 25}},
        {"bottom left", {.anchor = Anchor::BottomLeft}, {0, -50, 100, 0}},
        {"top right", {.anchor = Anchor::TopRight}, {-100, 0, 0, 50}},
        {"top centre", {.anchor = Anchor::TopCenter}, {-50, 0, 50, 50}},
        {"bottom centre", {.anchor = Anchor::BottomCenter}, {-50, -50, 50, 0}},
        {"bottom right, zoomed",
         {.anchor = Anchor::BottomRight, .x = 300, .y = 200, .zoomX = 200, .zoomY = 200},
         {100, 100, 300, 200}},
        {"-0.5 is -1", {.anchor = Anchor::Center, .zoomX = 1, .zoomY = 2}, {-1, -1, 0, 0}},
        {"mirrored", {.x = 200, .zoomX = -100}, {200, 0, 100, 50}},
        {"a cell", {.divX = 3, .divY = 2}, {0, 0, 33, 25}},
        {"a whole turn", {.angle = -3600}, {0, 0, 100, 50}},
        {"half a turn", {.x = 10, .angle = 1800}, {60, 25, 60, 25}},
        {"turned, bottom centre", {.anchor = Anchor::BottomCenter, .angle = 1}, {50, -50, 50, -50}},
        {"turned, bottom centre, halfway",
         {.anchor = Anchor::BottomCenter, .angle = 1},
         {125, -45, 125, -45},
         {move},
         {},
         15},
        {"a shape doesn't turn", Shape("<SQUARE>", 30, 20, {.zoomX = 200, .angle = 450}), {0, 0, 60, 20}},
        {"halfway", {}, {50, 30, 200, 105}, {move}, {}, 15},
        {"arrived", {}, {100, 60, 300, 160}, {move}, {}, 31},
        {"an erase ends the move", {}, {100, 60, 300, 160}, {move, {.operation = Op::Erase, .frames = 30}}, {}, 15},
        {"one zoom kept keeps both", {}, {0, 0, 100, 50}, {{.operation = Op::Move, .zoomX = 150, .zoomY = keep}}},
        {"relative", {.x = 5, .y = 5}, {8, 1, 108, 51}, {{.operation = Op::Move, .x = 3, .y = -4, .relative = true}}},
        {"a new anchor doesn't jump",
         {},
         {0, 0, 100, 50},
         {{.source = "red.png", .anchor = Anchor::Center, .x = 200, .frames = 10}}},
        {"shift", {}, {10, -5, 110, 45}, {}, {{Fx::Shift, 20, -10, 0, 10}}, 5},
        {"about a pivot", {.x = 10}, {-30, 0, 170, 100}, {}, {{Fx::PivotScale, 50, 0, 200}}},
        {"effect zoom and breath",
         {.zoomX = 50},
         {0, 0, 110, 35},
         {},
         {{Fx::Zoom, 200, 50}, {Fx::Breathing, 10, 20, 0, 4}},
         4},
        {"an orbit turns along", {.zoomX = 200, .angle = 900}, {100, 45, 100, 45}, {}, {{Fx::Orbit, 10, 0}}},
        {"an angle offset", {}, {50, 25, 50, 25}, {}, {{Fx::AngleOffset, 300}}},
    };
    for (Case test : cases) {
        Clear();
        if (test.shown.source.empty()) test.shown.source = "red.png";
        Game_Picture& picture = Show(1, test.shown);
        for (const auto& settings : test.then) Change(1, settings);
        for (const auto& effect : test.effects) Effect(1, effect);
        Update(test.frames);
        EXPECT_EQ(PlacePicture(picture).box, test.box) << test.what;
    }
}

TEST_F(PictureGeometry, FreeCornersAreCarriedZoomedAndTurned) {
    struct Case {
        const char* what;
        std::vector<PictureSettings> commands;
        PictureCorners corners;
        int frames = 0;
    };
    const PictureSettings shown{.operation = Op::ShowCorners, .source = "red.png", .corners = square};
    const Case cases[] = {
        {"as given", {shown}, square},
        {"carried", {shown, {.operation = Op::Move, .x = 20, .y = 30}}, {{{0, 10}, {40, 10}, {0, 50}, {40, 50}}}},
        {"relative",
         {shown, {.operation = Op::Move, .x = 1, .relative = true}},
         {{{101, 100}, {141, 100}, {101, 140}, {141, 140}}}},
        {"zoomed",
         {shown, {.operation = Op::Move, .x = 120, .y = 120, .zoomX = 200}},
         {{{80, 100}, {160, 100}, {80, 140}, {160, 140}}}},
        {"turned",
         {shown, {.operation = Op::Move, .x = 120, .y = 120, .angle = 300}},
         {{{112, 92}, {147, 112}, {92, 127}, {127, 147}}}},
        {"halfway from a box",
         {{.source = "red.png"}, {.operation = Op::MoveCorners, .corners = square, .frames = 10}},
         {{{50, 50}, {120, 50}, {50, 95}, {120, 95}}},
         5},
    };
    for (const Case& test : cases) {
        Clear();
        Game_Picture& picture = Show(1, test.commands[0]);
        for (const auto& settings : std::span(test.commands).subspan(1)) Change(1, settings);
        Update(test.frames);
        PlacePicture(picture);
        EXPECT_EQ(picture.drawnCorners, test.corners) << test.what;
    }
    EXPECT_EQ(GetPictureInfo(1, 20), 95);

    // Another source takes the picture off its corners and puts it at their centre.
    Show(1, {.source = "blue.png", .relative = true});
    EXPECT_EQ(GetPictureInfo(1, 13), -1);
    EXPECT_EQ(Ask(1, Info::X), 85);
    for (const PictureSettings& other : {Shape("<SQUARE>", 20, 10, {.relative = true, .frames = 10}),
                                         Shape("red.png", 20, 10, {.relative = true, .frames = 10}),
                                         {.operation = Op::ShowString, .source = "Text", .relative = true}}) {
        Clear();
        Show(1, shown);
        Show(1, other);
        EXPECT_EQ(Ask(1, Info::X), 120) << other.source;
        EXPECT_EQ(Ask(1, Info::Y), 120) << other.source;
    }
}

TEST_F(PictureGeometry, ALinkedPictureScrollsWithTheMapAndRoundALoopingOne) {
    LookAtMap(100, 40);
    Game_Picture& picture = Show(1, {.source = "red.png", .mapLinked = true, .x = 10, .y = 20});
    EXPECT_EQ(PlacePicture(picture).box, (PictureBox<int>{10, 20, 110, 70}));
    LookAtMap(600, 40);
    EXPECT_EQ(PlacePicture(picture).box.left, -490);
    LookAtMap(600, 40, true);
    EXPECT_EQ(PlacePicture(picture).box.left, 150);
    EXPECT_EQ(Ask(1, Info::X), 150);
    LookAtMap(130, 40, true);  // partly on the screen: it stays
    EXPECT_EQ(Ask(1, Info::X), -20);
    EXPECT_EQ(PlacePicture(picture).box.left, -20);

    // Freed by a relative show, it stays where it is on the screen.
    Show(1, {.source = "red.png", .relative = true});
    LookAtMap(0, 0);
    EXPECT_EQ(PlacePicture(picture).box.left, -20);
}

// On free corners or off them, linked to the map or not, and shown again before it was ever drawn.
TEST_F(PictureGeometry, APictureThatIsShownAgainWhereItStandsStaysThere) {
    const auto place = [](Game_Picture& picture) {
        PlacePicture(picture);
        return picture.freeTransform ? picture.drawnCorners : CornersOf(picture.drawn);
    };
    const auto settings = [](bool corners, bool linked, int x, int y) {
        PictureSettings settings{.source = "red.png", .mapLinked = linked, .x = x, .y = y};
        if (corners) settings.operation = Op::ShowCorners;
        settings.corners = {{{x, y}, {x + 100, y}, {x, y + 50}, {x + 100, y + 50}}};
        return settings;
    };
    for (int round = 0; round < 64; ++round) {
        const bool fromCorners = round & 1, wasLinked = round & 2, toCorners = round & 4, isLinked = round & 8;
        const bool relative = round & 16, loops = round & 32;
        if (fromCorners && !toCorners && !relative) continue;  // this puts the centre there
        Clear();
        LookAtMap(loops ? 600 : 128, 64, loops);
        PictureSettings first = settings(fromCorners, wasLinked, 100, 60);
        if (!fromCorners && toCorners) first.source = "four.png", first.zoomX = 500, first.zoomY = 250;
        Game_Picture& picture = Show(1, first);
        if (loops) LookAtMap(10, 64, true);
        const int x = loops && wasLinked ? 50 : 100;
        PictureSettings again = settings(toCorners, isLinked, x, 60);
        again.frames = 4;
        again.relative = relative;
        if (relative) again.x = again.y = 0, again.corners = {};
        Show(1, again);
        for (int frame = 0; frame < 6; ++frame, Update()) {
            ASSERT_EQ(place(picture), settings(true, false, x, 60).corners) << "round " << round << " frame " << frame;
        }
    }
}

TEST_F(PictureGeometry, ATextTurnsAboutItsAnchorAndStandsInScreenPixels) {
    screenMetrics.scale = 2;
    Game_Picture& picture =
        Show(1, {.operation = Op::ShowString, .source = "", .anchor = Anchor::Center, .x = 100, .y = 50, .angle = 900});
    picture.cellWidth = 40;
    picture.cellHeight = 10;
    PlacePicture(picture);
    EXPECT_NEAR(picture.textObject->originX, 2 * 105, 0.01);
    EXPECT_NEAR(picture.textObject->originY, 2 * 30, 0.01);
}

TEST_F(PictureGeometry, TheMouseIsFoundOnWhatIsDrawn) {
    Show(1, {.source = "red.png", .x = 200, .y = 100, .zoomX = -100});
    EXPECT_TRUE(Hit(100, 100) && Hit(200, 150));
    EXPECT_FALSE(Hit(99, 100) || Hit(200, 151));

    // Upright it would reach from 100, 100 to 200, 150.
    Show(1, {.source = "red.png", .mapLinked = true, .x = 130, .y = 100, .angle = 900});
    LookAtMap(30, 0);
    EXPECT_TRUE(Hit(130, 80) && Hit(150, 125) && Hit(170, 170));
    EXPECT_FALSE(Hit(110, 125) || Hit(185, 125));
    basicGameData.version = 229;
    EXPECT_TRUE(Hit(110, 125) && !Hit(130, 80));

    Show(
        1,
        {.operation = Op::ShowCorners, .source = "red.png", .corners = {{{100, 0}, {200, 100}, {0, 100}, {100, 200}}}});
    EXPECT_TRUE(Hit(10, 10));
    basicGameData.version = 312;
    EXPECT_TRUE(!Hit(10, 10) && Hit(100, 100) && Hit(100, 0) && Hit(60, 130));
    Erase(1);
    EXPECT_FALSE(Hit(100, 100));
}

TEST_F(PictureGeometry, TheMouseIsFoundOnAllOfATurnedOrZoomedPictureAndNotBesideIt) {
    SelectDefaultFont();
    gameSystem.pictureTextSpeed = 1'000'000;
    LookAtMap(128, 64);
    constexpr int angles[] = {0, 300, 900, -1350}, anchors = 7, step = 5;
    for (int round = 0; round < 4 * anchors; ++round) {
        const bool isText = round % 3 == 0;
        Clear();
        Show(1, {.operation = isText ? Op::ShowString : Op::Show,
                 .source = isText ? "MHMHMH" : "red.png",
                 .anchor = static_cast<Anchor>(round % anchors),
                 .mapLinked = round % 2 == 0,
                 .x = 160,
                 .y = 120,
                 .zoomX = 80,
                 .angle = angles[round % 4]});
        Effect(1, {Fx::PivotScale, 140, 100, 150});
        Effect(1, {Fx::Shift, 5, -10});
        Update();
        Draw();
        const TestPicture screen = TakePicture();
        int hits = 0, missed = 0;
        for (int y = 0; y < screen.height; y += step) {
            for (int x = 0; x < screen.width; x += step) {
                const bool hit = Hit(x, y);
                hits += hit;
                missed += !hit && (screen.At(x, y) & 0xFFFFFF) != 0;
            }
        }
        const double expected = Ask(1, Info::Width) * 0.8 * 1.5 * Ask(1, Info::Height) * 1.5 / (step * step);
        EXPECT_LE(missed, expected * 0.1) << "round " << round;
        EXPECT_NEAR(hits, expected, expected * 0.2) << "round " << round;
    }
}

}  // namespace
