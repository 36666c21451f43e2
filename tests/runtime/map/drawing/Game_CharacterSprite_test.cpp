/*
 * Tests how a character turns into pixels: which cell of its sheet is shown, how flash and pulse
 * colour it, and what happens when an image is unusable. The first two tests ask for numbers
 * directly, without a map. The others set up a scene, change its events and look at the drawn
 * picture, either against a stored image, at single pixels, or against an earlier drawing of the
 * same scene.
 */
#include "Game_CharacterSprite.h"

#include "SceneTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using SpriteTest = SceneTest;

// Cells count from 1, row by row. For the first case the sheet has three columns; direction 4 is
// its second row and pattern 2 its third column, so 3 + 2 + 1 = 6. With diagonals there are twice
// as many columns, the diagonal directions using the right half: direction 9 is in the fourth row,
// 18 + 3 + 1 = 22.
TEST_F(SpriteTest, TheCellFollowsTheSheetsLayout) {
    const struct {
        const char* ending;
        bool diagonals;
        int direction, pattern;
        bool moving;
        int fixedCell, cell, cellWidth;
    } cases[] = {{".png", false, 4, 2, false, 0, 6, 16},  {".png", false, 7, 0, false, 0, 7, 16},
                 {".png", false, 1, 0, false, 0, 1, 16},  {".png", true, 9, 0, false, 0, 22, 8},
                 {".png", true, 3, 1, false, 0, 11, 8},   {"T.png", false, 6, 2, false, 0, 9, 12},
                 {"T.png", false, 6, 2, true, 0, 12, 12}, {"T.png", true, 1, 0, true, 0, 6, 6},
                 {"TX.png", false, 2, 1, false, 0, 2, 8}, {"TX.png", false, 2, 1, true, 0, 5, 8},
                 {"$.png", true, 8, 2, true, 0, 1, 48},   {".png", false, 2, 0, false, 12, 12, 16},
                 {".png", false, 2, 0, false, 13, 1, 16}};
    for (const auto& c : cases) {
        // The layout is read from the end of the file name, so the same picture is copied under a
        // name for each case.
        const std::string name = std::to_string(&c - cases) + c.ending;
        std::filesystem::copy("Data/hero.png", "Data/" + name);
        Game_Character character;
        character.SetCharacterGraphic(name);
        character.eightDirectionChip = c.diagonals;
        character.direction = c.direction;
        character.pattern = c.pattern;
        character.movingPrev2 = c.moving;
        character.fixedCell = c.fixedCell;
        Game_CharacterSprite sprite;
        sprite.LoadCharacterChips(character);
        EXPECT_EQ(sprite.Cell(character), c.cell) << name;
        EXPECT_EQ(character.cellWidth, c.cellWidth) << name;
    }
}

TEST_F(SpriteTest, FlashAndPulseAddUp) {
    Game_Character character;
    EXPECT_FALSE(ColorEffectOf(character));
    character.flashColor = 0xC86400;
    character.flash.left = 5;
    character.flash.total = 10;
    // A channel of 100 is neutral and 200 is full strength. 200, 100 and 0 become 255, 0 and -255,
    // and with 5 of 10 frames left, half of that.
    EXPECT_THAT(ColorEffectOf(character).value(), ElementsAre(127, 0, -127));
    character.pulseColor = 0x64C8C8;
    character.pulse.period = 10;
    character.pulse.counter = 12;
    // The pulse stands at a fifth here and adds 51 to green and blue, so blue goes from -127 to
    // -76.
    EXPECT_THAT(ColorEffectOf(character).value(), ElementsAre(127, 51, -76));
    character.pulse.mode = BlinkCycle::sawTooth;
    character.pulse.counter = 6;
    // Counter 6 of 10 leaves a strength of 0.4, which adds 102.
    EXPECT_THAT(ColorEffectOf(character).value(), ElementsAre(127, 102, -25));
}

TEST_F(SpriteTest, EveryEffectLooksRightOnGrassAndInABush) {
    const auto flash = [](Game_Character& c, int color) { c.flashColor = color, c.flash.left = c.flash.total = 9; };
    const std::function<void(Game_Character&)> looks[] = {
        [](auto& c) { c.SetCharacterChipLayer("hat.png", 3); },
        [](auto& c) { c.altitude = 10; },
        [](auto& c) { c.opacityOffset.target[0] = -128, c.shadowNumber = noShadow; },
        [](auto& c) { c.blendMode = 1; },
        [](auto& c) { c.blendMode = 2; },
        [](auto& c) { c.blendMode = 3; },
        [&](auto& c) { flash(c, 0x0064C8); },
        [](auto& c) { c.SetCharacterGraphic(""), c.graphicNumber = Wall; },
    };
    std::vector<MapEventData> figures;
    // Each look appears twice: events 0 to 7 stand on grass in row 2, events 8 to 15 in the bushes
    // of row 4.
    for (int id = 0; id < 16; ++id) figures.push_back(Figure(id, id % 8, id < 8 ? 2 : 4, "hero.png"));
    ShowMap({"........", "........", "........", "........", "wwwwwwww", "........"}, figures);
    for (Game_Event& event : gameMap.events) looks[event.id % 8](event);
    EXPECT_TRUE(LooksLike(Draw(), TEST_DATA "/looks.png"));
}

TEST_F(SpriteTest, ByNightAFlashTakesFromTheNightsLightOrAddsToIt) {
    ShowMap({"..."}, {Figure(0, 1, 0, "white$.png")});
    StartScreenTone({-127, -127, -127}, 0);
    Update(2);
    gameMap.events[0].flash.left = gameMap.events[0].flash.total = 1;
    // The night leaves 128 of white's 255. Channels below 100 scale that light, so 50 gives 64 and
    // 0 gives none; above 100 they add to it, so 130 gives 128 + 76 = 204.
    for (const auto& [flash, seen] : {std::pair{0x003264, 0xFF004080u}, {0x646482, 0xFF8080CCu}}) {
        gameMap.events[0].flashColor = flash;
        const uint32_t color = Draw().At(24, 8);
        for (const int shift : {0, 8, 16})
            EXPECT_NEAR(color >> shift & 255, seen >> shift & 255, 2) << std::hex << color;
    }
}

TEST_F(SpriteTest, BadImagesAreReportedOnceAndCanBeReplaced) {
    ShowMap({"...", "..."}, {Figure(0, 0, 1), Figure(1, 1, 1, "")});
    const TestPicture before = Draw();
    gameMap.events[0].SetCharacterChipLayer("fog.png", 1);
    // Setting the same missing name again must not report it a second time.
    for (const char* graphic : {"none.png", "none.png"}) {
        gameMap.events[1].SetCharacterGraphic(graphic);
        UpdateMapScene();
        EXPECT_EQ(Draw(), before);
    }
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("width128 height96 (base 48 x 96)"), HasSubstr("none.png")));
    EXPECT_THAT(gameMap.events[0].layerNames, ElementsAre(""));

    gameMap.events[1].SetCharacterGraphic("white$.png");
    EXPECT_EQ(PureColorAt(24, 24), white);
    // A missing layer takes the whole character off the screen, so the picture equals the one from
    // when it had no graphic.
    gameMap.events[1].SetCharacterChipLayer("none.png", 1);
    EXPECT_EQ(Draw(), before);
    gameMap.events[1].SetCharacterChipLayer("", 1);
    EXPECT_EQ(PureColorAt(24, 24), white);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("none.png")));
}

}  // namespace
