/*
 * Makes chosen system calls fail through FailCall and checks what a movie does then: another
 * player takes over, the load is refused and logged, or the last picture stays. Media Foundation
 * plays an mp4 film unless one of its calls fails or UseDirectShow hides it. Tests tell the two
 * players apart by how they report a position.
 */
#include "MovieTest.h"

// What becomes of a movie when the system fails.
namespace {

using namespace qz;
using testing::HasSubstr;
using win::testing::FailCall;

class MovieSystem : public MovieTest {
protected:
    // DirectShow alone tells a position between two frames.
    static bool IsPlayedByDirectShow(int graph) {
        SeekGraphMovie(graph, 410);
        EXPECT_EQ(ShownFrame(graph), 10);
        // The other player gives the start of frame 10 instead, which is 400.
        return GetGraphMoviePosition(graph) == 410;
    }

    const Film film{.name = "film.mp4", .codec = "mpeg4", .frames = 15};
};

TEST_F(MovieSystem, DirectShowTakesOverFromMediaFoundation) {
    Start();
    const std::string path = Archive(film);
    // The empty name fails nothing, so the first round shows that Media Foundation plays the film
    // when all goes well.
    for (const char* call :
         {"", "MFCreateSourceReaderFromURL", "IMFSourceReader::GetCurrentMediaType", "IMFAttributes::GetUINT64",
          "MFCreateMediaType", "IMFSourceReader::SetCurrentMediaType", "IMFSourceReader::GetPresentationAttribute"}) {
        FailCall(call);
        const int graph = LoadGraphFile(path.c_str());
        EXPECT_EQ(IsPlayedByDirectShow(graph), *call != 0) << call;
        DeleteGraphHandle(graph);
        EXPECT_EQ(TemporaryFiles(), 0) << call;
    }
}

TEST_F(MovieSystem, AFailedStartOfMediaFoundationIsRemembered) {
    Start();
    FailCall("MFStartup");
    EXPECT_TRUE(IsPlayedByDirectShow(Load(film)));
    // The failure was set up once, before the first load, and still decides the second.
    EXPECT_TRUE(IsPlayedByDirectShow(Load(film)));
    EXPECT_THAT(Log(), HasSubstr("MFStartup Error"));
}

TEST_F(MovieSystem, AReaderThatFailsLeavesThePicture) {
    Start();
    const int graph = Load(film);
    FailCall("IMFSourceReader::SetCurrentPosition");
    EXPECT_EQ(SeekGraphMovie(graph, 400), -1);
    PlayGraphMovie(graph);
    Wait(20);
    for (const char* call : {"IMFSourceReader::ReadSample", "IMFMediaBuffer::Lock"}) {
        FailCall(call);
        Wait(40);
        // The clock is at 60 and then 100 ms, where frames 1 and 2 would be due; once reading
        // works again, 140 ms gives frame 3.
        EXPECT_EQ(ShownFrame(graph), 0) << call;
    }
    Wait(40);
    EXPECT_EQ(ShownFrame(graph), 3);
}

TEST_F(MovieSystem, EachFailureOfTheLastPlayerIsLoggedAndLeavesNothing) {
    UseDirectShow();
    Start();
    const std::string path = Archive(film);
    // The number tells which call of the function fails, and so picks one of the interfaces asked
    // for in turn.
    const struct {
        const char* function;
        int call;
        const char* text;
    } rows[] = {
        {"CoCreateInstance", 1, "CoCreateInstance Error : CLSID_FilterGraph"},
        {"IGraphBuilder::AddFilter", 1, "Could not add renderer filter to graph!"},
        {"IGraphBuilder::QueryInterface", 2, "QueryInterface Error : IID_IBasicAudio"},
        {"IGraphBuilder::QueryInterface", 3, "QueryInterface Error : IID_IMediaControl"},
        {"IGraphBuilder::QueryInterface", 4, "QueryInterface Error : IID_IMediaSeeking"},
        {"IGraphBuilder::RenderFile", 1, "Movie File Open Error : Films/film.mp4"},
        {"IMemAllocator::GetBuffer", 1, "Movie File Open Error : Films/film.mp4"},
        {"IMediaSeeking::SetTimeFormat", 2, "Movie File Open Error : Films/film.mp4"},
    };
    for (const auto& [function, call, text] : rows) {
        // Some rows log the same text, so only what this round adds is searched.
        const size_t logged = Log().size();
        FailCall(function, call);
        EXPECT_EQ(LoadGraphFile(path.c_str()), -1) << function;
        EXPECT_THAT(Log().substr(logged), HasSubstr(text));
        EXPECT_EQ(TemporaryFiles(), 0) << function;
    }

    FailCall("IMediaControl::Run");
    const int graph = LoadGraphFile(path.c_str());
    PlayGraphMovie(graph);
    GetGraphMoviePosition(graph);
    EXPECT_EQ(GetGraphMovieState(graph), 0) << "nobody waits for ever for its end";
}

TEST_F(MovieSystem, ACopyThatIsNotWholeIsNotPlayedAndALooseFileDoesNotStandInForIt) {
    // With the log off, its lines can't be among the WriteFile calls made to fail.
    SetLogOutputEnabled(false);
    Start();
    const std::string path = Archive(film);
    // The loose film at the same path has 3 frames and the archived one 15, so the count tells
    // which was opened.
    Write(path, films::Make({.name = "film.mp4", .codec = "mpeg4", .frames = 3}));
    FailCall("WriteFile", 1, 2);
    EXPECT_EQ(LoadGraphFile(path.c_str()), -1);
    EXPECT_EQ(TemporaryFiles(), 0);
    EXPECT_EQ(GetGraphMovieTotalFrames(LoadGraphFile(path.c_str())), film.frames);
}

TEST_F(MovieSystem, TheoraNeedsItsThread) {
    Start();
    FailCall("CreateThread");
    EXPECT_EQ(CreateGraphFromImageInMemory(films::Make({.name = "film.ogv", .frames = 2})), -1);
    EXPECT_THAT(Log(), HasSubstr("Theora ムービーデコード用スレッドの作成に失敗しました"));
}

TEST_F(MovieSystem, DirectShowLoopsWithItsOwnClockAndSound) {
    UseDirectShow();
    Start();
    const int graph = Load(mp4Film);
    SeekGraphMovie(graph, 1500);
    SetGraphMovieSpeed(graph, 2);
    SetGraphMovieVolume(graph, 9400);
    PlayGraphMovie(graph, MoviePlayType::Loop);
    // Twice the speed raises the tone by an octave, 12 keys, and the 200 ms of listening take the
    // film on by 400 ms to 1900.
    EXPECT_EQ(HearKey(), films::KeyAt(1500) + 12);
    EXPECT_NEAR(GetGraphMoviePosition(graph), 1900, 1);
    Wait(100);
    // Another 100 ms pass the end at 2000, and the loop begins again at 0, not at the 100 left
    // over.
    EXPECT_EQ(GetGraphMoviePosition(graph), 0);
    EXPECT_EQ(ShownFrame(graph), 0);
    EXPECT_NEAR(films::HearPeak(), 0.25, 0.05);
    PauseGraphMovie(graph);
    EXPECT_EQ(HearKey(), -1);
    EXPECT_NEAR(GetGraphMoviePosition(graph), 400, 1);
}

}  // namespace
