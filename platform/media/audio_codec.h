#pragma once

#include <vector>

#include "libav.h"

namespace win {

// Channels and rate of PCM of 16 bits.
struct PcmShape {
    int channels = 0;
    int rate = 0;

    bool MakesSense() const {
        constexpr int maxChannels = 64, minRate = 100, maxRate = 768'000;
        return channels >= 1 && channels <= maxChannels && rate >= minRate && rate <= maxRate;
    }
};

// Turns packets of sound into PCM of 16 bits, whose shape stays the same when that of the packets changes.
class AudioCodec {
public:
    // Without a shape, the first sound that is decoded gives it.
    bool Open(av::Owned<AVCodecContext> context, PcmShape shape = {});

    // Appends the packet's samples; without a packet, those that the decoder still holds. False for a damaged packet.
    bool Decode(const AVPacket* packet, std::vector<int16_t>& samples);

    void Forget();  // drops the decoder's state, after a seek

    AVCodecContext& Context() const { return *context_; }
    PcmShape Shape() const { return shape_; }
    int64_t LastTime() const { return time_; }  // of the first sample that the last packet gave, or AV_NOPTS_VALUE

private:
    bool Append(const AVFrame& frame, std::vector<int16_t>& samples);
    bool PrepareConverter(const AVFrame& frame);

    // What the converter was made for.
    struct Input {
        int channels = 0, rate = 0, format = 0;
        bool operator==(const Input&) const = default;
    };

    av::Owned<AVCodecContext> context_;
    av::Owned<AVFrame> frame_;
    av::Owned<SwrContext> converter_;
    Input input_;
    PcmShape shape_;
    int64_t time_ = AV_NOPTS_VALUE;
};

}  // namespace win
