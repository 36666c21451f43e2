/*
 * Runs move routes on small text maps and checks what they do to a character, step by step and
 * over many frames. A table with one row for each step code compares a snapshot of the character
 * before and after the step, through both the forced and the ordinary runner. The other tests use
 * ForceMoveRoute and StepFrames to follow how a forced route sets the own one aside and gives it
 * back, what a blocked step does, which character a self variable refers to, and that extreme
 * arguments stay in bounds. The dice are loaded where a random step must have a known result.
 */
#include <gmock/gmock.h>

#include "BasicGameData.h"
#include "MapTest.h"
#include "RandomSource.h"
#include "RouteRunner.h"
#include "SoundManager.h"

namespace {

using script::Go, script::ItemOf, script::Route, script::RouteStep, script::Self, script::SelfOf, script::V;
using testing::ElementsAre, testing::HasSubstr;
using RoutesTest = MapTest;

// All that a step can change, by name.
std::map<std::string, int> StateOf(const Game_Character& c) {
    // Gathered by name into one map, so that a single comparison also catches a change that the
    // row doesn't list. Whatever is left out here can change unnoticed.
    return {{"x", c.x},
            {"y", c.y},
            {"direction", c.direction},
            {"jump", c.jumpCount},
            {"speed", c.moveSpeed},
            {"frequency", c.moveFrequency},
            {"animSpeed", c.animSpeed},
            {"stepAnime", c.stepAnime},
            {"walkAnime", c.walkAnime},
            {"fix", c.directionFix},
            {"through", c.through},
            {"above", c.abovePriority},
            {"opacity", c.opacity},
            {"wait", c.waitCount},
            {"stepSize", c.stepSize},
            {"stand", c.standPattern},
            {"pattern", c.pattern},
            {"altitude", c.altitude},
            {"chipKind", c.chipKind},
            {"v0", ReadVariable(V(0))},
            {"sounds", static_cast<int>(soundManager.seQueue.size())}};
}

// Sets the random source so that its next number has these lowest three bits.
void LoadDice(int bits) {
    int seed = 0;
    // Tries the seeds 1, 2, 3 and so on until the first number drawn fits. Only 0 to 7 can be
    // found, as three bits are compared.
    do SetRandomSeed(++seed);
    while ((RandomSource() & 7) != bits);
    // The trial has used up the number it found. The same seed again brings it back as the next
    // one.
    SetRandomSeed(seed);
}

struct StepCase {
    RouteStep step;
    // Only what differs from the state before the step, with its new value. A name that StateOf
    // doesn't have makes the test throw.
    std::map<std::string, int> changes;
    // Run first where the step would otherwise change nothing: the event already faces right, so
    // FaceRight needs a FaceUp before it. The default does nothing.
    RouteStep before = Go::Unused42;
};

// The event stands at (6, 6) and faces right; the player is far below, event 2 far to the left. V(0) is 7, and the dice
// give 5.
const StepCase stepCases[] = {
    {Go::MoveDown, {{"y", 7}, {"direction", 2}}},
    {Go::MoveLeft, {{"x", 5}, {"direction", 4}}},
    {Go::MoveRight, {{"x", 7}}},
    {Go::MoveUp, {{"y", 5}, {"direction", 8}}},
    {Go::MoveDownLeft, {{"x", 5}, {"y", 7}, {"direction", 1}}},
    {Go::MoveDownRight, {{"x", 7}, {"y", 7}, {"direction", 3}}},
    {Go::MoveUpLeft, {{"x", 5}, {"y", 5}, {"direction", 7}}},
    {Go::MoveUpRight, {{"x", 7}, {"y", 5}, {"direction", 9}}},
    {Go::FaceDown, {{"direction", 2}}},
    {Go::FaceLeft, {{"direction", 4}}},
    {Go::FaceRight, {{"direction", 6}}, Go::FaceUp},
    {Go::FaceUp, {{"direction", 8}}},
    {Go::FaceDownLeft, {{"direction", 1}}},
    {Go::FaceDownRight, {{"direction", 3}}},
    {Go::FaceUpLeft, {{"direction", 7}}},
    {Go::FaceUpRight, {{"direction", 9}}},
    {Go::MoveRandom, {{"x", 7}, {"y", 7}, {"direction", 3}}},
    {Go::MoveTowardPlayer, {{"y", 7}, {"direction", 2}}},
    {Go::MoveAwayFromPlayer, {{"y", 5}, {"direction", 8}}},
    {Go::MoveForward, {{"x", 7}}},
    {Go::MoveBackward, {{"x", 5}}},
    {{Go::Jump, -3, 4}, {{"x", 3}, {"y", 10}, {"direction", 2}, {"jump", 16}}},
    {Go::TurnRight, {{"direction", 3}}},
    {Go::TurnLeft, {{"direction", 9}}},
    {Go::TurnRightOrLeft, {{"direction", 9}}},
    {Go::FaceRandom, {{"direction", 3}}},
    {Go::FacePlayer, {{"direction", 2}}},
    {Go::FaceAwayFromPlayer, {{"direction", 8}}},
    {{Go::SetVariable, V(0), 42}, {{"v0", 42}}},
    {{Go::MoveSpeed, 5}, {{"speed", 5}}},
    {{Go::MoveFrequency, 1}, {{"frequency", 1}}},
    {{Go::AnimationSpeed, 6}, {{"animSpeed", 6}}},
    {Go::StepAnimeOn, {{"stepAnime", 1}}},
    {Go::StepAnimeOff, {{"stepAnime", 0}}, Go::StepAnimeOn},
    {Go::WalkAnimeOn, {{"walkAnime", 1}}, Go::WalkAnimeOff},
    {Go::WalkAnimeOff, {{"walkAnime", 0}}},
    {Go::DirectionFixOn, {{"fix", 1}}},
    {Go::DirectionFixOff, {{"fix", 0}}, Go::DirectionFixOn},
    {Go::ThroughOn, {{"through", 1}}},
    {Go::ThroughOff, {{"through", 0}}, Go::ThroughOn},
    {Go::AbovePriorityOn, {{"above", 1}}},
    {Go::AbovePriorityOff, {{"above", 0}}, Go::AbovePriorityOn},
    {Go::Unused42, {}},
    {Go::Unused43, {}},
    {{Go::Graphic, 0}, {{"chipKind", ChipKind::WithStandingCycle}}},
    {{Go::Opacity, V(0)}, {{"opacity", 7}}},
    {{Go::SoundEffect, -1}, {{"sounds", 1}}},
    {{Go::Wait, V(0)}, {{"wait", 7}}},
    {Go::HalfTileSteps, {{"stepSize", 1}}, Go::WholeTileSteps},
    {Go::WholeTileSteps, {{"stepSize", 2}}},
    {Go::StandPattern0, {{"stand", 0}, {"pattern", 0}}},
    {Go::StandPattern1, {{"stand", 1}, {"pattern", 1}}, Go::StandPattern0},
    {Go::StandPattern2, {{"stand", 2}, {"pattern", 2}}},
    {{Go::ApproachCharacter, 2}, {{"x", 5}, {"direction", 4}}},
    {{Go::ApproachPosition, 5, 0}, {{"x", 7}, {"y", 5}, {"direction", 9}}},
    {{Go::AddToVariable, V(0), V(0)}, {{"v0", 14}}},
    {Go::StandPattern3, {{"stand", 3}, {"pattern", 3}}},
    {Go::StandPattern4, {{"stand", 4}, {"pattern", 4}}},
    {{Go::Altitude, 24}, {{"altitude", 24}}},
};

// Codes up to 27 move, jump or turn, and 53 and 54 approach a character or a place. After one of
// these the runner stops for this frame; after the others it goes on to the next step in the same
// call, except for a wait, which the test looks after itself.
bool TakesTheFrame(int code) { return code <= 27 || code == 53 || code == 54; }

TEST_F(RoutesTest, EachStepChangesWhatItShouldAndNothingElse) {
    basicGameData.characterDirections = 8;
    // The Graphic step chooses row 0 of this type, so the row has to exist.
    ResizeDbType(systemDatabase, systemType::characterGraphics, 1);
    SetDbString(systemDatabase, systemType::characterGraphics, 0, 0, "CatTX.png");
    TextMap map({".......", ".......", ".......", "2..1...", ".......", ".......", "...@..."});
    map.Page(1).direction = Direction::Right;
    // The table is indexed by step code, so it needs exactly one row for each.
    ASSERT_EQ(std::ssize(stepCases), routeStepCodeCount);

    for (int code = 0; code < routeStepCodeCount; ++code) {
        for (const bool forced : {false, true}) {
            SCOPED_TRACE(testing::Message() << "step " << code << (forced ? ", forced" : ""));
            const StepCase& row = stepCases[code];
            ASSERT_EQ(row.step.code, code);
            // Entered anew for each run, so that the event is back at its place and nothing is
            // left from the step before.
            map.Enter();
            WriteVariable(V(0), 7);
            Game_Event& event = Event(1);
            const auto run = [&](script::RouteSteps steps) {
                event.moveRoute = Route(steps);
                event.routeIndex = 0;
                // Calls the runner directly and once only, so the index afterwards tells how many
                // steps that one call got through.
                forced ? RunForcedMoveRoute(event) : RunMoveRoute(event);
            };
            run({row.before});
            soundManager.seQueue.clear();
            std::map<std::string, int> expected = StateOf(event);
            // Puts the new value into the expected state and gets the old one back, which must be
            // different. A row can't claim a change that the step would not have to make.
            for (const auto& [name, value] : row.changes) EXPECT_NE(std::exchange(expected.at(name), value), value);

            // Loaded after the step that prepares, which might draw a number itself.
            LoadDice(5);
            // The second step does nothing and only shows how far the call came: the index is 2 if
            // it was reached, and 1 if the first step ended the call.
            run({row.step, Go::Unused43});
            EXPECT_EQ(StateOf(event), expected);
            EXPECT_EQ(event.routeIndex, TakesTheFrame(code) || row.changes.contains("wait") ? 1 : 2);
        }
    }
}

TEST_F(RoutesTest, ABlockedStepIsTriedAgainUnlessTheRouteSkipsIt) {
    TextMap({"21.", "@.."}).Enter();
    // Event 2 covers columns 0 and 1, so a half step from 2 to 1 runs into it. The route stays at
    // this step and doesn't go on to the one down.
    ForceMoveRoute(Event(1), Route({Go::MoveLeft, Go::MoveDown}));
    StepFrames(30);
    EXPECT_EQ(At(Event(1)), (Cell{2, 0}));
    Event(2).through = true;
    StepFrames(30);
    EXPECT_EQ(At(Event(1)), (Cell{1, 1}));

    // From (1, 1) the way down is blocked by the player at (0, 2), since both would cover column
    // 1. This route skips that step and takes the one to the right, all by the first frame.
    ForceMoveRoute(Event(1), Route({Go::MoveDown, Go::MoveRight}, MoveRouteData::SkipBlocked));
    StepFrames(1);
    EXPECT_EQ(At(Event(1)), (Cell{2, 1}));
}

TEST_F(RoutesTest, AForcedRouteParksTheOwnOneWhichThenGoesOn) {
    TextMap map({"1...", "....", "...@"});
    // Four steps that lead back to their start. The place in the route where the event goes on can
    // be told from where it turns.
    map.Page(1).route = script::Patrol({Go::MoveRight, Go::MoveRight, Go::MoveLeft, Go::MoveLeft});
    map.Enter();
    StepFrames(1);
    ForceMoveRoute(Event(1), Route({Go::MoveUp}));  // blocked for ever, and replaced
    ForceMoveRoute(Event(1), Route({Go::FaceUp, {Go::Wait, 30}, Go::MoveDown}));
    std::vector<Cell> way{At(Event(1))};
    int frame = 0, frameOfStepDown = 0;
    // Looks before the first frame runs and then after each, and notes a place only when it has
    // changed.
    for (; way.size() < 6; StepFrames(), ++frame) {
        if (At(Event(1)) != way.back()) way.push_back(At(Event(1)));
        // Set again as long as the event hasn't left its first place, so it ends as the number of
        // frames after which the step down is first seen.
        if (way.size() == 1) frameOfStepDown = frame + 1;
    }
    // One step of the own route was made before it was parked. So after the forced step down come
    // its second step right, two to the left, and then the first again.
    EXPECT_EQ(way, (std::vector<Cell>{{1, 0}, {1, 1}, {2, 1}, {1, 1}, {0, 1}, {1, 1}}));
    EXPECT_EQ(frameOfStepDown, 8 + 1 + 30);  // the glide, the turn, the wait
    EXPECT_FALSE(Event(1).forcedRouteActive);
}

TEST_F(RoutesTest, ASkippedSceneGivesTheOwnRouteBack) {
    TextMap map({"1...", "....", "...@"});
    map.Page(1).route = script::Patrol({Go::MoveRight, Go::MoveRight, Go::MoveLeft, Go::MoveLeft});
    map.Enter();
    StepFrames(1);
    mainInterpreter.Start(script::Script{script::StartWalk(1, {Go::MoveDown, {Go::Wait, 600}, Go::MoveDown}),
                                         script::line::WaitForAllRoutes{}},
                          {});
    // Long enough for the forced step down to be finished, so that the event is in the middle of
    // the long wait when the scene is broken off.
    StepFrames(20);
    mainInterpreter.abortRequested = true;
    std::vector<Cell> way{At(Event(1))};
    // The bound of 99 frames is far below the wait of 600, so the expected way only comes about if
    // the wait is dropped. The second forced step down must not be made either: all places stay in
    // row 1.
    for (int frame = 0; frame < 99 && way.size() < 6; ++frame) {
        StepFrames();
        if (At(Event(1)) != way.back()) way.push_back(At(Event(1)));
    }
    EXPECT_THAT(way, ElementsAre(Cell{1, 1}, Cell{2, 1}, Cell{1, 1}, Cell{0, 1}, Cell{1, 1}, Cell{2, 1}));
}

TEST_F(RoutesTest, AReplacedForcedRouteNeverBecomesTheOwnOne) {
    TextMap map({"1....@"});
    map.Page(1).route = script::Patrol({});
    map.Enter();
    ForceMoveRoute(Event(1), Route({Go::MoveRight}, MoveRouteData::Repeat));
    // The repeating route has already made its first step within the call above, which is why the
    // event ends at x 1. Had it been parked as the own route, it would return after this one and
    // walk on during the 300 frames.
    ForceMoveRoute(Event(1), Route({Go::FaceUp}));
    StepFrames(300);
    EXPECT_EQ(At(Event(1)), (Cell{1, 0}));
}

TEST_F(RoutesTest, RepeatingTakesACallAndTheRouteSwitchDoesNotWaitForGlides) {
    TextMap({"1...@"}).Enter();
    ForceMoveRoute(Event(1), Route({{Go::AddToVariable, V(0), 1}}, MoveRouteData::Repeat));
    // The call that forces the route adds once, and each of the four frames once more: 1 + 4 = 5.
    // Going back to the start ends a call, without which a repeating route of steps that take no
    // time would never return.
    StepFrames(4);
    EXPECT_EQ(ReadVariable(V(0)), 5);

    gameSystem.routesRunWhileMoving = 1;
    // With the switch on, the call itself makes two of the steps and the next frame the third,
    // though no glide has had time to end.
    ForceMoveRoute(Event(1), Route({Go::MoveRight, Go::MoveRight, Go::MoveRight}));
    EXPECT_EQ(Event(1).x, 2);
    StepFrames(1);
    EXPECT_EQ(Event(1).x, 3);
}

TEST_F(RoutesTest, ThisEventMeansTheOneThatWalks) {
    TextMap map({"@..."});
    map.AddEvent(12, 3, 0);
    map.Enter();
    // Item 2 of whichever character runs the step, its x in half tiles.
    constexpr int ownHalfTileX = variableId::thisCharacter + 2;
    // The event stands in tile 3, so its x is 6. That goes into its own self variable 3, from
    // which the opacity is then read.
    ForceMoveRoute(Event(12), Route({{Go::SetVariable, Self(3), ownHalfTileX}, {Go::Opacity, Self(3)}}));
    EXPECT_EQ(ReadVariable(SelfOf(12, 3)), 6);
    EXPECT_EQ(Event(12).opacity, 6);

    // The same item now means the player, whose x becomes 3. The player has no self variables, and
    // a route no common event's, so the last two steps each report an error, and the opacity
    // becomes 0.
    ForceMoveRoute(
        gamePlayer,
        Route({{Go::SetVariable, ownHalfTileX, 3}, {Go::Opacity, Self(3)}, {Go::Altitude, script::CSelf(0)}}));
    EXPECT_EQ(ReadVariable(ItemOf(playerId, 2)), 3);
    EXPECT_EQ(gamePlayer.opacity, 0);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("hero or party"), HasSubstr("Common event self")));
}

TEST_F(RoutesTest, NoArgumentIsTooLargeOrTooSmall) {
    TextMap map({"1..", ".@.", "..."});
    map.looping = 3;
    map.Enter();
    // Without this, a step would have to wait until the glide before it ends, and fewer would run
    // in the three frames.
    gameSystem.routesRunWhileMoving = 1;
    for (const int32_t number : {INT32_MIN, -1, 999'999, INT32_MAX}) {
        WriteVariable(V(0), number);
        // Goes one past the last code, so a step that doesn't exist is tried too.
        for (int code = 0; code <= routeStepCodeCount; ++code) {
            for (const int id : {1, playerId, firstFollowerId}) {
                const auto step = static_cast<Go>(code);
                // Tries the step without arguments, then with arguments read from the variable,
                // then with the same number given directly.
                ForceMoveRoute(*FindCharacter(id), Route({step, {step, V(0), V(0)}, {step, number, number}}));
            }
            StepFrames(3);
            EXPECT_LE(std::abs(gamePlayer.x), largestGridPosition);
            // Called only to be run with whatever altitude and position the steps have left; the
            // result doesn't matter.
            Event(1).GetScreenY(true);
        }
    }
    // Takes the messages that such arguments leave behind without checking them, as only the
    // bounds matter here.
    TakeErrors();
}

}  // namespace
