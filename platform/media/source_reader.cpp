// The source reader of Media Foundation.
#include "audio_track.h"
#include "failures.h"
#include "modules.h"
#include "objects.h"

namespace win {

namespace {

class SourceReader : public SingleInterface<IMFSourceReader> {
public:
    SourceReader(IMFByteStream& bytes, std::unique_ptr<AudioTrack> sound) : bytes_(bytes), sound_(std::move(sound)) {
        bytes_.AddRef();
    }
    ~SourceReader() override {
        sound_.reset();
        bytes_.Release();
    }

    HRESULT SetStreamSelection(DWORD stream, BOOL) override {
        return Check(stream, "IMFSourceReader::SetStreamSelection");
    }

    HRESULT GetCurrentMediaType(DWORD stream, IMFMediaType** type) override {
        const HRESULT result = Check(stream, "IMFSourceReader::GetCurrentMediaType");
        *type = FAILED(result) ? nullptr : MakePcmMediaType(sound_->Shape().channels, sound_->Shape().rate);
        return result;
    }

    HRESULT SetCurrentMediaType(DWORD stream, DWORD*, IMFMediaType* type) override {
        return IsPcmMediaType(*type) ? Check(stream, "IMFSourceReader::SetCurrentMediaType") : MF_E_INVALIDMEDIATYPE;
    }

    HRESULT SetCurrentPosition(const GUID& timeFormat, const PROPVARIANT& time) override {
        if (timeFormat != GUID{} || time.vt != VT_I8 || time.hVal < 0) return E_INVALIDARG;
        sound_->Seek(static_cast<int64_t>(Wide{time.hVal} * sound_->Shape().rate / mediaTimePerSecond));
        return sound_->HasFailed() ? E_FAIL : S_OK;
    }

    HRESULT ReadSample(DWORD stream, DWORD, DWORD* actualStream, DWORD* flags, int64_t* time,
                       IMFSample** sample) override {
        *sample = nullptr;
        if (const HRESULT result = Check(stream, "IMFSourceReader::ReadSample"); FAILED(result)) return result;
        const AudioTrack::Piece piece = sound_->Read();
        if (piece.samples.empty() && sound_->HasFailed()) return E_FAIL;
        if (actualStream) *actualStream = 0;
        *flags = piece.samples.empty() ? MF_SOURCE_READERF_ENDOFSTREAM : 0;
        *time = TimeOf(piece.firstFrame);
        const auto* bytes = reinterpret_cast<const BYTE*>(piece.samples.data());
        if (!piece.samples.empty()) *sample = MakeSample({bytes, bytes + piece.samples.size_bytes()});
        return S_OK;
    }

    HRESULT GetPresentationAttribute(DWORD stream, const GUID& attribute, PROPVARIANT* value) override {
        if (MustFail("IMFSourceReader::GetPresentationAttribute")) return E_FAIL;
        if (stream != MF_SOURCE_READER_MEDIASOURCE || attribute != MF_PD_DURATION) return MF_E_ATTRIBUTENOTFOUND;
        *value = {.vt = VT_UI8, .hVal = TimeOf(sound_->Length())};
        return S_OK;
    }

private:
    using Wide = __int128;

    static HRESULT Check(DWORD stream, const char* method) {
        if (stream != MF_SOURCE_READER_FIRST_AUDIO_STREAM) return MF_E_INVALIDSTREAMNUMBER;
        return MustFail(method) ? E_FAIL : S_OK;
    }

    int64_t TimeOf(int64_t frame) const {
        const int rate = sound_->Shape().rate;
        return static_cast<int64_t>((Wide{frame} * mediaTimePerSecond + rate - 1) / rate);
    }

    IMFByteStream& bytes_;
    std::unique_ptr<AudioTrack> sound_;
};

}  // namespace

HRESULT MFCreateSourceReaderFromByteStream(IMFByteStream* bytes, IMFAttributes*, IMFSourceReader** reader) {
    auto sound = MustFail("MFCreateSourceReaderFromByteStream") ? nullptr : AudioTrack::Open(*bytes);
    *reader = sound ? new SourceReader(*bytes, std::move(sound)) : nullptr;
    return *reader ? S_OK : MF_E_UNSUPPORTED_BYTESTREAM_TYPE;
}

static const Export exports[] = {
    {"MFCreateSourceReaderFromByteStream", MFCreateSourceReaderFromByteStream},
};
extern const ExportTable sourceReaderExports{"mfreadwrite.dll", exports};

}  // namespace win
