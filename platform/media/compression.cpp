// The audio compression manager.
#include <algorithm>
#include <cstring>
#include <span>

#include "audio_codec.h"
#include "failures.h"
#include "modules.h"
#include "msacm.h"

namespace win {

namespace {

constexpr int outputBits = 16;

struct KnownFormat {
    WORD tag;
    AVCodecID codec;
    int onlyBits = 0;
};
constexpr KnownFormat knownFormats[] = {
    {WAVE_FORMAT_PCM, AV_CODEC_ID_PCM_S16LE, 16},
    {0x02, AV_CODEC_ID_ADPCM_MS},
    {0x06, AV_CODEC_ID_PCM_ALAW},
    {0x07, AV_CODEC_ID_PCM_MULAW},
    {0x11, AV_CODEC_ID_ADPCM_IMA_WAV},
    {0x31, AV_CODEC_ID_GSM_MS},
    {WAVE_FORMAT_MPEGLAYER3, AV_CODEC_ID_MP3},
};

// The longest MPEG frame, and the most frames of sound that a byte of MPEG data can hold: 24 kHz at 8 kbit/s.
constexpr int maxMpegFrames = 1152, maxMpegFramesPerByte = 24;

PcmShape ShapeOf(const WAVEFORMATEX& format) { return {format.nChannels, static_cast<int>(format.nSamplesPerSec)}; }

AVCodecID CodecOf(const WAVEFORMATEX& format) {
    const auto known = std::ranges::find(knownFormats, format.wFormatTag, &KnownFormat::tag);
    const bool isKnown =
        known != std::end(knownFormats) && (!known->onlyBits || known->onlyBits == format.wBitsPerSample);
    return isKnown && ShapeOf(format).MakesSense() ? known->codec : AV_CODEC_ID_NONE;
}

}  // namespace

struct AcmStream {
    bool Open(const WAVEFORMATEX& format) {
        const AVCodecID id = CodecOf(format);
        auto context = id == AV_CODEC_ID_NONE ? nullptr : av::MakeDecoder(id);
        if (!context) return false;
        av::av_channel_layout_default(&context->ch_layout, format.nChannels);
        context->sample_rate = ShapeOf(format).rate;
        context->block_align = blockSize_ = format.nBlockAlign;
        context->bits_per_coded_sample = format.wBitsPerSample;
        packet_.reset(av::av_packet_alloc());
        if (!packet_ || !codec_.Open(std::move(context), ShapeOf(format))) return false;
        if (id == AV_CODEC_ID_MP3) {
            frameFinder_.reset(av::av_parser_init(id));
            return frameFinder_ != nullptr;
        }
        blockFrames_ = blockSize_ > 0 ? av::av_get_audio_frame_duration(&codec_.Context(), blockSize_) : 0;
        return blockFrames_ > 0;
    }

    uint64_t MostBytesFrom(uint64_t size) const {
        return BytesOf(frameFinder_ ? size * maxMpegFramesPerByte + maxMpegFrames : size / blockSize_ * blockFrames_);
    }

    void Convert(ACMSTREAMHEADER& header) {
        // The libraries read a little beyond the end of what they are given.
        source_.assign(header.pbSrc, header.pbSrc + header.cbSrcLength);
        source_.resize(source_.size() + AV_INPUT_BUFFER_PADDING_SIZE);
        samples_.clear();
        const auto source = std::span(source_).first(header.cbSrcLength);
        const size_t room = header.cbDstLength / BytesOf(1);
        header.cbSrcLengthUsed = frameFinder_ ? ConvertFrames(source, room) : ConvertBlocks(source, room);
        const auto bytes = std::as_bytes(std::span(samples_));
        std::ranges::copy(bytes, reinterpret_cast<std::byte*>(header.pbDst));
        header.cbDstLengthUsed = bytes.size();
    }

private:
    uint64_t BytesOf(uint64_t frames) const { return frames * codec_.Shape().channels * sizeof(int16_t); }
    size_t FramesDone() const { return samples_.size() / codec_.Shape().channels; }

    // ConvertBlocks and ConvertFrames give the number of bytes that they have used.
    size_t ConvertBlocks(std::span<uint8_t> source, size_t room) {
        const size_t blocks = std::min(source.size() / blockSize_, room / blockFrames_);
        const size_t atOnce = blockFrames_ == 1 ? blocks : 1;
        for (size_t block = 0; block < blocks; block += atOnce) {
            Decode(source.subspan(block * blockSize_, atOnce * blockSize_), atOnce * blockFrames_);
        }
        return blocks * blockSize_;
    }

    size_t ConvertFrames(std::span<uint8_t> source, size_t room) {
        size_t used = 0;
        while (used < source.size() && FramesDone() + maxMpegFrames <= room) {
            uint8_t* frame = nullptr;
            int size = 0;
            used += av::av_parser_parse2(frameFinder_.get(), &codec_.Context(), &frame, &size, &source[used],
                                         source.size() - used, AV_NOPTS_VALUE, AV_NOPTS_VALUE, 0);
            if (size == 0) continue;
            // The finder tells no duration for the first frame of another layer than the third.
            const int frames = frameFinder_->duration > 0 ? frameFinder_->duration : maxMpegFrames;
            Decode({frame, static_cast<size_t>(size)}, std::min(frames, maxMpegFrames));
        }
        return used;
    }

    // A packet takes up its time whatever it holds.
    void Decode(std::span<uint8_t> bytes, size_t frames) {
        const size_t before = samples_.size();
        packet_->data = bytes.data();
        packet_->size = bytes.size();
        if (!codec_.Decode(packet_.get(), samples_)) samples_.resize(before);
        samples_.resize(before + frames * codec_.Shape().channels);
    }

    AudioCodec codec_;
    av::Owned<AVPacket> packet_;
    av::Owned<AVCodecParserContext> frameFinder_;  // for MPEG data, which has no blocks of one size
    int blockSize_ = 0, blockFrames_ = 0;
    std::vector<uint8_t> source_;
    std::vector<int16_t> samples_;
};

UINT acmMetrics(void*, UINT metric, DWORD* value) {
    constexpr DWORD sizeOfAdpcmFormat = 50;
    if (metric != ACM_METRIC_MAX_SIZE_FORMAT || MustFail("acmMetrics")) return ACMERR_NOTPOSSIBLE;
    *value = sizeOfAdpcmFormat;
    return 0;
}

UINT acmFormatSuggest(void*, const WAVEFORMATEX* source, WAVEFORMATEX* destination, DWORD, DWORD) {
    if (MustFail("acmFormatSuggest") || CodecOf(*source) == AV_CODEC_ID_NONE) return ACMERR_NOTPOSSIBLE;
    *destination = MakePcmWaveFormat(source->nChannels, ShapeOf(*source).rate, outputBits);
    return 0;
}

UINT acmStreamOpen(HACMSTREAM* stream, void*, const WAVEFORMATEX* source, const WAVEFORMATEX*, void*, uintptr_t,
                   uintptr_t, DWORD) {
    auto opened = std::make_unique<AcmStream>();
    *stream = !MustFail("acmStreamOpen") && opened->Open(*source) ? opened.release() : nullptr;
    return *stream ? 0 : ACMERR_NOTPOSSIBLE;
}

UINT acmStreamClose(HACMSTREAM stream, DWORD) {
    delete stream;
    return 0;
}

UINT acmStreamSize(HACMSTREAM stream, DWORD sourceSize, DWORD* destinationSize, DWORD) {
    const uint64_t size = stream->MostBytesFrom(sourceSize);
    if (size > UINT32_MAX || MustFail("acmStreamSize")) return ACMERR_NOTPOSSIBLE;
    *destinationSize = size;
    return 0;
}

UINT acmStreamPrepareHeader(HACMSTREAM, ACMSTREAMHEADER* header, DWORD) {
    if (MustFail("acmStreamPrepareHeader")) return ACMERR_NOTPOSSIBLE;
    header->fdwStatus |= ACMSTREAMHEADER_STATUSF_PREPARED;
    return 0;
}

UINT acmStreamUnprepareHeader(HACMSTREAM, ACMSTREAMHEADER* header, DWORD) {
    header->fdwStatus &= ~ACMSTREAMHEADER_STATUSF_PREPARED;
    return 0;
}

UINT acmStreamConvert(HACMSTREAM stream, ACMSTREAMHEADER* header, DWORD) {
    if (!(header->fdwStatus & ACMSTREAMHEADER_STATUSF_PREPARED)) return ACMERR_UNPREPARED;
    if (MustFail("acmStreamConvert")) return ACMERR_NOTPOSSIBLE;
    stream->Convert(*header);
    return 0;
}

static const Export exports[] = {
    {"acmFormatSuggest", acmFormatSuggest}, {"acmMetrics", acmMetrics},
    {"acmStreamClose", acmStreamClose},     {"acmStreamConvert", acmStreamConvert},
    {"acmStreamOpen", acmStreamOpen},       {"acmStreamPrepareHeader", acmStreamPrepareHeader},
    {"acmStreamSize", acmStreamSize},       {"acmStreamUnprepareHeader", acmStreamUnprepareHeader},
};
extern const ExportTable compressionExports{"msacm32.dll", exports};

}  // namespace win
