/*
 * Plays test films in graphs and compares position, shown frame, heard key and running state with
 * the time that has passed. The clock tests run once for a Theora film and once for an MP4 one;
 * the graph tests after them look at derived graphs, repainting, a lost surface and alpha.
 * Listening for a key lets about 200 ms go by, so the order of the checks is part of the expected
 * numbers.
 */
#include "MovieTest.h"
#include "QzGraph.h"
#include "QzGraphicsState.h"
#include "QzMovieSystem.h"
#include "QzTheoraDecoder.h"

// The clock of a movie, and what its graph makes of its frames.
namespace {

using namespace qz;

class MovieClock : public MovieTest, public testing::WithParamInterface<Film> {
protected:
    void SetUp() override { Start(); }

    // The position after updates at every step of that time.
    static int64_t PositionAfter(int graph, int milliseconds) {
        // Asking after each 10 ms updates the movie on the way, not just once at the end. Other
        // times are rounded up: 15 takes two steps.
        for (; milliseconds > 0; milliseconds -= 10) {
            Wait(10);
            GetGraphMoviePosition(graph);
        }
        return GetGraphMoviePosition(graph);
    }

    // A copy, so a test can change the sound or the rate before it loads the film.
    Film film = GetParam();
};
INSTANTIATE_TEST_SUITE_P(Of, MovieClock, testing::Values(theoraFilm, mp4Film));

TEST_P(MovieClock, GoesAtItsSpeedWithThePitchOfItsSound) {
    const int graph = Load(film);
    const struct {
        double speed;
        // Positions are starts of frames of 40 ms: at half speed about 200 ms make 100, which lies
        // in the frame from 80. Speeds of 0 and -1 are ignored, so those rows repeat the values of
        // the row before. Doubling the speed raises the key by an octave, 12.
        int position, key;
    } rows[] = {{1, 200, 60}, {2, 400, 72}, {0, 400, 72}, {0.5, 80, 48}, {-1, 80, 48}, {1.0000000001, 200, 60}};
    PlayGraphMovie(graph);
    for (const auto& [speed, position, key] : rows) {
        SetGraphMovieSpeed(graph, speed);
        SeekGraphMovie(graph, -5);
        EXPECT_EQ(HearKey(), key) << speed;
        EXPECT_EQ(PositionAfter(graph, 10), position) << speed;
    }
    SeekGraphMovie(graph, 0);
    // 10 ms at this speed would be 200,000 seconds of film, yet the position goes no further than
    // 1000.
    SetGraphMovieSpeed(graph, 2e7);
    EXPECT_EQ(PositionAfter(graph, 10), 1000);
}

TEST_P(MovieClock, LoopsWithItsSound) {
    const int graph = Load(film);
    PlayGraphMovie(graph, MoviePlayType::Loop);
    PlayGraphMovie(graph, MoviePlayType::Once);  // changes nothing while it runs
    for (int round = 0; round < 2; ++round) {
        // The film lasts 2000 ms, so 2020 ends 20 ms into the second pass. Listening takes that to
        // about 220, and 1800 more lead to 2020 again.
        PositionAfter(graph, round == 0 ? 2020 : 1800);
        EXPECT_EQ(ShownFrame(graph), 0);
        EXPECT_EQ(HearKey(), films::KeyAt(0));
        EXPECT_EQ(GetGraphMovieState(graph), 1);
    }
}

TEST_P(MovieClock, WaitsAtItsLastFrameForALongerSound) {
    film.soundTime = 3000;
    const int graph = Load(film);
    PlayGraphMovie(graph);
    PositionAfter(graph, 2500);
    PauseGraphMovie(graph);
    EXPECT_EQ(HearKey(), -1);
    PlayGraphMovie(graph);
    // The pause held the clock at 2500, and the key is that of the middle of the 200 ms listened
    // to. The 500 ms below then pass the end of the sound at 3000.
    EXPECT_EQ(HearKey(), films::KeyAt(2600));
    EXPECT_EQ(ShownFrame(graph), 49);
    EXPECT_EQ(GetGraphMovieState(graph), 1);
    PositionAfter(graph, 500);
    EXPECT_EQ(GetGraphMovieState(graph), 0);
}

TEST_P(MovieClock, DoesNotBeginAShorterSoundAgain) {
    film.soundTime = 500;
    const int graph = Load(film);
    PlayGraphMovie(graph);
    PositionAfter(graph, 700);
    PauseGraphMovie(graph);
    PlayGraphMovie(graph);
    EXPECT_EQ(HearKey(), -1);
    SeekGraphMovie(graph, 100);
    EXPECT_EQ(HearKey(), films::KeyAt(0));
    SeekGraphMovie(graph, 1000);
    EXPECT_EQ(HearKey(), -1);
    // Listening has moved the film from 1000 to about 1200, so 800 more reach its end, where the
    // position stays at the last frame, 49 * 40.
    EXPECT_EQ(PositionAfter(graph, 800), 1960);
    EXPECT_EQ(GetGraphMovieState(graph), 0);
}

TEST_P(MovieClock, IsResumedByTheSystemOnlyWhenTheSystemPausedIt) {
    const int running = Load(film), paused = LoadGraphFile(film.name.c_str()), late = LoadGraphFile(film.name.c_str());
    for (const int graph : {running, paused, late}) PlayGraphMovie(graph);
    Wait(150);
    PauseGraphMovie(paused);
    PauseAllMovies();
    // A pause by the caller counts even while the system holds the movie, so the resume below must
    // leave this one alone.
    PauseGraphMovie(late);
    EXPECT_EQ(PositionAfter(running, 500), 120);
    EXPECT_EQ(GetGraphMovieState(running), 1);
    ResumeSuspendedMovies();
    EXPECT_EQ(PositionAfter(running, 20), 160);  // no time was lost by the pause
    for (const int graph : {paused, late}) {
        EXPECT_EQ(PositionAfter(graph, 100), 120);
        EXPECT_EQ(GetGraphMovieState(graph), 0);
    }
}

TEST_P(MovieClock, StaysWhereASeekPutItAtAnOddRate) {
    film.soundCodec = nullptr;
    film.rate = 30000;
    film.ratePeriod = 1001;
    const int graph = Load(film);
    EXPECT_EQ(GetGraphMovieFrameTime(graph), 33'366);
    for (const int frame : {30, 1, 49, 7}) {
        // Rounded down, 49 * 1001 / 30 gives 1634, just before the frame really begins at 1634.97.
        // Seeking to one more lands inside it.
        const int start = frame * 1001 / 30;
        Wait(300);
        SeekGraphMovie(graph, start + 1);
        PlayGraphMovie(graph);
        EXPECT_EQ(GetGraphMoviePosition(graph), start);
        EXPECT_EQ(ShownFrame(graph), frame);
    }
    // 50 frames end at 1668.3 ms. A seek past that fails and leaves the shown frame as it was.
    EXPECT_EQ(SeekGraphMovie(graph, 1669), -1);
    EXPECT_EQ(ShownFrame(graph), 7);
}

TEST_P(MovieClock, TakesItsVolume) {
    const int graph = Load(film);
    PlayGraphMovie(graph);
    // 600 steps below full volume halve the peak, as 6 decibels in hundredths do.
    for (const auto& [level, peak] : {std::pair{10'000, 0.5}, {9'400, 0.25}, {0, 0.0}}) {
        SetGraphMovieVolume(graph, level);
        EXPECT_NEAR(films::HearPeak(), peak, 0.08) << level;
    }
}

using MovieGraph = MovieTest;

TEST_F(MovieGraph, GoesOnInDerivedGraphsAndEndsWithTheLast) {
    Start();
    const int graph = Load(theoraFilm), part = CreateDerivedGraph(8, 8, 16, 16, graph);
    PlayGraphMovie(graph);
    DeleteGraphHandle(graph);
    EXPECT_EQ(HearKey(), films::KeyAt(0));
    EXPECT_EQ(ShownFrame(part), 5);
    DeleteGraphHandle(part);
    EXPECT_EQ(HearKey(), -1);
}

TEST_F(MovieGraph, IsPaintedOnlyWithANewFrameAndNeverByTheColourKey) {
    Start();
    SetTransparentColor(0, 0, 0);
    const int graph = Load(theoraFilm);
    SetBackgroundColor({0, 0, 255});
    // If black were taken as the transparent colour here, the blue background would show through.
    EXPECT_THAT(Shown(graph, 4, 4), IsAbout(0));
    FillGraphColor(graph, 0, 255, 0, 255);
    EXPECT_EQ(Shown(graph, 4, 4), 0x00FF00u);
    InvalidateMovieFrameSurface(LookupGraph(graph)->source->movie);
    EXPECT_THAT(Shown(graph, 4, 4), IsAbout(0));
}

TEST_F(MovieGraph, TheDecoderGoesOnWithoutASurfaceWhenTheDeviceIsLost) {
    const std::vector<uint8_t> bytes = films::Make(alphaFilm);
    MemoryStream file(bytes);
    const auto decoder = TheoraDecoder::OpenTheoraDecoder(file, 2);
    ASSERT_TRUE(decoder);
    decoder->InvalidateTheoraSurface();
    EXPECT_TRUE(decoder->IsTheoraSurfaceLost());
    EXPECT_TRUE(decoder->FetchTheoraFrame(Deadline::Never()));
    EXPECT_EQ(decoder->GetTheoraFrameSurface(), nullptr);
}

TEST_F(MovieGraph, TakesItsAlphaFromTheRightHalf) {
    Start();
    movieLoadSettings.alphaOnRight = true;
    const int graph = Load(alphaFilm);
    int width = 0;
    QueryGraphSize(graph, &width, nullptr);
    EXPECT_EQ(width, 32);
    EXPECT_THAT(Shown(graph, 8, 8), IsAbout(0x602000));
    EXPECT_THAT(Shown(graph, 8, 40), IsAbout(0));
}

}  // namespace
