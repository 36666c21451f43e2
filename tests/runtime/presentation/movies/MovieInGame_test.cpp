/*
 * Runs whole games in which movies are shown as pictures, stepping them by frames and judging them
 * by the screen, the errors and the loader. One test follows a movie through waiting, looping and
 * a load; the others are mostly about loading ahead, where files named after a waiting command are
 * read on another thread before their turn. Files and script must be in place before the game is
 * written and started. WaitForAllAsyncLoads comes before a check of what was loaded, so that the
 * result doesn't hang on the speed of a thread.
 */
#include <gmock/gmock.h>

#include <set>
#include <thread>

#include "Films.h"
#include "GameFolder.h"
#include "GameWindow.h"
#include "PictureList.h"
#include "Program.h"
#include "ProgramTest.h"
#include "QzASyncLoad.h"
#include "QzGraphAhead.h"
#include "QzStreamFunctions.h"
#include "SaveGame.h"
#include "ScriptFlow.h"
#include "ScriptPicture.h"
#include "ScriptVariable.h"

namespace {

using namespace script;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class MovieInGame : public ProgramTest {
protected:
    // The films bear their frame number as a shade of grey, so one part of one pixel is enough to
    // tell it.
    static int ShownFrame() { return films::FrameOfGrey(TakePicture({4, 4, 5, 5}).At(0, 0) >> 8 & 0xFF); }
};

TEST_F(MovieInGame, IsWaitedForAndLoopsAndGoesOnAfterALoad) {
    // Twelve frames at 24 a second are half a second of film.
    Write("Data/Opening.mp4", films::Make({.name = "film.mp4", .codec = "mpeg4", .frames = 12, .rate = 24}));
    Write("Data/Sea_loop.ogv", films::Make({.name = "film.ogv", .frames = 20}));
    // The loop ends only when the position equals the length exactly, so the second film appears
    // only if the first stops right at its end.
    AddOpening(
        {ShowImage(1, "Opening.mp4"), AskPicture(V(0), 1, PictureInfoKind::MovieLength),
         Loop({Wait(1), AskPicture(V(1), 1, PictureInfoKind::MoviePosition), If(V(1), Is::Equal, V(0), Break())}),
         ShowImage(1, "Sea_loop.ogv")});
    WriteAndStart();
    ASSERT_TRUE(Frames(15));
    EXPECT_NEAR(ShownFrame(), 5, 1);
    ASSERT_TRUE(Frames(20));
    ASSERT_EQ(FindPicture(1)->sourceName, "Sea_loop.ogv");

    ASSERT_TRUE(Frames(70) && SaveGame("Now.sav"));
    const int saved = ShownFrame();
    EXPECT_NEAR(saved, 11, 3);  // in its second round
    // The game runs on past the saved place first, so that the load has to bring the film back to
    // it.
    ASSERT_TRUE(Frames(12) && LoadGame("Now.sav") && Frames(1));
    EXPECT_NEAR(ShownFrame(), saved, 1);
    // The film must also go on after the load, not just show the saved frame.
    ASSERT_TRUE(Frames(12));
    EXPECT_NEAR(ShownFrame(), saved + 5, 1);
}

// Notes what the main thread reads.
class WatchedStream : public qz::DataStream {
public:
    // Takes over the stream and passes every call on to it; the name is kept just for the notes.
    WatchedStream(std::unique_ptr<qz::DataStream> stream, std::string name)
        : stream_(std::move(stream)), name_(std::move(name)) {}
    int64_t Tell() override { return stream_->Tell(); }
    int Seek(int64_t offset, qz::SeekOrigin origin) override { return stream_->Seek(offset, origin); }
    size_t Read(void* buffer, size_t elementSize, size_t count) override {
        // Loader threads come through here too, but the set is touched on the main thread alone
        // and so needs no lock.
        if (std::this_thread::get_id() == mainThread) readHere.insert(name_);
        return stream_->Read(buffer, elementSize, count);
    }
    bool Eof() override { return stream_->Eof(); }

    // Set when the program's static variables are, before any test has started a thread, and so
    // the main thread's.
    static inline const std::thread::id mainThread = std::this_thread::get_id();
    static inline std::set<std::string> readHere;

private:
    std::unique_ptr<qz::DataStream> stream_;
    std::string name_;
};

TEST_F(MovieInGame, IsLoadedLikeAPictureWhileTheScriptBeforeItWaits) {
    WritePicture("Data/New.png", PaintPicture(8, 8, [](int, int) { return 0xFF102030; }));
    Write("Data/New.ogv", films::Make({.name = "film.ogv"}));
    Write("Data/Second.ogv", films::Make({.name = "film.ogv"}));
    WritePicture("Data/Coded.png", PaintPicture(8, 8, [](int, int) { return 0xFF405060; }));
    // Common events count from 1, so this is the number of the one that is added at the end below.
    const int pause = static_cast<int>(game.commonEvents.size()) + 1;
    // The wait is inside a called event, so what is to be loaded stands in the script of its
    // caller. The name of picture 3 comes from a string variable, and Missing.png has no file.
    AddOpening({SetText(S(0), "Coded"), Call(pause), ShowImage(1, "New.ogv"), ShowImage(2, "New.png"),
                ShowImage(3, "\\s[0].png", {.x = 8}), ShowImage(4, "Missing.png"), ShowImage(5, "Second.ogv", {.y = 8}),
                Wait(99)});
    game.commonEvents.push_back({"Pause", CommonEventTrigger::Called, {}, Wait(20)});
    WriteAndStart();
    // Static, so that the lambda below can use it without a capture.
    static const qz::StreamFunctions usual = qz::GetStreamFunctions();
    qz::StreamFunctions watched = usual;
    watched.Open = [](const std::u16string& path, qz::OpenFlags flags) -> std::unique_ptr<qz::DataStream> {
        auto stream = usual.Open(path, flags);
        if (!stream) return nullptr;
        return std::make_unique<WatchedStream>(std::move(stream), std::string(path.begin(), path.end()));
    };
    // Only set once the game has started, so streams opened before are not watched.
    qz::SetStreamFunctions(&watched);
    // Still within the pause of 20 frames: no picture is shown yet, and Missing.png must not be
    // reported before its command runs.
    ASSERT_TRUE(Frames(10));
    qz::WaitForAllAsyncLoads();
    EXPECT_TRUE(TakeErrors().empty());
    ASSERT_TRUE(Frames(20));
    EXPECT_TRUE(FindPicture(1)->isMovie);
    // Picture 2 lies over the movie at the same place, so its colour is seen here.
    EXPECT_EQ(TakePicture().At(0, 0), 0xFF102030);
    EXPECT_EQ(TakePicture().At(8, 0), 0xFF405060);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Missing.png")));
    // These two were read on the main thread when their turn came, which also shows that the
    // watching works. Without them the check below could pass for want of notes.
    for (const char* name : {"Coded.png", "Second.ogv"}) {
        EXPECT_THAT(WatchedStream::readHere, Contains(HasSubstr(name)));
    }
    EXPECT_THAT(WatchedStream::readHere, Not(Contains(HasSubstr("New"))));
}

TEST_F(MovieInGame, StaysLoadedWhileALoopPassesItBy) {
    Write("Data/New.ogv", films::Make({.name = "film.ogv"}));
    // V(0) is 0, so the command is never run, but the loop may come to it again and what was
    // loaded for it is kept.
    AddOpening(Loop({Wait(1), If(V(0), Is::Equal, 1, ShowImage(1, "New.ogv")), Wait(99)}));
    WriteAndStart();
    ASSERT_TRUE(Frames(10));
    qz::WaitForAllAsyncLoads();
    EXPECT_GE(qz::TakeGraphAhead((DataPath() + "New.ogv").c_str()), 0);
}

TEST_F(MovieInGame, WhatWasLoadedForAWaitingScriptGoesWithIt) {
    Write("Data/New.ogv", films::Make({.name = "film.ogv"}));
    AddOpening({Wait(99), ShowImage(1, "New.ogv")});
    WriteGame();
    const struct {
        const char* what;
        void (*happen)();
        // Whether the loaded movie can still be taken after the event.
        bool isLeft;
    } cases[] = {
        {"nothing", [] {}, true},
        {"F12", [] { SetKey(SDL_SCANCODE_F12, true); }, false},
        {"a load", [] { LoadGame("Now.sav"); }, false},
        {"another screen", [] { ToggleFullScreen(); }, false},
    };
    for (const auto& [what, happen, isLeft] : cases) {
        // Each case has a program of its own, and a save for the one that loads.
        ASSERT_TRUE(Start() && Frames(10) && SaveGame("Now.sav"));
        happen();
        // Gives the program a frame to act on what happened before the loader is asked.
        ASSERT_TRUE(Frames(1));
        qz::WaitForAllAsyncLoads();
        EXPECT_EQ(qz::TakeGraphAhead((DataPath() + "New.ogv").c_str()) >= 0, isLeft) << what;
        // The key would otherwise still be down when the next case starts.
        SetKey(SDL_SCANCODE_F12, false);
        EndProgram();
    }
}

TEST_F(MovieInGame, MayBeNamedAsATileSet) {
    Write("Data/Tiles.ogv", films::Make({.name = "film.ogv", .soundCodec = "libvorbis", .width = 256, .height = 64}));
    game.tilesets = {{.imageNames = {"Tiles.ogv"}}};
    WriteAndStart();
    EXPECT_TRUE(Frames(30));
}

}  // namespace
