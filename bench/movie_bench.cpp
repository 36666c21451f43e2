/*
 * Times the conversion of a YUV frame to 32-bit colours and the playing of whole films, beside
 * libswscale and libavcodec. The films are made on the spot: Footage paints the frames,
 * films::Make encodes them, and FilmFile keeps the result in a temporary file that both players
 * open. Both players also check that no frame was dropped, since skipping work would look like
 * speed.
 */
#include <benchmark/benchmark.h>
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}
#include <unistd.h>

#include <cmath>
#include <filesystem>
#include <fstream>

#include "Films.h"
#include "QzMovieSystem.h"
#include "QzYuvFrame.h"
#include "SoftwareScreen.h"
#include "kernel.h"
#include "testing.h"

// The frames of a film of 1280 x 720 on their way from its file to colours, with the time of all threads counted.
namespace {

using namespace qz;

// 75 frames of 40 ms make a film of 3 seconds.
constexpr int width = 1280, height = 720, frames = 75, frameMilliseconds = 40;

// A camera that pans over hills with grain on them, while something crosses the other way.
uint32_t Footage(int frame, int x, int y) {
    // A disc of radius 160 whose centre moves 7 pixels per frame: x = 900 at first, 830 in frame
    // 10.
    const bool isInFront = std::hypot(x - 900 + 7 * frame, y - 400) < 160;
    // The pattern on the disc travels with it, and the ground behind shifts by 3 pixels per frame.
    // The 2000 makes the disc show another stretch of the hills than the ground does.
    const unsigned across = isInFront ? x + 7 * frame : x + 3 * frame + 2000, down = y + frame;
    // A hash of blocks of 3 x 3 pixels, cut to its top 5 bits, so 0 to 31. It depends on the moved
    // coordinates, so the grain travels with the picture instead of flickering.
    const auto grain = (across / 3 * 2654435761u ^ down / 3 * 40503u) * 2246822519u >> 27;
    const auto hills =
        static_cast<unsigned>(100 + 50 * std::sin(across / 60.0) + 40 * std::sin(down / 35.0 + across / 200.0));
    // No channel may pass 255, or it would spill into the next. The hills lie between 10 and 190,
    // so red ends at 190 + 31 = 221, green at 216, and blue at 158 + 31 = 189.
    return (hills + grain) << 16 | (isInFront ? 60 : 190 - hills / 2 + grain) << 8 | (down / 5 + grain);
}

struct FilmFile {
    FilmFile(const std::string& name, const char* codec)
        : path(std::filesystem::temp_directory_path() / (std::to_string(getpid()) + name)) {
        const auto bytes = films::Make({.name = name,
                                        .codec = codec,
                                        .width = width,
                                        .height = height,
                                        .frames = frames,
                                        .bitRate = 4'000'000,
                                        .paint = Footage});
        // The stream is a temporary, closed at the end of this statement, so the file is complete
        // before a player opens it.
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    }
    ~FilmFile() { std::filesystem::remove(path); }

    const std::string path;
};

// The film is encoded at the first call, then shared by both players, and its file is removed when
// the program ends.
const std::string& Mp4() {
    static const FilmFile file("film.mp4", "libx264");
    return file.path;
}
const std::string& Theora() {
    static const FilmFile file("film.ogv", "libtheora");
    return file.path;
}

struct TheirConverter {
    ~TheirConverter() { sws_freeContext(context); }

    void Convert(const uint8_t* const planes[], const int pitches[]) {
        // BGRA is packed, so only the first plane is used and the others stay null.
        uint8_t* const to[4] = {colors.data()};
        const int toPitches[4] = {4 * width};
        sws_scale(context, planes, pitches, 0, height, to, toPitches);
    }

    SwsContext* context = sws_getContext(width, height, AV_PIX_FMT_YUV420P, width, height, AV_PIX_FMT_BGRA, SWS_POINT,
                                         nullptr, nullptr, nullptr);
    std::vector<uint8_t> colors = std::vector<uint8_t>(4 * width * (height + 1));
};

std::vector<uint8_t> YuvFrame() {
    std::vector<uint8_t> frame(width * height * 3 / 2);
    // The index runs on past the picture, so the two colour planes are filled with further rows of
    // the same pattern. The colours are odd, but they vary.
    for (size_t i = 0; i < frame.size(); ++i) frame[i] = static_cast<uint8_t>(Footage(0, i % width, i / width) >> 16);
    return frame;
}

void ConvertOurs(benchmark::State& state) {
    const auto frame = YuvFrame();
    BaseImage image;
    CreateBaseImageXRGB8(width, height, image);
    for (auto _ : state) YuvFrameToImage(YuvLayout::Yv12, frame, width, height, image, YuvRange::Video);
}

void ConvertTheirs(benchmark::State& state) {
    const auto frame = YuvFrame();
    // YV12 stores V before U, while libswscale wants U first. So the second pointer goes to 921600
    // * 5 / 4 = 1152000 and the third to 921600.
    const uint8_t* const planes[4] = {&frame[0], &frame[width * height * 5 / 4], &frame[width * height]};
    const int pitches[4] = {width, width / 2, width / 2};
    TheirConverter converter;
    for (auto _ : state) converter.Convert(planes, pitches);
}

// One pass through the film is one iteration. The clock is set, so that each update has a new frame.
void PlayOurs(benchmark::State& state, const std::string& (*film)()) {
    const SoftwareScreen screen(width, height);
    InitializeMovieHandles();
    win::testing::SetClock(0);
    const int graph = LoadGraphFile(film().c_str());
    PlayGraphMovie(graph, MoviePlayType::Loop);
    // Half a frame ahead, so that each later step of 40 ms lands in the middle of a frame and not
    // on the border between two.
    win::Sleep(frameMilliseconds / 2);
    for (auto _ : state) {
        for (int frame = 1; frame <= frames; ++frame) {
            win::Sleep(frameMilliseconds);
            // Frame 1 is at 40 ms and frame 74 at 2960. Frame 75 gives 75 % 75 = 0, the start of
            // the loop, so each iteration begins where the last one did.
            if (GetGraphMoviePosition(graph) != frame % frames * frameMilliseconds)
                state.SkipWithError("A frame is missing");
        }
    }
    DeleteGraphHandle(graph);
    win::testing::SetClock(-1);
}

void PlayTheirs(benchmark::State& state, const std::string& (*film)()) {
    AVFormatContext* file = nullptr;
    avformat_open_input(&file, film().c_str(), nullptr, nullptr);
    avformat_find_stream_info(file, nullptr);
    const AVCodecParameters* stream = file->streams[0]->codecpar;
    AVCodecContext* decoder = avcodec_alloc_context3(avcodec_find_decoder(stream->codec_id));
    avcodec_parameters_to_context(decoder, stream);
    decoder->thread_count = 1;
    avcodec_open2(decoder, nullptr, nullptr);
    AVPacket* packet = av_packet_alloc();
    AVFrame* frame = av_frame_alloc();
    TheirConverter converter;
    for (auto _ : state) {
        int decoded = 0;
        for (bool isRead = true; isRead; av_packet_unref(packet)) {
            isRead = av_read_frame(file, packet) == 0;
            // After the last packet a null one tells the decoder to hand out the frames it still
            // holds back.
            avcodec_send_packet(decoder, isRead ? packet : nullptr);
            // One packet may bring no frame or several, so all that are ready are taken before the
            // next is sent.
            for (; avcodec_receive_frame(decoder, frame) == 0; ++decoded)
                converter.Convert(frame->data, frame->linesize);
        }
        if (decoded != frames) state.SkipWithError("A frame is missing");
        av_seek_frame(file, 0, 0, AVSEEK_FLAG_BACKWARD);
        // A decoder that has been drained accepts no more packets until it is flushed.
        avcodec_flush_buffers(decoder);
    }
    av_frame_free(&frame);
    av_packet_free(&packet);
    avcodec_free_context(&decoder);
    avformat_close_input(&file);
}

BENCHMARK(ConvertOurs)->Name("YuvToRgb/ours");
BENCHMARK(ConvertTheirs)->Name("YuvToRgb/libswscale");
BENCHMARK_CAPTURE(PlayOurs, , Mp4)->Name("MovieMp4/ours")->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(PlayTheirs, , Mp4)->Name("MovieMp4/libavcodec")->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(PlayOurs, , Theora)->Name("MovieTheora/ours")->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(PlayTheirs, , Theora)->Name("MovieTheora/libavcodec")->MeasureProcessCPUTime();

}  // namespace
