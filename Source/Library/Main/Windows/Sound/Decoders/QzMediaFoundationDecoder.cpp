/*
 * Decodes the first audio stream of a source through a Media Foundation source reader, piece by
 * piece as Step is called. Open builds the reader, settles the PCM format with a first sample and
 * derives the length from the duration. nextFrame_ is the frame that Step must serve next: Seek
 * sets it, Step advances it, and after a failed read it tells a rebuilt reader where to go on.
 * Times and frames are converted into each other by Scale.
 */
#include "QzMediaFoundationDecoder.h"

#include <algorithm>

#include "QzMediaByteStream.h"
#include "QzWaveFormatWin.h"

namespace qz {

using namespace win;

namespace {

constexpr DWORD firstSound = MF_SOURCE_READER_FIRST_AUDIO_STREAM;

// value * times / by, cut off, and never below 0 or so high that its bytes could not be counted.
int64_t Scale(int64_t value, int64_t times, int64_t by) {
    // The product may not fit 64 bits, so it is formed in 128. Frame 22050 at 44100 Hz becomes
    // 22050 * 10,000,000 / 44100 = 5,000,000 units of 100 ns. The cap of 2^56 leaves room to
    // multiply by up to 127 bytes a frame.
    return static_cast<int64_t>(std::clamp<__int128>(__int128{value} * times / by, 0, int64_t{1} << 56));
}

bool StartMediaFoundation() {
    const WinApiTable& api = WinApi();
    // Any of these may be null where the system lacks Media Foundation.
    if (!api.MFStartup || !api.MFCreateSourceReaderFromByteStream || !api.MFCreateMediaType ||
        !api.MFCreateWaveFormatExFromMFMediaType || !api.MFCreateAttributes || !api.MFCreateAsyncResult ||
        !api.MFInvokeCallback) {
        return false;
    }
    static const bool started = !FAILED(api.MFStartup(MF_VERSION, MFSTARTUP_FULL));
    return started;
}

struct MediaSample {
    ComPtr<IMFSample> data;  // null at the end
    DWORD flags = 0;
    int64_t time = 0;
};

class MediaFoundationDecoder : public SoundDecoder {
public:
    explicit MediaFoundationDecoder(DataStream& source) : source_(source) {}

    bool Open() {
        // The true format may only show with the first sample.
        MediaSample first;
        auto format = BuildReader();
        if (!format || !Read(first)) return false;
        if (first.flags & MF_SOURCE_READERF_CURRENTMEDIATYPECHANGED) format = AskFormat();
        if (!format || !format->IsPlayable()) return false;
        format_ = *format;
        // Goes back because the first sample has been consumed. format_ must be set by now, since
        // both Seek and FrameAt use its rate.
        Seek(0);
        PROPVARIANT duration;
        if (FAILED(reader_->GetPresentationAttribute(MF_SOURCE_READER_MEDIASOURCE, MF_PD_DURATION, &duration))) {
            return false;
        }
        // A duration of 30,000,000, or 3 seconds, at 48000 Hz gives 144000 frames.
        frames_ = FrameAt(duration.hVal);
        return true;
    }

    PcmFormat Format() const override { return format_; }
    int64_t PcmSize() const override { return frames_ * format_.BlockAlign(); }
    std::optional<LoopArea> FileLoopArea() const override { return std::nullopt; }

    // A failed read is mended by a new reader, but only once before there is sound again.
    std::span<const uint8_t> Step() override {
        bool wasRebuilt = false;
        while (true) {
            MediaSample sample;
            if (!Read(sample)) {
                // The second failure in one call ends the sound. A rebuilt reader must give the
                // same format, because the caller has already been told the old one; a failed
                // rebuild compares unequal too.
                if (std::exchange(wasRebuilt, true) || BuildReader() != format_) return {};
                // The new reader stands at the beginning of the file.
                Seek(nextFrame_);
                continue;
            }
            if (sample.flags & MF_SOURCE_READERF_CURRENTMEDIATYPECHANGED) continue;
            if ((sample.flags & MF_SOURCE_READERF_ENDOFSTREAM) || !sample.data || !CopyOut(*sample.data)) return {};

            // After a seek the reader begins somewhat early.
            const int64_t frames = std::ssize(piece_) / format_.BlockAlign();
            // With nextFrame_ at 1000 and a sample of 1024 frames that begins at 600, 400 frames
            // are early: 624 are served and nextFrame_ becomes 1624. A sample that begins late is
            // served whole.
            const int64_t early = std::max<int64_t>(nextFrame_ - FrameAt(sample.time), 0);
            if (early >= frames) continue;
            nextFrame_ += frames - early;
            // Points into piece_, so it holds only until the next Step.
            return std::span(piece_).subspan(early * format_.BlockAlign(), (frames - early) * format_.BlockAlign());
        }
    }

    int64_t Seek(int64_t sample) override {
        nextFrame_ = std::max<int64_t>(sample, 0);
        const PROPVARIANT time{.vt = VT_I8, .hVal = Scale(nextFrame_, mediaTimePerSecond, format_.rate)};
        // Without a reader only nextFrame_ moves; the next Step fails to read, rebuilds and seeks
        // there.
        if (reader_) reader_->SetCurrentPosition(GUID{}, time);
        return nextFrame_;
    }

private:
    int64_t FrameAt(int64_t time) const { return Scale(time, format_.rate, mediaTimePerSecond); }

    // A new reader, set to PCM, and the format that it gives.
    std::optional<PcmFormat> BuildReader() {
        // The old reader goes first, since its byte stream moves the position of the same source.
        reader_.Reset();
        source_.Seek(0, SeekOrigin::Start);
        ComPtr<Q_SoundConvertMFByteStream> bytes;
        *bytes.Receive() = Q_SoundConvertMFByteStream::Create(source_);
        ComPtr<IMFMediaType> wanted;
        // Stops at the first failure, so the reader is used only once it exists. The byte stream
        // lives on through the reader's own reference.
        const bool isBuilt = !FAILED(bytes->StartReadWorker()) &&
                             !FAILED(WinApi().MFCreateSourceReaderFromByteStream(bytes, nullptr, reader_.Receive())) &&
                             !FAILED(WinApi().MFCreateMediaType(wanted.Receive())) &&
                             !FAILED(wanted->SetGUID(MF_MT_MAJOR_TYPE, MFMediaType_Audio)) &&
                             !FAILED(wanted->SetGUID(MF_MT_SUBTYPE, MFAudioFormat_PCM)) &&
                             !FAILED(reader_->SetCurrentMediaType(firstSound, nullptr, wanted)) &&
                             !FAILED(reader_->SetStreamSelection(firstSound, true));
        const auto format = isBuilt ? AskFormat() : std::nullopt;
        // A reader that is only half set up is never kept.
        if (!format) reader_.Reset();
        return format;
    }

    std::optional<PcmFormat> AskFormat() {
        ComPtr<IMFMediaType> type;
        WAVEFORMATEX* wave = nullptr;
        uint32_t size = 0;
        if (FAILED(reader_->GetCurrentMediaType(firstSound, type.Receive())) ||
            FAILED(WinApi().MFCreateWaveFormatExFromMFMediaType(type, &wave, &size, 0))) {
            return std::nullopt;
        }
        const PcmFormat format = PcmFormatOf(*wave);
        // Media Foundation allocated the structure for the caller; what is needed has been taken
        // out before.
        WinApi().CoTaskMemFree(wave);
        return format;
    }

    bool Read(MediaSample& sample) {
        return reader_ &&
               !FAILED(reader_->ReadSample(firstSound, 0, nullptr, &sample.flags, &sample.time, sample.data.Receive()));
    }

    bool CopyOut(IMFSample& sample) {
        ComPtr<IMFMediaBuffer> buffer;
        BYTE* bytes = nullptr;
        DWORD size = 0;
        if (FAILED(sample.ConvertToContiguousBuffer(buffer.Receive())) ||
            FAILED(buffer->Lock(&bytes, nullptr, &size))) {
            return false;
        }
        // Copied because the bytes may be used only while the buffer is locked. An empty sample
        // counts as a failure, on which Step ends the sound.
        piece_.assign(bytes, bytes + size);
        return !FAILED(buffer->Unlock()) && size > 0;
    }

    DataStream& source_;
    ComPtr<IMFSourceReader> reader_;  // null after a rebuild that failed
    PcmFormat format_;
    int64_t frames_ = 0;
    int64_t nextFrame_ = 0;
    std::vector<uint8_t> piece_;
};

}  // namespace

std::unique_ptr<SoundDecoder> OpenMediaFoundationDecoder(DataStream& source, const SoundDecoderOptions&) {
    auto decoder = std::make_unique<MediaFoundationDecoder>(source);
    return StartMediaFoundation() && decoder->Open() ? std::move(decoder) : nullptr;
}

}  // namespace qz
