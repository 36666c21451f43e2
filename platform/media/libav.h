#pragma once

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <memory>

// The decoding libraries. They bring over a hundred shared objects, which would cost every start a tenth of a second,
// so they are loaded when the first file needs them. They print nothing.
namespace win::av {

// Each is false on a machine that lacks the libraries. The functions below may be called once the loader of their group
// has given true.
bool LoadCodecs();
bool LoadContainers();  // the codecs too
bool LoadScaler();      // which converts pixels

// clang-format off
#define AV_CODEC_FUNCTIONS(X) \
    X(av_channel_layout_default) \
    X(av_dict_free) \
    X(av_dict_set_int) \
    X(av_frame_alloc) \
    X(av_frame_free) \
    X(av_frame_get_buffer) \
    X(av_freep) \
    X(av_get_audio_frame_duration) \
    X(av_log_set_callback) \
    X(av_malloc) \
    X(av_max_alloc) \
    X(av_new_packet) \
    X(av_packet_alloc) \
    X(av_packet_free) \
    X(av_packet_unref) \
    X(av_parser_close) \
    X(av_parser_init) \
    X(av_parser_parse2) \
    X(av_rescale_q) \
    X(av_strdup) \
    X(avcodec_alloc_context3) \
    X(avcodec_find_decoder) \
    X(avcodec_flush_buffers) \
    X(avcodec_free_context) \
    X(avcodec_open2) \
    X(avcodec_parameters_to_context) \
    X(avcodec_receive_frame) \
    X(avcodec_send_packet) \
    X(swr_alloc_set_opts2) \
    X(swr_convert) \
    X(swr_free) \
    X(swr_get_out_samples) \
    X(swr_init)

#define AV_CONTAINER_FUNCTIONS(X) \
    X(av_probe_input_buffer2) \
    X(av_read_frame) \
    X(av_seek_frame) \
    X(avformat_alloc_context) \
    X(avformat_close_input) \
    X(avformat_find_stream_info) \
    X(avformat_open_input) \
    X(avio_alloc_context) \
    X(avio_context_free)

#define AV_SCALER_FUNCTIONS(X) \
    X(sws_freeContext) \
    X(sws_getCoefficients) \
    X(sws_getContext) \
    X(sws_scale) \
    X(sws_setColorspaceDetails)
// clang-format on

#define AV_DECLARE(name) inline decltype(&::name) name = nullptr;
AV_CODEC_FUNCTIONS(AV_DECLARE)
AV_CONTAINER_FUNCTIONS(AV_DECLARE)
AV_SCALER_FUNCTIONS(AV_DECLARE)
#undef AV_DECLARE

struct Deleter {
    void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    void operator()(AVCodecParserContext* parser) const { av_parser_close(parser); }
    void operator()(AVFormatContext* container) const { avformat_close_input(&container); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(SwrContext* converter) const { swr_free(&converter); }
    void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
    void operator()(AVIOContext* input) const {
        av_freep(&input->buffer);
        avio_context_free(&input);
    }
};
template <class Object>
using Owned = std::unique_ptr<Object, Deleter>;

// Null when the libraries have no such decoder. The caller describes the packets in it, and opens it.
Owned<AVCodecContext> MakeDecoder(AVCodecID id);
Owned<AVCodecContext> MakeDecoder(const AVStream& stream);  // described already

}  // namespace win::av
