// Writing and reading walk one list of fields, so they agree with each other even when both are wrong. Saves that older
// builds have written pin the format: one for each version, in data/. None of them is ever written anew.

#include <gmock/gmock.h>

#include "GameReset.h"
#include "Game_SaveSnapshot.h"
#include "ProgramTest.h"
#include "SaveDataStream.h"
#include "SaveGame.h"
#include "SaveVersions.h"
#include "ScriptFlow.h"
#include "ScriptMap.h"
#include "ScriptPicture.h"
#include "ScriptScreen.h"
#include "ScriptVariable.h"

namespace {

using namespace script;
using testing::ElementsAre;

constexpr int firstStoredVersion = 141;

template <class... Values>
std::vector<int> Numbers(const Values&... values) {
    return {static_cast<int>(values)...};
}

// A game that saves itself in a called event, amid a jump, a scroll and a picture's move. Its values differ from each
// other, so that two fields can't change places unseen.
class StoredSaveTest : public ProgramTest, public testing::WithParamInterface<int> {
protected:
    static constexpr int jumper = 0, counter = 1, calledEvent = 1, openingEvent = 2;

    void SetUp() override {
        game.basic.screenWidth = 160;
        game.basic.screenHeight = 128;
        game.tilesets.push_back(game.tilesets[0]);
        game.changeable.types = {{"Bag", {{"Count", 0}, {"Name", ""}}}};
        AddEvent(0, 3, 9, StartType::ActionKey, {});
        AddEvent(0, 12, 2, StartType::Parallel, {Add(Self(3), 7), Wait(1000)});
        game.commonEvents.push_back({.commands = Script{SetText(CSelf(6), "inner"), Wait(6), line::Save{.file = name},
                                                        Wait(2), Return(CSelf(1))}});
        AddOpening({ValuesAndSettings(), Motions(), Call(calledEvent, {61, 62}, {}, V(4)), Set(V(5), 63)});
        WritePicture("Data/Hole.png", PaintPicture(16, 8, [](int, int) { return 0xFF000000; }));
        WriteAndStart();
        ASSERT_TRUE(FramesUntil([this] { return SaveExists(name); }));

        // The first run of a new version stores its save.
        const std::string stored = TEST_DATA "/version" + std::to_string(GetParam()) + ".sav";
        if (GetParam() == saveVersion::current && !std::filesystem::exists(stored)) {
            Write(stored, Read(name));
            FAIL() << stored << " is new: commit it";
        }
        Write(name, Read(stored));
        ASSERT_TRUE(StartNewGame());
        // What an older save lacks must not stay as the running game has it.
        FillMaskScreen(false);
        gameSystem.bgmFileParams.setByEvent = gameSystem.bgsFileParams.setByEvent = true;
        ASSERT_TRUE(LoadGame(name));
    }

    static Script ValuesAndSettings() {
        return {Set(V(0), 51),
                Set(V(2, 3), 52),
                SetText(S(1), "text"),
                Set(Cdb(0, 1, 0), 53),
                SetText(Cdb(0, 1, 1), "cell"),
                Set(Sys(1), 54),
                Set(Sys(2), 55),
                Set(Sys(95), 0),
                Set(Sys(131), 6),
                Set(Sys(132), -4),
                line::AllowKeys{.up = 0, .down = 1, .left = 1, .right = 0, .confirm = 0},
                line::SwitchTileset{.tileset = 1},
                line::SetMapTile{.layer = 1, .x = 4, .y = 7, .width = 1, .height = 1, .tileId = firstChipId + 5},
                line::ChangeTileSetting{firstChipId + 6, TileFlag::Bush},
                line::SetPartyMember{2, "Hero.png"},
                Effect(MaskEffectKind::ProtectAll),
                Effect(MaskEffectKind::PutImage, "Hole.png", 56, 57)};
    }

    static Script Motions() {
        using Kind = CharacterEffectKind;
        return {Walk(playerId, {Go::MoveRight, Go::MoveRight, Go::MoveRight, Go::MoveUp}),
                StartWalk(playerId, {Go::MoveDownRight}),
                StartWalk(jumper, {{Go::MoveSpeed, 1}, {Go::Opacity, 201}, {Go::Altitude, 13}, {Go::Jump, 5, -3}}),
                Effect(jumper, Kind::Flash, 1, 2, 3, 41),
                Effect(jumper, Kind::SawBlink, 4, 5, 6, 42),
                Effect(jumper, Kind::Shake, 19, 29, 9, 22),
                Effect(jumper, Kind::OpacityOffset, -43, 0, 0, 44),
                line::Scroll{70, -30, 2},
                line::ShakeScreen{1, 4, 5, 45},
                Effect(MapEffectKind::Zoom, 64, 32, 180, 46),
                Tone(-10, 20, 30, 47),
                ShowImage(7, "Hero.png",
                          {.x = 11,
                           .y = 12,
                           .opacity = 210,
                           .pattern = 5,
                           .zoomX = 90,
                           .zoomY = 80,
                           .angle = 14,
                           .divX = 3,
                           .divY = 4}),
                MovePictures(7, {.x = 71,
                                 .y = 72,
                                 .frames = 48,
                                 .opacity = 220,
                                 .pattern = 6,
                                 .blend = 1,
                                 .zoomX = 130,
                                 .zoomY = 140,
                                 .angle = 150,
                                 .red = 120,
                                 .green = 60,
                                 .blue = 180}),
                Effect(7, PictureEffectKind::Shift, 15, 16, 0, 49),
                Effect(7, PictureEffectKind::Shake, 17, 18, 21, 23),
                ShowText(8, "Late", {.x = 24, .y = 25, .frames = 26, .delay = 50})};
    }

    const std::string name = "Save/Stored.sav";
};

TEST_P(StoredSaveTest, LoadsWithEveryValueInItsPlace) {
    const Game_Map& map = gameMap;
    EXPECT_THAT(Numbers(map.mapId, map.displayX, map.displayY, map.GetTileAt(8, 14, 1), map.tileFlags[firstChipId + 6]),
                ElementsAre(0, 610, 430, firstChipId + 5, TileFlag::Bush));
    for (const auto& [scroll, expected] :
         {std::pair(map.scrollX, Numbers(1, 238, 7)), {map.scrollY, Numbers(-1, 102, 3)}}) {
        EXPECT_EQ(Numbers(scroll.sign, scroll.remain, scroll.step), expected);
    }
    EXPECT_THAT(Numbers(map.shakeX.power, map.shakeX.speed, map.shakeX.duration, map.shakeX.position, map.shakeY.power),
                ElementsAre(4, 5, 39, 512, 0));
    EXPECT_THAT(Numbers(map.zoom.target[0], map.zoom.target[1], map.zoom.target[2], map.zoom.frames.total,
                        map.zoom.frames.left, map.zoomCenterX, map.zoomCenterY, map.zoomPercent),
                ElementsAre(64, 32, 180, 46, 40, 9, 5, 111));

    EXPECT_EQ(map.tilesetNumber, GetParam() >= saveVersion::measures);

    const Game_Event& event = map.events.at(jumper);
    EXPECT_THAT(Numbers(event.x, event.y, event.realX, event.realY, event.jumpCount, event.jumpPeak, event.altitude,
                        event.opacity, event.direction, event.moveSpeed, event.routeIndex),
                ElementsAre(11, 15, 488, 1086, 12, 9, 13, 201, 6, 1, 4));
    EXPECT_THAT(Numbers(event.flashColor, event.flash.total, event.flash.left, event.pulseColor, event.pulse.period,
                        event.pulse.counter, event.pulse.mode),
                ElementsAre(0x010203, 41, 35, 0x040506, 42, 6, 1));
    EXPECT_THAT(Numbers(event.shake.x, event.shake.y, event.shake.swings, event.shake.swingFrames, event.shake.counter,
                        event.shakeOffsetX, event.shakeOffsetY, event.OpacityOffset()),
                ElementsAre(19, 29, 9, 11, 16, 9, 14, -6));
    EXPECT_EQ(map.events.at(counter).interpreters.at(0).position.line, 2);

    const Game_Character& follower = gamePlayer.followers[0];
    EXPECT_THAT(Numbers(gamePlayer.x, gamePlayer.y, gamePlayer.realX, gamePlayer.realY, follower.x, follower.y),
                ElementsAre(14, 10, 880, 624, 13, 10));
    EXPECT_THAT(std::span(gamePlayer.moveHistory).first(4), ElementsAre(3, 8, 6, 6));
    EXPECT_EQ(follower.graphicName, "Hero.png");

    const Game_Picture& picture = *FindPicture(7);
    for (const auto& [pose, expected] : {std::pair(picture.start, Numbers(11, 12, 90, 80, 14, 210, 0, 0, 0)),
                                         {picture.target, Numbers(71, 72, 130, 140, 150, 220, 51, -102, 204)}}) {
        EXPECT_EQ(Numbers(pose.posX, pose.posY, pose.zoomX, pose.zoomY, pose.angle, pose.opacity, pose.color[0],
                          pose.color[1], pose.color[2]),
                  expected);
    }
    EXPECT_THAT(
        Numbers(picture.move.total, picture.move.left, picture.divX, picture.divY, picture.patternNo, picture.blend),
        ElementsAre(48, 42, 3, 4, 6, 1));
    const auto& shift = picture.effects->shift;
    const auto& shake = picture.effects->shake;
    EXPECT_THAT(Numbers(shift.target[0], shift.target[1], shift.frames.total, shift.frames.left, shake.x, shake.y,
                        shake.swings, shake.swingFrames, shake.counter),
                ElementsAre(15, 16, 49, 43, 17, 18, 21, 23, 40));
    const PictureSettings& late = FindPicture(8)->delayedCommands.at(0).settings;
    EXPECT_THAT(Numbers(late.x, late.y, late.frames, late.delay), ElementsAre(24, 25, 26, 44));

    std::vector<int> values;
    for (const int id : {V(0), V(2, 3), Cdb(0, 1, 0), Sys(1), Sys(2), Sys(131), Sys(132), SelfOf(counter, 3), V(4)}) {
        values.push_back(ReadVariable(id));
    }
    EXPECT_THAT(values, ElementsAre(51, 52, 53, 54, 55, 6, -4, 7, 0));
    EXPECT_EQ(ReadStringVariable(S(1)) + ReadStringVariable(Cdb(0, 1, 1)), "textcell");
    EXPECT_EQ(gameVariables.commonSelves.at(calledEvent).strings[1], "inner");
    EXPECT_THAT(gameSystem.tone.target, ElementsAre(-10, 20, 30));
    const auto [up, down, left, right, confirm] = inputState.allowed;
    EXPECT_THAT(Numbers(up, down, left, right, confirm), ElementsAre(0, 1, 1, 0, 0));

    EXPECT_THAT(Numbers(gameSystem.bgmFileParams.setByEvent, gameSystem.bgsFileParams.setByEvent),
                ElementsAre(GetParam() >= 142, 0));
    const MaskLog& mask = GetMaskLog();
    EXPECT_EQ(mask.on, GetParam() >= saveVersion::mask) << "an older save must not keep the running game's";
    if (mask.on) {
        const MaskPut& put = mask.puts.at(0);
        EXPECT_THAT(Numbers(mask.filledProtected, put.x, put.y, put.protects), ElementsAre(1, 56, 57, 0));
        EXPECT_EQ(put.name, "Hole.png");
    }

    // The called event goes on behind its Save, and returns to its caller.
    EXPECT_THAT(Numbers(mainInterpreter.position.commonEventId, mainInterpreter.position.line,
                        mainInterpreter.callers.at(0).position.commonEventId),
                ElementsAre(calledEvent, 3, openingEvent));
    ASSERT_TRUE(Frames(3));
    EXPECT_THAT(Numbers(ReadVariable(V(4)), ReadVariable(V(5))), ElementsAre(62, 63));
}

INSTANTIATE_TEST_SUITE_P(, StoredSaveTest, testing::Range(firstStoredVersion, saveVersion::current + 1),
                         testing::PrintToStringParamName());

}  // namespace
