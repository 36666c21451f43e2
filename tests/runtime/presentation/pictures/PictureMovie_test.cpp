#include "PictureMovie.h"

#include "Game_System.h"
#include "PictureSave.h"
#include "PictureTest.h"
#include "QzGraphicsClients.h"
#include "SaveDataStream.h"

namespace {

struct Playback {
    int playing = 0, position = 0, volume = -1;
    double speed = 1;
} playback;

}  // namespace

// In place of the library's decoders: a file whose name has "film" in it is a movie of 40 minutes.
namespace qz {

int OpenMovie(const ImageSource& source, int* width, int* height) {
    if (source.fileName.find(u"film") == source.fileName.npos) return -1;
    playback = {};
    *width = *height = 8;
    return 0;
}
int PlayMovie(int, MoviePlayType) { return playback.playing = 1, 0; }
int PauseMovie(int) { return playback.playing = 0; }
int SeekMovie(int, int milliseconds) { return playback.position = milliseconds, 0; }
int64_t TellMovie(int) { return playback.position; }
int GetMovieState(int) { return playback.playing; }
int GetMovieTotalFrames(int) { return 60'000; }
int64_t GetMovieFrameTime(int) { return 40'000; }
int SetMovieVolume(int volume, int) { return playback.volume = volume, 0; }
int SetMovieSpeed(int, double rate) { return playback.speed = rate, 0; }
int UpdateMovieFrame(int) { return 0; }

}  // namespace qz

namespace {

class PictureMovie : public PictureTest {
protected:
    static constexpr int length = 2'400'000;

    static void Play(const std::string& name) {
        Write("Data/" + name, std::string("frames"));
        Show(1, {.source = name});
        Update();
    }
};

TEST_F(PictureMovie, StopsAtItsEndOrLoopsByItsName) {
    for (const auto& [name, loops] : {std::pair{"film.ogv", 0}, {"film_loop.OGV", 1}, {"film_Loop.ogv", 0}}) {
        Play(name);
        EXPECT_EQ(playback.playing, 1);
        playback = {.playing = 0, .position = length - 10};
        Update();
        EXPECT_EQ(playback.playing, loops) << name;
        EXPECT_EQ(Ask(1, Info::MoviePosition), loops ? 0 : length) << name;
    }
    EXPECT_EQ(Ask(1, Info::MovieLength), length);

    // Unlike an image it doesn't stay, unseen, after an erase.
    Erase(1);
    Update();
    EXPECT_EQ(Graphs(), 0);
}

TEST_F(PictureMovie, GoesOnWhereItWasAfterALoadAndAReload) {
    gameSystem.bgmVolumePercent = 50;
    Play("film.ogv");
    EXPECT_EQ(playback.volume, 8750);
    Effect(1, {Fx::MovieVolume, 20});
    Effect(1, {Fx::MovieSpeed, 150});
    Effect(1, {Fx::MovieSeek, 700});
    Effect(1, {Fx::Invert});
    EXPECT_EQ(Graphs(), 2);

    auto writer = SaveDataStream::Writer();
    WritePictureListSave(writer, pictureList);
    const auto bytes = writer.TakeBytes();
    auto reader = SaveDataStream::Reader(bytes);
    Game_PictureList list;
    ASSERT_TRUE(ReadPictureListSave(reader, list));
    RestorePictures(std::move(list));
    Update();
    EXPECT_THAT(playback, testing::FieldsAre(1, 700, 2710, 1.5));

    Effect(1, {Fx::MovieSpeed, 0});
    ReloadPictureImages(GraphicsReload::DeviceLost);
    Update();
    EXPECT_THAT(playback, testing::FieldsAre(0, 700, 2710, testing::_));
    Play("film.ogv");
    EXPECT_THAT(playback, testing::FieldsAre(1, 0, testing::_, testing::_));
}

}  // namespace
