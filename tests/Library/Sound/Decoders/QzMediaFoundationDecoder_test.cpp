/*
 * Opens and reads sounds through Media Foundation while chosen system calls fail, and checks that
 * a failure refuses the file, is made good, or ends the sound early with correct samples. The last
 * test works on the byte stream that hands the file to the reader, with a listener that leaves its
 * asynchronous read open. Failures set before an open hit its steps; those set after it hit only
 * the reading.
 */
#include <sys/resource.h>

#include "DecoderTest.h"
#include "QzMediaByteStream.h"

using namespace qz;
using namespace win;

namespace {

using MediaFoundationDecoder = DecoderTest;

const SoundDecoderOptions onlyThis = Only(soundMethod::mediaFoundation);

// Longer than what the reader takes in at once, and at a rate whose frames are no whole number of time units.
std::vector<int16_t> LongRamp() {
    std::vector<int16_t> samples(190'001);
    // The cast wraps beyond 32767, so the ramp starts again from below: 149'999 / 3 is 49'999,
    // which becomes -15537. The seek further down expects just that value.
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<int16_t>(i / 3);
    return samples;
}
std::string LongFile() { return wave::File(LongRamp(), {.rate = 44100}); }

TEST_F(MediaFoundationDecoder, RefusesWhenAStepOfTheOpenFails) {
    const std::string file = SoundFile("sweep.flac");
    for (const char* step : {"CreateEventA", "CreateThread", "MFCreateSourceReaderFromByteStream", "MFCreateMediaType",
                             "IMFSourceReader::SetCurrentMediaType", "IMFSourceReader::GetCurrentMediaType",
                             "IMFSourceReader::SetStreamSelection", "MFCreateWaveFormatExFromMFMediaType",
                             "IMFSourceReader::ReadSample", "IMFSourceReader::GetPresentationAttribute"}) {
        win::testing::FailCall(step);
        EXPECT_FALSE(OpenSound(file)) << step;
        // The second open shows that the failed one left nothing behind that stands in the way.
        EXPECT_TRUE(OpenSound(file)) << step;
    }
    // The table is released before the module is hidden, so that it is looked up anew, and again
    // afterwards, so that no later test works with a table that lacks it.
    ReleaseWinApiTable();
    win::testing::HideModule("Mfreadwrite.dll");
    EXPECT_FALSE(OpenSound(file));
    ReleaseWinApiTable();
}

TEST_F(MediaFoundationDecoder, AFailedStartIsNotTriedAgain) {
    win::testing::FailCall("MFStartup");
    EXPECT_FALSE(OpenSound(SoundFile("sweep.flac")));
    // Only one call was made to fail, so a second MFStartup would have worked. The refusal shows
    // that the first result is remembered.
    EXPECT_FALSE(OpenSound(SoundFile("sweep.flac")));
}

TEST_F(MediaFoundationDecoder, ANewReaderGoesOnWhereAReadFailed) {
    const auto ramp = LongRamp();
    const auto readWhenFailing = [](const char* function, int times) {
        OpenSound sound(LongFile(), onlyThis);
        // Set after the open, so only calls made while reading count. The second of them fails,
        // and as many after it as times says.
        win::testing::FailCall(function, 2, times);
        const auto samples = sound.Read();
        EXPECT_EQ(sound.Length(), 190'001);
        win::testing::Reset();
        EXPECT_EQ(sound.ReadFrom(149'999, 2), (std::vector<int16_t>{-15537, -15536})) << function;
        return samples;
    };
    EXPECT_TRUE(readWhenFailing("IMFSourceReader::ReadSample", 1) == ramp);
    EXPECT_TRUE(readWhenFailing("MFCreateAsyncResult", 1) == ramp);
    for (const char* function : {"IMFSourceReader::ReadSample", "IMFMediaBuffer::Lock"}) {
        // So many failures can't be made good. What was read before them must still be right, and
        // shorter than the whole; the size is compared first so that std::equal stays within the
        // ramp.
        const auto start = readWhenFailing(function, 1'000'000);
        EXPECT_TRUE(start.size() < ramp.size() && std::equal(start.begin(), start.end(), ramp.begin())) << function;
    }
}

TEST_F(MediaFoundationDecoder, TakesNoMemoryForATextThatIsNotThere) {
    const std::string name = wave::Chunk("ISFT", "a name", 0x70000000);
    OpenSound(wave::Riff(wave::FormatChunk() + wave::Chunk("LIST", "INFO" + name, 0x70001000)), onlyThis);
    // The text claims 0x70000000 bytes, about 1.8 million kilobytes, but holds six. The figure is
    // the highest use of the whole process, so earlier tests count towards it.
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    EXPECT_LT(usage.ru_maxrss, 1'000'000) << "kilobytes";
}

// Leaves the read pending.
struct Listener : ReferenceCounted<IMFAsyncCallback> {
    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    HRESULT Invoke(IMFAsyncResult* done) override {
        // Keeps the result without ending the read, and wakes the test, which waits until the
        // pointer is no longer null.
        result = done;
        result.notify_all();
        return S_OK;
    }
    std::atomic<IMFAsyncResult*> result = nullptr;
};

TEST(MediaByteStream, DoesOneReadAtATime) {
    const uint8_t file[] = {1, 2, 3, 4, 5};
    MemoryStream source(file);
    Listener listener;
    ComPtr<Q_SoundConvertMFByteStream> bytes;
    *bytes.Receive() = Q_SoundConvertMFByteStream::Create(source);
    ASSERT_EQ(bytes->StartReadWorker(), S_OK);
    uint8_t buffer[4] = {};
    DWORD read = 0;
    uint64_t position = 0;
    // Starts as true, so that the check for false proves that IsEndOfStream wrote it.
    BOOL isAtEnd = true;

    EXPECT_EQ(bytes->Seek(MFBYTESTREAM_SEEK_ORIGIN{2}, 0, 0, nullptr), E_INVALIDARG);
    EXPECT_EQ(bytes->Seek(msoCurrent, 1, 0, &position), S_OK);
    ASSERT_EQ(bytes->BeginRead(buffer, 2, &listener, nullptr), S_OK);
    listener.result.wait(nullptr);
    EXPECT_EQ(bytes->BeginRead(buffer, 2, &listener, nullptr), E_FAIL);
    EXPECT_EQ(bytes->Read(buffer, 2, &read), E_FAIL);
    // Accepted while the read is pending, but without lasting effect: the next read goes on at the
    // fourth byte, behind the two just read.
    EXPECT_EQ(bytes->SetCurrentPosition(0), S_OK);
    // A wrong result is refused and leaves the pending read as it was, so the right one can still
    // end it.
    EXPECT_EQ(bytes->EndRead(nullptr, &read), E_FAIL);
    EXPECT_EQ(bytes->EndRead(listener.result, &read), S_OK);
    bytes->IsEndOfStream(&isAtEnd);
    EXPECT_TRUE(position == 1 && read == 2 && buffer[0] == 2 && !isAtEnd);
    bytes->Read(buffer, 4, &read);
    bytes->IsEndOfStream(&isAtEnd);
    EXPECT_TRUE(read == 2 && buffer[0] == 4 && isAtEnd);

    bytes->GetCapabilities(&read);
    EXPECT_EQ(read, MFBYTESTREAM_IS_READABLE | MFBYTESTREAM_IS_SEEKABLE);
    EXPECT_TRUE(ComPtr<IMFAttributes>().Query(*bytes, IID_IMFAttributes));
    EXPECT_TRUE(ComPtr<IMFByteStream>().Query(*bytes, IID_IMFByteStream));
    EXPECT_FALSE(ComPtr<IUnknown>().Query(*bytes, MF_PD_DURATION));

    // One that is never ended is given up with the stream.
    EXPECT_EQ(bytes->BeginRead(buffer, 2, &listener, nullptr), S_OK);
}

}  // namespace
