// The source readers of Media Foundation: one for a file's sound and one for its pictures.
#include "audio_track.h"
#include "failures.h"
#include "modules.h"
#include "objects.h"
#include "video_track.h"

namespace win {

namespace {

// Checks the calls, and leaves their work to the reader of its one stream.
class SourceReader : public SingleInterface<IMFSourceReader> {
public:
    HRESULT SetStreamSelection(DWORD stream, BOOL) override {
        return Check(stream, "IMFSourceReader::SetStreamSelection");
    }

    HRESULT GetCurrentMediaType(DWORD stream, IMFMediaType** type) override {
        const HRESULT result = Check(stream, "IMFSourceReader::GetCurrentMediaType");
        *type = FAILED(result) ? nullptr : MakeType();
        return result;
    }

    HRESULT SetCurrentMediaType(DWORD stream, DWORD*, IMFMediaType* type) override {
        return Gives(*type) ? Check(stream, "IMFSourceReader::SetCurrentMediaType") : MF_E_INVALIDMEDIATYPE;
    }

    HRESULT SetCurrentPosition(const GUID& timeFormat, const PROPVARIANT& time) override {
        if (timeFormat != GUID{} || time.vt != VT_I8 || time.hVal < 0) return E_INVALIDARG;
        return !MustFail("IMFSourceReader::SetCurrentPosition") && Seek(time.hVal) ? S_OK : E_FAIL;
    }

    HRESULT ReadSample(DWORD stream, DWORD, DWORD* actualStream, DWORD* flags, int64_t* time,
                       IMFSample** sample) override {
        *sample = nullptr;
        if (const HRESULT result = Check(stream, "IMFSourceReader::ReadSample"); FAILED(result)) return result;
        std::vector<BYTE> bytes;
        if (!Read(bytes, *time)) return E_FAIL;
        if (actualStream) *actualStream = 0;
        *flags = bytes.empty() ? MF_SOURCE_READERF_ENDOFSTREAM : 0;
        if (!bytes.empty()) *sample = MakeSample(std::move(bytes));
        return S_OK;
    }

    HRESULT GetPresentationAttribute(DWORD stream, const GUID& attribute, PROPVARIANT* value) override {
        if (MustFail("IMFSourceReader::GetPresentationAttribute")) return E_FAIL;
        if (stream != MF_SOURCE_READER_MEDIASOURCE || attribute != MF_PD_DURATION) return MF_E_ATTRIBUTENOTFOUND;
        *value = {.vt = VT_UI8, .hVal = Duration()};
        return S_OK;
    }

protected:
    SourceReader(std::unique_ptr<MediaBytes> bytes, DWORD stream) : bytes_(std::move(bytes)), stream_(stream) {}

private:
    virtual IMFMediaType* MakeType() const = 0;
    virtual bool Gives(IMFMediaType& type) const = 0;
    virtual int64_t Duration() const = 0;
    virtual bool Seek(int64_t time) = 0;
    virtual bool Read(std::vector<BYTE>& bytes, int64_t& time) = 0;  // no bytes at the end; false on a failure

    HRESULT Check(DWORD stream, const char* method) const {
        if (stream != stream_) return MF_E_INVALIDSTREAMNUMBER;
        return MustFail(method) ? E_FAIL : S_OK;
    }

    const std::unique_ptr<MediaBytes> bytes_;
    const DWORD stream_;
};

class SoundReader : public SourceReader {
public:
    SoundReader(std::unique_ptr<MediaBytes> bytes, std::unique_ptr<AudioTrack> sound)
        : SourceReader(std::move(bytes), MF_SOURCE_READER_FIRST_AUDIO_STREAM), sound_(std::move(sound)) {}

private:
    using Wide = __int128;

    IMFMediaType* MakeType() const override { return MakePcmMediaType(sound_->Shape().channels, sound_->Shape().rate); }
    bool Gives(IMFMediaType& type) const override { return IsMediaType(type, MFMediaType_Audio, MFAudioFormat_PCM); }
    int64_t Duration() const override { return TimeOf(sound_->Length()); }

    bool Seek(int64_t time) override {
        sound_->Seek(static_cast<int64_t>(Wide{time} * sound_->Shape().rate / mediaTimePerSecond));
        return !sound_->HasFailed();
    }

    bool Read(std::vector<BYTE>& bytes, int64_t& time) override {
        const AudioTrack::Piece piece = sound_->Read();
        const auto* first = reinterpret_cast<const BYTE*>(piece.samples.data());
        bytes.assign(first, first + piece.samples.size_bytes());
        time = TimeOf(piece.firstFrame);
        return !bytes.empty() || !sound_->HasFailed();
    }

    int64_t TimeOf(int64_t frame) const {
        const int rate = sound_->Shape().rate;
        return static_cast<int64_t>((Wide{frame} * mediaTimePerSecond + rate - 1) / rate);
    }

    const std::unique_ptr<AudioTrack> sound_;
};

class PictureReader : public SourceReader {
public:
    PictureReader(std::unique_ptr<MediaBytes> bytes, std::unique_ptr<VideoTrack> video)
        : SourceReader(std::move(bytes), MF_SOURCE_READER_FIRST_VIDEO_STREAM), video_(std::move(video)) {}

private:
    IMFMediaType* MakeType() const override {
        IMFMediaType* type = MakeMediaType(MFMediaType_Video, MFVideoFormat_IYUV);
        type->SetUINT64(MF_MT_FRAME_SIZE, PairOf(video_->Size().cx, video_->Size().cy));
        type->SetUINT64(MF_MT_FRAME_RATE, PairOf(video_->Rate().num, video_->Rate().den));
        type->SetUINT64(MF_MT_PIXEL_ASPECT_RATIO, PairOf(video_->Aspect().num, video_->Aspect().den));
        return type;
    }
    bool Gives(IMFMediaType& type) const override { return IsMediaType(type, MFMediaType_Video, MFVideoFormat_IYUV); }
    int64_t Duration() const override { return video_->Duration(); }
    bool Seek(int64_t time) override { return video_->Seek(std::min(time, Duration())); }

    bool Read(std::vector<BYTE>& bytes, int64_t& time) override {
        const auto read = video_->Read();
        if (!read) return true;
        const AVFrame* frame = video_->Picture(AV_PIX_FMT_YUV420P);
        if (!frame) return false;
        time = *read;

        const auto roundUp = [](size_t size, size_t unit) { return (size + unit - 1) / unit * unit; };
        const SIZE luma = video_->Size(), chroma{luma.cx / 2, luma.cy / 2};
        const size_t pitch = roundUp(luma.cx, 16), lumaBytes = pitch * roundUp(luma.cy, 32);
        const size_t chromaPitch = roundUp(chroma.cx, 8), chromaBytes = chromaPitch * roundUp(chroma.cy, 16);
        bytes.resize(lumaBytes + 2 * chromaBytes);
        CopyPlane(*frame, 0, luma, bytes.data(), pitch);
        CopyPlane(*frame, 1, chroma, bytes.data() + lumaBytes, chromaPitch);
        CopyPlane(*frame, 2, chroma, bytes.data() + lumaBytes + chromaBytes, chromaPitch);
        return true;
    }

    const std::unique_ptr<VideoTrack> video_;
};

template <class Reader, class Track>
HRESULT CreateReader(const char* function, std::unique_ptr<MediaBytes> bytes, IMFSourceReader** reader) {
    auto track = bytes && !MustFail(function) ? Track::Open(*bytes) : nullptr;
    *reader = track ? new Reader(std::move(bytes), std::move(track)) : nullptr;
    return *reader ? S_OK : MF_E_UNSUPPORTED_BYTESTREAM_TYPE;
}

}  // namespace

HRESULT MFCreateSourceReaderFromByteStream(IMFByteStream* bytes, IMFAttributes*, IMFSourceReader** reader) {
    return CreateReader<SoundReader, AudioTrack>("MFCreateSourceReaderFromByteStream", OpenStreamBytes(*bytes), reader);
}

HRESULT MFCreateSourceReaderFromURL(const char16_t* path, IMFAttributes*, IMFSourceReader** reader) {
    return CreateReader<PictureReader, VideoTrack>("MFCreateSourceReaderFromURL", OpenFileBytes(path), reader);
}

static const Export exports[] = {
    {"MFCreateSourceReaderFromByteStream", MFCreateSourceReaderFromByteStream},
    {"MFCreateSourceReaderFromURL", MFCreateSourceReaderFromURL},
};
extern const ExportTable sourceReaderExports{"mfreadwrite.dll", exports};

}  // namespace win
