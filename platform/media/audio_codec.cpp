#include "audio_codec.h"

namespace win {

bool AudioCodec::Open(av::Owned<AVCodecContext> context, PcmShape shape) {
    context_ = std::move(context);
    context_->thread_count = 1;
    // A damaged FLAC frame would be loud noise. The check sums of other kinds are often wrong in good files.
    if (context_->codec_id == AV_CODEC_ID_FLAC) context_->err_recognition = AV_EF_CRCCHECK | AV_EF_EXPLODE;
    frame_.reset(av::av_frame_alloc());
    converter_.reset();
    shape_ = shape;
    return frame_ && av::avcodec_open2(context_.get(), nullptr, nullptr) == 0;
}

bool AudioCodec::Decode(const AVPacket* packet, std::vector<int16_t>& samples) {
    int result = av::avcodec_send_packet(context_.get(), packet);
    bool fits = true;
    time_ = AV_NOPTS_VALUE;
    while (result >= 0) {
        result = av::avcodec_receive_frame(context_.get(), frame_.get());
        if (result < 0) break;
        if (time_ == AV_NOPTS_VALUE) time_ = frame_->pts;
        if (!Append(*frame_, samples)) fits = false;
    }
    return fits && (result == AVERROR(EAGAIN) || result == AVERROR_EOF);
}

void AudioCodec::Forget() {
    av::avcodec_flush_buffers(context_.get());
    converter_.reset();
}

bool AudioCodec::Append(const AVFrame& frame, std::vector<int16_t>& samples) {
    const int room = PrepareConverter(frame) ? av::swr_get_out_samples(converter_.get(), frame.nb_samples) : -1;
    if (room < 0) return false;
    const size_t before = samples.size();
    samples.resize(before + size_t{1} * room * shape_.channels);
    auto* out = reinterpret_cast<uint8_t*>(samples.data() + before);
    const auto** in = const_cast<const uint8_t**>(frame.extended_data);
    const int frames = av::swr_convert(converter_.get(), &out, room, in, frame.nb_samples);
    samples.resize(before + size_t{1} * std::max(frames, 0) * shape_.channels);
    return frames >= 0;
}

bool AudioCodec::PrepareConverter(const AVFrame& frame) {
    const Input input{frame.ch_layout.nb_channels, frame.sample_rate, frame.format};
    if (converter_ && input == input_) return true;
    const PcmShape found{input.channels, input.rate};
    if (!found.MakesSense()) return false;
    if (shape_.channels == 0) shape_ = found;

    // Layouts that follow from the number of channels alone keep the channels in their order where the number stays.
    AVChannelLayout from, to;
    av::av_channel_layout_default(&from, input.channels);
    av::av_channel_layout_default(&to, shape_.channels);
    SwrContext* made = nullptr;
    av::swr_alloc_set_opts2(&made, &to, AV_SAMPLE_FMT_S16, shape_.rate, &from,
                            static_cast<AVSampleFormat>(input.format), input.rate, 0, nullptr);
    converter_.reset(made);
    if (made && av::swr_init(made) < 0) converter_.reset();
    input_ = input;
    return converter_ != nullptr;
}

}  // namespace win
