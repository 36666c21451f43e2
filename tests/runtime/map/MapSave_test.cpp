/*
 * Tests that a map can be saved at any moment and goes on from there, and that older, outdated or
 * damaged saves load or are refused in an orderly way. Save writes the map's record and then the
 * party's, and Load reads them in the same order into a new game. StartBustle sets many kinds of
 * movement and effects going, and Watch films the frames that follow, so a loaded game can be
 * compared with the one that was never interrupted.
 */
#include "MapSave.h"

#include <gmock/gmock.h>

#include <cstring>
#include <random>

#include "CharacterEffects.h"
#include "CommonEventData.h"
#include "InterpreterClients.h"
#include "MapTest.h"
#include "RandomSource.h"
#include "RouteRunner.h"
#include "SaveDataStream.h"
#include "ScriptVariable.h"

namespace {

using script::Add, script::Go, script::Route, script::Script, script::V, script::Wait;
using testing::ElementsAre, testing::HasSubstr;
using Bytes = std::vector<uint8_t>;

class MapSaveTest : public MapTest {
protected:
    // The version decides what the record holds, so the same state can be written as an older
    // save. Load has to be given the same number.
    static Bytes Save(int version = saveVersion::current, bool withTiles = true) {
        SaveDataStream stream = SaveDataStream::Writer();
        stream.version = version;
        EXPECT_TRUE(WriteMapSave(stream, gameMap, withTiles) && WritePartySave(stream, gamePlayer));
        return stream.TakeBytes();
    }

    // Into a new game, whose variables come after the map's record.
    static bool Load(std::span<const uint8_t> save, int version = saveVersion::current) {
        // StartOver clears the variables, and they come back only after both records are read.
        // Reading must therefore not depend on what a variable holds.
        const Game_Variables variables = gameVariables;
        StartOver();
        SaveDataStream stream = SaveDataStream::Reader(save);
        stream.version = version;
        const bool read = ReadMapSave(stream, true) && ReadPartySave(stream, gamePlayer);
        gameVariables = variables;
        // A save counts as read only if no byte is left over, which would show that writing and
        // reading disagree.
        return read && stream.Remaining() == 0;
    }

    // A map on which everything is under way.
    static void StartBustle(int side) {
        commonEvents = {{"Clock", CommonEventTrigger::AlwaysParallel, {}, Script{Wait(9), Add(V(1), 1)}}};
        TextMap map(side, side);
        map.Draw(0, {"@.1.2", ".....", "3.4.5"});
        map.Page(2).route.moveType = MoveType::Random;
        map.Page(2).route.moveFrequency = 1;
        map.AddPage(3).route = script::Patrol({Go::MoveDown, {Go::Wait, 7}, Go::MoveUp});
        map.Page(3, 1).conditions = {{V(2), Comparison::Equal, 1}};
        map.Page(4).startType = StartType::Parallel;
        map.Page(4).commands = Script{Add(V(0), 1), Wait(11), Add(V(0), 100)};
        ASSERT_TRUE(map.Store());
        // Set before the map is entered, so that event 3 begins with its second page, the one that
        // patrols.
        WriteVariable(V(2), 1);
        map.Enter();

        ForceMoveRoute(gamePlayer, Route({Go::MoveDown, Go::MoveRight, {Go::Wait, 9}, Go::MoveDown, Go::MoveRight}));
        ForceMoveRoute(Event(1), Route({{Go::Jump, 2, 2}, Go::MoveLeft, {Go::Jump, 0, 0}}));
        Event(5).StartErase(40);
        Event(2).SetCharacterChipLayer("Hat.png", 2);
        StartCharacterShake(Event(3), 5, 3, 9, 6);
        StartCharacterFlash(Event(3), 200, 0, 0, 30);
        StartCharacterOpacityOffset(Event(4), -90, 25);
        gameMap.StartMapScroll(300, 200, 2);
        gameMap.StartShake(true, true, 5, 4, 30);
        gameMap.StartZoom(100, 50, 200, 45);
    }

    // What could be seen in each of the next frames.
    static std::vector<std::vector<int>> Watch(int frames) {
        // Event 2 walks at random. Both films need the same seed or they would differ through that
        // alone.
        SetRandomSeed(7);
        std::vector<std::vector<int>> film;
        while (frames-- > 0) {
            StepFrames();
            std::vector<int> seen = {gameMap.displayX,     gameMap.displayY,    gameMap.shakeOffsetX,
                                     gameMap.shakeOffsetY, gameMap.zoomPercent, gameMap.frameCounter,
                                     ReadVariable(V(0)),   ReadVariable(V(1))};
            for (const int id : {-4, -3, playerId, 1, 2, 3, 4, 5}) {
                const Game_Character& c = *FindCharacter(id);
                seen.insert(seen.end(), {c.GetScreenX(true), c.GetScreenY(true), c.direction, c.pattern, c.moving,
                                         c.opacity + c.OpacityOffset(), c.flash.left, c.HasGraphic()});
            }
            film.push_back(seen);
        }
        return film;
    }
};

TEST_F(MapSaveTest, AMapSavedAmidAJumpAScrollAShakeAndARouteGoesOnExactly) {
    // Moments at which different things are in mid course, from the first frame to after some of
    // the effects have ended.
    for (const int savedAfter : {0, 5, 13, 21, 38}) {
        StartOver();
        StartBustle(24);
        StepFrames(savedAfter);
        const Bytes save = Save();
        const Game_Variables variables = gameVariables;
        const auto expected = Watch(80);
        const Bytes savedLater = Save();

        // The film has run the counting events on, and Load keeps the variables as it finds them.
        // They have to go back to the moment of the save first.
        gameVariables = variables;
        ASSERT_TRUE(Load(save));
        EXPECT_EQ(Watch(80), expected) << "saved after " << savedAfter;
        // Also compares what the film doesn't show, down to the last byte.
        EXPECT_TRUE(Save() == savedLater);
    }
}

TEST_F(MapSaveTest, OlderSavesHoldLessAndKeepTheirLooks) {
    // The versions lie on both sides of the changes checked below: zoom is held from 114 on, tile
    // flags from 115, and chip layers from 138.
    for (const int version : {99, 104, 114, 137, 140}) {
        SCOPED_TRACE(version);
        StartOver();
        StartBustle(6);
        StepFrames(3);
        Event(3).SetCharacterGraphic("CatT.png");
        Event(3).opacity = 77;
        gameMap.tileFlags.assign(48, TileFlag::Bush);
        const Game_Map before = gameMap;
        ASSERT_TRUE(Load(Save(version), version));
        // These saves don't keep a jump in mid air: event 1 is already where the jump leads, 2 to
        // the right of column 4 and 2 down, and at rest.
        EXPECT_EQ(At(Event(1)), (Cell{6, 2}));
        EXPECT_FALSE(Event(1).UpdateMovingFlag());
        EXPECT_EQ(Event(2).layerNames.size(), version < 138 ? 0u : 2u);
        EXPECT_EQ(gameMap.zoom.target[2], version < 114 ? 100 : 200);

        std::vector<int32_t> flags = version < 115 ? tilesets[0].flags : before.tileFlags;
        // In version 137 the flags come back with 16 zeros after the first 16, so 48 become 64.
        if (version == 137) flags.insert(flags.begin() + 16, 16, 0);
        EXPECT_EQ(gameMap.tileFlags, flags);

        // The page is chosen again from V(2), which is still 1. That must not put back the graphic
        // and the opacity that a script has changed.
        RefreshPagesIfRequested();
        EXPECT_EQ(Event(3).currentPage, 1);
        EXPECT_TRUE(Event(3).chipKind == ChipKind::WithStandingCell && Event(3).opacity == 77);
    }
}

TEST_F(MapSaveTest, TheMapMayHaveBeenEditedSince) {
    StartBustle(6);
    // Layer 1, column 2, row 3. GetTileAt below asks for the same place in half tiles, with the
    // layer last.
    gameMap.mapData.Tile(1, 2, 3) = 1;
    const Bytes withTiles = Save(), withoutTiles = Save(saveVersion::current, false);
    ASSERT_TRUE(TextMap({"1#2", "3.."}).Store());

    ASSERT_TRUE(Load(withTiles));
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("[Warning]")));
    // The tiles come from the save, but which events there are is up to the map of today: three
    // instead of five.
    EXPECT_EQ(gameMap.events.size(), 3u);
    EXPECT_EQ(gameMap.GetTileAt(4, 6, 1), firstChipId + 1);
    // Characters and routes of the larger map now run on what was loaded, and must get through it.
    StepFrames(30);

    ASSERT_TRUE(Load(withoutTiles));
    TakeErrors();
    // Without saved tiles the map is the edited one, 3 wide, with its wall in the second column.
    EXPECT_EQ(gameMap.GetMapWidth(), 3);
    EXPECT_EQ(gameMap.GetTileAt(2, 0, 0), firstChipId + 1);
    StepFrames(30);

    ASSERT_TRUE(TextMap({"####"}).Store());
    SaveDataStream stream = SaveDataStream::Reader(withoutTiles);
    ASSERT_TRUE(ReadMapSave(stream, false));
    EXPECT_EQ(gameMap.GetMapWidth(), 4);
    EXPECT_EQ(gameMap.GetTileAt(6, 0, 0), firstChipId + 1);
}

TEST_F(MapSaveTest, EventsAreMatchedByTheirIds) {
    TextMap before({"@2.4.6"});
    before.Enter();
    // The opacity marks whose state an event has got.
    for (const int id : {2, 4, 6}) Event(id).opacity = id;
    const Bytes save = Save();
    ASSERT_TRUE(TextMap({"12...6"}).Store());

    ASSERT_TRUE(Load(save));
    StepFrames();
    std::vector<std::array<int, 3>> events;
    for (const Game_Event& event : gameMap.events) events.push_back({event.id, event.x, event.opacity});
    // Event 1 is new and starts with its page's looks, 2 and 6 get their saved state, and 4 is
    // gone because the map no longer has it.
    EXPECT_THAT(events, ElementsAre(ElementsAre(1, 0, 255), ElementsAre(2, 2, 2), ElementsAre(6, 10, 6)));
}

TEST_F(MapSaveTest, ParallelEventsThatTheGameHasGotSinceRunToo) {
    const auto count = [](int variable) {
        return CommonEventData{"", CommonEventTrigger::AlwaysParallel, {}, Script{Wait(5), Add(V(variable), 1)}};
    };
    commonEvents = {{}, count(1)};
    TextMap map({"@."});
    ASSERT_TRUE(map.Store());
    map.Enter();
    // One frame short of the end of the wait of 5, so the event is saved with little left to do.
    StepFrames(4);
    const Bytes save = Save();

    commonEvents = {count(0), count(1), count(2)};
    ASSERT_TRUE(Load(save));
    // 4 frames before the save and 2 after it complete the saved event's round. The two new events
    // need 6 frames of their own, which the next 4 fill up.
    StepFrames(2);
    EXPECT_EQ(ReadVariable(V(1)), 1) << "The saved one goes on where it was";
    StepFrames(4);
    EXPECT_TRUE(ReadVariable(V(0)) == 1 && ReadVariable(V(2)) == 1);
}

// Nothing was entered, so the record is that of an empty map, and the map must still be empty
// after loading.
TEST_F(MapSaveTest, ASaveWithoutAMapLoads) { EXPECT_TRUE(Load(Save()) && !gameMap.Loaded()); }

TEST_F(MapSaveTest, DamagedSavesAreRefusedOrHarmless) {
    StartBustle(5);
    StepFrames(5);
    const Bytes save = Save();
    // A save that is cut off must be refused wherever it ends.
    for (size_t size = 0; size < save.size(); size += 37) EXPECT_FALSE(Load(std::span(save).first(size))) << size;

    std::mt19937 random(1);
    int accepted = 0;
    for (int round = 0; round < 800; ++round) {
        Bytes damaged = save;
        const int32_t extremes[] = {INT32_MIN, INT32_MAX, -1, 0};
        for (int hits = 0; hits < 3; ++hits) {
            // Leaves the first four bytes as they are. The highest offset is 4 + size - 8 = size -
            // 4, so the last number written still fits.
            std::memcpy(&damaged[4 + random() % (save.size() - 7)], &extremes[random() % 4], sizeof(int32_t));
        }
        if (!Load(damaged)) continue;
        ++accepted;
        // A damaged save that was accepted has to bear some frames with the player walking, too.
        inputState.direction8 = Direction::DownRight;
        Watch(4);
    }
    // If nearly all were refused, hardly any damaged state would have been run.
    EXPECT_GT(accepted, 100);
    TakeErrors();
}

}  // namespace
