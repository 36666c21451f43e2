#include "QzOggSound.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <opusfile.h>
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <array>
#include <string_view>

#include "QzChar.h"
#include "QzCharString.h"

namespace qz {

namespace {

// Only a forged file is longer, and sums and byte counts of such lengths still fit.
constexpr int64_t maxFrames = int64_t{1} << 48;

DataStream& SourceOf(void* source) { return *static_cast<DataStream*>(source); }

int SeekSource(void* source, int64_t offset, int origin) {
    using enum SeekOrigin;
    return SourceOf(source).Seek(offset, origin == SEEK_SET ? Start : origin == SEEK_CUR ? Current : End);
}

// For 3 to 8 channels: where each channel of a WAVE frame stands in an Ogg frame.
constexpr int fewestReordered = 3, mostReordered = 8;
constexpr uint8_t channelOrders[][mostReordered] = {
    {0, 2, 1}, {0, 1, 2, 3}, {0, 2, 1, 3, 4}, {0, 2, 1, 5, 3, 4}, {0, 2, 1, 6, 5, 3, 4}, {0, 2, 1, 7, 5, 6, 3, 4},
};

void PutChannelsInOrder(std::span<uint8_t> frames, const PcmFormat& format) {
    if (format.channels < fewestReordered || format.channels > mostReordered) return;
    const int sampleSize = format.bits / 8;
    uint8_t frame[mostReordered * sizeof(int16_t)];
    for (auto at = frames.begin(); at != frames.end();) {
        std::copy_n(at, format.BlockAlign(), frame);
        for (const int from : std::span(channelOrders[format.channels - fewestReordered]).first(format.channels)) {
            at = std::copy_n(&frame[from * sampleSize], sampleSize, at);
        }
    }
}

// What the two kinds share. A link is one sound of a chain.
class OggDecoder : public SoundDecoder {
public:
    PcmFormat Format() const override { return format_; }
    int64_t PcmSize() const override { return frames_ * format_.BlockAlign(); }

    std::span<const uint8_t> Step() override {
        int link = 0;
        const int64_t size = ended_ ? 0 : Decode(piece_, link);
        ended_ = size <= 0 || link >= links_;
        if (ended_) return {};
        const std::span piece(reinterpret_cast<uint8_t*>(piece_.data()), size);
        PutChannelsInOrder(piece, format_);
        return piece;
    }

    int64_t Seek(int64_t sample) override {
        sample = std::clamp<int64_t>(sample, 0, frames_);
        ended_ = sample == frames_;
        if (ended_ || MoveTo(sample)) return sample;
        // Among the pages of a movie, the library may not find a sample that lies on the sound's first page.
        ended_ = !MoveToStart();
        return ended_ ? sample : 0;
    }

protected:
    // Each link in turn, until one is refused for its format.
    bool AddLink(const PcmFormat& format, int64_t frames) {
        if (links_ == 0) format_ = format;
        if (format != format_) return false;
        ++links_;
        frames_ = std::min(frames_ + std::clamp<int64_t>(frames, 0, maxFrames), maxFrames);
        return true;
    }
    int64_t Frames() const { return frames_; }

    virtual int64_t Decode(std::span<int16_t> buffer, int& link) = 0;  // the bytes written; below 0 on an error
    virtual bool MoveTo(int64_t sample) = 0;
    virtual bool MoveToStart() = 0;

private:
    PcmFormat format_;
    int links_ = 0;
    int64_t frames_ = 0;
    bool ended_ = false;
    std::array<int16_t, 2048> piece_;
};

// The number behind the last comment that begins with the key; -1 without one, and for one that is out of range.
int64_t ReadLoopComment(const vorbis_comment& comments, std::string_view key) {
    constexpr size_t mostDigits = 18;
    int64_t value = -1;
    for (const std::string_view comment : std::span(comments.user_comments, comments.comments)) {
        if (!comment.starts_with(key)) continue;
        const std::string_view number = comment.substr(key.size());
        value = number.size() > mostDigits ? -1 : CharCodeAtoI64(charCode::ascii, number.data());
    }
    return value;
}

// The library meets a bad codebook only when it begins to decode, and divides by zero at the second try.
bool HasGoodCodebooks(OggVorbis_File& file) {
    for (int link = 0; link < ov_streams(&file); ++link) {
        vorbis_dsp_state trial;
        if (vorbis_synthesis_init(&trial, ov_info(&file, link)) != 0) return false;
        vorbis_dsp_clear(&trial);
    }
    return true;
}

class VorbisDecoder : public OggDecoder {
public:
    ~VorbisDecoder() override { ov_clear(&file_); }

    bool Open(DataStream& source, const SoundDecoderOptions& options) {
        const ov_callbacks callbacks{
            .read_func = [](void* buffer, size_t size, size_t count,
                            void* from) { return SourceOf(from).Read(buffer, size, count); },
            .seek_func = SeekSource,
            .tell_func = [](void* from) -> long { return SourceOf(from).Tell(); },
        };
        const bool isOpen = options.oggTwoStepOpen ? ov_test_callbacks(&source, &file_, nullptr, 0, callbacks) == 0 &&
                                                         ov_test_open(&file_) == 0
                                                   : ov_open_callbacks(&source, &file_, nullptr, 0, callbacks) == 0;
        if (!isOpen || !HasGoodCodebooks(file_)) return false;
        for (int link = 0; link < ov_streams(&file_); ++link) {
            const vorbis_info& info = *ov_info(&file_, link);
            const PcmFormat format{info.channels, static_cast<int>(info.rate), options.oggSampleSize == 1 ? 8 : 16};
            if (!AddLink(format, ov_pcm_total(&file_, link))) break;
        }
        ReadLoop(*ov_comment(&file_, 0));
        // Among the pages of a movie, the library's open passes over a sound that has only one page.
        if (ov_pcm_tell(&file_) > 0) Seek(0);
        return true;
    }

    std::optional<LoopArea> FileLoopArea() const override { return loop_; }

private:
    void ReadLoop(const vorbis_comment& comments) {
        const int64_t start = ReadLoopComment(comments, "LOOPSTART=");
        const int64_t length = ReadLoopComment(comments, "LOOPLENGTH=");
        if (start < 0 && length <= 0) return;
        const int64_t from = std::max<int64_t>(start, 0);
        loop_ = LoopArea{from, length > 0 ? from + length : Frames()};
    }

    int64_t Decode(std::span<int16_t> buffer, int& link) override {
        constexpr int littleEndian = 0;
        const int sampleSize = Format().bits / 8;
        return ov_read(&file_, reinterpret_cast<char*>(buffer.data()), buffer.size_bytes(), littleEndian, sampleSize,
                       sampleSize > 1, &link);
    }
    bool MoveTo(int64_t sample) override { return ov_pcm_seek(&file_, sample) == 0; }
    bool MoveToStart() override { return ov_raw_seek(&file_, 0) == 0; }

    OggVorbis_File file_{};
    std::optional<LoopArea> loop_;
};

class OpusFileDecoder : public OggDecoder {
public:
    ~OpusFileDecoder() override { op_free(file_); }

    bool Open(DataStream& source) {
        const OpusFileCallbacks callbacks{
            .read = [](void* from, uint8_t* buffer, int size) -> int { return SourceOf(from).Read(buffer, 1, size); },
            .seek = [](void* from, opus_int64 offset, int origin) { return SeekSource(from, offset, origin); },
            .tell = [](void* from) -> opus_int64 { return SourceOf(from).Tell(); },
        };
        file_ = op_open_callbacks(&source, &callbacks, nullptr, 0, nullptr);
        if (!file_) return false;
        for (int link = 0; link < op_link_count(file_); ++link) {
            if (!AddLink({op_channel_count(file_, link), rate, 16}, op_pcm_total(file_, link))) break;
        }
        return true;
    }

    std::optional<LoopArea> FileLoopArea() const override { return std::nullopt; }

    // Begins a quarter of a second early: after the library's own run-up of 80 ms, a steady tone is still decibels off.
    int64_t Seek(int64_t sample) override { return OggDecoder::Seek(sample - rate / 4); }

private:
    static constexpr int rate = 48000;

    int64_t Decode(std::span<int16_t> buffer, int& link) override {
        return int64_t{op_read(file_, buffer.data(), buffer.size(), &link)} * Format().BlockAlign();
    }
    bool MoveTo(int64_t sample) override { return op_pcm_seek(file_, sample) == 0; }
    bool MoveToStart() override { return op_raw_seek(file_, 0) == 0; }

    OggOpusFile* file_ = nullptr;
};

}  // namespace

std::unique_ptr<SoundDecoder> OpenVorbisDecoder(DataStream& source, const SoundDecoderOptions& options) {
    auto decoder = std::make_unique<VorbisDecoder>();
    return decoder->Open(source, options) ? std::move(decoder) : nullptr;
}

std::unique_ptr<SoundDecoder> OpenOpusDecoder(DataStream& source, const SoundDecoderOptions&) {
    auto decoder = std::make_unique<OpusFileDecoder>();
    return decoder->Open(source) ? std::move(decoder) : nullptr;
}

}  // namespace qz
