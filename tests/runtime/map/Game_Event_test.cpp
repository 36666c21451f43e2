#include "BasicGameData.h"
#include "CommonEventData.h"
#include "MapTest.h"
#include "MapTransfer.h"
#include "ScriptVariable.h"

namespace {

using script::Add, script::Go, script::Script, script::Self, script::Set, script::V, script::Wait;
using EventTest = MapTest;

TEST_F(EventTest, TheLastPageThatHoldsIsTheActiveOne) {
    TextMap map({"@1"});
    map.Page(1).conditions = {{V(0), Comparison::Less, 9}};
    map.AddPage(1).conditions = {{V(0), Comparison::Equal, 1}};
    map.AddPage(1).conditions = {{V(0), Comparison::Equal, 1}, {Self(0), Comparison::Equal, 1}};
    map.Page(1, 1).opacity = 100;
    map.Page(1, 1).route.options = MoveRouteData::Tall | MoveRouteData::Through;
    map.Page(1).route.options |= MoveRouteData::StartHalfLeft;
    map.Enter(3);
    EXPECT_EQ(Event(1).currentPage, 0);
    EXPECT_EQ(At(Event(1)), (Cell{1, 0}));

    Play(Set(V(0), 1));
    EXPECT_EQ(Event(1).currentPage, 1);
    EXPECT_TRUE(Event(1).tall && Event(1).through && Event(1).opacity == 100);
    Play(Set(Self(0), 1), 1);
    EXPECT_EQ(Event(1).currentPage, 2);
    EXPECT_FALSE(Event(1).through);
    Play(Set(V(0), 9));
    EXPECT_TRUE(Event(1).currentPage == Game_Event::noPage && Event(1).IsWalkOverEvent());
}

TEST_F(EventTest, APageMayAskWhereALaterEventAndThePlayerStand) {
    constexpr int32_t xOfEvent2 = 9'100'020, playersX = 9'099'980;
    TextMap map({"1.2.."});
    map.AddPage(1).conditions = {{xOfEvent2, Comparison::Equal, 2}, {playersX, Comparison::Equal, 3}};
    ASSERT_TRUE(map.Store());
    ASSERT_TRUE(TransferMap(0, 6, 0));
    EXPECT_EQ(Event(1).currentPage, 1);

    WalkByKeys("66");
    EXPECT_EQ(Event(1).currentPage, 0) << "Nothing was written, but the player has left";
}

TEST_F(EventTest, ANewPageBeginsItsRouteWithNothingLeftOfTheOldOne) {
    TextMap map({"@........", "1........"});
    map.Page(1).route = script::Patrol({{Go::Wait, 600}});
    map.AddPage(1).conditions = {{V(0), Comparison::Equal, 1}};
    map.Page(1, 1).route = script::Patrol({Go::MoveRight});
    map.Enter();
    StepFrames(3);
    Play(Set(V(0), 1));
    StepFrames(5);
    EXPECT_EQ(At(Event(1)), (Cell{1, 2})) << "It doesn't wait for the old page";
}

TEST_F(EventTest, AnEventIsErasedThoughItsPageChangesInThatFrame) {
    for (const int frames : {0, 30}) {
        StartOver();
        TextMap map({"@1"});
        map.AddPage(1).conditions = {{Self(0), Comparison::Equal, 1}};
        map.Enter();
        Play(Script{Set(Self(0), 1), script::line::EraseEvent{thisEventId, frames}}, 1);
        StepFrames(40);
        EXPECT_EQ(Event(1).currentPage, frames == 0 ? Game_Event::noPage : 1) << "A change of page cancels only a fade";
    }
}

TEST_F(EventTest, AForcedRouteStopsAWalkAtRandom) {
    TextMap map(9, 9);
    map.AddEvent(1, 4, 4).route = {.moveType = MoveType::Random, .moveFrequency = 0};
    map.Enter();
    gameSystem.eventsMoveFreely = true;
    Play(script::StartWalk(1, {{Go::Wait, 60}, Go::MoveRight}));
    StepFrames(62);
    EXPECT_EQ(At(Event(1)), (Cell{9, 8}));
}

TEST_F(EventTest, CharactersApproachEachOtherOnAMapWithoutEvents) {
    TextMap({"@..."}).Enter();
    gamePlayer.followers[0].PlaceCharacter(3, 0, PlaceUnit::Tiles);
    Play(script::Walk(playerId, {{Go::ApproachCharacter, firstFollowerId}}));
    EXPECT_EQ(At(gamePlayer), (Cell{1, 0}));
}

TEST_F(EventTest, ANewPageResetsTheFacingOnlyInNewerGames) {
    for (const auto& [version, direction] : {std::pair{316, 8}, {317, 2}}) {
        StartOver();
        basicGameData.version = version;
        TextMap map({"@1"});
        map.AddPage(1).conditions = {{V(0), Comparison::Equal, 1}};
        map.Enter();
        Face(Event(1), Direction::Up);
        Play(Set(V(0), 1));
        EXPECT_EQ(Event(1).direction, direction);
    }
}

TEST_F(EventTest, AStartedEventTurnsToThePlayerAndBackWhileOthersHoldStill) {
    TextMap map({"@1.", "2.."});
    map.Page(1).commands = Wait(20);
    map.Page(2).route = script::Patrol({{Go::AddToVariable, V(0), 1}});
    map.Enter();
    WalkByKeys("6");
    PressConfirm();
    const int before = ReadVariable(V(0));
    StepFrames(10);
    EXPECT_EQ(Event(1).direction, Direction::Left);
    EXPECT_EQ(ReadVariable(V(0)), before);
    gameSystem.eventsMoveFreely = true;
    StepFrames(5);
    EXPECT_EQ(ReadVariable(V(0)), before + 5);
    StepFrames(10);
    EXPECT_EQ(Event(1).direction, Direction::Down);
}

TEST_F(EventTest, AutorunAndParallelPagesRunWhileTheyAreActive) {
    commonEvents = {{"Clock", CommonEventTrigger::AlwaysParallel, {}, Add(V(2), 1)}};
    TextMap map({"@123"});
    map.Page(1).startType = StartType::Autorun;  // has nothing to do, and so doesn't hold up the next
    for (const auto& [id, type] : {std::pair{2, StartType::Autorun}, {3, StartType::Parallel}}) {
        map.Page(id).startType = type;
        map.Page(id).conditions = {{V(id - 2), Comparison::Less, 4}};
        map.Page(id).commands = Add(V(id - 2), 1);
    }
    map.Enter();
    StepFrames(10);
    EXPECT_EQ(ReadVariable(V(0)), 4);
    EXPECT_EQ(ReadVariable(V(1)), 4);
    EXPECT_EQ(ReadVariable(V(2)), 10);
}

TEST_F(EventTest, AnEventThatTouchesStartsWhenItReachesThePlayer) {
    struct Case {
        std::vector<std::string> map;
        StartType type;
        int options, widenY;
        bool starts;
    };
    const Case cases[] = {
        {{"1..@"}, StartType::EventTouch, 0, 0, true},
        {{"1..@"}, StartType::EventTouch, MoveRouteData::Through, 0, true},
        {{"1..@"}, StartType::PlayerTouch, 0, 0, false},
        {{"1...", "...@"}, StartType::EventTouch, 0, 1, false},
        {{"1...", "...@"}, StartType::EventTouch, 0, 2, true},
    };
    for (const Case& row : cases) {
        StartOver();
        TextMap map(row.map);
        EventPage& page = map.Page(1);
        page.startType = row.type;
        page.widenY = row.widenY;
        page.route = script::Patrol({Go::MoveRight});
        page.route.options = row.options;
        page.commands = Set(V(0), 1);
        map.Enter();
        StepFrames(20);
        EXPECT_EQ(ReadVariable(V(0)), 0);
        StepFrames(40);
        EXPECT_EQ(ReadVariable(V(0)), row.starts) << &row - cases;
    }
}

TEST_F(EventTest, AnErasedEventFadesStopsAndStaysAway) {
    TextMap map({"@1"});
    map.Page(1).startType = StartType::Parallel;
    map.Page(1).commands = Script{Add(V(0), 1), script::line::EraseEvent{thisEventId, 30}};
    map.Enter();
    StepFrames(1 + 10);
    EXPECT_EQ(Event(1).opacity, 170);
    StepFrames(20);
    EXPECT_EQ(Event(1).currentPage, 0);
    StepFrames(1);
    gameMap.RefreshAllEvents();
    EXPECT_EQ(Event(1).currentPage, Game_Event::noPage);
    EXPECT_EQ(ReadVariable(V(0)), 1);
}

}  // namespace
