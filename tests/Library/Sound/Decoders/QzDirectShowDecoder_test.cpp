/*
 * Decodes MP3 through a DirectShow filter graph and compares the result with that of the codec
 * manager. Further tests make the steps of building and running the graph fail one by one and look
 * for the matching line in the log. The last test leaves the decoder out and connects the memory
 * reader and the sample grabber in a graph of its own, to see how samples reach the callback. The
 * log and the main window are needed, so the fixture starts the whole library.
 */
#include <gmock/gmock.h>

#include "DecoderTest.h"
#include "LibraryTest.h"
#include "QzComPtr.h"
#include "QzMemReader.h"
#include "QzSampleGrabber.h"

namespace {

using namespace qz;
using namespace win;
using ::testing::HasSubstr;

class DirectShowDecoder : public LibraryTest {
protected:
    void SetUp() override { ASSERT_EQ(InitializeLibrary(), 0); }

    std::string TakeLog() {
        const std::string log = Read("Log.txt");
        // Gives only what was added since the last call: with 100 characters taken and 130 in the
        // log, the last 30. The log must not get shorter in between, or substr throws.
        return log.substr(std::exchange(logTaken_, log.size()));
    }

    const std::string mp3 = SoundFile("sweep.mp3");
    const SoundDecoderOptions byGraph = Only(soundMethod::mp3ByGraph);

private:
    size_t logTaken_ = 0;
};

TEST_F(DirectShowDecoder, GivesWhatTheCodecManagerGivesAndSeeks) {
    const auto expected = OpenSound(mp3, Only(soundMethod::mp3)).Read();
    OpenSound sound(mp3, byGraph);
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound.Length() * 2, std::ssize(expected));
    EXPECT_TRUE(sound.Read() == expected);
    // Two channels put frame 10'000 at sample 20'000, and 50 frames make 100 samples.
    EXPECT_THAT(sound.ReadFrom(10'000, 50), ::testing::ElementsAreArray(&expected[20'000], 100));
    EXPECT_THAT(sound.ReadFrom(1'000'000, 50), ::testing::IsEmpty());
}

TEST_F(DirectShowDecoder, TakesAnMp3ThatTheManagerRefusesAndNoOtherKind) {
    // A second copy of the sound follows a stray header. The codec manager's method refuses the
    // whole file, while the graph reads on into the second copy: 86 of the 88 frames are enough.
    const std::string damaged = mp3 + "\xFF\xFB\xF0?" + mp3.substr(mp3.find('\xFF'));
    EXPECT_FALSE(OpenSound(damaged, Only(soundMethod::mp3)));
    // Media Foundation is left out so that it can't take the file in place of the graph.
    const OpenSound sound(damaged, {.skippedMethods = soundMethod::mediaFoundation});
    ASSERT_TRUE(sound);
    EXPECT_GE(sound.Length(), 86 * 576);

    // Empties the log first, so that the check below sees only these three files. They must be
    // turned away without a failed step being logged.
    TakeLog();
    for (const char* name : {"sweep.aac", "sweep.m4a", "sweep.flac"}) EXPECT_FALSE(OpenSound(SoundFile(name), byGraph));
    EXPECT_EQ(TakeLog(), "");
}

TEST_F(DirectShowDecoder, LogsTheStepThatFailed) {
    const struct {
        const char* function;
        // Which call of the function fails, counted from 1; times says how many fail in a row from
        // there. Two are needed where a single failure is made good by a second try.
        int call;
        const char* text;
        int times = 1;
    } rows[] = {
        {"CoCreateInstance", 1, "MP3変換用 NullRender の作成に失敗しました", 2},
        {"CoCreateInstance", 2, "MP3変換用 IGraphBuilder の作成に失敗しました"},
        {"IGraphBuilder::AddFilter", 1, "サンプルグラバフィルタのグラフへの追加に失敗しました"},
        {"IGraphBuilder::AddFilter", 2, "メモリファイルフィルタのグラフへの追加に失敗しました"},
        {"IGraphBuilder::Render", 1, "グラフの構築に失敗しました"},
        {"IMemAllocator::Commit", 1, "グラフの構築に失敗しました", 2},
        {"IGraphBuilder::AddFilter", 3, "ヌルレンダラーフィルタのグラフへの追加に失敗しました"},
        {"IGraphBuilder::EnumFilters", 1, "既存レンダラーをNullレンダラーと交換する処理が失敗しました"},
        {"IGraphBuilder::Connect", 1, "既存レンダラーをNullレンダラーと交換する処理が失敗しました"},
        {"IPin::ConnectionMediaType", 1, "音声が含まれていないか、オーディオフォーマットの取得に失敗しました。"},
        {"IGraphBuilder::QueryInterface", 2, "IMediaFilter の取得に失敗しました"},
        {"IGraphBuilder::QueryInterface", 3, "IMediaControl の取得に失敗しました"},
        {"IGraphBuilder::QueryInterface", 4, "IMediaEvent の取得に失敗しました"},
        {"IMediaControl::Run", 1, "MP3変換の途中でエラーが発生しました"},
        {"IAsyncReader::SyncRead", 3, "MP3変換の途中でエラーが発生しました"},
    };
    for (const auto& [function, call, text, times] : rows) {
        win::testing::FailCall(function, call, times);
        EXPECT_FALSE(OpenSound(mp3, byGraph)) << function;
        EXPECT_THAT(TakeLog(), HasSubstr(text));
    }
    win::testing::FailCall("CoCreateInstance");
    EXPECT_TRUE(OpenSound(mp3, byGraph)) << "the first object is asked for twice";

    // Without its main window the library counts as ended, which stops the conversion. This comes
    // last because the window isn't made again.
    WinApi().DestroyWindow(GetMainWindowHandle());
    EXPECT_FALSE(OpenSound(mp3, byGraph));
    EXPECT_THAT(TakeLog(), HasSubstr("MP3変換の途中でソフトが終了しました"));
}

TEST_F(DirectShowDecoder, TheGrabberGetsItsSamplesInTheDeliveryBuffer) {
    struct Grabbed {
        // 16 bytes of prefix and 400 of data, as the properties below ask for. The struct is
        // declared before the filters and so outlives them; they write to it until they are gone.
        BYTE buffer[16 + 400];
        int64_t bytes = 0, end = 0, changes = 0;
    } grabbed;
    const auto stream = CreateMemStream({reinterpret_cast<const uint8_t*>(mp3.data()), mp3.size()}, 10);
    const Reference<Q_CMemReader> reader(
        CreateMemReader(*stream, {.majortype = MEDIATYPE_Stream, .subtype = MEDIASUBTYPE_MPEG1Audio}));
    const Reference<Q_CSampleGrabber> filter(CreateSampleGrabber());
    const auto grabber = Query<Q_IGrabberSample>(static_cast<IBaseFilter&>(*filter), IID_IGrabberSample);
    const AM_MEDIA_TYPE anySound{.majortype = MEDIATYPE_Audio};
    grabber->SetAcceptedMediaType(&anySound);
    // Two buffers of that size would not fit into the memory given.
    EXPECT_EQ(grabber->SetDeliveryBuffer({2, 400, 4, 16}, grabbed.buffer), E_INVALIDARG);
    ASSERT_EQ(grabber->SetDeliveryBuffer({1, 400, 4, 16}, grabbed.buffer), S_OK);
    const auto note = [](IMediaSample& sample, int64_t start, int64_t end, bool typeChanged, void* userData) {
        auto& grabbed = *static_cast<Grabbed*>(userData);
        BYTE* data = nullptr;
        sample.GetPointer(&data);
        EXPECT_EQ(data, grabbed.buffer + 16);
        // Each sample has to begin where the one before it ended, and the first at 0.
        EXPECT_EQ(start, std::exchange(grabbed.end, end));
        grabbed.bytes += sample.GetActualDataLength();
        grabbed.changes += typeChanged;
        return S_FALSE;
    };
    grabber->SetCallback(note, &grabbed);

    ComPtr<IGraphBuilder> graph;
    graph.Create(CLSID_FilterGraph, IID_IGraphBuilder);
    graph->AddFilter(filter.get(), u"");
    graph->AddFilter(reader.get(), u"");
    ASSERT_EQ(graph->Render(reader->GetPin(0)), S_OK);
    // Once the grabber is connected, its buffer can't be changed any more.
    EXPECT_EQ(grabber->SetDeliveryBuffer({1, 400, 4, 16}, grabbed.buffer), E_INVALIDARG);
    const DWORD before = timeGetTime();
    // With no clock the graph runs as fast as its data comes, so the time measured is that of the
    // slow stream. 400 ms at 10 kilobytes a second are about 4000 bytes.
    Query<IMediaFilter>(*graph, IID_IMediaFilter)->SetSyncSource(nullptr);
    Query<IMediaControl>(*graph, IID_IMediaControl)->Run();
    LONG event = 0;
    Query<IMediaEvent>(*graph, IID_IMediaEvent)->WaitForCompletion(60'000, &event);
    EXPECT_EQ(event, EC_COMPLETE);
    EXPECT_EQ(grabbed.bytes, 44 * 576 * 4);
    EXPECT_EQ(grabbed.changes, 1);
    EXPECT_GE(timeGetTime() - before, 400u) << "the rest of the file comes at 10 kilobytes a second";
}

}  // namespace
