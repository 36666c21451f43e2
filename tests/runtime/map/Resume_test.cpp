// A map that is saved in the midst of things goes on exactly: shown with the whole program and a save file.

#include "GameReset.h"
#include "Game_Variables.h"
#include "Program.h"
#include "ProgramTest.h"
#include "RandomSource.h"
#include "SaveGame.h"
#include "ScriptMap.h"
#include "ScriptMessage.h"
#include "ScriptVariable.h"
#include "StoredPicture.h"

namespace {

using namespace script;

// One run of the test below. The moment of saving is counted in frames from when the opening has
// set everything moving.
struct Setting {
    int tileSize, frameRate, looping, savedAfter;
};

// GoogleTest finds this by its name and the argument's namespace, and uses it to describe the
// parameter of a failed run in words instead of bytes.
void PrintTo(const Setting& setting, std::ostream* out) {
    *out << "tiles of " << setting.tileSize << ", " << setting.frameRate << " frames a second, looping "
         << setting.looping << ", saved after " << setting.savedAfter;
}

// Plays the same scene twice, once straight on past the save and once from the file, and compares
// what is on the screen.
class ResumeTest : public ProgramTest, public testing::WithParamInterface<Setting> {
protected:
    static constexpr int saved = 1, height = 2;  // variables

    // The pictures of the frame that saves, or that loads, and of those that follow.
    static std::vector<TestPicture> Film() {
        // Both films must start from the same random numbers, or the event that walks at random
        // would go different ways in them.
        SetRandomSeed(7);  // it isn't saved
        std::vector<TestPicture> film;
        while (film.size() < 40 && Frames(1)) film.push_back(TakePicture());
        return film;
    }
};

// Everything set up here is still under way when the file is written, so each movement must be
// saved with how far it has come, not only with where it leads.
TEST_P(ResumeTest, AMapSavedAmidAJumpAScrollAShakeAndARouteShowsTheSamePictures) {
    const Setting setting = GetParam();
    game.basic.screenWidth = 160;
    game.basic.screenHeight = 128;
    game.basic.tileSize = setting.tileSize;
    game.basic.frameRate = setting.frameRate;
    game.system.types[systemType::maps].rows[0].cells[3] = setting.looping;
    // Puts a tile into layer 1 at every third column, by turns in rows 4 and 5: x 0 in row 4, x 3
    // in row 5. Scrolling then shifts something uneven.
    for (int x = 0; x < 20; x += 3) game.maps[0].Tile(1, x, 4 + x % 2) = 2;

    AddEvent(0, 4, 5, StartType::ActionKey, {});
    AddEvent(0, 6, 4, StartType::ActionKey, {});
    game.maps[0].events[1].pages[0].route = Patrol({Go::MoveRandom, {Go::Wait, 3}});
    // Event 2 is this one itself, the third added to the map. Its script starts over again and
    // again, so the film needs its place in the wait to be kept.
    AddEvent(0, 4, 4, StartType::Parallel, {Wait(5), Add(V(height), 3), Set(ItemOf(2, 4), V(height))});
    // The variable is set one frame before the save, so the test can stop there and have the
    // saving frame as the first picture of its film. The wait of 20 frames and the fading of event
    // 0 come after the save, and inside the 40 pictures, to show that the script itself goes on
    // too.
    AddOpening({line::SetPartyMember{2, "Hero.png"}, line::EventsMoveFreely{1},
                StartWalk(playerId, {Go::MoveDown, Go::MoveRight, {Go::Wait, 5}, Go::MoveRight, Go::MoveUpLeft}),
                StartWalk(0, {{Go::Jump, 0, 2}, {Go::Jump, 0, 0}, Go::MoveLeft}), line::Scroll{40, -30, 1},
                line::ShakeScreen{3, 4, 5, 30}, Wait(setting.savedAfter), Set(V(saved), 1), Wait(1), line::Save{1},
                Wait(20), line::EraseEvent{0, 10}});
    WriteGame();
    // Each pixel gets a colour of its own, so that even a shift by one pixel changes the picture.
    // The part from y stays below 256, at most 39 * 5 = 195 with tiles of 40, and so never runs
    // into the part from x.
    WritePicture("Data/Tiles.png", PaintPicture(8 * setting.tileSize, setting.tileSize,
                                                [](int x, int y) { return 0xFF000000 + (x << 8) + y * 5; }));
    ASSERT_TRUE(Start());
    ASSERT_TRUE(FramesUntil([] { return ReadVariable(V(saved)) != 0; }));
    const std::vector<TestPicture> played = Film();
    EndProgram();

    ASSERT_TRUE(Start());
    // Asked for before the first frame runs, so the first picture of this film is that of the
    // frame that loads. It must match the frame that saved.
    RequestLoad(SaveSlotName(1));
    const std::vector<TestPicture> resumed = Film();
    // A film is shorter when the program ends early. The loop below uses one index for both, so
    // their lengths must agree first.
    ASSERT_EQ(resumed.size(), played.size());
    for (size_t frame = 0; frame < played.size(); ++frame) {
        EXPECT_TRUE(resumed[frame] == played[frame]) << "frame " << frame;
        // Two films of a still screen would agree without proving anything, so pictures 1 to 8
        // must each differ from the one before.
        EXPECT_TRUE(frame == 0 || frame > 8 || played[frame] != played[frame - 1]) << "nothing moves in " << frame;
    }
}

// The settings save after 4, 2 and 17 frames, and so catch the jump, the scroll and the shake at
// different points.
INSTANTIATE_TEST_SUITE_P(, ResumeTest,
                         testing::Values(Setting{32, 60, 0, 4}, Setting{16, 30, 3, 2}, Setting{40, 60, 1, 17}));

using ResumedFrameTest = ProgramTest;

// Events count frames before and behind the one that saves, which may also end itself with that frame.
TEST_F(ResumedFrameTest, EachScriptGoesOnWhereItWasInTheFrameThatSaved) {
    game.basic.screenWidth = game.basic.screenHeight = 64;
    // Must end with counters, since the scripts count in the variables from there up to counters +
    // 9.
    enum { finished = 1, leaves, changes, seen, counters };  // variables
    const auto count = [](int index) { return Script{Add(V(counters + index), 1), Wait(2)}; };
    // Saves once, after seven frames, and makes the variable 1 in the same frame. From then on the
    // condition fails and each round adds 10, giving 11, 21 and so on, which shows whether the
    // script went on behind the save. What is passed as before runs in the saving frame too, as no
    // wait lies between.
    const auto save = [](const Script& before) {
        return Script{If(V(finished), Is::Equal, 0, {Wait(7), before, line::Save{1}, Add(V(finished), 1)}), Wait(1),
                      Add(V(finished), 10), Wait(2)};
    };
    const struct {
        const char* saver;
        Script main, common, page;
    } cases[] = {
        {"the main event", save({}), {}, {}},
        {"a common event", {}, save({}), {}},
        {"a page", {}, {}, save({})},
        {"a page, beside a main event", {Wait(3), Message("Hello")}, {}, save({})},
        {"a page, as the next main event is about to begin", Wait(2), {}, save({})},
        {"a page that switches itself", {}, {}, save(Set(V(leaves), 1))},
        {"a page that erases itself", {}, {}, save(line::EraseEvent{thisEventId})},
        {"a page that fades out", {}, {}, save(line::EraseEvent{thisEventId, 5})},
        {"a page that a common event changes in the next frame", {}, {}, save(Set(V(changes), 1))},
        {"a page, in the frame of a transfer", line::Transfer{.map = 1, .x = 3, .y = 3}, {}, save({})},
        {"a page on a map that is entered", line::Transfer{.map = 1, .x = 3, .y = 3}, {}, {}},
    };
    // Kept because each case adds its own events to both lists. The second event of the map is
    // reached by its index below, which is right only if the lists start afresh.
    const std::vector<CommonEventData> usual = game.commonEvents;
    const std::vector<MapData> maps = game.maps;
    for (const auto& [saver, main, common, page] : cases) {
        SCOPED_TRACE(saver);
        game.commonEvents = usual;
        game.maps = maps;
        AddOpening({Wait(3), main, Add(V(counters + 9), 1)});
        AddOpening(Set(V(seen), V(finished)));
        const auto addParallel = [&](const Script& script) {
            game.commonEvents.push_back({"", CommonEventTrigger::AlwaysParallel, {}, script});
        };
        // The saving common event stands between two that count, as the saving page does on the
        // map, so some counters run before the save and some behind it. This one also reacts to
        // the variable that a page sets; it runs before the pages, and so only in the next frame.
        addParallel({If(V(changes), Is::Equal, 1, Set(V(leaves), 1)), count(0)});
        addParallel(common);
        addParallel(count(1));
        AddEvent(0, 1, 1, StartType::Parallel, count(2));
        AddEvent(0, 2, 1, StartType::Parallel, page);
        game.maps[0].events[1].pages[0].conditions = {{V(leaves), Comparison::Equal, 0}};
        AddEvent(0, 3, 1, StartType::Parallel, count(3));
        AddEvent(1, 1, 1, StartType::Parallel, count(4));
        // For the case that enters this map: saves in its first frame, and erases itself so that
        // it does so only once.
        AddEvent(1, 1, 1, StartType::Parallel, {line::Save{1}, Add(V(finished), 1), line::EraseEvent{thisEventId}});
        AddEvent(1, 1, 1, StartType::Parallel, count(5));
        WriteAndStart();
        // Takes the variables as they are now and after each of up to 15 more frames.
        const auto course = [] {
            std::vector<std::vector<int32_t>> frames{gameVariables.numbers[0]};
            while (frames.size() < 16 && Frames(1)) frames.push_back(gameVariables.numbers[0]);
            return frames;
        };
        ASSERT_TRUE(FramesUntil([] { return SaveExists(SaveSlotName(1)); }));
        const auto played = course();
        // The save and the addition behind it belong to one frame, so the course must begin with a
        // 1, before any 10 is added.
        EXPECT_EQ(played.front()[finished], 1);
        ASSERT_TRUE(StartNewGame());
        RequestLoad(SaveSlotName(1));
        // The frame that loads stands for the one that saved. The course after it must therefore
        // equal the one played, from its first entry on.
        ASSERT_TRUE(Frames(1));
        EXPECT_EQ(course(), played);
        EndProgram();
        // The next case waits for this file to appear, and would stop at once if the old one were
        // still there.
        std::filesystem::remove(SaveSlotName(1));
    }
}

}  // namespace
