#include "SaveGame.h"

#include <gmock/gmock.h>

#include <random>

#include "DataFile.h"
#include "GameReset.h"
#include "Game_SaveSnapshot.h"
#include "Program.h"
#include "ProgramTest.h"
#include "ScriptFlow.h"
#include "ScriptMessage.h"
#include "ScriptPicture.h"
#include "ScriptVariable.h"
#include "testing.h"

namespace {

using namespace script;
using namespace std::literals;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

constexpr size_t headerSize = 8, checksumSize = 4;

// A game that was saved on the grass with V(0) = 1, and now stands on the sand with V(0) = 2 and a message open.
class SaveGameTest : public ProgramTest {
protected:
    void SetUp() override {
        game.basic.screenWidth = game.basic.screenHeight = 96;
        AddEvent(0, 1, 1, StartType::Parallel, {Wait(3), Add(Self(0), 1)});
        AddOpening({Set(V(0), 1), line::Save{.file = name}, If(Sys(24), Is::Equal, 1, EndEvent()), Set(V(0), 2),
                    line::Transfer{.map = 1}, Message("Still here"), Set(V(0), 3)});
        WriteAndStart();
        ASSERT_TRUE(Frames(40));
        saved = Read(name);
    }

    static FileBytes RunningGame() {
        Game_SaveSnapshot snapshot;
        return *PackDataFile(DataFileKind::Save, [&](auto& stream) { WriteSnapshot(stream, snapshot); });
    }

    // A save with these fields and a checksum that is right.
    static std::string Sealed(std::string_view fields) {
        const FileBytes file = *PackDataFile(DataFileKind::Save, [&](SaveDataStream& stream) {
            for (char byte : fields) stream.Byte(byte);
        });
        return {file.begin(), file.end()};
    }
    std::string SavedFields() const { return saved.substr(headerSize, saved.size() - headerSize - checksumSize); }

    const std::string name = "Save/Here.sav";
    std::string saved;
};

TEST_F(SaveGameTest, ARefusedSaveLeavesTheRunningGameAsItWas) {
    const std::string fields = SavedFields();
    const auto changed = [](std::string bytes, size_t at) { return bytes[at] ^= 1, bytes; };
    const struct {
        std::string file;
        const char *message, *ending;
    } cases[] = {
        {"", "could not be read", ""},
        {Read("Data/BasicData/Game.dat"), "could not be read", ""},
        {changed(saved, saved.size() / 2), "is damaged", ".broken"},
        {saved.substr(0, saved.size() / 2), "is damaged", ".broken"},
        {Sealed(fields.substr(0, fields.size() / 2)), "is damaged", ".broken"},
        {Sealed(fields.substr(0, fields.size() - 1)), "is damaged", ".broken"},
        {Sealed(fields + "more"), "is damaged", ".broken"},
        {Sealed(changed(fields, 4)), "different game [Mittle Game]", ".anotherGame"},
    };
    const FileBytes before = RunningGame();
    for (const auto& [file, message, ending] : cases) {
        SCOPED_TRACE(testing::Message() << file.size() << " bytes, " << message);
        Write(name, file);
        EXPECT_FALSE(LoadGame(name));
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(message)));
        EXPECT_THAT(ListGameFiles("Save/*"), ElementsAre("Here.sav"s + ending));
        EXPECT_TRUE(RunningGame() == before);
        fs::remove(name + ending);
    }

    Write(name, saved);
    fs::remove("Data/Maps/Grass.mps");
    EXPECT_FALSE(LoadGame(name));
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Grass.mps not present")));
    EXPECT_EQ(Read(name), saved);

    ASSERT_TRUE(Press(SDL_SCANCODE_RETURN) && Frames(3));
    EXPECT_EQ(ReadVariable(V(0)), 3);
}

TEST_F(SaveGameTest, TheOldSaveLoadsWhicheverCallOfASavingFails) {
    for (const char* call :
         {"GetDiskFreeSpaceExW", "CreateFileW", "SetFilePointerEx", "WriteFile", "FlushFileBuffers", "MoveFileExW"}) {
        SCOPED_TRACE(call);
        WriteVariable(V(0), 5);
        ASSERT_TRUE(SaveGame(name));
        win::testing::FailCall(call);
        WritePendingSaves();
        EXPECT_THAT(TakeErrors(),
                    ElementsAre(HasSubstr(call == "GetDiskFreeSpaceExW"sv ? "disk space" : "could not be saved")));
        RequestLoad(name);
        ASSERT_TRUE(Frames(1));
        EXPECT_EQ(ReadVariable(V(0)), 1);
        EXPECT_EQ(gameMap.mapId, 0);
    }
    EXPECT_FALSE(SaveGame("../Outside.sav"));
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("outside of the game folder")));
}

TEST_F(SaveGameTest, AFileThatTwoSavesOfAFrameNameInDifferentWaysHoldsTheNewer) {
    for (const std::string other : {"save/HERE.SAV", "Save\\Here.sav", "./Save/Here.sav"}) {
        SCOPED_TRACE(other);
        for (const auto& [first, second] : {std::pair(name, other), {other, name}}) {
            WriteVariable(V(0), 5);
            ASSERT_TRUE(SaveGame(first));
            WriteVariable(V(0), 6);
            ASSERT_TRUE(SaveGame(second));
            ASSERT_TRUE(LoadGame(name));
            EXPECT_EQ(ReadVariable(V(0)), 6);
        }
    }
}

// As when a drive comes back, or when a program that keeps folders in step has put a copy in its place.
TEST_F(SaveGameTest, SavesGoOnInAFolderThatWasReplaced) {
    const fs::path before = folder.string() + "-before";
    fs::rename(folder, before);
    ASSERT_TRUE(SaveGame(name));
    WritePendingSaves();
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("could not be saved")));

    fs::copy(before, folder, fs::copy_options::recursive);
    WriteVariable(V(0), 5);
    ASSERT_TRUE(SaveGame(name));
    WritePendingSaves();
    WriteVariable(V(0), 6);
    EXPECT_TRUE(LoadGame(name));
    EXPECT_EQ(ReadVariable(V(0)), 5);
    fs::remove_all(before);
}

TEST_F(SaveGameTest, NoValueInASaveHarmsTheProgram) {
    const std::string whole = SavedFields();
    const size_t tilesEnd = 3 * 20 * 15 * sizeof(int32_t);
    const std::string extremes[] = {"\xFF\xFF\xFF\x7F"s, "\0\0\0\x80"s, "\xFF\xFF\xFF\xFF"s,
                                    "\0\0\0\0"s,         "\x7F"s,       "\x80"s};
    std::mt19937 random(1);
    for (int round = 0; round < 600; ++round) {
        const std::string& extreme = extremes[random() % std::size(extremes)];
        const size_t at = round < 40 ? round : tilesEnd + random() % (whole.size() - tilesEnd - extreme.size());
        SCOPED_TRACE(at);
        Write(name, Sealed(std::string(whole).replace(at, extreme.size(), extreme)));
        RequestLoad(name);
        if (!Hold(SDL_SCANCODE_RIGHT, 2)) {
            EndProgram();
            ASSERT_TRUE(Start());
        }
        TakeErrors();
    }
}

TEST_F(SaveGameTest, ATypeThatTheGameHasGotSinceBeginsAnew) {
    game.changeable.types = {{"New", {{"Count", 0}}, {{{5}, ""}}}};
    WriteGame();
    ASSERT_TRUE(StartNewGame());
    WriteVariable(Cdb(0, 0, 0), 9);
    ASSERT_TRUE(LoadGame(name));
    EXPECT_EQ(ReadVariable(Cdb(0, 0, 0)), 5);
}

using SavedPicturesTest = ProgramTest;

TEST_F(SavedPicturesTest, ALoadShowsTheFramesThatFollowedTheSave) {
    game.basic.screenWidth = game.basic.screenHeight = 96;
    AddOpening({ShowShape(1, "<CIRCLE>", 20, 20, {.x = 70}), MovePictures(1, {.y = 60, .frames = 30, .zoomX = 170}),
                Effect(1, PictureEffectKind::Shake, 5, 0, 9, 3), ShowText(2, "Late", {.frames = 5, .delay = 12}),
                Wait(10), Set(V(0), 1), line::Save{.file = "Save/Moving.sav"}});
    WriteAndStart();
    const auto following = [] {
        std::vector<TestPicture> frames;
        for (; frames.size() < 8; Frames(1)) frames.push_back(TakePicture());
        return frames;
    };
    for (int frame = 0; frame < 60 && ReadVariable(V(0)) == 0; ++frame) Frames(1);
    const std::vector<TestPicture> expected = following();
    EXPECT_FALSE(expected.front() == expected.back());

    RequestLoad("Save/Moving.sav");
    ASSERT_TRUE(Frames(1));
    EXPECT_TRUE(following() == expected);
}

using LoadedGameTest = ProgramTest;

TEST_F(LoadedGameTest, AMissingImageIsLookedForOnce) {
    AddEvent(0, 1, 1, StartType::ActionKey, {});
    game.maps[0].events[0].pages[0].graphicName = "Cat.png";
    WritePicture("Data/Cat.png", PaintPicture(12, 16, [](int, int) { return 0xFFFFFFFF; }));
    WriteAndStart();
    ASSERT_TRUE(Frames(4) && SaveGame("Now.sav") && Frames(1));
    fs::remove("Data/Cat.png");
    RequestLoad("Now.sav");
    ASSERT_TRUE(Frames(3));
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Cat.png")));
}

TEST_F(LoadedGameTest, AnOpenChoiceBeginsAgainOnItsLine) {
    AddOpening({Set(Sys(7), 1), Choice({"One", "Two", "Three"}, {}), Set(V(0), Sys(7)), Choice({"A", "B"}, {})});
    WriteAndStart();
    ASSERT_TRUE(Frames(20) && Press(SDL_SCANCODE_DOWN) && SaveGame("Now.sav") && Frames(1));
    EXPECT_EQ(ReadVariable(Sys(20)), 2);
    RequestLoad("Now.sav");
    ASSERT_TRUE(Frames(20));
    EXPECT_EQ(ReadVariable(Sys(20)), 1);
    ASSERT_TRUE(Press(SDL_SCANCODE_RETURN) && Frames(20));
    EXPECT_EQ(ReadVariable(Sys(20)), 0) << "only the first choice was to begin elsewhere";
}

// Many games draw the backdrops of their windows with pictures.
TEST_F(LoadedGameTest, EventsFindAWindowOpenThatWasOpen) {
    const std::pair<Script, Script> cases[] = {
        {Message("Hello"), If(Sys(12), Is::Equal, 0, Add(V(0), 1))},
        {Choice({"A", "B"}, {}), If(Sys(20), Is::Equal, -1, Add(V(0), 1))},
    };
    for (const auto& [window, countsFramesWithout] : cases) {
        game.commonEvents.resize(1);
        game.commonEvents.push_back({"HUD", CommonEventTrigger::AlwaysParallel, {}, countsFramesWithout});
        AddOpening(window);
        WriteAndStart();
        ASSERT_TRUE(Frames(20) && SaveGame("Now.sav") && Frames(1));
        const int framesWithout = ReadVariable(V(0));
        RequestLoad("Now.sav");
        ASSERT_TRUE(Frames(20));
        EXPECT_EQ(ReadVariable(V(0)), framesWithout);
        EndProgram();
    }
}

}  // namespace
