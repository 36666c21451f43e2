/*
 * Draws small maps as text, runs map commands on them and checks where characters, followers and
 * the camera end up, or what a question stores in V(0). Positions of characters count in half
 * tiles, so tile 5 is cell 10, while the camera counts in quarter pixels. Play runs a script as
 * the main one, on behalf of a map event if its number is given, and returns the frames it took.
 */
#include <gmock/gmock.h>

#include "BasicGameData.h"
#include "CommonEventData.h"
#include "MapTest.h"
#include "RunState.h"
#include "ScriptVariable.h"

namespace {

using namespace script;
using testing::ElementsAre, testing::HasSubstr;
using MapCommandsTest = MapTest;

// Names the leader and then the five followers. Empty places keep their commas, so a gap or a
// shift shows.
std::string PartyGraphics() {
    std::string names = gamePlayer.graphicName;
    for (const Game_Character& follower : gamePlayer.followers) names += "," + follower.graphicName;
    return names;
}

TEST_F(MapCommandsTest, ADoorLeadsToAnotherMapWhereItsScriptGoesOn) {
    TextMap room({"@1"}), field(40, 30);
    room.Page(1).startType = StartType::PlayerTouch;
    // The lines behind the transfer run on the new map. This Event still means the door, so the
    // event with the same number there must not move.
    room.Page(1).commands = Script{Transfer(1, 20, 28), Place(thisEventId, 0, 0), line::QueryMap{V(0), 0}};
    field.AddEvent(1, 5, 5);
    ASSERT_TRUE(room.Store(0) && field.Store(1));
    Play(Transfer(0, 0, 0));
    WalkByKeys("6");
    StepFrames(3);

    EXPECT_EQ(ReadVariable(V(0)), 1);
    EXPECT_EQ(At(gamePlayer.followers[4]), (Cell{40, 56}));
    EXPECT_EQ(gamePlayer.GetScreenX(true), 320);
    // The map is 960 pixels high and the screen 480, so the camera stops at its lower edge, in
    // quarter pixels.
    EXPECT_EQ(gameMap.displayY, (30 * 32 - 480) * 4);
    EXPECT_EQ(At(Event(1)), (Cell{10, 10}));

    // Event 1 is now named by its number, so it does move, and a transfer within the same map
    // leaves it there.
    Play(Script{Place(1, 7, 7), Transfer(-1, 1, 1)});
    EXPECT_EQ(At(Event(1)), (Cell{14, 14}));
    EXPECT_EQ(gameMap.displayY, 0);
}

TEST_F(MapCommandsTest, OnAnotherMapThisEventIsNoStranger) {
    // Both maps have an event 1. After the transfer the script still has its own self variables,
    // but what it sets, calls or reads through This Event must not reach the other event, and
    // reading gives 0.
    constexpr int direction = 6, image = 9;
    constexpr int32_t thisItem = variableId::thisCharacter;
    TextMap room({"@1"}), field({".1."});
    field.Page(1).commands = Set(V(1), 1);
    field.Page(1).graphicName = "Stranger.png";
    ASSERT_TRUE(room.Store(0) && field.Store(1));
    Play(Transfer(0, 0, 0));
    Play(Script{Set(Self(0), 7), Transfer(1, 0, 0), Set(thisItem + direction, Direction::Up),
                SetText(thisItem + image, "Mine.png"), SetText(S(0), "\\self[0]"), line::CallMapEvent{thisEventId, 0},
                Set(V(0), thisItem)},
         1);
    EXPECT_EQ(Event(1).direction, Direction::Down);
    EXPECT_EQ(Event(1).graphicName, "Stranger.png");
    EXPECT_EQ(ReadStringVariable(S(0)), "7");
    EXPECT_EQ(ReadVariable(V(1)), 0);
    EXPECT_EQ(ReadVariable(V(0)), 0);
}

TEST_F(MapCommandsTest, ScriptsWaitForRoutesAndScrolls) {
    TextMap map(30, 3);
    map.Draw(0, {"@", "1"});
    map.Enter();
    // Nobody has the number 99, so there is no route to wait for.
    EXPECT_EQ(Play(StartWalk(99, {Go::MoveRight})), 1);
    // Each step of half a tile takes 8 frames, and one more ends the script.
    EXPECT_EQ(Play(Walk(thisEventId, {Go::MoveRight, Go::MoveRight}), 1), 2 * 8 + 1);
    Play(Script{StartWalk(playerId, {Go::MoveRight}), StartWalk(1, {{Go::Wait, 20}, Go::MoveDown}),
                line::WaitForAllRoutes{}, Set(V(0), ItemOf(1, 3))});
    // Event 1 stood in half-tile row 2 and steps down after 20 frames of waiting. A 3 is read only
    // if the script has waited for that too.
    EXPECT_EQ(ReadVariable(V(0)), 3);
    // 40 pixels at 2 per frame take 20 frames, and the camera then stands at 40 * 4.
    EXPECT_EQ(Play(line::Scroll{.x = 40, .speed = 2, .wait = 1}), 20 + 1);
    EXPECT_EQ(gameMap.displayX, 160);

    mainInterpreter.Start(
        Script{line::MoveRoute{1, Route({Go::TurnLeft}, MoveRouteData::Repeat)}, line::WaitForAllRoutes{}}, {});
    // A route that repeats has no end, so the wait would last forever. Aborting the script must
    // also release the event.
    StepFrames(5);
    mainInterpreter.abortRequested = true;
    StepFrames();
    EXPECT_FALSE(Event(1).forcedRouteActive);
}

TEST_F(MapCommandsTest, MembersJoinAndLeaveTheParty) {
    Play(Script{line::SetPartyMember{1, "a"}, line::SetPartyMember{2, "b"}, line::SetPartyMember{6, "f"}});
    gamePlayer.SetCharacterChipLayer("Hat", 1);
    // Everybody moves back by one, and the sixth member, f, drops out at the end. The hat belongs
    // to a and goes along to the first follower.
    Play(line::InsertPartyMember{1, "c"});
    EXPECT_EQ(PartyGraphics(), "c,a,b,,,");
    EXPECT_TRUE(gamePlayer.layerNames.empty());
    EXPECT_THAT(gamePlayer.followers[0].layerNames, ElementsAre("Hat"));
    Play(Script{line::RemovePartyMember{2}, line::RemovePartyMember{0}, line::InsertPartyMember{7, "g"}});
    EXPECT_EQ(PartyGraphics(), "c,b,,,,");
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("0 or lower"), HasSubstr("7 or higher")));
}

TEST_F(MapCommandsTest, FollowersAndTheCameraComeAlongUnlessToldNotTo) {
    TextMap(60, 1).Enter();
    Play(Script{line::LockCamera{1}, Place(playerId, 30, 0)});
    EXPECT_EQ(gameMap.displayX, 0);
    EXPECT_EQ(gamePlayer.followers[0].x, 60);
    Play(Script{line::LockCamera{0}, Place(playerId, 20, 0), line::ShowFollowers{0}});
    EXPECT_EQ(gamePlayer.GetScreenX(true), 320);
    // Hidden followers stay at 40 while the player takes four half steps. Showing them puts them
    // where the player is, at 44.
    WalkByKeys("6666");
    EXPECT_EQ(gamePlayer.followers[0].x, 40);
    Play(line::ShowFollowers{1});
    EXPECT_EQ(gamePlayer.followers[0].x, 44);
    Play(line::FollowersLockstep{1});
    WalkByKeys("6");
    EXPECT_EQ(gamePlayer.followers[4].x, 45);
    // Out of lockstep the last follower isn't drawn along by a single step, so it stays at 45
    // until the party is gathered at 46.
    Play(Script{line::FollowersLockstep{0}, Walk(playerId, {Go::MoveRight})});
    EXPECT_EQ(gamePlayer.followers[4].x, 45);
    Play(line::GatherParty{});
    EXPECT_EQ(gamePlayer.followers[4].x, 46);
    // The transfer also drops the camera's offset from the scroll, so the player is in the middle
    // again.
    Play(Script{line::Scroll{-200, 0, 0}, script::Transfer(-1, 30, 0), Wait(9)});
    EXPECT_EQ(gamePlayer.GetScreenX(true), 320);
}

TEST_F(MapCommandsTest, ThisEventIsAnErrorWhereNoneRuns) {
    commonEvents = {{"Vanish", CommonEventTrigger::Called, {}, Script{line::EraseEvent{thisEventId, 0}}}};
    TextMap({"@1"}).Enter();
    // No map event runs here, neither in the called event nor in the script itself, so each line
    // reports an error. Called on behalf of event 1, the same common event erases that one.
    Play(Script{Call(0), Place(thisEventId, 0, 0)});
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Vanish"), HasSubstr("This Event")));
    Play(Call(0), 1);
    EXPECT_TRUE(Event(1).erased);
}

TEST_F(MapCommandsTest, ATransferOffTheMapIsReportedInTilesAndByItsOwnLine) {
    commonEvents = {{"Clock", CommonEventTrigger::Parallel, {}, Script{Wait(1)}}};
    TextMap(4, 3).Enter();
    Play(Script{Set(V(0), 1), Transfer(-1, 9, 2)});
    EXPECT_THAT(TakeErrors(), ElementsAre(testing::AllOf(HasSubstr("[X9 Y2]"), HasSubstr("[MapEv -1 Line 1]"))));
}

TEST_F(MapCommandsTest, ATallBodyNeedsTheHalfTileAboveToo) {
    // The wall lies right above the asked tile, so a body that reaches half a tile higher doesn't
    // fit.
    TextMap({"#@", ".."}).Enter();
    for (const bool tall : {false, true}) {
        basicGameData.tallBodies = tall;
        Play(line::QueryPlace{V(0), 0, 1, true, static_cast<int32_t>(PlaceQuestion::BodyFits)});
        EXPECT_EQ(ReadVariable(V(0)), !tall);
    }
}

TEST_F(MapCommandsTest, QuestionsAreAnswered) {
    TextMap map({"@.#.", ".3=\""});
    map.data.Tile(1, 3, 0) = AutotileValue(2, 4213);
    map.Enter();
    const auto ask = [](auto... question) { return Query(V(0), question...); };
    const auto afterSetting = [](int character, int item, int value) {
        return Script{Set(ItemOf(character, item), value), Wait(1), Set(V(0), ItemOf(character, item))};
    };
    // The rows share one map and their order matters. The route with the long wait still runs when
    // the next row asks about it, and setting item 0 to 99 stops at the last column, 3, where the
    // later questions about the tag and the passage find the event. In tile (1, 1) its screen
    // place is 32 + 16 across and 2 * 32 down. Each digit of the autotile pattern is told one
    // higher, 4213 as 5324.
    const std::pair<Script, int> cases[] = {
        {ask(3, CharacterQuestion::HalfTileY), 2},
        {ask(3, CharacterQuestion::ScreenX), 48},
        {ask(3, CharacterQuestion::ScreenY), 64},
        {ask(3, CharacterQuestion::Page), 0},
        {ask(playerId, CharacterQuestion::Page), -1},
        {ask(firstFollowerId, CharacterQuestion::Id), firstFollowerId},
        {ask(3, CharacterQuestion::Pattern), 1},
        {{StartWalk(3, {{Go::Opacity, 70}, {Go::Wait, 9}}), ask(3, CharacterQuestion::Opacity)}, 70},
        {ask(3, CharacterQuestion::OnForcedRoute), 1},
        {ask(3, CharacterQuestion::SpriteHeight), 32},
        {ask(3, CharacterQuestion{9}), -1},
        {ask(4, CharacterQuestion::TileX), -1},
        {ask(1, 1, PlaceQuestion::Event), 3},
        {ask(1, 0, PlaceQuestion::Event), -1},
        {ask(1, 1, PlaceQuestion::TilesPassable), 1},
        {ask(1, 1, PlaceQuestion::Passable), 0},
        {ask(2, 0, PlaceQuestion::BodyFits), 0},
        {ask(3, 1, PlaceQuestion::Tag), 12},
        {ask(2, 1, PlaceQuestion::Counter), 1},
        {ask(2, 0, PlaceQuestion::TileOfLayer0), firstChipId + 1},
        {ask(3, 0, PlaceQuestion::AutotileNumber), 2},
        {ask(3, 0, PlaceQuestion::AutotilePattern), 5324},
        {ask(2, 0, PlaceQuestion::AutotilePattern), -1},
        {line::QueryMap{V(0), static_cast<int>(MapQuestion::Width)}, 4},
        {line::FindEvent{V(0), "Event 3"}, 3},
        {line::FindEvent{V(0), "Nobody"}, -1},
        {afterSetting(3, 0, 99), 3},
        {ask(3, CharacterQuestion::TileTag), 12},
        {ask(3, 1, PlaceQuestion::Passable), 0},
        {afterSetting(3, 6, 5), 2},
        {afterSetting(3, 7, 99), 15},
        {afterSetting(firstFollowerId, 5, 4), 4},
        {{StartWalk(playerId, {Go::MoveRight}), ask(playerId, CharacterQuestion::Moving)}, 1},
    };
    for (const auto& row : cases) {
        // No row expects -99, so a question that stores nothing can't pass with the answer of the
        // row before.
        Play(Script{Set(V(0), -99), row.first});
        EXPECT_EQ(ReadVariable(V(0)), row.second) << "row " << &row - cases;
    }

    map.looping = 1;
    map.Enter();
    // The map is 8 half tiles wide, so an event at 7 also covers 0, which belongs to the asked
    // tile.
    Event(3).PlaceCharacter(7, 2, PlaceUnit::HalfTiles);
    Play(ask(0, 1, PlaceQuestion::Event));
    EXPECT_EQ(ReadVariable(V(0)), 3) << "It stands across the seam";

    runState.testPlay = true;
    // The last tile is X 3 Y 1. INT32_MIN can't be doubled into half tiles without overflow, so it
    // must be refused before that. The two questions together bring one report.
    Play(Script{ask(4, 0, PlaceQuestion::Passable), ask(INT32_MIN, 0, PlaceQuestion::Passable)});
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("map limit X 3 Y 1")));
}

}  // namespace
