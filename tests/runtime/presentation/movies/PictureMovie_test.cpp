/*
 * Tests movies as pictures without running a game. Play writes a film and shows it as picture 1,
 * Watch lets time pass in small steps with an Update after each, and the outcome is read from the
 * screen, from the sound and through Ask. The films tell their time in both ways: the grey of a
 * frame gives its number, and the key that is heard gives the moment, with -1 for silence.
 */
#include "PictureMovie.h"

#include "../pictures/PictureTest.h"
#include "Game_System.h"
#include "IniSettings.h"
#include "PictureSave.h"
#include "SaveDataStream.h"
#include "Watching.h"

namespace {

using films::HearKey;
using films::HearPeak;

class PictureMovie : public PictureTest {
protected:
    PictureMovie() { films::UseTestClockForSound(); }

    // The name in Data may differ from that of the film, so the same film can be tried under names
    // with and without "loop".
    static void Play(const std::string& name, const films::Film& film = {"film.ogv", "libtheora", "libvorbis"}) {
        Write("Data/" + name, films::Make(film));
        Show(1, {.source = name});
        Update();
    }

    static void Watch(int milliseconds) {
        // Goes in whole steps of 20, so a time between them is rounded up: 50 takes three steps.
        for (; milliseconds > 0; milliseconds -= 20) {
            films::Wait(20);
            Update();
        }
    }
    static int ShownFrame() { return films::FrameOfGrey(Drawn(4, 4) >> 8 & 0xFF); }

    // Sends the pictures through the bytes of a save into a new list and puts that in place of the
    // old one. The movie must have kept its position and be silent until the Update at the end
    // sets it going.
    static void SaveAndLoad() {
        auto writer = SaveDataStream::Writer();
        WritePictureListSave(writer, pictureList);
        const auto bytes = writer.TakeBytes();
        auto reader = SaveDataStream::Reader(bytes);
        Game_PictureList list;
        ASSERT_TRUE(ReadPictureListSave(reader, list));
        const int position = Ask(1, Info::MoviePosition);
        RestorePictures(std::move(list));
        EXPECT_EQ(HearKey(), -1) << "the load may take long";
        EXPECT_EQ(Ask(1, Info::MoviePosition), position);
        Update();
    }
};

TEST_F(PictureMovie, StopsAtItsLengthOrLoopsByItsName) {
    const struct {
        const char* name;
        films::Film film;
        // Goes by the name: "_loop" before the ending, in capitals or not, makes a film repeat,
        // but not the mp4 in the third row.
        bool loops;
    } rows[] = {
        {"film.ogv", {.name = "film.ogv", .frames = 12, .rate = 24}, false},
        {"film_loop.OGV", {.name = "film.ogv", .frames = 12, .rate = 24}, true},
        {"film_Loop.mp4", {.name = "film.mp4", .codec = "mpeg4", .frames = 15, .rate = 30}, false},
        {"film_LOOP.wmv", {.name = "film.wmv", .codec = "wmv2", .frames = 10, .rate = 20}, true},
    };
    for (const auto& [name, film, loops] : rows) {
        Play(name, film);
        // All four last 500 ms, such as 12 frames at 24 a second. After 600 one that stops rests
        // on its last frame, while one that loops is some 100 ms into its second round.
        Watch(600);
        const int length = Ask(1, Info::MovieLength);
        EXPECT_NEAR(length, 500, 1) << name;
        EXPECT_EQ(FindPicture(1)->movie.playing, loops) << name;
        EXPECT_EQ(Ask(1, Info::MoviePosition) == length, !loops) << name;
        EXPECT_EQ(ShownFrame() == film.frames - 1, !loops) << name;
    }
}

TEST_F(PictureMovie, NeverGoesOnUnseen) {
    Play("film.mpeg", {"film.mpeg", "mpeg1video", "mp2"});
    EXPECT_EQ(HearKey(), films::KeyAt(0));
    const int graphs = Graphs();
    // The same file in two cells takes the first picture's place. The peak below is that of one
    // film; two playing at once would be louder.
    Show(1, {.source = "film.mpeg", .divX = 2});
    Update();
    EXPECT_EQ(Graphs(), graphs + 1);
    EXPECT_NEAR(HearPeak(), 0.5, 0.1);

    Erase(1);
    // Without this Update the erased picture would not yet have let go of its graphs and sound.
    Update();
    EXPECT_EQ(Graphs(), 0);
    EXPECT_EQ(HearKey(), -1);
}

TEST_F(PictureMovie, IsAsLoudAsTheMusic) {
    gameSystem.bgmVolumePercent = 50;
    Play("film.ogv");
    // The full peak is 0.5, and 0.5 * 10^(-12.5 / 20) is about 0.12.
    EXPECT_NEAR(HearPeak(), 0.12, 0.02);  // 12.5 dB less
    gameSystem.bgmVolumePercent = 0;
    // A film that is already playing doesn't follow the music's volume until this call.
    RefreshMovieVolumes();
    EXPECT_EQ(HearKey(), -1);
    gameSystem.bgmVolumePercent = 100;
    // The film's own volume of 50 under music at 100 gives the same peak as the opposite case
    // above.
    Effect(1, {Fx::MovieVolume, 50});
    EXPECT_NEAR(HearPeak(), 0.12, 0.02);

    iniSettings.sound = 1;
    Play("other.ogv");
    EXPECT_EQ(HearKey(), -1);
}

TEST_F(PictureMovie, GoesOnWhereItWasAfterALoadAndAReload) {
    Play("film.ogv", {.name = "film.ogv", .soundCodec = "libvorbis", .rate = 30});
    Effect(1, {Fx::MovieVolume, 50});
    Effect(1, {Fx::MovieSpeed, 200});
    Effect(1, {Fx::MovieSeek, 540});
    Effect(1, {Fx::Invert});
    Update();
    // The inverted image takes a graph beside that of the movie.
    EXPECT_EQ(Graphs(), 2);

    SaveAndLoad();
    // 540 ms at 30 frames a second is 16.2, so frame 16 is shown.
    EXPECT_EQ(ShownFrame(), 16);
    // Double speed doubles the pitch, which is an octave or 12 keys.
    EXPECT_EQ(HearKey(), films::KeyAt(540) + 12);
    EXPECT_NEAR(HearPeak(), 0.12, 0.02);
    Update();

    Effect(1, {Fx::MovieSpeed, 0});
    ReloadPictureImages(GraphicsReload::DeviceLost);
    // At speed 0 time must not move the film, neither after a reload nor after another load, so
    // the same frame is expected twice.
    Watch(100);
    EXPECT_EQ(ShownFrame(), 40);
    SaveAndLoad();
    Watch(100);
    EXPECT_EQ(ShownFrame(), 40);

    // Showing the file anew starts it from the beginning at its usual speed: 120 ms at 30 a second
    // is 3.6, so frame 3. At double speed it would be 7.
    Show(1, {.source = "film.ogv"});
    Watch(120);
    EXPECT_EQ(ShownFrame(), 3);
}

TEST_F(PictureMovie, IsSetForAllPicturesThatShareIt) {
    Play("film_loop.ogv");
    Show(3, {.source = "film_loop.ogv"});
    Effect(1, {Fx::MovieVolume, 50});
    Effect(1, {Fx::MovieSpeed, 200});
    // Shown after the effects, and yet it must not set the shared film back to its usual speed and
    // volume.
    Show(2, {.source = "film_loop.ogv"});
    Update();
    SaveAndLoad();
    EXPECT_EQ(HearKey(), films::KeyAt(0) + 12);
    RefreshMovieVolumes();
    // The peak of a single film at volume 50: three sounds for the three pictures would add up to
    // more.
    EXPECT_NEAR(HearPeak(), 0.12, 0.02);

    Effect(1, {Fx::MovieSpeed, 0});
    Watch(100);
    // Stopping it through picture 1 stops the sound as well, though two other pictures show the
    // same film.
    EXPECT_EQ(FindPicture(1)->movie.playing, 0);
    EXPECT_EQ(HearKey(), -1);
}

}  // namespace
