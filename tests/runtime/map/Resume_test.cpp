// A map that is saved in the midst of things goes on exactly: shown with the whole program and a save file.

#include "Game_Variables.h"
#include "Program.h"
#include "ProgramTest.h"
#include "RandomSource.h"
#include "SaveGame.h"
#include "ScriptMap.h"
#include "ScriptVariable.h"
#include "StoredPicture.h"

namespace {

using namespace script;

struct Setting {
    int tileSize, frameRate, looping, savedAfter;
};

void PrintTo(const Setting& setting, std::ostream* out) {
    *out << "tiles of " << setting.tileSize << ", " << setting.frameRate << " frames a second, looping "
         << setting.looping << ", saved after " << setting.savedAfter;
}

class ResumeTest : public ProgramTest, public testing::WithParamInterface<Setting> {
protected:
    static constexpr int saved = 1, height = 2;  // variables

    // The pictures of the frame that saves, or that loads, and of those that follow.
    static std::vector<TestPicture> Film() {
        SetRandomSeed(7);  // it isn't saved
        std::vector<TestPicture> film;
        while (film.size() < 40 && Frames(1)) film.push_back(TakePicture());
        return film;
    }
};

TEST_P(ResumeTest, AMapSavedAmidAJumpAScrollAShakeAndARouteShowsTheSamePictures) {
    const Setting setting = GetParam();
    game.basic.screenWidth = 160;
    game.basic.screenHeight = 128;
    game.basic.tileSize = setting.tileSize;
    game.basic.frameRate = setting.frameRate;
    game.system.types[systemType::maps].rows[0].cells[3] = setting.looping;
    for (int x = 0; x < 20; x += 3) game.maps[0].Tile(1, x, 4 + x % 2) = 2;

    AddEvent(0, 4, 5, StartType::ActionKey, {});
    AddEvent(0, 6, 4, StartType::ActionKey, {});
    game.maps[0].events[1].pages[0].route = Patrol({Go::MoveRandom, {Go::Wait, 3}});
    AddEvent(0, 4, 4, StartType::Parallel, {Wait(5), Add(V(height), 3), Set(ItemOf(2, 4), V(height))});
    AddOpening({line::SetPartyMember{2, "Hero.png"}, line::EventsMoveFreely{1},
                StartWalk(playerId, {Go::MoveDown, Go::MoveRight, {Go::Wait, 5}, Go::MoveRight, Go::MoveUpLeft}),
                StartWalk(0, {{Go::Jump, 0, 2}, {Go::Jump, 0, 0}, Go::MoveLeft}), line::Scroll{40, -30, 1},
                line::ShakeScreen{3, 4, 5, 30}, Wait(setting.savedAfter), Set(V(saved), 1), Wait(1), line::Save{1},
                Wait(20), line::EraseEvent{0, 10}});
    WriteGame();
    WritePicture("Data/Tiles.png", PaintPicture(8 * setting.tileSize, setting.tileSize,
                                                [](int x, int y) { return 0xFF000000 + (x << 8) + y * 5; }));
    ASSERT_TRUE(Start());
    ASSERT_TRUE(FramesUntil([] { return ReadVariable(V(saved)) != 0; }));
    const std::vector<TestPicture> played = Film();
    EndProgram();

    ASSERT_TRUE(Start());
    RequestLoad(SaveSlotName(1));
    const std::vector<TestPicture> resumed = Film();
    ASSERT_EQ(resumed.size(), played.size());
    for (size_t frame = 0; frame < played.size(); ++frame) {
        EXPECT_TRUE(resumed[frame] == played[frame]) << "frame " << frame;
        EXPECT_TRUE(frame == 0 || frame > 8 || played[frame] != played[frame - 1]) << "nothing moves in " << frame;
    }
}

INSTANTIATE_TEST_SUITE_P(, ResumeTest,
                         testing::Values(Setting{32, 60, 0, 4}, Setting{16, 30, 3, 2}, Setting{40, 60, 1, 17}));

}  // namespace
