/*
 * Checks how the player, the followers and the camera move, and how steps start events. Most tests
 * draw a small map as text, enter it, feed keys through WalkByKeys or inputState, step some frames
 * and read what the events left in variables. Positions are in half tiles, so tile 3 is column 6,
 * and one key walks half a tile unless whole-tile steps are on. Tests that go through a table call
 * StartOver for each row, because variables, input and a running main event would otherwise reach
 * into the next one.
 */
#include <gmock/gmock.h>

#include "BasicGameData.h"
#include "CommonEventData.h"
#include "MapTest.h"
#include "MapTransfer.h"
#include "ScriptVariable.h"

namespace {

using script::Add, script::Go, script::V;
using testing::ElementsAre;
using PlayerTest = MapTest;

// In half tiles and in the order of the line, the follower next to the player first.
std::vector<int> FollowersColumns() {
    std::vector<int> columns;
    for (const Game_Character& follower : gamePlayer.followers) columns.push_back(follower.x);
    return columns;
}

TEST_F(PlayerTest, EventsStartByKeyAndByTouch) {
    enum Body { Solid, Unseen, Widened };
    // Digits in the keys are directions as on a number pad, and each walks half a tile: "66" goes
    // one tile right or, against something solid, bumps twice. The last number is the looping of
    // the map: 1 joins left and right, 2 joins top and bottom.
    struct Case {
        const char* what;
        std::vector<std::string> map;
        StartType type;
        Body body;
        const char* keys;  // "!" confirms
        int runs;
        int looping = 0;
    };
    using enum StartType;
    const Case cases[] = {
        {"facing it", {"@1"}, ActionKey, Solid, "6!", 1},
        {"facing it from below", {"1", "@"}, ActionKey, Solid, "8!", 1},
        {"looking away", {"@1", ".."}, ActionKey, Solid, "!", 0},
        {"too far", {"@.1"}, ActionKey, Solid, "6!", 0},
        {"only bumping", {"@1"}, ActionKey, Solid, "66", 0},
        {"across a counter", {"@=1"}, ActionKey, Solid, "6!", 1},
        {"across a counter from above", {"@", "=", "1"}, ActionKey, Solid, "2!", 1},
        {"across a counter from below", {"1", "=", "@"}, ActionKey, Solid, "8!", 1},
        {"not across a wall", {"@#1"}, ActionKey, Solid, "6!", 0},
        {"standing on it", {"@1"}, ActionKey, Unseen, "66!", 1},
        {"facing one that can be walked on", {"@1"}, ActionKey, Unseen, "6!", 0},
        {"bumping", {"@1"}, PlayerTouch, Solid, "6", 1},
        {"arriving, once", {"@1."}, PlayerTouch, Unseen, "6600", 1},
        {"half on it", {"@1."}, PlayerTouch, Unseen, "6", 0},
        {"within its widening", {"@..1"}, PlayerTouch, Widened, "6666", 1},
        {"before its widening", {"@..1"}, PlayerTouch, Widened, "666", 0},
        {"the key doesn't touch", {"@", "1"}, PlayerTouch, Solid, "!", 0},
        {"bumping into one that touches", {"@1"}, EventTouch, Solid, "6", 1},
        {"bumping across the seam", {"@..1"}, PlayerTouch, Solid, "4", 1, 1},
        {"facing it across the seam", {"1", ".", ".", "@"}, ActionKey, Solid, "22!", 1, 2},
        {"not around a map that doesn't loop", {"@..1"}, PlayerTouch, Solid, "4", 0, 2},
    };
    for (const Case& row : cases) {
        StartOver();
        TextMap map(row.map);
        map.looping = row.looping;
        EventPage& page = map.Page(1);
        page.startType = row.type;
        page.commands = Add(V(0), 1);
        // Without a graphic the event can be walked on, so a touch means arriving on it rather
        // than bumping into it.
        if (row.body != Solid) page.graphicNumber = -1;
        // Half tiles: the event in column 6 is then touched from column 4 on, which four keys
        // reach and three don't.
        if (row.body == Widened) page.widenX = 2;
        map.Enter();
        // One key at a time, so that a press falls between the steps exactly where the string has
        // it.
        for (const char key : std::string_view(row.keys)) key == '!' ? PressConfirm() : WalkByKeys({&key, 1});
        StepFrames(5);
        EXPECT_EQ(ReadVariable(V(0)), row.runs) << row.what;
    }
}

// Each time the main event of a sign ends in the frame of the second press.
TEST_F(PlayerTest, APressThatTheMainEventHasReadDoesNotStartTheNextOne) {
    using script::line::DeviceInput, script::line::KeyInput;
    constexpr int zKey = 144;
    const std::tuple<const char*, script::Script, int> cases[] = {
        {"it waits for the key", KeyInput{.target = V(1), .wait = 1, .confirm = 1}, 1},
        {"it waits for any key", DeviceInput{.target = V(1), .wait = 1}, 1},
        {"it looks again and again",
         script::Loop({script::Wait(1), KeyInput{.target = V(1), .confirm = 1},
                       script::If(V(1), script::Is::Equal, script::confirmKey, script::Break())}),
         1},
        {"it doesn't ask for keys", script::Wait(5), 2},
        {"it has read the first press", script::Script{KeyInput{.target = V(1), .confirm = 1}, script::Wait(5)}, 2},
        {"it asks for another key", script::Script{script::Wait(5), KeyInput{.target = V(1), .cancel = 1}}, 2},
    };
    for (const auto& [what, script, runs] : cases) {
        StartOver();
        // A parallel event that also waits for the key. It must get the second press in each case,
        // but its waiting must not keep the sign from starting again, or the cases with 2 runs
        // would fail.
        commonEvents = {{"Sword", CommonEventTrigger::AlwaysParallel, {}, script::WaitForKey(V(2))}};
        TextMap map({"1", "@"});
        map.Page(1).commands = script::Script{Add(V(0), 1), script};
        map.Enter();
        WalkByKeys("8");
        inputState.confirm.held = true;
        // The first press starts the sign, which the player faces after bumping up against it.
        PressConfirm();
        StepFrames();
        inputState.confirm.held = false;
        StepFrames(4);
        // If the sign were over already, the second press would simply start it anew and the row
        // would prove nothing.
        ASSERT_FALSE(mainInterpreter.IsIdle());
        inputState.confirm.held = true;
        // DeviceInput looks at the keyboard table rather than at the confirm button, so the press
        // has to show in both.
        inputState.keysPressed[zKey - 100] = true;
        PressConfirm();
        // The press lasts for one frame only; a key still down could be taken for another press.
        inputState = {};
        StepFrames(9);
        EXPECT_EQ(ReadVariable(V(0)), runs) << what;
        EXPECT_EQ(ReadVariable(V(2)), script::confirmKey) << "Parallel events see every press";
    }
}

// Event 1 can be walked on, event 2 is solid, and event 3 starts when it runs into the player
// itself.
TEST_F(PlayerTest, PixelMovesTouchEventsToo) {
    TextMap map({"@1.2", "....", "3..."});
    for (const int id : {1, 2, 3}) {
        map.Page(id).startType = id == 3 ? StartType::EventTouch : StartType::PlayerTouch;
        map.Page(id).commands = script::Set(V(0), id);
    }
    map.Page(1).graphicNumber = -1;
    map.Enter();
    const auto startedBy = [](Game_Character& mover, int x, int y) {
        // Cleared first, so the answer is the id of an event that this very move has started, or
        // 0.
        WriteVariable(V(0), 0);
        MoveCharacterPixels(mover, x, y);
        StepFrames(2);
        return ReadVariable(V(0));
    };
    // A tile is 32 pixels: 31 is not there yet, and 2 more make 33, which is an arrival. Another 2
    // stay on the same event and start nothing. The move by 99 is cut short by event 2, and that
    // counts as a bump.
    EXPECT_EQ(startedBy(gamePlayer, 31, 0), 0);
    EXPECT_EQ(startedBy(gamePlayer, 2, 0), 1);
    EXPECT_EQ(startedBy(gamePlayer, 2, 0), 0);
    EXPECT_EQ(startedBy(gamePlayer, 99, 0), 2);
    // This leaves event 3 at height 64 - 20 = 44, still below the player's tile, which ends at 32.
    // The next move goes up until the player stops it.
    EXPECT_EQ(startedBy(Event(3), 64, -20), 0);
    EXPECT_EQ(startedBy(Event(3), 1, -99), 3);
}

TEST_F(PlayerTest, KeysCountOnlyWhenNothingHoldsThePlayer) {
    // The player starts at {2, 2}, and key 1 leads down and left to {1, 3}. A direction that isn't
    // allowed takes away its own axis only, and a transition holds the player only if it fades to
    // black.
    const std::pair<void (*)(), Cell> cases[] = {
        {[] {}, {1, 3}},
        {[] { inputState.allowed.left = false; }, {2, 3}},
        {[] { inputState.allowed.down = false; }, {1, 2}},
        {[] { screenState.windows.windowBusy = true; }, {2, 2}},
        {[] { screenState.transition.active = true; }, {1, 3}},
        {[] { screenState.transition.active = screenState.transition.fadesToBlack = true; }, {2, 2}},
        {[] { mainInterpreter.Start(script::Wait(5), {}); }, {2, 2}},
        {[] {
             // A route holds the player even while it just waits, and although no main event is
             // running any more.
             Play(script::StartWalk(playerId, {{Go::Wait, 5}}));
         },
         {2, 2}},
    };
    for (const auto& [hold, end] : cases) {
        StartOver();
        // Takes back the busy window or the transition that an earlier row has set.
        screenState = {.sceneIndex = SceneIndex::Game};
        TextMap({"...", ".@.", "..."}).Enter();
        hold();
        WalkByKeys("1");
        EXPECT_EQ(At(gamePlayer), end);
    }
}

// An autorun event starts again as soon as it ends. In 20 frames the wait of 3 ends several times,
// and the held key must not slip a step into one of the gaps.
TEST_F(PlayerTest, KeysDoNotCountBetweenTwoMainEvents) {
    TextMap map({"@...", "1..."});
    map.Page(1).startType = StartType::Autorun;
    map.Page(1).commands = script::Wait(3);
    map.Enter();
    inputState.direction8 = Direction::Right;
    StepFrames(20);
    EXPECT_EQ(At(gamePlayer), (Cell{0, 0}));
}

// The event is a menu, a battle or a scene. It begins in the second of two steps, which leads onto the tile of event 1.
TEST_F(PlayerTest, AnEventThatInterruptsAStepDoesNotHideWhatTheStepLeadsOnto) {
    const int32_t playersX = script::ItemOf(playerId, 0);
    // The zeros by default are for scenes that move the player: the arrival is then forfeited,
    // even if the scene ends on the tile of the event. Setting the column to 3 and back to 1 puts
    // the player right there, and still nothing starts.
    struct Case {
        const char* what;
        script::Script interruption;
        int runs = 0, seenAt = 0;
        StartType type = StartType::PlayerTouch;
        bool solid = false;
    };
    const Case cases[] = {
        {"a menu", script::Wait(20), 1, 2},
        {"a menu that closes before the step ends", script::Wait(2), 1, 2},
        {"a scene in which it hops for joy", script::Walk(playerId, {{Go::Jump, 0, 0}}), 1, 2},
        {"what each of three steps touches from beside", script::Wait(20), 3, 2, StartType::PlayerTouch, true},
        {"what waits for the key doesn't start", script::Wait(20), 0, 0, StartType::ActionKey},
        {"a scene leads the player there and on", script::Walk(playerId, {Go::MoveRight, Go::MoveRight})},
        {"a scene leads it away and back", script::Walk(playerId, {Go::MoveRight, Go::MoveLeft})},
        {"a scene lets it jump", script::Walk(playerId, {{Go::Jump, 2, 0}, {Go::Jump, -2, 0}})},
        {"a scene puts it elsewhere and back",
         script::Script{script::Wait(20), script::Set(playersX, 3), script::Set(playersX, 1)}},
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(row.what);
        StartOver();
        TextMap map({"@......", "......."});
        EventPage& page = map.AddEvent(1, row.solid ? 2 : 1, 0);
        page.startType = row.type;
        // Counts the runs and notes the player's column in half tiles at that moment: tile 1 is
        // column 2.
        page.commands = script::Script{Add(V(0), 1), script::Set(V(1), script::ItemOf(playerId, 2))};
        // A solid event can't be stepped onto, so it is widened and gets touched from beside.
        page.graphicNumber = row.solid ? 0 : -1;
        page.widenX = row.solid ? 2 : 0;
        map.Enter();
        WalkByKeys("6");
        inputState.direction8 = Direction::Right;
        // One frame puts the player into the middle of the second step, and the interruption comes
        // then.
        StepFrames();
        Play(row.interruption);
        // The key is let go only after the interruption, so it was held all the while.
        inputState.direction8 = Direction::None;
        StepFrames(20);
        EXPECT_EQ(ReadVariable(V(0)), row.runs);
        EXPECT_EQ(ReadVariable(V(1)), row.seenAt) << "The key that is still held leads the player on";
    }
}

TEST_F(PlayerTest, OnIceTheWaySlidesOnBehindAMenu) {
    // Set ahead of StartOver, so that the new game already begins with whole-tile steps.
    basicGameData.wholeTileSteps = true;
    StartOver();
    TextMap map({"@12...."});
    for (const int id : {1, 2}) {
        map.Page(id).startType = StartType::PlayerTouch;
        map.Page(id).graphicNumber = -1;
        // Each of the two tiles pushes the player one further: the key leads to column 2, event 1
        // to 4 and event 2 to 6.
        map.Page(id).commands = script::StartWalk(playerId, {Go::MoveRight});
    }
    map.Enter();
    WalkByKeys("6");
    StepFrames(9);
    // The menu has to come while the push of event 1 leads onto event 2. That arrival must outlast
    // the menu, or the player would stay in column 4.
    ASSERT_EQ(At(gamePlayer), (Cell{4, 0}));
    Play(script::Wait(20));
    StepFrames(40);
    EXPECT_EQ(At(gamePlayer), (Cell{6, 0}));
}

TEST_F(PlayerTest, ATransferInMidStepIsNoArrival) {
    TextMap map({"@..1"});
    map.Page(1).startType = StartType::PlayerTouch;
    map.Page(1).graphicNumber = -1;
    map.Page(1).commands = Add(V(0), 1);
    map.Enter();
    inputState.direction8 = Direction::Right;
    StepFrames(2);
    inputState.direction8 = Direction::None;
    // TransferMap counts in half tiles, so column 6 is the tile of the event. The step that was
    // under way must not end there as if the player had walked onto it.
    ASSERT_TRUE(TransferMap(0, 6, 0));
    StepFrames(3);
    EXPECT_EQ(ReadVariable(V(0)), 0);
}

TEST_F(PlayerTest, ATransferWithinTheMapRunsItsParallelPagesOnceAndWhereItLeads) {
    // The command counts in tiles, and -1 stays on the map: tile 3 is column 6.
    const script::Script transfer = script::Transfer(-1, 3, 0);
    for (const bool byPage : {false, true}) {
        StartOver();
        TextMap map({"@....", "123.."});
        for (const int id : {1, 2, 3}) {
            map.Page(id).startType = StartType::Parallel;
            // One count a frame, and the player's tile as the page found it.
            map.Page(id).commands = script::Script{Add(V(id), 1), script::Set(V(id + 3), script::ItemOf(playerId, 0))};
        }
        if (byPage) {
            // The page counts to 5 in the fifth frame and transfers the player in the midst of
            // that frame's parallel pages.
            map.Page(2).commands = script::Script{Add(V(2), 1), script::If(V(2), script::Is::Equal, 5, transfer)};
        }
        map.Enter();
        StepFrames(4);
        if (!byPage) mainInterpreter.Start(transfer, {});
        StepFrames();
        EXPECT_EQ(At(gamePlayer), (Cell{6, 0}));
        // Four frames and the one of the transfer make 5. A 6 would mean that the transfer ran the
        // pages once more, a 4 that it left them out.
        for (const int id : {1, 2, 3}) EXPECT_EQ(ReadVariable(V(id)), 5) << id;
        // The main event comes before the pages, so page 1 already sees tile 3. If page 2 does the
        // transfer, page 1 has had its turn and saw tile 0.
        EXPECT_EQ(ReadVariable(V(4)), byPage ? 0 : 3) << "A page that follows the player is drawn in this frame";
    }
}

TEST_F(PlayerTest, TheFirstParallelPageFindsTheFollowersOnTheNewMap) {
    TextMap map({"@..", "1.."});
    map.Page(1).startType = StartType::Parallel;
    map.Page(1).commands = script::Script{script::Place(firstFollowerId, 2, 0), script::Wait(99)};
    ASSERT_TRUE(map.Store());
    // No frame is stepped here: the transfer itself runs the page. The followers have to be
    // gathered around the player before that, or gathering would undo where the page puts the
    // first one.
    ASSERT_TRUE(TransferMap(0, 2, 2));
    EXPECT_EQ(At(gamePlayer.followers[0]), (Cell{4, 0}));
    EXPECT_EQ(At(gamePlayer.followers[1]), (Cell{2, 2}));
}

TEST_F(PlayerTest, FollowersTrailOrKeepInStep) {
    TextMap(20, 1).Enter();
    // Half a tile between one and the next: with the player in column 4 they stand in 3, 2, 1 and
    // 0, and the last has not set out yet.
    gameSystem.party.followerSpacing = 1;
    WalkByKeys("6666");
    EXPECT_THAT(FollowersColumns(), ElementsAre(3, 2, 1, 0, 0));
    // In lockstep everyone makes the player's step at the same time, so the gaps stay as they are:
    // two steps add 2 to each column, and so does the whole-tile step below.
    gamePlayer.followersLockstep = true;
    WalkByKeys("66");
    EXPECT_THAT(FollowersColumns(), ElementsAre(5, 4, 3, 2, 2));

    Play(script::Walk(playerId, {Go::WholeTileSteps, Go::MoveRight, Go::HalfTileSteps}));
    EXPECT_THAT(FollowersColumns(), ElementsAre(7, 6, 5, 4, 4));

    gamePlayer.followersLockstep = false;
    gamePlayer.RefreshParty();
    for (int frame = 0; frame < 30; ++frame) {
        MoveCharacterPixels(gamePlayer, 4, 0);
        StepFrames();
    }
    for (int index = 0; index < followerCount; ++index) {
        // With pixel moves a follower is three frames behind the one ahead of it: 3 * 4 = 12
        // pixels each, 60 for the fifth.
        EXPECT_EQ(gamePlayer.realX - gamePlayer.followers[index].realX, (index + 1) * 3 * 4 * quartersPerPixel);
    }
    // Shorter than the 30 frames of the walk, so the trail doesn't grow with the way.
    EXPECT_EQ(gamePlayer.trail.size(), 18u);
}

TEST_F(PlayerTest, FollowersInLockstepGatherInTheFrameOfAStepToo) {
    const script::Script gatherings[] = {script::line::GatherParty{}, script::Place(playerId, 4, 0),
                                         script::Transfer(-1, 4, 0)};
    for (const script::Script& gathering : gatherings) {
        // The walk isn't waited for, so the gathering falls into a different frame of the two
        // steps each time, from before them to after them.
        for (int frames = 0; frames < 10; ++frames) {
            StartOver();
            TextMap(20, 1).Enter();
            gamePlayer.followersLockstep = true;
            Play(script::Script{script::StartWalk(playerId, {Go::MoveRight, Go::MoveRight}), script::Wait(frames),
                                gathering});
            StepFrames(20);
            EXPECT_THAT(FollowersColumns(), testing::Each(gamePlayer.x)) << &gathering - gatherings << ", " << frames;
        }
    }
}

TEST_F(PlayerTest, TheCameraFollowsFromTheMiddleToTheEdge) {
    TextMap(24, 15).Enter();
    // 19 half tiles put the player's middle at 19 * 16 + 16 = 320, the middle of the screen. Only
    // the steps after that move the view.
    WalkByKeys(std::string(19, '6'));
    EXPECT_EQ(gameMap.displayX, 0);
    WalkByKeys("66");
    EXPECT_EQ(gamePlayer.GetScreenX(true), 320);
    gameSystem.cameraLock = 1;
    WalkByKeys("6");
    EXPECT_EQ(gamePlayer.GetScreenX(true), 336);
    gameSystem.cameraLock = 0;
    WalkByKeys(std::string(20, '3'));
    // The map is 24 tiles wide and the screen 20, which leaves 4 tiles to scroll. Its 15 rows fill
    // the height exactly, so the view can't go down.
    EXPECT_EQ((Cell{gameMap.displayX, gameMap.displayY}), (Cell{4 * 32 * 4, 0}));

    constexpr int32_t playersX = 9'099'980;
    // Writing the variable moves the player by tiles, and the view has to follow without a frame
    // in between: 12 * 32 + 16 = 400, less a view at 80, is 320.
    for (const int x : {0, 12}) WriteVariable(playersX, x);
    EXPECT_EQ(gamePlayer.GetScreenX(true), 320);
}

TEST_F(PlayerTest, TheCameraTakesAPlayerWhoHasLeftTheScreenBackToItsMiddle) {
    for (const int looping : {0, 3}) {
        for (const int direction : {2, 4, 6, 8}) {
            TextMap map(60, 50);
            map.playerX = 30;
            map.playerY = 25;
            map.looping = looping;
            map.Enter();
            // 24 * 16 = 384 pixels are more than half the screen in both directions, so the scroll
            // leaves the player outside.
            constexpr int steps = 24, distance = steps * 16 * quartersPerPixel;
            gameMap.StartMapScroll(DeltaX(direction) * distance, DeltaY(direction) * distance, Game_Map::scrollAtOnce);
            StepFrames();
            // The first 24 steps bring the player back to the middle of the view that ran ahead.
            // The other 4 show that the camera follows again from there.
            WalkByKeys(std::string(steps + 4, static_cast<char>('0' + direction)));
            EXPECT_EQ((Cell{gamePlayer.GetScreenX(true), gamePlayer.GetScreenY(true)}), (Cell{320, 256}))
                << "looping " << looping << ", direction " << direction;
        }
    }
}

TEST_F(PlayerTest, NothingJumpsOnTheScreenAtTheSeamOfALoopingMap) {
    // 704 by 544 pixels, barely more than the screen, so the seam is often in sight.
    TextMap map(22, 17);
    map.looping = 3;
    map.Enter();
    const auto screenPosition = [](const Game_Character& c) { return Cell{c.GetScreenX(true), c.GetScreenY(true)}; };
    const auto expectSteady = [&](auto move) {
        for (int frame = 0; frame < 800; ++frame) {
            const Cell before = screenPosition(gamePlayer.followers[4]);
            move();
            StepFrames();
            ASSERT_EQ(screenPosition(gamePlayer), (Cell{320, 256}));
            const Cell after = screenPosition(gamePlayer.followers[4]);
            // The last follower may move by a few pixels a frame. A position taken from the wrong
            // side of the seam would differ by a whole map, 704 or 544 pixels.
            ASSERT_LE(std::abs(after.x - before.x) + std::abs(after.y - before.y), 12);
            // The column may run one past either end of the map's 44, from -1 to 45, while the
            // numbers that scripts read stay within the map.
            ASSERT_LE(std::abs(gamePlayer.x - 22), 23);
            ASSERT_LT(ReadVariable(script::Sys(103)), 22 * 32);
            ASSERT_LT(ReadVariable(script::Sys(104)), 17 * 32);
            ASSERT_GE(ReadVariable(script::ItemOf(playerId, 0)), 0);
        }
    };
    for (const int direction : {7, 3}) expectSteady([=] { inputState.direction8 = direction; });
    // With a key still down, steps would mix with the pixel moves.
    inputState.direction8 = 0;
    expectSteady([] { MoveCharacterPixels(gamePlayer, 3, -3); });
}

}  // namespace
