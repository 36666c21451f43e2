/*
 * Decodes a whole MP3 file into PCM in memory before any sound is served. OpenDirectShowMp3Decoder
 * reads the file, and Mp3Graph joins a memory reader, the system's decoder, the sample grabber and
 * a null renderer into a DirectShow graph. While it runs, the grabber's callback appends each
 * decoded piece to a DirectShowMp3Decoder, which afterwards needs neither the graph nor the
 * source. The callback doesn't report a lost sample buffer; Decode finds it when the run has
 * ended.
 */
#include "QzDirectShowDecoder.h"

#include <algorithm>

#include "QzASyncLoad.h"
#include "QzComPtr.h"
#include "QzLog.h"
#include "QzMemReader.h"
#include "QzMemory.h"
#include "QzMp3Frames.h"
#include "QzSampleGrabber.h"
#include "QzWindowSystem.h"

namespace qz {

using namespace win;

namespace {

constexpr size_t mostBytes = INT32_MAX;  // of a file, and of its samples

// Serves samples that were all decoded at once.
class DirectShowMp3Decoder : public SoundDecoder {
public:
    PcmFormat Format() const override { return format; }
    int64_t PcmSize() const override { return static_cast<int64_t>(size_); }
    std::optional<LoopArea> FileLoopArea() const override { return std::nullopt; }

    std::span<const uint8_t> Step() override {
        // At most one second a call. With 176400 bytes a second, 400000 bytes are served as
        // 176400, 176400 and 47200, and then an empty span marks the end.
        const std::span piece(&pcm_[position_], std::min<size_t>(size_ - position_, format.BytesPerSecond()));
        position_ += piece.size();
        return piece;
    }

    int64_t Seek(int64_t sample) override {
        // Clamping to whole frames keeps position_ on a frame's first byte and within size_. With
        // 10 bytes in frames of 4, a seek to sample 5 ends at sample 2, byte 8.
        sample = std::clamp<int64_t>(sample, 0, PcmSize() / format.BlockAlign());
        position_ = sample * format.BlockAlign();
        return sample;
    }

    // When it fails, the samples are lost.
    bool Reserve(size_t capacity) {
        capacity_ = std::min(capacity, mostBytes);
        auto larger = AllocLibBuffer<uint8_t>(capacity_);
        // Copied before the move below frees the old buffer. A failed allocation is moved in as
        // well, so a null pcm_ is the lasting mark of failure.
        if (larger) std::copy_n(pcm_.get(), size_, larger.get());
        pcm_ = std::move(larger);
        return HasSamples();
    }
    bool HasSamples() const { return pcm_ != nullptr; }

    void Append(std::span<const uint8_t> bytes) {
        constexpr size_t leastGrowth = 1 << 20;
        const size_t needed = size_ + bytes.size();
        if (needed > mostBytes) pcm_.reset();
        // A null pcm_ is tested first, so after one failure later pieces are dropped instead of
        // starting a new buffer with a hole in it. Growth adds half of what is needed, or 1 MiB if
        // that is more: 30,000,000 bytes needed reserve 45,000,000. So long files aren't copied
        // again for each piece.
        if (!pcm_ || (needed > capacity_ && !Reserve(needed + std::max(leastGrowth, needed / 2)))) return;
        std::ranges::copy(bytes, &pcm_[size_]);
        size_ = needed;
    }

    PcmFormat format;

private:
    LibBuffer<uint8_t> pcm_;
    size_t capacity_ = 0, size_ = 0, position_ = 0;
};

HRESULT CollectGrabbedSample(IMediaSample& sample, int64_t, int64_t, bool, void* decoder) {
    BYTE* data = nullptr;
    sample.GetPointer(&data);
    static_cast<DirectShowMp3Decoder*>(decoder)->Append({data, static_cast<size_t>(sample.GetActualDataLength())});
    // Even after a failed Append, so the graph runs on to its normal end.
    return S_OK;
}

// The first of that direction, or null.
ComPtr<IPin> FindFilterPin(IBaseFilter& filter, PIN_DIRECTION wanted) {
    ComPtr<IEnumPins> pins;
    if (FAILED(filter.EnumPins(pins.Receive()))) return {};
    for (ComPtr<IPin> pin; pins->Next(pin.Receive()) == S_OK;) {
        PIN_DIRECTION direction;
        if (!FAILED(pin->QueryDirection(&direction)) && direction == wanted) return pin;
    }
    return {};
}

// From the file through the system's decoder and the grabber into nothing. Each step gives null, or else the text for
// the log.
class Mp3Graph {
public:
    using Failure = const char16_t*;

    // The order matters: the format is known only once the pins are connected, and both the
    // callback and the buffer must be ready before the graph runs.
    Failure Decode(std::span<const uint8_t> file, DirectShowMp3Decoder& decoder) {
        constexpr size_t usualPacking = 10;
        if (const Failure failure = CreateFilters(file)) return failure;
        if (const Failure failure = JoinFilters()) return failure;
        if (const Failure failure = AskFormat(decoder.format)) return failure;
        if (FAILED(grabber_->SetCallback(CollectGrabbedSample, &decoder))) return u"コールバック関数を設定できません";
        // Only a first guess, which Append enlarges. A 4 MB file reserves 40 MB; at 128 kbit/s its
        // CD quality sound takes about 44 MB, so the buffer grows once.
        if (!decoder.Reserve(file.size() * usualPacking)) return u"PCMデータを格納するメモリ領域の確保に失敗しました";
        if (const Failure failure = Run()) return failure;
        return decoder.HasSamples() ? nullptr : u"PCMデータを格納するメモリ領域の再確保に失敗しました";
    }

private:
    Failure CreateFilters(std::span<const uint8_t> file) {
        stream_ = CreateMemStream(file);
        if (!stream_) return u"MP3変換用 Q_CMemStream の作成に失敗しました";
        *reader_.Receive() =
            CreateMemReader(*stream_, {.majortype = MEDIATYPE_Stream, .subtype = MEDIASUBTYPE_MPEG1Audio});
        if (!reader_) return u"MP3変換用 Q_CMemReader の作成に失敗しました";
        // A thread that hasn't started COM yet gets no object.
        if (FAILED(nullRenderer_.Create(CLSID_NullRenderer, IID_IBaseFilter)) && WinApi().CoInitializeEx) {
            WinApi().CoInitializeEx(nullptr, COINIT_APARTMENTTHREADED);
            nullRenderer_.Create(CLSID_NullRenderer, IID_IBaseFilter);
        }
        if (!nullRenderer_) return u"MP3変換用 NullRender の作成に失敗しました";
        if (FAILED(graph_.Create(CLSID_FilterGraph, IID_IGraphBuilder)))
            return u"MP3変換用 IGraphBuilder の作成に失敗しました";
        *grabber_.Receive() = CreateSampleGrabber();
        if (!grabber_) return u"MP3変換用 Q_CSampleGrabber の作成に失敗しました";
        // The format type stays zero, so any rate and channel count will do. Compressed audio is
        // refused, which makes Render put a decoder between the reader and the grabber.
        const AM_MEDIA_TYPE pcm{.majortype = MEDIATYPE_Audio, .subtype = MEDIASUBTYPE_PCM};
        return FAILED(grabber_->SetAcceptedMediaType(&pcm))
                   ? u"サンプルグラバフィルタのメディアタイプの設定に失敗しました"
                   : nullptr;
    }

    Failure JoinFilters() {
        // Added before Render, which tries the filters already in the graph before it looks for
        // others.
        if (FAILED(graph_->AddFilter(grabber_, u"SampleGrabber")))
            return u"サンプルグラバフィルタのグラフへの追加に失敗しました";
        if (FAILED(graph_->AddFilter(reader_, u"MemFile")))
            return u"メモリファイルフィルタのグラフへの追加に失敗しました";
        if (FAILED(graph_->Render(reader_->GetPin(0)))) return u"グラフの構築に失敗しました";
        if (FAILED(graph_->AddFilter(nullRenderer_, u"File Renderer")))
            return u"ヌルレンダラーフィルタのグラフへの追加に失敗しました";
        return ReplaceRenderer() ? nullptr : u"既存レンダラーをNullレンダラーと交換する処理が失敗しました";
    }

    // The one that rendering has added would play the sound.
    bool ReplaceRenderer() {
        ComPtr<IEnumFilters> filters;
        if (FAILED(graph_->EnumFilters(filters.Receive()))) return false;
        for (ComPtr<IBaseFilter> filter; filters->Next(filter.Receive()) == S_OK;) {
            const auto input = FindFilterPin(*filter, PINDIR_INPUT);
            ComPtr<IPin> upstream;
            // A renderer has an input but no output. The reader fails the first test, the decoder
            // and the grabber the second, and our own null renderer the third, as nothing is
            // connected to it yet.
            if (!input || FindFilterPin(*filter, PINDIR_OUTPUT) || FAILED(input->ConnectedTo(upstream.Receive())))
                continue;
            // Disconnect frees only the pin it is given, so both ends need a call. The upstream
            // pin was fetched beforehand because the input forgets it here.
            graph_->Disconnect(upstream);
            graph_->Disconnect(input);
            return !FAILED(graph_->Connect(upstream, FindFilterPin(*nullRenderer_, PINDIR_INPUT)));
        }
        return false;
    }

    Failure AskFormat(PcmFormat& format) {
        AM_MEDIA_TYPE type;
        if (FAILED(grabber_->GetConnectedMediaType(&type))) {
            return u"音声が含まれていないか、オーディオフォーマットの取得に失敗しました。";
        }
        const auto wave = type.ReadFormat<WAVEFORMATEX>();
        if (type.formattype != FORMAT_WaveFormatEx || !wave) return u"サポート外のストリームフォーマットです。";
        // No channels would mean a division by zero below.
        if (wave->wFormatTag != WAVE_FORMAT_PCM || wave->nChannels == 0)
            return u"サポート外のオーディオフォーマットです。";
        // The sample width comes from the block size: 4 bytes for 2 channels give 4 * 8 / 2 = 16
        // bits.
        format = {wave->nChannels, static_cast<int>(wave->nSamplesPerSec), wave->nBlockAlign * 8 / wave->nChannels};
        return nullptr;
    }

    Failure Run() {
        constexpr LONG pumpPeriod = 100;
        ComPtr<IMediaFilter> clock;
        ComPtr<IMediaControl> control;
        ComPtr<IMediaEvent> events;
        if (!clock.Query(*graph_, IID_IMediaFilter)) return u"IMediaFilter の取得に失敗しました";
        // Without a clock the graph runs as fast as it can decode, not at playing speed.
        clock->SetSyncSource(nullptr);
        if (!control.Query(*graph_, IID_IMediaControl)) return u"IMediaControl の取得に失敗しました";
        if (!events.Query(*graph_, IID_IMediaEvent)) return u"IMediaEvent の取得に失敗しました";
        // A graph that won't start takes the same way out as an error during the run.
        LONG event = FAILED(control->Run()) ? EC_ERRORABORT : 0;
        while (event != EC_COMPLETE) {
            if (event == EC_ERRORABORT) return u"MP3変換の途中でエラーが発生しました";
            if (IsMainThread() && PumpWindowMessagesUnlocked() != 0) return u"MP3変換の途中でソフトが終了しました";
            // The wait fails when its 100 ms are over; event is then set to 0 and the loop pumps
            // messages and waits again.
            if (FAILED(events->WaitForCompletion(pumpPeriod, &event))) event = 0;
        }
        return nullptr;
    }

    // The graph goes first, and its thread with it.
    std::unique_ptr<Q_CMemStream> stream_;
    // Destroyed in reverse order, so the reader is released before the stream that it reads from
    // but doesn't own.
    ComPtr<Q_CMemReader> reader_;
    ComPtr<Q_CSampleGrabber> grabber_;
    ComPtr<IBaseFilter> nullRenderer_;
    ComPtr<IGraphBuilder> graph_;
};

}  // namespace

std::unique_ptr<SoundDecoder> OpenDirectShowMp3Decoder(DataStream& source, const SoundDecoderOptions&) {
    const auto file =
        BeginsWithMp3Frames(source) && MeasureStream(source) <= mostBytes ? ReadWholeFile(source) : std::nullopt;
    if (!file) return nullptr;
    auto decoder = std::make_unique<DirectShowMp3Decoder>();
    // The graph is a temporary that ends with this statement, while the file's bytes and the
    // decoder that it uses are still alive. The failure text is a literal and outlasts it.
    const Mp3Graph::Failure failure = Mp3Graph().Decode(*file, *decoder);
    if (failure) AddLogTextUtf16(failure);
    return failure ? nullptr : std::move(decoder);
}

}  // namespace qz
