#include "container.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "objects.h"
#include "waits.h"

namespace win {

namespace {

constexpr ContainerKind kinds[] = {
    {"aac", true},     {"ac3"}, {"aiff", true},
    {"asf"},           {"avi"}, {"flac", true},
    {"matroska,webm"}, {"mp3"}, {"mov,mp4,m4a,3gp,3g2,mj2", true, true},
    {"ogg"},           {"wav"},
};

struct ReadCallback : SingleInterface<IMFAsyncCallback> {
    explicit ReadCallback(IMFByteStream& bytes) : bytes(bytes) {}
    HRESULT Invoke(IMFAsyncResult* result) override {
        outcome = bytes.EndRead(result, &size);
        done.Set(true);
        return S_OK;
    }

    IMFByteStream& bytes;
    HRESULT outcome = E_FAIL;
    DWORD size = 0;
    Signal done;
};

HRESULT ReadAndWait(IMFByteStream& bytes, BYTE* buffer, DWORD size, DWORD* read) {
    auto* callback = new ReadCallback(bytes);
    HRESULT outcome = bytes.BeginRead(buffer, size, callback, nullptr);
    if (!FAILED(outcome)) {
        callback->done.Wait(INFINITE);
        outcome = callback->outcome;
        *read = callback->size;
    }
    callback->Release();
    return outcome;
}

}  // namespace

std::unique_ptr<Container> Container::Open(IMFByteStream& bytes) {
    std::unique_ptr<Container> container(new Container(bytes));
    const bool isOpen = av::LoadContainers() && container->OpenInput() && container->ReadHeaders();
    return isOpen ? std::move(container) : nullptr;
}

bool Container::OpenInput() {
    constexpr int bufferSize = 64 * 1024;
    if (FAILED(bytes_.SetCurrentPosition(0))) return false;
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
    return av::avformat_find_stream_info(context, nullptr) >= 0;
}

AVStream* Container::Select(AVMediaType type) {
    selected_ = nullptr;
    for (AVStream* stream : std::span(context_->streams, context_->nb_streams)) {
        if (!selected_ && stream->codecpar->codec_type == type) selected_ = stream;
        stream->discard = stream == selected_ ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
    }
    return selected_;
}

int64_t Container::Duration() const {
    if (context_->duration_estimation_method == AVFMT_DURATION_FROM_BITRATE) return -1;
    if (selected_->duration > 0) return selected_->duration;
    return context_->duration > 0 ? av::av_rescale_q(context_->duration, {1, AV_TIME_BASE}, selected_->time_base) : -1;
}

const AVPacket* Container::Read() {
    int result = 0;
    do {
        av::av_packet_unref(packet_.get());
        result = av::av_read_frame(context_.get(), packet_.get());
    } while (result >= 0 && (packet_->stream_index != selected_->index || packet_->size == 0));
    if (result < 0 && result != AVERROR_EOF) failed_ = true;
    return result < 0 || failed_ ? nullptr : packet_.get();
}

bool Container::Seek(int64_t time) {
    return av::av_seek_frame(context_.get(), selected_->index, time, AVSEEK_FLAG_BACKWARD) >= 0;
}

// The headers are read on the caller's thread, the packets by asynchronous reads.
int Container::ReadBytes(void* self, uint8_t* buffer, int size) {
    auto& container = *static_cast<Container*>(self);
    DWORD read = 0;
    const HRESULT outcome = container.selected_ ? ReadAndWait(container.bytes_, buffer, size, &read)
                                                : container.bytes_.Read(buffer, size, &read);
    if (FAILED(outcome)) {
        container.failed_ = true;
        return AVERROR(EIO);
    }
    return read == 0 ? AVERROR_EOF : static_cast<int>(read);
}

int64_t Container::SeekBytes(void* self, int64_t offset, int origin) {
    IMFByteStream& bytes = static_cast<Container*>(self)->bytes_;
    uint64_t length = 0;
    if (origin == AVSEEK_SIZE) return FAILED(bytes.GetLength(&length)) ? AVERROR(EIO) : static_cast<int64_t>(length);
    return origin == SEEK_SET && offset >= 0 && !FAILED(bytes.SetCurrentPosition(offset)) ? offset : AVERROR(EINVAL);
}

}  // namespace win
