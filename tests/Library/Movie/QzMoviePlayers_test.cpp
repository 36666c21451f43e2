/*
 * Plays films of many containers, codecs and sizes and compares pictures, sound and times with
 * what was encoded. MoviePlayers runs the same tests on each row of its cases, GappedMovies takes
 * films with missing frames or sound, and the Theora tests change Ogg pages or replace the file
 * functions. A frame lasts 40 ms and its grey repeats after 50 frames, so frame numbers are
 * compared modulo 50. The test's clock moves on as a test waits or listens, so the order of those
 * calls decides which frame is due.
 */
#include <ogg/ogg.h>

#include <numeric>
#include <random>
#include <utility>

#include "MovieTest.h"
#include "QzASyncLoad.h"
#include "QzGraphAhead.h"
#include "QzStream.h"

// Films of every kind, by each player that takes them.
namespace {

using namespace qz;
using testing::HasSubstr;
using Bytes = std::vector<uint8_t>;

// One film and the way it is opened: isArchived packs it into Films.qza first, and byDirectShow
// hides a Media Foundation module before the library starts.
struct Case {
    const char* name;
    Film film;
    bool isArchived = false;
    bool byDirectShow = false;
};

void PrintTo(const Case& row, std::ostream* out) { *out << row.name; }

// Frame counts given here are multiples of 50, because the tests expect the last frame to show as
// 49 and seek to times near 1000.
const Case cases[] = {
    {"Theora", theoraFilm},
    {"TheoraInArchive", theoraFilm, true},
    {"Theora444OfOddSize", {"film.ogv", "libtheora", "libvorbis", 61, 45, "yuv444p"}},
    {"Theora422", {"film.ogv", "libtheora", "libvorbis", 64, 48, "yuv422p"}},
    {"TheoraWithSixChannels", {.name = "film.ogv", .soundCodec = "libvorbis", .channels = 6}},
    {"Mp4", mp4Film},
    {"Mp4WithSixChannels", {.name = "film.mp4", .codec = "mpeg4", .soundCodec = "aac", .channels = 6}},
    {"Mp4InArchive", mp4Film, true},
    {"LongMp4", {.name = "film.mp4", .codec = "mpeg4", .soundCodec = "aac", .frames = 200}},
    {"AviOfOddSizeAndFullRange", {"film.avi", "mjpeg", "mp2", 61, 45, "yuvj422p"}},
    {"Mpg", {.name = "film.mpg", .codec = "mpeg1video", .soundCodec = "mp2", .frames = 150}},
    {"BareMpeg", {"film.m1v", "mpeg1video"}},
    {"Wmv", {"film.wmv", "wmv2", "mp2"}},
    {"Mp4InArchiveByDirectShow", mp4Film, true, true},
    {"AviOfOddSizeByDirectShow", {"film.avi", "mjpeg", "mp2", 61, 45, "yuvj422p"}, false, true},
    {"MpgByDirectShow", {.name = "film.mpg", .codec = "mpeg1video", .soundCodec = "mp2", .frames = 100}, false, true},
    {"SilentWmvByDirectShow", {"film.wmv", "wmv2"}, false, true},
};

class MoviePlayers : public MovieTest, public testing::WithParamInterface<Case> {
protected:
    void SetUp() override {
        if (GetParam().byDirectShow) UseDirectShow();
        Start();
    }

    // The thread of a filter graph sends a frame a moment after it is due.
    static int FrameOnceItIs(int wanted, int graph) {
        if (GetParam().byDirectShow) hearing::Eventually([&] { return ShownFrame(graph) == wanted; });
        return ShownFrame(graph);
    }

    int LoadFilm() const { return GetParam().isArchived ? LoadGraphFile(Archive(film).c_str()) : Load(film); }

    const Film& film = GetParam().film;
};
INSTANTIATE_TEST_SUITE_P(Of, MoviePlayers, testing::ValuesIn(cases));

TEST_P(MoviePlayers, ShowEveryFrameOnceAndInItsColours) {
    const int graph = LoadFilm();
    SIZE size;
    ASSERT_EQ(QueryGraphSize(graph, &size.cx, &size.cy), 0);
    EXPECT_EQ(size, (SIZE{film.width, film.height}));
    EXPECT_NEAR(GetGraphMovieFrameTime(graph), 40'000, GetParam().byDirectShow ? 800 : 0);
    // The padding of a sound may last for some frames.
    EXPECT_THAT(GetGraphMovieTotalFrames(graph) - film.frames, testing::AllOf(testing::Ge(0), testing::Le(2)));
    EXPECT_THAT(Shown(graph, 4, 4), IsAbout(0));
    for (int bar = 0; bar < 4; ++bar) EXPECT_THAT(Shown(graph, 16 * bar + 6, 38), IsAbout(films::bars[bar])) << bar;

    PlayGraphMovie(graph);
    // Half a frame ahead, so each check falls in the middle of a frame: frame 3 is looked at after
    // 140 ms. DirectShow tells that time itself, the other players the frame's start, 120.
    Wait(20);
    for (int frame = 0; frame < film.frames; ++frame, Wait(40)) {
        ASSERT_EQ(GetGraphMovieState(graph), 1);
        ASSERT_EQ(GetGraphMoviePosition(graph), 40 * frame + (GetParam().byDirectShow ? 20 : 0));
        ASSERT_EQ(FrameOnceItIs(frame % 50, graph), frame % 50);
    }
    Wait(500);
    EXPECT_EQ(ShownFrame(graph), 49);
    GetGraphMoviePosition(graph);
    EXPECT_EQ(GetGraphMovieState(graph), 0);
    // An archived film is copied to the temporary folder unless it is Theora, which plays without
    // a copy.
    EXPECT_EQ(TemporaryFiles() > 0, GetParam().isArchived && film.name != theoraFilm.name);
}

TEST_P(MoviePlayers, SeekPictureAndSound) {
    const int graph = LoadFilm(), length = 40 * film.frames;
    for (const int time : {length - 490, 530, 1050, 0, length - 40, 10, 1010, length - 950}) {
        ASSERT_EQ(SeekGraphMovie(graph, time), 0);
        EXPECT_EQ(ShownFrame(graph), time / 40 % 50) << time;
        // After the last frame begins there is too little film left for the 200 ms of listening
        // below.
        if (time == length - 40) continue;
        PlayGraphMovie(graph);
        EXPECT_EQ(HearKey(), film.soundCodec ? films::KeyAt(time) : -1) << time;
        // HearKey lets 200 ms go by, so a seek to 530 ends at 730, in frame 18.
        const int later = (time + 200) / 40 % 50;
        EXPECT_EQ(FrameOnceItIs(later, graph), later) << time;
        // Of the times played only 0 is a multiple of 20, so the seek after it comes without a
        // pause before it.
        if (time % 20 != 0) PauseGraphMovie(graph);
    }
}

TEST_P(MoviePlayers, OpenOnAnotherThreadBesideThisOne) {
    const std::string path = GetParam().isArchived ? Archive(film) : film.name;
    if (!GetParam().isArchived) Write(path, films::Make(film));
    ASSERT_EQ(LoadGraphAhead(path.c_str(), GraphNeed::Later), 0);
    const int here = LoadGraphFile(path.c_str());
    WaitForAllAsyncLoads();
    const int ahead = TakeGraphAhead(path.c_str());
    for (const int graph : {here, ahead}) EXPECT_EQ(ShownFrame(graph), 0);
    PlayGraphMovie(ahead);
    Wait(210);
    EXPECT_EQ(FrameOnceItIs(5, ahead), 5);

    LoadGraphAhead(path.c_str(), GraphNeed::Later);
    GiveUpGraphAhead(path.c_str());
    LoadGraphAhead(path.c_str(), GraphNeed::Later);  // and the library ends
}

TEST_P(MoviePlayers, EndInTimeWhenTheFileIsDamaged) {
    if (GetParam().isArchived) GTEST_SKIP() << "The loose film has a case of its own";
    const Bytes whole = films::Make(film);
    std::mt19937 random(1);
    for (int round = 0; round < 6; ++round) {
        Bytes bytes = whole;
        // Rounds 0 and 3 cut the file short, 1 and 4 overwrite 10 random places, and 2 and 5
        // overwrite 20.
        if (round % 3 == 0) bytes.resize(random() % bytes.size());
        for (int i = 0; i < round % 3 * 10; ++i) bytes[random() % bytes.size()] = random();
        const int graph = Load(film.name, bytes);
        if (graph < 0) continue;
        SeekGraphMovie(graph, random() % 2000);
        SetGraphMovieSpeed(graph, 10);
        PlayGraphMovie(graph);
        int waits = 0;
        // The limit is 20 seconds of clock, while even 200 frames at ten times the speed last 0.8
        // seconds.
        for (; GetGraphMovieState(graph) == 1 && waits < 200; ++waits, Wait(100)) GetGraphMoviePosition(graph);
        EXPECT_LT(waits, 200) << round;
        DeleteGraphHandle(graph);
    }
}

// Films whose pictures or sound don't fill all of their time.
bool LacksTheMiddle(int frame) { return frame > 5 && frame < 40; }
bool LacksTheStart(int frame) { return frame < 20; }
// Leaves out 1, 2, 5, 9, 13 and so on, so frame 0 lasts 120 ms and frame 4 lasts 80.
bool LacksSome(int frame) { return frame % 4 == 1 || frame == 2; }

const Case gappedCases[] = {
    {"LongFrame", {.name = "film.mkv", .codec = "mpeg4", .soundCodec = "aac", .lacks = LacksTheMiddle}},
    {"LongFrameOfH264", {.name = "film.mkv", .codec = "libx264", .soundCodec = "aac", .lacks = LacksTheMiddle}},
    {"LongFrameInMp4", {.name = "film.mp4", .codec = "mpeg4", .soundCodec = "aac", .lacks = LacksTheMiddle}},
    {"DroppedFrames", {.name = "film.avi", .codec = "wmv2", .soundCodec = "mp2", .lacks = LacksTheMiddle}},
    {"VaryingRate", {.name = "film.mp4", .codec = "mpeg4", .soundCodec = "aac", .lacks = LacksSome}},
    {"LatePictures", {.name = "film.mp4", .codec = "mpeg4", .soundCodec = "aac", .lacks = LacksTheStart}},
    {"LateSound", {.name = "film.mp4", .codec = "mpeg4", .soundCodec = "aac", .soundStart = 1000}},
    {"LateSoundInMpg", {.name = "film.mpg", .codec = "mpeg1video", .soundCodec = "mp2", .soundStart = 1000}},
    {"LateSoundInAvi", {.name = "film.avi", .codec = "wmv2", .soundCodec = "mp2", .soundStart = 1000}},
    {"VorbisOfOnePage", {.name = "film.ogv", .soundCodec = "libvorbis", .soundTime = 700}},
    {"LongFrameByDirectShow",
     {.name = "film.mkv", .codec = "mpeg4", .soundCodec = "aac", .lacks = LacksTheMiddle},
     false,
     true},
    {"LateSoundByDirectShow",
     {.name = "film.mp4", .codec = "mpeg4", .soundCodec = "aac", .soundStart = 1000},
     false,
     true},
};

// A suite of its own: the tests of MoviePlayers, which count on a new frame every 40 ms, are not
// run for these rows.
class GappedMovies : public MoviePlayers {
protected:
    // Takes 200 ms.
    void ExpectInStep(int graph, int time) {
        // The frame before a gap stays until the next one comes: with the middle missing, 1140 /
        // 40 = 28 goes back to 5. Where nothing comes before, the first frame is expected early:
        // with the start missing, 140 gives 3, which goes down to 0 and then up to 20.
        int frame = time / 40;
        const auto isLacking = [&] { return film.lacks && film.lacks(frame); };
        while (isLacking() && frame > 0) --frame;
        while (isLacking()) ++frame;
        EXPECT_EQ(FrameOnceItIs(frame, graph), frame) << time;
        // A negative soundTime sets no end. With 700, sound is expected at 140 and silence at 740.
        const bool sounds = time >= film.soundStart && (film.soundTime < 0 || time < film.soundTime);
        EXPECT_EQ(HearKey(), sounds ? films::KeyAt(time) : -1) << time;
    }
};
INSTANTIATE_TEST_SUITE_P(Of, GappedMovies, testing::ValuesIn(gappedCases));

TEST_P(GappedMovies, StayInStep) {
    const int graph = LoadFilm();
    EXPECT_NEAR(GetGraphMovieTotalFrames(graph), film.frames, 2);
    PlayGraphMovie(graph);
    for (int now = 0; const int time : {140, 740, 1140, 1740}) {
        // Subtracts what the earlier checks used up: after the one at 140 the clock is at 340, so
        // 400 ms lead to 740.
        Wait(time - std::exchange(now, time + 200));
        ExpectInStep(graph, time);
    }
    for (const int time : {1140, 220, 1660}) {
        ASSERT_EQ(SeekGraphMovie(graph, time), 0);
        PlayGraphMovie(graph);
        ExpectInStep(graph, time);
    }
}

// Changes the pages of an Ogg file that has no other stream, and mends their check sums.
Bytes ChangePages(Bytes file, const std::function<void(int number, ogg_page& page)>& change) {
    constexpr int fixedHeader = 27;
    int number = 0;
    for (uint8_t* at = file.data(); at < file.data() + file.size(); ++number) {
        // The last byte of the fixed header counts the segments; their sizes follow and add up to
        // the length of the body.
        const int segments = at[fixedHeader - 1];
        uint8_t* body = at + fixedHeader + segments;
        ogg_page page{at, body - at, body, std::accumulate(at + fixedHeader, body, 0)};
        change(number, page);
        // The sum covers header and body, so it is made after the change; libogg skips a page
        // whose sum is wrong.
        ogg_page_checksum_set(&page);
        at = body + page.body_len;
    }
    return file;
}

class Theora : public MovieTest {
protected:
    void SetUp() override { Start(); }

    // With these bytes of the first header set.
    int LoadWith(std::initializer_list<std::pair<int, uint8_t>> bytes) const {
        return Load("film.ogv", ChangePages(silent, [&](int number, ogg_page& page) {
                        for (const auto& [place, value] : bytes) {
                            if (number == 0) page.body[place] = value;
                        }
                    }));
    }
    // The sizes take several bytes, high byte first. The block counts point to their high byte,
    // width and height to their lowest, and bottom is counted from the lower edge.
    static constexpr int blocksAcross = 10, blocksDown = 12, width = 16, height = 19, left = 20, bottom = 21;

    const Bytes silent = films::Make({"film.ogv"});
};

TEST_F(Theora, ShowsOnlyThePictureWithinTheCodedFrame) {
    // With a coded frame of 64 by 48 the picture starts at x = 16 and at y = 48 - 20 - 2 = 26. So
    // (4, 4) is coded (20, 30), in bar 1, and (27, 19) is coded (43, 45), in bar 2.
    const int graph = LoadWith({{width, 32}, {height, 20}, {left, 16}, {bottom, 2}});
    EXPECT_THAT(Shown(graph, 4, 4), IsAbout(films::bars[1]));
    EXPECT_THAT(Shown(graph, 27, 19), IsAbout(films::bars[2]));
}

TEST_F(Theora, RefusesSizesBeyondReason) {
    EXPECT_EQ(LoadWith({{blocksAcross, 0xFF}, {blocksDown, 0xFF}}), -1);
    EXPECT_EQ(LoadWith({{width, 1}}), -1);
}

TEST_F(Theora, ShowsTheNextPacketInAGapAndTakesAHugeGapForDamage) {
    constexpr int granule = 6, granuleShift = 40;
    // Ten frames of gap lengthen the film from 50 to 60, while a million are ignored and leave 50.
    for (const auto& [gap, frames] : {std::pair{10, 60}, {1'000'000, 50}}) {
        int shift = 0, afterGap = 0;
        const int graph = Load("film.ogv", ChangePages(silent, [&](int number, ogg_page& page) {
                                   if (number == 0)
                                       shift = (page.body[granuleShift] << 8 | page.body[granuleShift + 1]) >> 5 & 31;
                                   const int64_t position = ogg_page_granulepos(&page),
                                                 later = position + (gap << shift);
                                   // A position holds the key frame's number above the shift and
                                   // the frames since it below. Header pages, with 0, and pages
                                   // where no packet ends, with -1, stay as they are.
                                   if (position >> shift <= 24) return;
                                   // Positions count from 1 and frames from 0: with a shift of 6,
                                   // (32 << 6) + 3 is frame 34.
                                   if (afterGap == 0) afterGap = (position >> shift) + position % (1 << shift) - 1;
                                   std::memcpy(page.header + granule, &later, sizeof later);
                               }));
        EXPECT_EQ(GetGraphMovieTotalFrames(graph), frames);
        SeekGraphMovie(graph, 40 * (afterGap + 5));
        // With the short gap the time falls inside it and shows the frame that follows; with the
        // huge one nothing has moved.
        EXPECT_EQ(ShownFrame(graph), frames == 60 ? afterGap : afterGap + 5);
    }
}

TEST_F(Theora, SurvivesDamagedPackets) {
    std::mt19937 random(1);
    for (int round = 0; round < 40; ++round) {
        const int graph = Load("film.ogv", ChangePages(silent, [&](int number, ogg_page& page) {
                                   // Pages 0 and 1 are spared in three rounds of four, as damage
                                   // to the headers can keep the film from opening.
                                   if (number >= 2 || round % 4 == 0) page.body[random() % page.body_len] = random();
                                   if (number == 2 && round % 2) page.body[0] = random();
                               }));
        for (const int time : {1900, 0, 700}) {
            SeekGraphMovie(graph, time);
            Shown(graph, 0, 0);
        }
        DeleteGraphHandle(graph);
    }
    EXPECT_EQ(handleTypes[static_cast<int>(HandleType::Movie)].count, 0);
}

TEST_F(Theora, PlaysFromMemoryThatIsGoneAndNothingElseDoes) {
    // The bytes are a temporary that ends with this statement, so later reading can't rely on
    // them.
    const int graph = CreateGraphFromImageInMemory(films::Make(theoraFilm));
    SeekGraphMovie(graph, 1000);
    EXPECT_EQ(ShownFrame(graph), 25);
    PlayGraphMovie(graph);
    EXPECT_EQ(HearKey(), films::KeyAt(1000));

    EXPECT_EQ(CreateGraphFromImageInMemory(films::Make(mp4Film)), -1);
    EXPECT_THAT(Log(), HasSubstr("ムービーファイルオープン処理時に失敗しました"));
}

// Noise beside the grey makes its file long.
const Film noisyFilm{.name = "film.ogv", .frames = 100, .paint = [](int frame, int x, int y) {
                         return x < 16 ? films::GreyOfFrame(frame) * 0x010101 : (x * 977u + frame) * y * 40503;
                     }};

TEST_F(Theora, KeepsItsPictureWhenTheFileGoes) {
    const int graph = Load(noisyFilm);
    std::filesystem::resize_file("film.ogv", 0);
    // Frame 97 would show as 47, but its data are gone, and the picture from loading stays.
    SeekGraphMovie(graph, 3900);
    EXPECT_EQ(ShownFrame(graph), 0);
}

// A file whose reads take as long as the test wants.
struct SlowFile : MemoryStream {
    static inline Bytes bytes;
    // Atomic, because the decoder has a thread of its own.
    static inline std::atomic<bool> isStuck = false;
    static inline std::atomic<size_t> longestRead = 0;

    SlowFile() : MemoryStream(bytes) {}
    size_t ReadAt(uint64_t position, void* buffer, size_t size) override {
        while (isStuck) win::Sleep(1);
        longestRead = std::max<size_t>(longestRead, size);
        return MemoryStream::ReadAt(position, buffer, size);
    }
};

TEST_F(Theora, IsNeverReadWholeAndDoesNotHoldUpTheProgram) {
    SlowFile::bytes = films::Make(noisyFilm);
    StreamFunctions functions = GetStreamFunctions();
    functions.Open = [](const std::u16string&, OpenFlags) -> std::unique_ptr<DataStream> {
        return std::make_unique<SlowFile>();
    };
    SetStreamFunctions(&functions);
    const int graph = LoadGraphFile("film.ogv");
    EXPECT_LT(SlowFile::longestRead, SlowFile::bytes.size() / 2);

    PlayGraphMovie(graph);
    SlowFile::isStuck = true;
    // Longer than the film's 4 seconds, with reads stuck: the call for the picture must return all
    // the same, with an earlier frame.
    win::Sleep(5000);
    EXPECT_LT(ShownFrame(graph), 49);
    // Has to be cleared before the test ends, too, since a stuck read waits for nothing else.
    SlowFile::isStuck = false;
    EXPECT_EQ(ShownFrame(graph), 49);
}

using MovieFailures = MovieTest;

TEST_F(MovieFailures, WhatIsNoFilmOpensNothing) {
    Start();
    // Both lists name this real film, so a player that followed them would open it.
    Write("film.mp4", films::Make(mp4Film));
    const auto text = [](std::string_view text) { return Bytes(text.begin(), text.end()); };
    const std::pair<const char*, Bytes> files[] = {
        {"list.mp4", text("ffconcat version 1.0\nfile film.mp4\n")},
        {"list.m3u8", text("#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\nfilm.mp4\n#EXT-X-ENDLIST\n")},
        {"empty.avi", {}},
        {"sound.mpg",
         films::Make({.name = "a.mpg", .codec = "mpeg1video", .soundCodec = "mp2", .frames = 0, .soundTime = 900})},
    };
    for (const auto& [name, bytes] : files) EXPECT_EQ(Load(name, bytes), -1) << name;
    EXPECT_THAT(Log(), HasSubstr("ムービーファイルオープン処理時にエラーが発生しました"));
}

}  // namespace
