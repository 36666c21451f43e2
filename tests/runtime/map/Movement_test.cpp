/*
 * Puts the player or an event on small maps drawn as text, moves it, and checks where it ends, in
 * half tiles and often in real units of 64 to a half tile. The larger tests are tables whose rows
 * set the global game data, build and enter a TextMap, and then drive a character by keys or
 * direct calls. The rows share gamePlayer, gameMap and basicGameData, so the data they depend on
 * is assigned anew each time. The other tests take up crowds on a looping map, turning, jumps,
 * pixel moves and questions about single cells.
 */
#include "Movement.h"

#include "BasicGameData.h"
#include "MapTest.h"
#include "Passability.h"

namespace {

using MovementTest = MapTest;

// Bits to be joined with |. A row with 0 has half-tile steps, bodies that need only their lower
// row free, no looping, and sliding, which NoSliding switches off.
enum Rule {
    Whole = 1,
    Tall = 2,
    LoopX = 4,
    LoopY = 8,
    NoSliding = 32,
    Through = 64,
    TallEvent = 128,
    UnseenEvent = 256,
    ThroughEvent = 512,
    EventWalks = 1024,  // event 1 in place of the player
};

struct Walk {
    const char* what;
    std::vector<std::string> map;
    int rules;
    // Digits as on a number pad: 2 down, 4 left, 6 right, 8 up, and 1, 3, 7 and 9 the diagonals
    // between them. Each digit is one step to try, so 662 means twice right and once down.
    const char* directions;
    Cell end;  // half tiles
    // Drawn into layer 2, over the base map; left out where a row needs nothing there.
    std::vector<std::string> above = {};
};

// A character covers two half tiles across, so on a map two tiles wide the last column it can
// stand in is 2, not 3. A short body needs only the lower of its two rows free: below a wall in
// the top tile it gets from y 2 to y 1, where its lower row is 2, but not to y 0, where that row
// would be 1 and inside the wall. A refused step leaves the position alone, and the next digit is
// tried from there.
const Walk walks[] = {
    {"half steps", {"@..", "..."}, 0, "662", {2, 1}},
    {"whole steps", {"@..", "..."}, Whole, "662", {4, 2}},
    {"left and top edge", {".@", ".."}, 0, "4448", {0, 0}},
    {"right and bottom edge", {"@.", ".."}, 0, "666222", {2, 2}},
    {"wall to the right", {"@.#"}, 0, "6666", {2, 0}},
    {"wall to the left", {"#.@"}, Whole, "44", {2, 0}},
    {"wall below", {"@", ".", "#"}, 0, "2222", {0, 2}},
    {"the head overlaps a wall above", {"#", "@"}, 0, "88", {0, 1}},
    {"a tall one's doesn't", {"#", "@"}, Tall, "88", {0, 2}},
    {"a tall body needs both rows free", {".#", "@.", ".."}, Tall, "86", {0, 1}},
    {"a short one only the lower", {".#", "@.", ".."}, 0, "86", {1, 1}},
    {"a tall one at the top edge", {".", "@"}, Tall, "8888", {0, 0}},
    {"half a body catches on a corner", {"@..", ".#."}, 0, "62", {1, 0}},
    {"through walls but not edges", {"@#."}, Through, "666666", {4, 0}},

    {"into a tile by its blocked left", {"@<."}, 0, "6666", {0, 0}},
    {"out of a tile by its blocked right", {"@>."}, 0, "6666", {2, 0}},
    {"into a tile by its blocked right", {".>@"}, 0, "4444", {4, 0}},
    {"out of a tile by its blocked left", {".<@"}, 0, "4444", {2, 0}},
    {"into a tile by its blocked top", {"@", "^", "."}, 0, "2222", {0, 0}},
    {"out of a tile by its blocked bottom", {"@", "v", "."}, 0, "2222", {0, 2}},
    {"into a tile by its blocked bottom", {".", "v", "@"}, 0, "8888", {0, 3}},
    {"out of a tile by its blocked top", {".", "^", "@"}, 0, "8888", {0, 1}},
    {"past blocked sides", {"@v^."}, 0, "666666", {6, 0}},
    {"whole steps at a blocked right", {"@>."}, Whole, "66", {2, 0}},
    {"whole steps at a blocked top", {"@", "^"}, Whole, "2", {0, 0}},

    {"below a blocked top left quarter", {"@p."}, 0, "6666", {4, 0}},
    {"against a top left quarter", {"...", "@p."}, 0, "866", {0, 1}},
    {"up to a bottom right quarter", {"@j."}, 0, "6666", {1, 0}},
    {"whole steps avoid any quarter", {"@p."}, Whole, "6", {0, 0}},

    {"a floor over a wall", {"@#."}, 0, "6666", {4, 0}, {" . "}},
    {"a see-through tile over a wall", {"@#."}, 0, "6666", {0, 0}, {" o "}},
    {"a see-through tile over a floor", {"@.."}, 0, "6666", {4, 0}, {" o "}},
    {"an impassable see-through tile", {"@.."}, 0, "6666", {0, 0}, {" x "}},

    {"diagonally", {"@..", "...", "..."}, 0, "3339", {4, 2}},
    {"no cutting of corners", {"@#", ".."}, Whole | NoSliding, "3", {0, 0}},
    {"sliding down a wall", {"@#", ".#", ".#"}, 0, "333", {0, 3}},
    {"sliding along a wall", {"###", "..@"}, Whole, "77", {0, 2}},
    {"a slide goes down first", {"@..", ".#.", "..."}, Whole, "3", {0, 2}},
    {"but across after a step down", {"@..", "...", ".#."}, Whole, "23", {2, 2}},
    {"stuck in a corner", {"@#", "#."}, Whole, "3", {0, 0}},
    {"events don't slide", {"1#@", ".#."}, EventWalks, "3", {0, 0}},

    {"around to the right", {".@."}, LoopX | Whole, "66", {0, 0}},
    {"around to the left", {"@.."}, LoopX, "4", {5, 0}},
    {"around the top", {"@", ".", "."}, LoopY | Whole, "8", {0, 4}},
    {"only the axis that loops", {"@.", ".."}, LoopX, "8", {0, 0}},
    {"a wall beyond the seam", {"@.#"}, LoopX, "4", {0, 0}},
    {"an event beyond the seam", {"@.1"}, LoopX, "4", {0, 0}},
    {"an event goes around", {"1..", "..@"}, LoopX | EventWalks, "44", {4, 0}},
    {"the player beyond the seam", {"1.@"}, LoopX | EventWalks, "4", {0, 0}},

    {"up to an event", {"@.1"}, 0, "6666", {2, 0}},
    {"half a row behind an event", {"@", ".", "1"}, 0, "2222", {0, 3}},
    {"a whole row behind a tall one", {"@", ".", "1"}, TallEvent, "2222", {0, 2}},
    {"a tall player in front of an event", {"1", ".", "@"}, Tall, "8888", {0, 2}},
    {"through an unseen event", {"@1."}, UnseenEvent, "6666", {4, 0}},
    {"through a through event", {"@1."}, ThroughEvent, "6666", {4, 0}},
    {"an event stops at the player", {"1.@"}, EventWalks, "6666", {2, 0}},
    {"an event behind a tall player", {"1", ".", "@"}, EventWalks | Tall, "2222", {0, 2}},
    {"an unseen event passes the player", {"1@."}, EventWalks | UnseenEvent, "6666", {4, 0}},
    {"but not another unseen event", {"1.2@"}, EventWalks | UnseenEvent, "6666", {2, 0}},
};

TEST_F(MovementTest, StepsEndWhereTheMapLetsThem) {
    for (const Walk& walk : walks) {
        SCOPED_TRACE(walk.what);
        const auto has = [&](Rule rule) { return (walk.rules & rule) != 0; };
        basicGameData.wholeTileSteps = has(Whole);
        basicGameData.tallBodies = has(Tall);
        StartOver();
        TextMap map(walk.map);
        map.Draw(2, walk.above);
        // The sum of two truth values gives 0 for no looping, 1 for left and right, 2 for top and
        // bottom, and 3 for both.
        map.looping = has(LoopX) + 2 * has(LoopY);
        map.Enter();
        // Sliding turns a blocked diagonal into one of its straight parts. Where both are open,
        // the rows expect down first, as from {0, 0} to {0, 2}, but across when the step before
        // went down, as from {0, 2} to {2, 2}.
        gamePlayer.slideAlongWalls = !has(NoSliding);
        gamePlayer.through = has(Through);
        // The event bits apply to all events of the map, which is how the row with two unseen
        // events gets both of them.
        for (Game_Event& event : gameMap.events) {
            event.tall = has(TallEvent);
            event.through = has(ThroughEvent);
            if (has(UnseenEvent)) event.graphicNumber = -1;
        }

        if (has(EventWalks)) {
            for (const char digit : std::string_view(walk.directions)) {
                Move(Event(1), digit - '0', true);
                // Lets the glide of this step end before the next one, since the real position is
                // compared as well as the cell.
                StepFrames(8);
            }
        } else {
            WalkByKeys(walk.directions);
        }
        // The cast makes both arms meet in the base class, so the reference is to the walker
        // itself.
        const Game_Character& walker = has(EventWalks) ? static_cast<Game_Character&>(Event(1)) : gamePlayer;
        EXPECT_EQ(At(walker), walk.end);
        // The real position must have caught up with the cell, 64 units to a half tile: an end of
        // {4, 2} is 256, 128. After a walk over the seam it must be wrapped too, so x 5 means 320
        // and not -64.
        EXPECT_EQ((Cell{walker.realX, walker.realY}), (Cell{walk.end.x * 64, walk.end.y * 64}));
    }
}

// As when a companion appears on the player, or a tree grows again there. `start` is where event 1 stands; the player
// stands at (4, 4).
TEST_F(MovementTest, CharactersThatStandInEachOtherCanPartButNotPass) {
    // No rule bits: short bodies, half-tile steps and no looping.
    constexpr int both = 0;
    struct Case {
        int rules;
        Cell start;
        int direction;
        Cell end;  // after four steps
    };
    // From the same cell a walker may leave in any direction tried here. From {5, 4}, half a tile
    // to the right, it may go on right, but left would lead deeper into the other, so four tries
    // leave it in place. At {5, 3} the lower rows of short bodies are 4 and 5 and don't overlap,
    // so it passes left above the other but can't step down into it. Tall ones at {4, 3} do
    // overlap: down is refused, and up goes on until the edge stops it after three steps.
    const Case cases[] = {
        {both, {4, 4}, 6, {8, 4}},         {both, {4, 4}, 4, {0, 4}},  {both, {4, 4}, 2, {4, 8}},
        {both, {4, 4}, 9, {8, 0}},         {both, {5, 4}, 6, {9, 4}},  {both, {5, 4}, 4, {5, 4}},
        {both, {5, 3}, 4, {1, 3}},         {both, {5, 3}, 2, {5, 3}},  {Tall, {4, 4}, 6, {8, 4}},
        {Tall, {4, 4}, 8, {4, 0}},         {Tall, {4, 3}, 8, {4, 0}},  {Tall, {4, 3}, 2, {4, 3}},
        {Tall | Whole, {4, 5}, 8, {4, 5}}, {Whole, {5, 4}, 4, {5, 4}}, {LoopX, {4, 4}, 4, {0, 4}},
    };
    for (const Case& row : cases) {
        // Both begin in tile (2, 2), which is half tile (4, 4), and only the walker is moved to
        // the start. With false the roles are swapped: the player walks from there and the event
        // stays. The end must be the same either way.
        for (const bool eventWalks : {true, false}) {
            SCOPED_TRACE(testing::Message()
                         << &row - cases << (eventWalks ? ", the event" : ", the player") << " walks");
            basicGameData.wholeTileSteps = row.rules & Whole;
            basicGameData.tallBodies = row.rules & Tall;
            StartOver();
            TextMap map(6, 6);
            map.looping = (row.rules & LoopX) != 0;
            // The & binds tighter than the ?:, so this adds the option only for tall rows. The
            // event needs it on its page, as the setting in basicGameData speaks for the player.
            map.AddEvent(1, 2, 2).route.options |= row.rules & Tall ? MoveRouteData::Tall : 0;
            map.playerX = map.playerY = 2;
            map.Enter();
            Game_Character& walker = eventWalks ? static_cast<Game_Character&>(Event(1)) : gamePlayer;
            walker.PlaceCharacter(row.start.x, row.start.y, PlaceUnit::HalfTiles);
            // No frames run between the steps. Move changes the cell at once, and only the cell is
            // compared.
            for (int step = 0; step < 4; ++step) Move(walker, row.direction, true);
            EXPECT_EQ(At(walker), row.end);
        }
    }
}

// The grid of events must answer as a walk through their list would, however they have moved.
TEST_F(MovementTest, ACrowdNeverOverlapsAndIsFoundWhereItStands) {
    TextMap map(12, 9);
    map.looping = 3;
    for (int id = 0; id < 40; ++id) {
        // Ten events to a row, in tile rows 1, 3, 5 and 7. Event 23, for example, starts at x 1 +
        // 3 = 4 and y 1 + 2 * 2 = 5.
        MoveRouteData& route = map.AddEvent(id, 1 + id % 10, 1 + id / 10 * 2).route;
        route.moveType = id % 2 ? MoveType::Random : MoveType::Approach;
        route.moveFrequency = 0;
        route.moveSpeed = 6;
    }
    map.Enter();
    for (int frame = 0; frame < 200; ++frame) {
        StepFrames();
        // One counter for each half tile: 9 * 2 rows by 12 * 2 columns.
        int covered[18][24] = {};
        for (const Game_Event& event : gameMap.events) {
            // An event covers its own column and the next. The remainder carries the second over
            // the seam, so one at x 23 covers 23 and 0. A count of 2 means that two events
            // overlap.
            for (const int column : {event.x, event.x + 1}) ASSERT_EQ(++covered[event.y][column % 24], 1);
        }
        // Asks about free cells as well as covered ones, so an entry left behind by an event that
        // moved on is noticed like one that is lacking.
        for (int cell = 0; cell < 18 * 24; ++cell)
            ASSERT_EQ(IsFreeOfEvents(cell % 24, cell / 24), !covered[cell / 24][cell % 24]);
    }
    // Guards against a crowd that stands still and so passes the checks above without testing
    // them: more than half of the 40 must have left their starting row.
    EXPECT_GT(std::ranges::count_if(gameMap.events, [](auto& event) { return event.y != 2 * event.eventData.y; }), 20);
}

TEST_F(MovementTest, ApproachAndFlightChooseTheirWay) {
    struct Case {
        std::vector<std::string> map;
        int moveDirections, version, looping;
        bool flees;
        Cell step;
    };
    // With eight directions the approach goes diagonally, with four along the longer distance
    // first, and a wall sends it the other way. On the looping map six tiles wide, a player three
    // tiles off is equally far both ways and the event goes right; at four tiles the way left is
    // only two. Flight at version 320 is diagonal for a distance of 2 by 1 tiles but straight for
    // 4 by 1.
    const Case cases[] = {
        {{"1....", "....@"}, 8, 320, 0, false, {1, 1}},
        {{"1....", "....@"}, 4, 320, 0, false, {1, 0}},
        {{"1#...", "....@"}, 4, 320, 0, false, {0, 1}},
        {{"1#...", ".#..@"}, 8, 320, 0, false, {0, 1}},
        {{"1..@.."}, 8, 320, 1, false, {1, 0}},
        {{"1...@."}, 8, 320, 1, false, {-1, 0}},
        {{"....", ".1..", "...@"}, 8, 320, 0, true, {-1, -1}},
        {{"....", ".1..", "...@"}, 8, 219, 0, true, {-1, 0}},
        {{"......", ".1....", ".....@"}, 8, 320, 0, true, {-1, 0}},
        {{"....", "#1..", "...@"}, 4, 320, 0, true, {0, -1}},
    };
    for (const Case& row : cases) {
        SCOPED_TRACE(&row - cases);
        basicGameData.moveDirections = row.moveDirections;
        basicGameData.version = row.version;
        TextMap map(row.map);
        map.looping = row.looping;
        map.Enter();
        const Cell from = At(Event(1));
        row.flees ? MoveAwayFromPlayer(Event(1)) : MoveTowardPlayer(Event(1));
        // No frame runs after the step, so the event that crosses the seam is expected at x -1,
        // not yet wrapped to 11.
        EXPECT_EQ(At(Event(1)), (Cell{from.x + row.step.x, from.y + row.step.y}));
    }
}

TEST_F(MovementTest, TurnsGoAroundByTheRowsThatTheChipHas) {
    Game_Character figure;
    // The figure keeps its direction from call to call. Each sweep below is a whole round that
    // ends facing down, so the next one starts from there again.
    const auto facings = [&](void (*turn)(Game_Character&), int times) {
        std::string seen;
        while (times-- > 0) turn(figure), seen += std::to_string(figure.direction);
        return seen;
    };
    EXPECT_EQ(facings(TurnRight, 4), "4862");
    EXPECT_EQ(facings(TurnLeft, 4), "6842");
    figure.eightDirectionChip = true;
    EXPECT_EQ(facings(TurnRight, 8), "14789632");
    EXPECT_EQ(facings(TurnLeft, 8), "36987412");

    // The smaller part decides: 2 against 5 still counts as straight, 3 against 5 as diagonal. The
    // zero vector leaves the direction as it was, so the last row must follow one that ends in 1.
    for (const auto [x, y, direction] : {std::array{5, -2, 6}, {5, -3, 9}, {-1, -9, 8}, {-4, 4, 1}, {0, 0, 1}}) {
        FaceVector(figure, x, y);
        EXPECT_EQ(figure.direction, direction) << x << " " << y;
    }
}

TEST_F(MovementTest, WithoutDiagonalRowsADiagonalStepTurnsAroundOrFacesItsVerticalPart) {
    TextMap({"..@", "...", "..."}).Enter();
    // Right is the opposite of the step's left part, so the first step turns the player around to
    // the left. Facing left already, the second shows the vertical part, down.
    gamePlayer.direction = Direction::Right;
    WalkByKeys("1");
    EXPECT_EQ(gamePlayer.direction, Direction::Left);
    WalkByKeys("1");
    EXPECT_EQ(gamePlayer.direction, Direction::Down);
}

TEST_F(MovementTest, AJumpArcsOverWallsAndOnlyTurnsWhereItCannotLand) {
    TextMap({"@#...#"}).Enter();
    // Ten half tiles lead to tile 5, a wall. The player stays where it is but turns toward the
    // place.
    JumpCharacter(gamePlayer, 10, 0);
    EXPECT_EQ(At(gamePlayer), Cell{});
    EXPECT_EQ(gamePlayer.direction, Direction::Right);

    // Eight half tiles lead to tile 4, over the wall in tile 1. The jump takes 20 frames, so after
    // ten it is at its highest, 60 pixels above the ground, and halfway along the 128 pixels.
    JumpCharacter(gamePlayer, 8, 0);
    StepFrames(10);
    EXPECT_EQ(gamePlayer.GetScreenY(true), gamePlayer.GetScreenGroundY() - 60);
    EXPECT_NEAR(gamePlayer.GetScreenX(true), 16 + 64, 2);
    StepFrames(10);
    EXPECT_FALSE(gamePlayer.Jumping());
    EXPECT_EQ((Cell{gamePlayer.GetScreenX(true), gamePlayer.GetScreenY(true)}), (Cell{16 + 128, 32}));
}

TEST_F(MovementTest, AJumpTakesTheSameCurveAtAnyFrameRate) {
    const auto curve = [](int frameUnit) {
        TextMap({"@........"}).Enter();
        screenMetrics.frameUnit = frameUnit;
        JumpCharacter(gamePlayer, 16, 0);
        std::vector<Cell> places;
        // Looks every 6 ticks, which 1, 2 and 3 ticks a frame all divide evenly: 6, 3 or 2 frames.
        // So the three curves are compared at the same five moments.
        for (int tick = 0; tick < 30; tick += 6) {
            StepFrames(6 / frameUnit);
            places.push_back({gamePlayer.realX, gamePlayer.GetScreenY(true)});
        }
        return places;
    };
    EXPECT_EQ(curve(2), curve(1));
    EXPECT_EQ(curve(3), curve(1));
}

TEST_F(MovementTest, PixelMovesCrossCellsAndStopAtWalls) {
    struct Case {
        Cell move, pixel;
    };
    TextMap({"@..#", "....", ".#.."}).Enter();
    // Each row goes on from where the last one ended. The 500 pixels stop at 64, because the body
    // is 32 wide and the wall starts at 96. At x 37 the body lies over tiles 1 and 2, so going
    // down it stops at 32, above the wall in tile 1 of the bottom row. The last two rows check
    // that the largest numbers stop at the edges and don't overflow.
    const Case cases[] = {{{3, 0}, {3, 0}},           {{20, 0}, {23, 0}},       {{-9, 0}, {14, 0}},
                          {{500, 0}, {64, 0}},        {{-27, 0}, {37, 0}},      {{0, 40}, {37, 32}},
                          {{INT32_MIN, -5}, {0, 27}}, {{0, INT32_MAX}, {0, 64}}};
    for (const Case& row : cases) {
        MoveCharacterPixels(gamePlayer, row.move.x, row.move.y);
        EXPECT_EQ((Cell{gamePlayer.realX, gamePlayer.realY}), (Cell{row.pixel.x * 4, row.pixel.y * 4}));
        EXPECT_EQ(At(gamePlayer), (Cell{row.pixel.x / 16, row.pixel.y / 16}));
        // A pixel move is complete at once and must leave no glide to be finished.
        EXPECT_FALSE(gamePlayer.UpdateMovingFlag());
    }
}

TEST_F(MovementTest, CellsTellWhetherOneCanStandThere) {
    // Asked before this test has entered a map, both must answer no.
    EXPECT_FALSE(IsTilePassableAt(0, 0));
    EXPECT_FALSE(IsCharacterPassable(gamePlayer, 0, 0, Direction::None));

    TextMap map({"@#p#=."});
    map.Draw(1, {"*  *  "});
    map.data.Tile(2, 5, 0) = 9'999;  // a chip without flags
    map.Enter();
    std::string upper, lower;
    // Goes from one half tile left of the map to one right of it, so the first and last characters
    // stand for cells outside, which are blocked. The tile with a blocked top left quarter gives
    // #. in the upper row and .. in the lower.
    for (int x = -1; x <= 12; ++x)
        upper += IsTilePassableAt(x, 0) ? '.' : '#', lower += IsTilePassableAt(x, 1) ? '.' : '#';
    EXPECT_EQ(upper, "#..###.#######");
    EXPECT_EQ(lower, "#..##..#######");
    EXPECT_EQ(GetTileTagAt(3, 0), 6);
    EXPECT_EQ(GetTileTagAt(5, 0), 11);
    // Column -1 is expected to give the chip that was put into the last column.
    EXPECT_EQ(gameMap.GetTileAt(-1, 0, 2), 9'999 + 32);
}

}  // namespace
