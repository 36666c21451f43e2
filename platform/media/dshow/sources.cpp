/*
 * Decodes media and sends it downstream through output pins, as two kinds of source behind one set
 * of calls: NextDue tells when the next piece is wanted, Step sends one piece, and Seek moves. The
 * file source has a picture track and perhaps a sound track, and keeps one picture read ahead so
 * that its time is known. The other source pulls MPEG audio block by block from a reader and can't
 * seek. Sample times are relative to the start of the current segment. Open has to succeed before
 * the rest is used, so the two functions at the end return null otherwise.
 */
#include "sources.h"

#include <algorithm>

#include "audio_track.h"
#include "video_track.h"

namespace win {

namespace {

constexpr int64_t second = mediaTimePerSecond;

// The place is counted in frames and times are derived from it, so rounding errors don't add up
// however many samples are sent.
class SoundPin : public CBaseOutputPin {
public:
    SoundPin(CBaseFilter& filter, PcmShape shape) : CBaseOutputPin(filter), shape_(shape) {
        const WAVEFORMATEX format = MakePcmWaveFormat(shape.channels, shape.rate, 16);
        offeredTypes = {{.majortype = MEDIATYPE_Audio,
                         .subtype = MEDIASUBTYPE_PCM,
                         .lSampleSize = format.nBlockAlign,
                         .formattype = FORMAT_WaveFormatEx}};
        offeredTypes[0].AppendFormat(format);
    }

    int64_t NextFrame() const { return nextFrame_; }
    // Frame 22050 at 44100 Hz is half a second. The product is made in 128 bits so that it can't
    // overflow.
    int64_t NextTime() const { return static_cast<int64_t>(__int128{nextFrame_} * second / shape_.rate); }
    void MoveTo(int64_t time) {
        nextFrame_ = static_cast<int64_t>(__int128{time} * shape_.rate / second);
        // The frame was rounded down but the segment starts at the exact time, so the first sample
        // may be stamped slightly below 0.
        DeliverNewSegment(time);
    }

    // Sends the sound in as many samples as it takes.
    bool Send(std::span<const int16_t> pcm) {
        while (!pcm.empty()) {
            const auto sample = GetDeliveryBuffer();
            if (!sample) return false;
            // As many whole frames as fit: a buffer of 65536 bytes holds 32768 values, which is
            // 16384 stereo frames.
            const size_t frames = std::min(pcm.size(), sample->GetSize() / sizeof(int16_t)) / shape_.channels;
            const auto part = pcm.first(frames * shape_.channels);
            BYTE* data = nullptr;
            sample->GetPointer(&data);
            std::memcpy(data, part.data(), part.size_bytes());
            sample->SetActualDataLength(static_cast<LONG>(part.size_bytes()));
            // The start is taken before nextFrame_ advances and the end after it, so each sample
            // ends exactly where the next begins.
            const int64_t start = NextTime();
            nextFrame_ += frames;
            sample->SetTime(start - SegmentStart(), NextTime() - SegmentStart());
            if (FAILED(Deliver(sample.get()))) return false;
            pcm = pcm.subspan(part.size());
        }
        return true;
    }

private:
    const PcmShape shape_;
    int64_t nextFrame_ = 0;
};

class PicturePin : public CBaseOutputPin {
public:
    // YV12 can't hold a side that is odd.
    PicturePin(CBaseFilter& filter, VideoTrack& video) : CBaseOutputPin(filter), video_(video) {
        const auto [width, height] = video.Size();
        // Types are tried in the order offered, so YV12 is preferred and RGB32 is what remains if
        // the receiver refuses it.
        if (width % 2 == 0 && height % 2 == 0) Offer(FourCcSubtype("YV12"), 12);
        Offer(MEDIASUBTYPE_RGB32, 32);
    }

    // Sends the track's current frame.
    bool Send(int64_t time) {
        const bool isRgb = Type().subtype == MEDIASUBTYPE_RGB32;
        const auto sample = GetDeliveryBuffer();
        const AVFrame* frame = video_.Picture(isRgb ? AV_PIX_FMT_BGRA : AV_PIX_FMT_YUV420P);
        if (!sample || !frame || FAILED(sample->SetActualDataLength(Type().lSampleSize))) return false;
        BYTE* data = nullptr;
        sample->GetPointer(&data);
        const auto [width, height] = video_.Size();
        if (isRgb) {
            // RGB pictures with a positive height are stored from the bottom up. The copy starts
            // at the last row and steps backwards: at 640 by 480 it begins at byte 1226240 and
            // each row lies 2560 lower.
            CopyPlane(*frame, 0, {4 * width, height}, data + 4 * width * (height - 1), -4 * width);
        } else {
            CopyPlane(*frame, 0, {width, height}, data, width);
            // YV12 has V before U.
            CopyPlane(*frame, 2, {width / 2, height / 2}, data + width * height, width / 2);
            // U follows the full plane and the quarter that V takes: at 640 by 480, V begins at
            // 307200 and U at 384000.
            CopyPlane(*frame, 1, {width / 2, height / 2}, data + width * height / 4 * 5, width / 2);
        }
        // The start of frame 1 serves as the length of every frame.
        sample->SetTime(time - SegmentStart(), time - SegmentStart() + video_.StartOf(1));
        return !FAILED(Deliver(sample.get()));
    }

private:
    void Offer(const GUID& subtype, WORD bits) {
        const auto [width, height] = video_.Size();
        // In YV12 640 by 480 takes 460800 bytes. This becomes lSampleSize, to which
        // CompleteConnect raises the buffers.
        const DWORD size = width * height * bits / 8;
        offeredTypes.push_back(
            {.majortype = MEDIATYPE_Video, .subtype = subtype, .lSampleSize = size, .formattype = FORMAT_VideoInfo});
        offeredTypes.back().AppendFormat(VIDEOINFOHEADER{
            video_.StartOf(1), {.biWidth = width, .biHeight = height, .biBitCount = bits, .biSizeImage = size}});
    }

    VideoTrack& video_;
};

class FileSource : public DecodingSource {
public:
    bool Open(const char16_t* path) {
        videoBytes_ = OpenFileBytes(path);
        video_ = videoBytes_ ? VideoTrack::Open(*videoBytes_) : nullptr;
        if (!video_) return false;
        // The picture pin is made first, so it is pin 0, as RenderFile expects; the sound pin
        // exists only if the file has sound that can be opened.
        picturePin_.emplace(*this, *video_);
        soundBytes_ = OpenFileBytes(path);
        sound_ = soundBytes_ ? AudioTrack::Open(*soundBytes_) : nullptr;
        if (sound_) soundPin_.emplace(*this, sound_->Shape());
        return true;
    }

    int64_t Duration() const override { return video_->Duration(); }
    int64_t FrameAt(int64_t time) const override { return video_->FrameAt(time); }
    int64_t StartOf(int64_t frame) const override { return video_->StartOf(frame); }

    bool Seek(int64_t time) override {
        // Asked anew at each seek, since SendSound clears it at the end of the sound and a seek
        // back makes it sound again.
        hasSound_ = soundPin_ && soundPin_->Connected();
        if (hasSound_) {
            soundPin_->MoveTo(time);
            // Must follow MoveTo, which sets the frame that is asked for here.
            sound_->Seek(soundPin_->NextFrame());
        }
        picturePin_->DeliverNewSegment(time);
        // If the seek fails, no picture of the old place stays due.
        nextPicture_.reset();
        // Goes to the start of the frame that is shown at this time, but sends it with the time
        // asked for, so its stamp is 0 in the new segment.
        return video_->Seek(StartOf(FrameAt(time))) && video_->Read() && SendPicture(time);
    }

    int64_t NextDue(int64_t soundLead) const override {
        return std::min(nextPicture_.value_or(never), SoundDue(soundLead));
    }

    bool Step(int64_t now, int64_t soundLead) override {
        if (SoundDue(soundLead) <= now) return SendSound();
        const int64_t time = *nextPicture_;
        // A picture is late once the one after it is due as well. When now is never, none counts
        // as late.
        const bool isLate = now != never && video_->NextTime().value_or(never) <= now;
        // Of late pictures in a row seven are dropped and the eighth is sent, which sets the count
        // back to 0.
        if (!isLate || ++dropped_ > mostDropped) return SendPicture(time);
        nextPicture_ = video_->Read();
        return true;
    }

private:
    static constexpr int mostDropped = 7;  // in a row: a movie that is too slow for the machine still moves

    int64_t SoundDue(int64_t lead) const { return hasSound_ ? soundPin_->NextTime() - lead : never; }

    bool SendPicture(int64_t time) {
        dropped_ = 0;
        const bool isSent = picturePin_->Send(time);
        // Reads ahead only after sending, because Send takes the track's current frame and Read
        // replaces it.
        nextPicture_ = video_->Read();
        return isSent;
    }

    // After a seek the first piece begins early.
    bool SendSound() {
        const auto [firstFrame, samples] = sound_->Read();
        // If the pin stands at frame 1000 and a stereo piece begins at 900, its first 200 values
        // are cut. A piece that ends before the place is cut entirely, and Send then has nothing
        // to do.
        const size_t early = std::max<int64_t>(soundPin_->NextFrame() - firstFrame, 0) * sound_->Shape().channels;
        // An empty piece marks the end of the sound; from then on only pictures are due.
        hasSound_ = !samples.empty();
        return soundPin_->Send(samples.subspan(std::min(early, samples.size())));
    }

    // Members are destroyed in reverse order, so the pins go before the tracks they use, and the
    // tracks before their bytes.
    std::unique_ptr<MediaBytes> videoBytes_, soundBytes_;
    std::unique_ptr<VideoTrack> video_;
    std::unique_ptr<AudioTrack> sound_;
    std::optional<PicturePin> picturePin_;
    std::optional<SoundPin> soundPin_;
    std::optional<int64_t> nextPicture_;  // the time of the track's current frame, which hasn't been sent
    bool hasSound_ = false;               // still
    int dropped_ = 0;
};

// Every frame is decoded, also those that only describe the file or fill the encoder's delay: places in the sound are
// then the same as by the codec manager.
class MpegAudioDecoder : public DecodingSource {
public:
    explicit MpegAudioDecoder(IAsyncReader& reader) : reader_(Share(&reader)) {}

    bool Open() {
        int64_t available = 0;
        auto context = av::MakeDecoder(AV_CODEC_ID_MP3);
        if (!context || !codec_.Open(std::move(context)) || FAILED(reader_->Length(&length_, &available))) return false;
        frameFinder_.reset(av::av_parser_init(AV_CODEC_ID_MP3));
        packet_.reset(av::av_packet_alloc());
        if (!frameFinder_ || !packet_) return false;
        SkipTag();
        while (pcm_.empty() && position_ < length_ && DecodeBlock()) continue;
        // The shape is known only once something has been decoded, so the pin is made this late.
        // The sound decoded so far stays in pcm_ for the first Step.
        if (!pcm_.empty()) output_.emplace(*this, codec_.Shape());
        return output_.has_value();
    }

    HRESULT CheckInputType(const AM_MEDIA_TYPE* type) override {
        const bool isMpeg = type->majortype == MEDIATYPE_Stream && type->subtype == MEDIASUBTYPE_MPEG1Audio;
        return isMpeg ? S_OK : VFW_E_INVALID_MEDIA_TYPE;
    }

    int64_t Duration() const override { return never; }
    int64_t FrameAt(int64_t) const override { return 0; }
    int64_t StartOf(int64_t) const override { return 0; }
    bool Seek(int64_t) override { return false; }

    int64_t NextDue(int64_t soundLead) const override {
        // The end is reached only when nothing is left to send or to read; a block that yielded no
        // sound still leaves the next Step due.
        return pcm_.empty() && position_ == length_ ? never : output_->NextTime() - soundLead;
    }
    // Sends what the previous call decoded and then decodes the next block. Send succeeds without
    // a sample if pcm_ is empty.
    bool Step(int64_t, int64_t) override {
        const bool isSent = output_->Send(pcm_);
        pcm_.clear();
        return isSent && DecodeBlock();
    }

private:
    static constexpr int64_t blockSize = 4096;

    // A picture in an ID3v2 tag may look like frames.
    void SkipTag() {
        // Zeroed, so that a read which fills nothing isn't taken for a tag.
        BYTE header[10] = {};
        reader_->SyncRead(0, sizeof header, header);
        if (std::memcmp(header, "ID3", 3) != 0) return;
        // The tag's size is stored with seven bits to a byte: 0, 0, 2, 1 means 257, and with the
        // header of ten bytes the sound begins at 267.
        for (const BYTE sevenBits : std::span(header).last(4)) position_ = position_ * 128 + sevenBits;
        // A tag that claims more than the stream holds leads to its end, not past it.
        position_ = std::min(position_ + std::ssize(header), length_);
    }

    bool DecodeBlock() {
        // FFmpeg may read past the end of its input, so the block is followed by zeroed padding.
        BYTE block[blockSize + AV_INPUT_BUFFER_PADDING_SIZE] = {};
        const auto size = static_cast<int>(std::min(blockSize, length_ - position_));
        // A short read gives S_FALSE and counts as a failure too, as size never goes past the
        // known length.
        if (reader_->SyncRead(position_, size, block) != S_OK) return false;
        position_ += size;
        for (int used = 0; used < size;) {
            // Takes part of the block and sets the packet's size above 0 only when a frame is
            // complete. A frame may span two blocks, because the parser keeps its beginning
            // between calls.
            used += av::av_parser_parse2(frameFinder_.get(), &codec_.Context(), &packet_->data, &packet_->size,
                                         block + used, size - used, AV_NOPTS_VALUE, AV_NOPTS_VALUE, 0);
            if (packet_->size > 0) codec_.Decode(packet_.get(), pcm_);
        }
        return true;
    }

    const Reference<IAsyncReader> reader_;
    // The next byte to read, and the length of the whole stream.
    int64_t position_ = 0, length_ = 0;
    AudioCodec codec_;
    av::Owned<AVCodecParserContext> frameFinder_;
    av::Owned<AVPacket> packet_;
    std::vector<int16_t> pcm_;  // not yet sent
    CBasePin input_{*this, PINDIR_INPUT};
    std::optional<SoundPin> output_;
};

}  // namespace

Reference<DecodingSource> OpenFileSource(const char16_t* path) {
    Reference<FileSource> source(new FileSource);
    // If Open fails, the reference goes out of scope here and gives up the half-opened source.
    return source->Open(path) ? std::move(source) : nullptr;
}

Reference<DecodingSource> OpenMpegAudioDecoder(IAsyncReader& reader) {
    Reference<MpegAudioDecoder> decoder(new MpegAudioDecoder(reader));
    return decoder->Open() ? std::move(decoder) : nullptr;
}

}  // namespace win
