/*
 * Plays picture, character, map and mask commands as small scripts and checks where they land: in
 * the answers of the picture query, in the fields of pictures and characters, or in the pixels
 * drawn. The fixture writes two images and sets V(0) to 7 before each test, so arguments given as
 * V(0) and names written with \v[0] show whether a command resolves them. Scripts within a test
 * build on each other: pictures shown by one are moved, erased or drawn after the next.
 */
#include "Game_Map.h"
#include "Game_Player.h"
#include "Game_System.h"
#include "PictureList.h"
#include "QzGraphics.h"
#include "ScriptPicture.h"
#include "ScriptTest.h"
#include "TextMap.h"

namespace {

using namespace script;
using testing::ElementsAre;
using testing::FieldsAre;
constexpr int keep = keepPictureValue;

class PictureCommands : public ScriptTest {
protected:
    void SetUp() override {
        OpenScreen(64, 64);
        WritePicture("Data/p7.png", PaintPicture(20, 10, [](int, int) { return 0xFFFFFFFF; }));
        WritePicture("Data/hole.png", PaintPicture(4, 4, [](int, int) { return 0xFF000000; }));
        WriteVariable(V(0), 7);
    }

    // Every query overwrites V(1), so a test that asks cannot keep a value of its own there.
    static std::vector<int> Ask(int picture, std::initializer_list<int> kinds) {
        std::vector<int> answers;
        for (const int kind : kinds) {
            Play(line::QueryPicture{V(1), picture, kind});
            answers.push_back(ReadVariable(V(1)));
        }
        return answers;
    }
};

TEST_F(PictureCommands, EveryArgumentReachesThePictures) {
    Play(ShowImage({V(0), 8}, "p\\v[0].png",
                   {.x = V(0),
                    .y = 2,
                    .opacity = 999,
                    .pattern = 3,
                    .blend = 2,
                    .zoomX = 40,
                    .zoomY = 50,
                    .angle = 60,
                    .red = 200,
                    .green = 0,
                    .divX = 4,
                    .divY = 5,
                    .anchor = PictureAnchor::Center,
                    .mapLinked = true}));
    // The 20 by 10 image is cut into 4 columns and 5 rows, hence cells of 5 by 2. An opacity of
    // 999 comes back as 255, and the unknown kind 99 is answered with -1.
    EXPECT_THAT(Ask(8, {0, 1, 2, 3, 4, 5, 6, 11, 12, 9, 10, 13, 99}),
                ElementsAre(7, 2, 5, 2, 3, 255, 60, 40, 50, 1, -1, -1, -1));
    EXPECT_THAT(Ask(9, {0, 8, 9}), ElementsAre(-1, 0, 0));

    // The range up to 99 runs over numbers without a picture. The move is relative, so x goes from
    // 7 to 8, while a field marked keep must not be added to its old value.
    Play({ShowShape(1, "p7.png", 30, 20, {.tiled = true}), ShowText(2, "\\v[0] up"),
          MovePictures({7, 99}, {.x = 1,
                                 .frames = 5,
                                 .opacity = keep,
                                 .pattern = keep,
                                 .blend = keep,
                                 .zoomX = keep,
                                 .angle = keep,
                                 .red = keep,
                                 .relative = true})});
    const Game_Picture& moved = *FindPicture(7);
    EXPECT_THAT(moved.target, FieldsAre(8, 2, 40, 50, 60, 255, ElementsAre(255, -255, 0)));
    EXPECT_TRUE(moved.blend == 2 && moved.move.left == 5 && moved.mapLinked && moved.anchor == PictureAnchor::Center);
    EXPECT_THAT(moved.moveLocation, FieldsAre(-1, -1, -1, 2));
    EXPECT_TRUE(FindPicture(1)->tileFrame);
    EXPECT_EQ(GetPictureSourceText(2), "7 up");

    Play({ShowImage(3, "p7.png", {.x = 1, .y = 2, .corners = {3, 4, 5, 6, V(0)}}),
          MovePictures(3, {.x = 10, .zoomX = 0, .relative = true, .corners = {20}}), ErasePictures(1),
          ErasePictures(2, 0, 1), Effect({8, 9}, PictureEffectKind::Shift, V(0), 2, 0, 4),
          line::Picture{.operation = 7}});
    // Kinds 13 and 14 give the first corner, which is the position: 1 + 10 and 2. The next six
    // give the other corners, of which only the first value moves, from 3 to 3 + 20.
    EXPECT_THAT(Ask(3, {13, 14, 15, 16, 17, 18, 19, 20, 7}), ElementsAre(11, 2, 23, 4, 5, 6, 7, 0, 100));
    UpdatePictures();
    EXPECT_TRUE(!FindPicture(0) && !FindPicture(1) && FindPicture(2));
    // One of four frames has passed: 7 / 4 and 2 / 4 are 1.75 and 0.5, which come out as 2 and 1.
    EXPECT_THAT(FindPicture(8)->effects->shift.Current(), ElementsAre(2, 1));
}

TEST_F(PictureCommands, EffectsReachCharactersAndTheMap) {
    using enum CharacterEffectKind;
    Play({Effect(playerId, Flash, 200, 100, 0, 9), Effect(playerId, Shake, 3, 4, 5, 6),
          Effect(playerId, SawBlink, 0, 0, 0, 8), Effect(playerId, OpacityOffset, -50),
          Effect(playerId, Graphic, 0, 0, 0, 0, "p\\v[0].png"), Effect(playerId, Layer, 1, 0, 0, 0, "hole.png"),
          Effect(55, Flash), Effect(MapEffectKind::Zoom, 10, 20, 150, 30), Effect(MapEffectKind::MaskOn)});
    const Game_Character& hero = *FindCharacter(playerId);
    EXPECT_THAT((std::array{hero.flashColor, hero.flash.left, hero.shake.y, hero.shake.swings, hero.pulse.period,
                            hero.pulse.mode, hero.OpacityOffset()}),
                ElementsAre(0xC86400, 9, 4, 5, 8, BlinkCycle::sawTooth, -50));
    EXPECT_EQ(hero.graphicName, "p7.png");
    EXPECT_THAT(hero.layerNames, testing::Contains("hole.png"));
    EXPECT_THAT((std::array{gameMap.zoom.target[1], gameMap.zoom.target[2], gameSystem.tileMaskMode}),
                ElementsAre(20, 150, 1));
}

TEST_F(PictureCommands, ACharacterMovesByPixelsAsFarAsTheWayIsFree) {
    TextMap({"@.#", "..#"}).Enter();
    const int x = gamePlayer.realX, y = gamePlayer.realY;
    // Positions count four units to a pixel. The result is the distance from the start of the
    // test, not from the last move.
    const auto moved = [&](int across, int down) {
        Play(Effect(playerId, CharacterEffectKind::MovePixels, across, down));
        return std::array{(gamePlayer.realX - x) / 4, (gamePlayer.realY - y) / 4};
    };
    EXPECT_THAT(moved(V(0), 3), ElementsAre(7, 3));
    // From 7 only 25 more pixels are free before the wall in the third column, so the hero stops
    // at 32, one tile from the start.
    EXPECT_THAT(moved(500, -3), ElementsAre(32, 0));
}

TEST_F(PictureCommands, APictureIsSeenThroughTheHolesOfTheMask) {
    const auto lit = [] {
        qz::ClearDrawTarget();
        DrawPictureRange(PictureLayer::BehindWindows);
        return std::ranges::count_if(TakePicture({0, 0, 20, 10}).pixels, [](uint32_t pixel) { return pixel & 255; });
    };
    Play({ShowImage(1, "p7.png"), Effect(1, PictureEffectKind::MaskOn), Effect(MaskEffectKind::ProtectAll),
          Effect(MaskEffectKind::PutImage, "hole.png", 10, 0), Effect(MaskEffectKind::PutImageCentered, "hole.png")});
    // The hole at (10, 0) shows 4 x 4 pixels. The centred one lies around the corner of the
    // screen, so only a 2 x 2 quarter of it counts.
    EXPECT_EQ(lit(), 16 + 4);
    Play(Effect(MaskEffectKind::Clear));
    EXPECT_EQ(lit(), 200);
}

}  // namespace
