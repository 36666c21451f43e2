#include "container.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <string_view>
#include <vector>

namespace win {

namespace {

constexpr ContainerKind kinds[] = {
    {"aac", true},
    {"ac3"},
    {"aiff", true},
    {"asf"},
    {.name = "avi", .tellsStart = false},
    {"flac", true},
    {"flv"},
    {"matroska,webm"},
    {"mp3"},
    {"mov,mp4,m4a,3gp,3g2,mj2", true, true},
    {.name = "mpeg", .isBroadcast = true},
    {.name = "mpegts", .isBroadcast = true},
    {.name = "mpegvideo", .isBroadcast = true, .hasStamps = false},
    {"ogg"},
    {"wav"},
};

// Decoding the first frames, to learn what the streams hold, must not take memory without bound.
bool FindStreamInfo(AVFormatContext& context) {
    std::vector<AVDictionary*> options(context.nb_streams);
    for (AVDictionary*& set : options) av::av_dict_set_int(&set, "max_pixels", mostDecodedPixels, 0);
    const int result = av::avformat_find_stream_info(&context, options.data());
    for (AVDictionary*& set : options) av::av_dict_free(&set);
    return result >= 0;
}

}  // namespace

std::unique_ptr<Container> Container::Open(MediaBytes& bytes) {
    std::unique_ptr<Container> container(new Container(bytes));
    const bool isOpen = av::LoadContainers() && container->OpenInput() && container->ReadHeaders();
    return isOpen ? std::move(container) : nullptr;
}

bool Container::OpenInput() {
    constexpr int bufferSize = 64 * 1024;
    if (!bytes_.Seek(0)) return false;
    auto* buffer = static_cast<uint8_t*>(av::av_malloc(bufferSize));
    if (buffer) input_.reset(av::avio_alloc_context(buffer, bufferSize, 0, this, ReadBytes, nullptr, SeekBytes));
    if (!input_) av::av_freep(&buffer);
    packet_.reset(av::av_packet_alloc());
    return input_ && packet_;
}

bool Container::ReadHeaders() {
    // A weaker likeness is chance, and would be heard as noise.
    constexpr int leastLikeness = AVPROBE_SCORE_RETRY;
    const AVInputFormat* format = nullptr;
    if (av::av_probe_input_buffer2(input_.get(), &format, "", nullptr, 0, 0) < leastLikeness) return false;
    kind_ = std::ranges::find(kinds, std::string_view(format->name), &ContainerKind::name);
    AVFormatContext* context = kind_ == std::end(kinds) ? nullptr : av::avformat_alloc_context();
    if (!context) return false;
    context->pb = input_.get();
    context->io_open = [](AVFormatContext*, AVIOContext**, const char*, int, AVDictionary**) { return AVERROR(EPERM); };
    context->protocol_whitelist = av::av_strdup("none");
    if (av::avformat_open_input(&context, "", format, nullptr) < 0) return false;
    context_.reset(context);
    for (AVStream* stream : std::span(context->streams, context->nb_streams)) {
        const bool isSound = stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO;
        if (isSound && !kind_->tellsStart) stream->start_time = AV_NOPTS_VALUE;  // FindStreamInfo looks for it
    }
    return FindStreamInfo(*context);
}

AVStream* Container::Find(AVMediaType type) const {
    for (AVStream* stream : std::span(context_->streams, context_->nb_streams)) {
        if (stream->codecpar->codec_type == type && !(stream->disposition & AV_DISPOSITION_ATTACHED_PIC)) return stream;
    }
    return nullptr;
}

AVStream* Container::Select(AVMediaType type, const AVStream* beside) {
    selected_ = Find(type);
    for (AVStream* stream : std::span(context_->streams, context_->nb_streams)) {
        stream->discard = stream == selected_ || stream == beside ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }
    beside_ = beside;
    return selected_;
}

int64_t Container::Duration() const {
    if (context_->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE) return -1;
    if (selected_->duration > 0) return selected_->duration;
    return context_->duration > 0 ? av::av_rescale_q(context_->duration, {1, AV_TIME_BASE}, selected_->time_base) : -1;
}

int64_t Container::DelayOf(AVMediaType type) const {
    constexpr double shortest = 0.1, longest = 600;  // in seconds
    const AVStream *pictures = Find(AVMEDIA_TYPE_VIDEO), *sound = Find(AVMEDIA_TYPE_AUDIO);
    const auto hasStart = [](const AVStream* stream) { return stream && stream->start_time != AV_NOPTS_VALUE; };
    if (!hasStart(pictures) || !hasStart(sound)) return 0;
    const auto startOf = [](const AVStream* stream) { return stream->start_time * av_q2d(stream->time_base); };
    const double delay = (startOf(pictures) - startOf(sound)) * (type == AVMEDIA_TYPE_VIDEO ? 1 : -1);
    return delay > shortest && delay < longest ? std::llround(delay * mediaTimePerSecond) : 0;
}

const AVPacket* Container::Read() {
    const auto isWanted = [&](int stream) {
        return stream == selected_->index || (beside_ && stream == beside_->index);
    };
    int result = 0;
    do {
        av::av_packet_unref(packet_.get());
        result = av::av_read_frame(context_.get(), packet_.get());
    } while (result >= 0 && (!isWanted(packet_->stream_index) || packet_->size == 0));
    if (result < 0 && result != AVERROR_EOF) failed_ = true;
    return result < 0 || failed_ ? nullptr : packet_.get();
}

bool Container::Seek(int64_t time) {
    failed_ = false;
    return av::av_seek_frame(context_.get(), selected_->index, time, AVSEEK_FLAG_BACKWARD) >= 0;
}

int Container::ReadBytes(void* self, uint8_t* buffer, int size) {
    auto& container = *static_cast<Container*>(self);
    const std::span<BYTE> room(buffer, size);
    const int read = container.selected_ ? container.bytes_.ReadPackets(room) : container.bytes_.Read(room);
    if (read < 0) container.failed_ = true;
    return read < 0 ? AVERROR(EIO) : read == 0 ? AVERROR_EOF : read;
}

int64_t Container::SeekBytes(void* self, int64_t offset, int origin) {
    MediaBytes& bytes = static_cast<Container*>(self)->bytes_;
    if (origin == AVSEEK_SIZE) return bytes.Length();
    return origin == SEEK_SET && offset >= 0 && bytes.Seek(offset) ? offset : AVERROR(EINVAL);
}

}  // namespace win
