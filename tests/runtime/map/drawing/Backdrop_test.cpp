/*
 * Checks how the panorama and the fog pick their image, scroll, and come through map changes and
 * saves. Several tests use an image as large as the screen with one white pixel in its corner, so
 * the place of that pixel in the drawn picture gives the whole scroll offset. Settings reach the
 * scene through gameSystem, either as a row number or as a text whose lines after the file name
 * hold the speeds and the parallax divisor. The last two tests run a whole game instead, because
 * there the order of scripts, map change and saving within a frame decides the result.
 */
#include "GameReset.h"
#include "Program.h"
#include "ProgramTest.h"
#include "SaveGame.h"
#include "SceneTest.h"
#include "ScriptMap.h"
#include "ScriptVariable.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pair;

// The map shown at the start is one blank cell, so it hides nothing of the backdrops, and a spot
// without a backdrop is black.
class BackdropTest : public SceneTest {
protected:
    BackdropTest() {
        Paint("dot.png", width, height, [](int x, int y) { return x == 0 && y == 0 ? white : blue; });
        ShowMap({" "});
    }

    // Runs one scene update of its own, so the frames that a test passes to DotAfter come on top
    // of it. Afterwards the text holds just the file name, as the further lines have moved into
    // the numeric fields.
    static void SetPanoramaText(std::string text) {
        gameSystem.panorama.text = std::move(text);
        screenState.panoramaTextChanged = true;
        UpdateMapScene();
    }

    // Where the image's first pixel is after so many frames. It must cover the screen.
    static std::pair<int, int> DotAfter(int frames) {
        // With zero frames the scene is drawn as it stands, which lets a test look at the position
        // without moving it.
        for (int frame = 0; frame < frames; ++frame) UpdateMapScene();
        const auto pixels = Draw().pixels;
        EXPECT_EQ(std::ranges::count(pixels, black), 0);
        // White is the largest colour value there is, so the largest element is the dot. The index
        // counts row by row and splits into x and y by the width.
        const int index = std::ranges::max_element(pixels) - pixels.begin();
        return {index % width, index / width};
    }
};

TEST_F(BackdropTest, ItScrollsByItselfAndWithTheMap) {
    SetPanoramaText("dot.png\r\n4\r\n-2\r\n2");
    EXPECT_EQ(gameSystem.panorama.text, "dot.png");
    EXPECT_EQ(gameSystem.panorama.number, BackdropSettings::byText);
    // Speeds are in eighths of a pixel per frame: 20 frames at 4 make 10 pixels to the right, and
    // 20 at -2 make 5 upwards, which wraps round to height - 5.
    EXPECT_THAT(DotAfter(20), Pair(10, height - 5));
    // The display position is in quarter pixels, hence the 4. The divisor 2 halves 10 * width + 40
    // to 5 * width + 20; the whole widths drop out, and the dot goes from 10 to -10, seen at width
    // - 10.
    gameMap.displayX = (10 * width + 40) * 4;
    EXPECT_THAT(DotAfter(0), Pair(width - 10, height - 5));

    // A text with fewer lines leaves the remaining values alone, so the -2 from the first text is
    // still there.
    SetPanoramaText("dot.png\n8");
    EXPECT_EQ(gameSystem.panorama.speedY, -2);
    // The divisor is capped at 999.
    SetPanoramaText("dot.png\n0\n0\n5000");
    EXPECT_EQ(gameSystem.panorama.parallaxDivisor, 999);
}

TEST_F(BackdropTest, AtHalfTheFrameRateThePanoramaKeepsItsPaceAndTheFogSlowsDown) {
    screenMetrics.frameUnit = 2;
    AddSystemRow(systemType::panoramas, {"dot.png", 8, 0, 0});
    gameSystem.panorama.number = 2;
    ChangePanorama();
    // Speed 8 is one pixel per frame at the full rate. From the same row the panorama gets 20
    // pixels and the fog below only 5, a quarter of that, because the one doubles its step and the
    // other halves it.
    EXPECT_THAT(DotAfter(9), Pair(20, 0));
    gameSystem.fog.number = 2;
    ChangeFog();
    EXPECT_THAT(DotAfter(9), Pair(5, 0));

    // The numbers are written without ChangeFog or ChangePanorama; drawing has to notice them by
    // itself.
    gameSystem.fog.number = gameSystem.panorama.number = BackdropSettings::none;
    EXPECT_EQ(PureColorAt(1, 1), black);
    EXPECT_EQ(gameSystem.fog.text, "");
}

TEST_F(BackdropTest, ItDriftsOnWhileAScriptNamesItInEveryFrame) {
    AddSystemRow(systemType::panoramas, {"dot.png", 8, 0, 0});
    const std::pair<const char*, void (*)()> ways[] = {{"text", [] { SetPanoramaText("dot.png\n8\n0"); }},
                                                       {"number", [] {
                                                            gameSystem.panorama.number = 2;
                                                            ChangePanorama();
                                                            UpdateMapScene();
                                                        }}};
    for (const auto& [name, set] : ways) {
        SCOPED_TRACE(name);
        // Another image comes between the two ways, so that the second one does not continue the
        // drift of the first.
        SetPanoramaText("sky.png");
        DotAfter(2);
        set();
        const int first = DotAfter(0).first;
        for (int frame = 0; frame < 20; ++frame) set();
        // Twenty namings in a row move the image 19 pixels. Starting over at each naming would
        // leave it at first.
        EXPECT_THAT(DotAfter(0), Pair(first + 19, 0));
        EXPECT_THAT(DotAfter(5), Pair(first + 24, 0));
        for (int time = 0; time < 3; ++time) {
            set();
            DotAfter(1);
        }
        // One frame without a naming does not end the series: starting over each time would give
        // first + 1, not first + 3.
        EXPECT_THAT(DotAfter(0), Pair(first + 3, 0)) << "in every second frame";
        DotAfter(2);
        set();
        EXPECT_THAT(DotAfter(0), Pair(first, 0));  // named once, it begins anew
    }
}

TEST_F(BackdropTest, APanoramaHidesWhatIsBehindItWhateverItsAlpha) {
    Paint("glass.png", width, height, [](int, int) { return 0x40FF0000; });
    SetPanoramaText("glass.png");
    EXPECT_EQ(Draw().At(4, 4), red);
    gameMap.zoomPercent = 150;
    EXPECT_EQ(Draw().At(4, 4), red) << "zoomed";
    // Red 255 less 155 is 100, which is 0x64 in the expected colour.
    StartScreenTone({-155, 0, 0}, 0);
    Update(2);
    EXPECT_EQ(Draw().At(4, 4), 0xFF640000) << "zoomed and toned";
    gameMap.zoomPercent = 100;
    EXPECT_EQ(Draw().At(4, 4), 0xFF640000) << "toned";
}

TEST_F(BackdropTest, ItDoesNotLeapAtTheSeamOfALoopingMap) {
    ShowMap({std::string(11, ' ')});
    gameMap.loopX = true;
    SetPanoramaText("dot.png\n0\n0\n2");
    // The screen starts 6 pixels before the seam. Counted from the seam that is -6, and halved by
    // the divisor it puts the dot at 3. Halving the full distance from the left edge instead would
    // make the image jump when the map wraps.
    gameMap.displayX = (11 * tile - 6) * quartersPerPixel;
    EXPECT_THAT(DotAfter(1), Pair(3, 0));
}

TEST_F(BackdropTest, FogThatMultipliesLeavesTheMapAloneWhereItIsTransparent) {
    // The right part is transparent black. Multiplying by its colour without regard to alpha would
    // turn the white figure black there.
    Paint("dusk.png", width, height, [](int x, int) { return x < 8 ? red : 0; });
    ShowMap({"."}, {Figure(0, 0, 0, "white$.png")});
    gameSystem.fog = {.number = BackdropSettings::byText, .text = "dusk.png"};
    gameSystem.fogBlend = 3;
    EXPECT_EQ(PureColorAt(4, 4), red);
    EXPECT_EQ(PureColorAt(12, 4), white);
}

TEST_F(BackdropTest, ANewMapLeavesTheFogAsScriptsHaveSetIt) {
    gameSystem.fog.number = 1;
    ChangeFog();
    // These follow ChangeFog because a change of row brings the row's own values with it.
    gameSystem.fog.speedX = 3;
    gameSystem.fog.parallaxDivisor = 4;
    ShowMap({" "});
    EXPECT_EQ(PureColorAt(4, 0), white);
    EXPECT_THAT(std::pair(gameSystem.fog.speedX, gameSystem.fog.parallaxDivisor), Pair(3, 4));
}

TEST_F(BackdropTest, ANewMapsTextIsNotLostToTheOldMapsNumber) {
    gameSystem.panorama.number = 0;
    ShowMap({" "});
    SetPanoramaText("dot.png");
    EXPECT_THAT(DotAfter(0), Pair(0, 0));
}

TEST_F(BackdropTest, ALoadedGameKeepsTheSpeedsThatEventsHaveSet) {
    gameSystem.fog = {.number = 1, .speedX = 3, .parallaxDivisor = 4, .text = {}};
    RestoreMapScene();
    EXPECT_EQ(PureColorAt(4, 0), white);
    EXPECT_EQ(gameSystem.fog.speedX, 3);
    EXPECT_EQ(gameSystem.fog.parallaxDivisor, 4);
}

TEST_F(BackdropTest, ALoadedGameAppliesOnlyATextThatWasStillWaiting) {
    gameSystem.panorama = {.number = 0, .text = "sky.png"};
    screenState.panoramaTextChanged = true;  // by setting up a map whose row has a text
    gameSystem.fog = {.number = BackdropSettings::byText, .text = "dot.png\n8"};
    RestoreMapScene();
    EXPECT_THAT(DotAfter(4), Pair(3, 0));
    // Applying the panorama's text would have turned the number into byText. The fog's number is
    // byText already, so its text, speed line included, does take effect.
    EXPECT_EQ(gameSystem.panorama.number, 0);
}

TEST_F(BackdropTest, MissingAndSmallImagesAreReportedOnce) {
    AddSystemRow(systemType::panoramas, {"none.png", 0, 0, 0});
    gameSystem.fog.number = 2;
    // The second Draw further down must add nothing to the list, which ElementsAre compares in
    // full.
    Draw();
    SetPanoramaText("gone.png");
    Draw();
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("none.png"), HasSubstr("fog image was changed to 2"),
                                          HasSubstr("gone.png"), HasSubstr("The background image was changed")));
    SetPanoramaText("white$.png");
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("W16 H16")));
    // An image smaller than the screen is reported but still shown once at the corner, without
    // being repeated.
    EXPECT_EQ(PureColorAt(15, 15), white);
    EXPECT_EQ(PureColorAt(16, 16), black);
}

using BackdropProgramTest = ProgramTest;

TEST_F(BackdropProgramTest, WhatAMapsParallelPageDoesToTheFogOnArrivalStays) {
    using namespace script;
    constexpr int fogRow = 61, fogSpeedX = 62;  // system variables
    game.AddSystemRow(systemType::panoramas, {"Tiles.png", 1, 1, 0});
    AddEvent(0, 0, 0, StartType::Parallel,
             {Set(Sys(fogRow), 0), Set(Sys(fogSpeedX), 7), line::EraseEvent{thisEventId}});
    WriteAndStart();
    ASSERT_TRUE(Frames(3));
    EXPECT_EQ(gameSystem.fog.speedX, 7);
}

TEST_F(BackdropProgramTest, ASaveInTheFrameThatChangesThePanoramaHoldsTheNewOne) {
    using namespace script;
    game.basic.screenWidth = game.basic.screenHeight = 64;
    WritePicture("Data/Old.png", PaintPicture(64, 64, [](int, int) { return 0xFFFF0000; }));
    WritePicture("Data/New.png", PaintPicture(64, 64, [](int, int) { return 0xFF0000FF; }));
    game.AddSystemRow(systemType::panoramas, {"Old.png", 3, 5, 2});
    const int row = game.AddSystemRow(systemType::panoramas, {"New.png", 16, -8, 1});
    // With the bottom layer empty the panorama shows through at the pixel that is compared later.
    for (MapData& map : game.maps) map.layers[0].assign(20 * 15, emptyTile);
    const Script save = line::Save{.file = "Now.sav"};
    // The event on the second map saves as soon as the player arrives; the two script cases carry
    // the save in their own commands.
    AddEvent(1, 9, 9, StartType::Parallel, {save, line::EraseEvent{thisEventId}});
    auto& maps = game.system.types[systemType::maps].rows;
    const struct {
        const char* how;
        DbValue row, text;
        Script change;
    } cases[] = {
        {"by the map's row", row, "", line::Transfer{.map = 1}},
        {"by the map's text", -3, "New.png\n24\n8", line::Transfer{.map = 1}},
        {"by the map's text of one line", -3, "New.png", line::Transfer{.map = 1}},
        {"by a script", -2, "", {SetText(SysS(30), "New.png"), save}},
        {"to none by a script", -2, "", {SetText(SysS(30), ""), save}},
    };
    const std::vector<CommonEventData> usual = game.commonEvents;
    for (const auto& [how, number, text, change] : cases) {
        SCOPED_TRACE(how);
        // The old image's row was added just before the new one's, so it is row - 1.
        maps[0].cells[4] = row - 1;
        maps[1].cells[4] = number;
        maps[1].cells[7] = text;
        // AddOpening adds to the common events, so each case starts from the untouched list.
        game.commonEvents = usual;
        AddOpening({Wait(3), change});
        WriteAndStart();
        const auto sky = [] {
            // The binding names every field of the settings, so a field added to them stops this
            // from compiling until it is compared too.
            const auto& [number, speedX, speedY, parallaxDivisor, text] = gameSystem.panorama;
            return std::tuple(number, speedX, speedY, parallaxDivisor, text, TakePicture().At(0, 0));
        };
        ASSERT_TRUE(FramesUntil([] { return SaveExists("Now.sav"); }));
        const auto played = sky();
        ASSERT_TRUE(StartNewGame());
        RequestLoad("Now.sav");
        ASSERT_TRUE(Frames(1));
        EXPECT_EQ(sky(), played);
        // A file left behind would end the wait of the next case before its own save is written.
        std::filesystem::remove("Now.sav");
        EndProgram();
    }
}

}  // namespace
