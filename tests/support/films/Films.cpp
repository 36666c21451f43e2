/*
 * Turns a Film into the bytes of a finished media file, by drawing pictures and a tone, encoding
 * them with libavcodec and reading back what libavformat wrote to a temporary file. Make opens the
 * output and WriteTracks sets up the tracks, which must exist before the header is written. Then
 * all pictures go in, then all sound, then the trailer. Both tracks feed the same muxer, which
 * puts their packets in order of time.
 */
#include "Films.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswscale/swscale.h>
}
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <numbers>
#include <stdexcept>

namespace films {

namespace {

constexpr int soundRate = 32000;

void Need(bool works, const std::string& what) {
    if (!works) throw std::runtime_error("Can't make a film: " + what);
}

// One stream of the file with the encoder that feeds it. It keeps a reference to the file, so it
// must go before the file's context is freed, as it does when WriteTracks returns.
class Track {
public:
    Track(AVFormatContext& file, const char* codecName, const std::function<void(AVCodecContext&)>& describe)
        : file_(file), stream_(avformat_new_stream(&file, nullptr)) {
        const AVCodec* codec = avcodec_find_encoder_by_name(codecName);
        Need(codec, codecName);
        encoder = avcodec_alloc_context3(codec);
        describe(*encoder);
        // Such containers keep the codec's setup in their own header. The encoder must know this
        // before it is opened.
        if (file.oformat->flags & AVFMT_GLOBALHEADER) encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
        Need(avcodec_open2(encoder, nullptr, nullptr) == 0, codecName);
        avcodec_parameters_from_context(stream_->codecpar, encoder);
        stream_->time_base = encoder->time_base;
        stream_->avg_frame_rate = encoder->framerate;
    }
    ~Track() { avcodec_free_context(&encoder); }

    // Frees the frame. Without one, the track ends.
    void Add(AVFrame* frame) {
        avcodec_send_frame(encoder, frame);
        av_frame_free(&frame);
        AVPacket* packet = av_packet_alloc();
        // One frame may give no packet or several, as encoders hold frames back. After the null
        // frame this loop empties the encoder.
        while (avcodec_receive_packet(encoder, packet) == 0) {
            if (packet->duration == 0 && encoder->codec_type == AVMEDIA_TYPE_VIDEO) packet->duration = 1;
            // Writing the header may change the stream's time base, so times are converted for
            // each packet here.
            av_packet_rescale_ts(packet, encoder->time_base, stream_->time_base);
            packet->stream_index = stream_->index;
            av_interleaved_write_frame(&file_, packet);
        }
        av_packet_free(&packet);
    }

    AVCodecContext* encoder = nullptr;

private:
    AVFormatContext& file_;
    AVStream* stream_;
};

uint32_t ColorAt(const Film& film, int frame, int x, int y) {
    if (film.paint) return film.paint(frame, x, y);
    // With a width of 64, x = 20 gives 20 * 4 / 64 = 1, the second bar. Frame 3 has grey 15, so
    // its upper half is 0x0F0F0F.
    return y < film.height / 2 ? GreyOfFrame(frame) * 0x010101 : bars[x * bars.size() / film.width];
}

void AddPictures(Track& track, const Film& film) {
    const AVCodecContext& encoder = *track.encoder;
    SwsContext* converter = sws_getContext(film.width, film.height, AV_PIX_FMT_BGR0, film.width, film.height,
                                           encoder.pix_fmt, SWS_AREA | SWS_ACCURATE_RND, nullptr, nullptr, nullptr);
    std::vector<uint32_t> colors(film.width * (film.height + 1));
    for (int number = 0; number < film.frames; ++number) {
        // The number still counts on, so the next frame's pts leaves a gap.
        if (film.lacks && film.lacks(number)) continue;
        for (int i = 0; i < film.width * film.height; ++i)
            colors[i] = ColorAt(film, number, i % film.width, i / film.width);
        AVFrame* frame = av_frame_alloc();
        frame->format = encoder.pix_fmt;
        frame->width = film.width;
        frame->height = film.height;
        frame->pts = number;
        // With AV_CODEC_FLAG_QSCALE an encoder may read the quality from the frame instead of its
        // context.
        frame->quality = encoder.global_quality;
        av_frame_get_buffer(frame, 0);
        const uint8_t* planes[4] = {reinterpret_cast<uint8_t*>(colors.data())};
        const int pitches[4] = {4 * film.width};
        sws_scale(converter, planes, pitches, 0, film.height, frame->data, frame->linesize);
        track.Add(frame);
    }
    track.Add(nullptr);
    sws_freeContext(converter);
}

void AddSound(Track& track, const Film& film) {
    // 50 frames at 25/1 give 1000 * 50 * 1 / 25 = 2000 ms.
    const int milliseconds = film.soundTime < 0 ? 1000 * film.frames * film.ratePeriod / film.rate : film.soundTime;
    // The total is where the sound ends, counted from the film's start: 2000 ms give 64000. A
    // later soundStart therefore shortens the sound and doesn't move its end.
    const int total = soundRate / 1000 * milliseconds, pieceSize = track.encoder->frame_size;
    const int center = av_channel_layout_index_from_channel(&track.encoder->ch_layout, AV_CHAN_FRONT_CENTER);
    // Kept from piece to piece and from key to key, so that the wave has no jumps, which would be
    // heard as clicks.
    double angle = 0;
    for (int first = soundRate / 1000 * film.soundStart; first < total; first += pieceSize) {
        AVFrame* frame = av_frame_alloc();
        frame->format = track.encoder->sample_fmt;
        frame->ch_layout = track.encoder->ch_layout;
        frame->nb_samples = std::min(pieceSize, total - first);
        frame->pts = first;
        av_frame_get_buffer(frame, 0);
        // Only the centre is filled below, so the other channels need their silence from here.
        av_samples_set_silence(frame->data, 0, frame->nb_samples, film.channels, track.encoder->sample_fmt);
        for (int i = 0; i < frame->nb_samples; ++i) {
            const int key = KeyAt((first + i) / (soundRate / 1000));
            // Key 69 is 440 Hz and twelve keys double it, so key 60 gives about 261.6 Hz.
            angle += 2 * std::numbers::pi * 440 * std::exp2((key - 69) / 12.0) / soundRate;
            if (frame->format == AV_SAMPLE_FMT_S16) {
                reinterpret_cast<int16_t*>(frame->data[0])[i] = static_cast<int16_t>(16384 * std::sin(angle));
            } else {
                reinterpret_cast<float*>(frame->data[center])[i] = static_cast<float>(std::sin(angle) / 2);
            }
        }
        track.Add(frame);
    }
    track.Add(nullptr);
}

void WriteTracks(AVFormatContext& file, const Film& film) {
    const std::string codec = film.codec;
    Track pictures(file, film.codec, [&](AVCodecContext& encoder) {
        encoder.width = film.width;
        encoder.height = film.height;
        encoder.pix_fmt = av_get_pix_fmt(film.pixels);
        encoder.framerate = {film.rate, film.ratePeriod};
        // A tick lasts one frame, which lets AddPictures use the frame's number as its pts.
        encoder.time_base = av_inv_q(encoder.framerate);
        encoder.gop_size = 12;
        if (codec.starts_with("mpeg") || codec == "libx264") encoder.max_b_frames = 2;
        av_opt_set_int(&encoder, "sc_threshold", 0, AV_OPT_SEARCH_CHILDREN);  // no key frame at a change of scene
        encoder.bit_rate = film.bitRate;
        if (film.bitRate > 0) return;
        encoder.flags |= AV_CODEC_FLAG_QSCALE;
        encoder.qmin = 1;
        // For libtheora a higher number is better and 10 is the best, while for the usual
        // quantiser scale 1 is the finest.
        encoder.global_quality = FF_QP2LAMBDA * (codec == "libtheora" ? 10 : 1);
    });
    std::unique_ptr<Track> sound;
    if (film.soundCodec) {
        sound = std::make_unique<Track>(file, film.soundCodec, [&](AVCodecContext& encoder) {
            encoder.sample_fmt = film.soundCodec == std::string("mp2") ? AV_SAMPLE_FMT_S16 : AV_SAMPLE_FMT_FLTP;
            encoder.sample_rate = soundRate;
            encoder.time_base = {1, soundRate};
            encoder.bit_rate = 64'000 * film.channels;
            av_channel_layout_default(&encoder.ch_layout, film.channels);
        });
    }
    // All pictures are encoded before any sound, and with the default limit the muxer would stop
    // waiting in a long film.
    file.max_interleave_delta = 0;  // the pictures wait for the sound
    Need(avformat_write_header(&file, nullptr) >= 0, film.name);
    AddPictures(pictures, film);
    if (sound) AddSound(*sound, film);
    av_write_trailer(&file);
}

// An AVI tells it in the header of the sound, where the writer leaves 0.
void SetSoundStart(std::vector<uint8_t>& avi, int milliseconds) {
    const std::string_view kind = "auds";
    const auto header = std::ranges::search(avi, kind).begin();
    uint32_t scale, rate;
    std::memcpy(&scale, &header[20], sizeof scale);
    std::memcpy(&rate, &header[24], sizeof rate);
    // The start counts units of scale / rate seconds, rounded down: 500 ms at rate 32000 and scale
    // 1152 give 13. The product is taken in 64 bits, as it can outgrow 32.
    const uint32_t start = int64_t{milliseconds} * rate / (1000 * scale);
    std::memcpy(&header[28], &start, sizeof start);
}

}  // namespace

std::vector<uint8_t> Make(const Film& film) {
    av_log_set_level(AV_LOG_FATAL);
    // The process number keeps test processes that run side by side apart. Calls within one
    // process share the path, so they must come one after another.
    const std::string path = std::filesystem::temp_directory_path() / ("film" + std::to_string(getpid()));
    AVFormatContext* file = nullptr;
    avformat_alloc_output_context2(&file, nullptr, nullptr, film.name.c_str());
    Need(file && avio_open(&file->pb, path.c_str(), AVIO_FLAG_WRITE) >= 0, film.name);
    file->flags |= AVFMT_FLAG_BITEXACT;
    WriteTracks(*file, film);
    // Closing writes out what is still buffered, so it must come before the file is read.
    avio_closep(&file->pb);
    avformat_free_context(file);

    std::ifstream written(path, std::ios::binary);
    // The open stream can still read the file after its name is gone.
    std::filesystem::remove(path);
    std::vector<uint8_t> bytes{std::istreambuf_iterator(written), {}};
    if (film.soundStart > 0 && film.name.ends_with(".avi")) SetSoundStart(bytes, film.soundStart);
    return bytes;
}

}  // namespace films
