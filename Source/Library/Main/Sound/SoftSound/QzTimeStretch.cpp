// TimeStretch of QzSoftSamples.h. Step by step it finds the lag at which the sound repeats itself best, drops or
// repeats that much of it, and hides the seam in a cross-fade.
#include <algorithm>
#include <vector>

#include "QzSoftSamples.h"
#include "QzSoftSoundRows.h"

namespace qz {

namespace {

constexpr int64_t sameLength = 512;  // the ratio of two lengths counts in such parts

LagSearch SearchAt(int rate) {
    const auto frames = [=](double seconds) { return std::max(static_cast<int>(rate * seconds), 1); };
    return {.shortest = frames(0.005), .longest = frames(0.02), .window = frames(0.01)};
}

// One channel, with lags of its own.
template <class Sample, int Silence, int FullScale>
class ChannelStretch {
public:
    ChannelStretch(const SoftSamples& source, SoftSamples& destination, int channel)
        : source_(source.As<Sample>()),
          destination_(destination.As<Sample>()),
          channel_(channel),
          channels_(source.format.pcm.channels),
          sourceLength_(source.Length()),
          length_(destination.Length()),
          search_(SearchAt(source.format.pcm.rate)),
          searched_(search_.SamplesNeeded()) {}

    void Run() {
        if (length_ == 0) return;
        const auto ratio = static_cast<int64_t>(static_cast<double>(sourceLength_) / length_ * sameLength);
        // Lengths that are too much alike for a single step, or too far apart for any sense, are only cut.
        if (ratio == sameLength || ratio > INT32_MAX) return Copy(0, 0, length_);
        while (from_ < sourceLength_ && to_ < length_) {
            sourceLength_ > length_ ? Shrink(FindLag(), ratio) : Expand(FindLag(), ratio);
        }
        Copy(sourceLength_, to_, length_ - to_);
    }

private:
    static constexpr bool isFloat = std::is_floating_point_v<Sample>;
    using Number = std::conditional_t<isFloat, float, int32_t>;

    // Behind its end the source is silent, and the destination takes nothing.
    Sample Read(int64_t frame) const { return frame < sourceLength_ ? source_[frame * channels_ + channel_] : Silence; }

    void Write(int64_t frame, Sample sample) {
        if (frame < length_) destination_[frame * channels_ + channel_] = sample;
    }

    void Copy(int64_t from, int64_t to, int64_t count) {
        for (int64_t i = 0; i < count; ++i) Write(to + i, Read(from + i));
    }

    void CrossFade(int64_t fadingOut, int64_t fadingIn, int64_t to, int lag) {
        using Wide = std::conditional_t<isFloat, float, int64_t>;
        for (int i = 0; i < lag; ++i) {
            const Wide sum = Wide(lag - i) * Read(fadingOut + i) + Wide(i) * Read(fadingIn + i);
            Write(to + i, static_cast<Sample>(sum / Wide(lag)));
        }
    }

    int FindLag() {
        for (size_t i = 0; i < searched_.size(); ++i) searched_[i] = Read(from_ + i) - Number{Silence};
        return FindBestLag<Number, FullScale>(searched_.data(), search_);
    }

    // A quotient in parts, to the nearest whole.
    static int64_t Rounded(int64_t dividend, int64_t divisor) {
        return (dividend * sameLength / divisor + sameLength / 2) / sameLength;
    }

    // Two lags become one, and so much follows unchanged that the ratio comes out right.
    void Shrink(int lag, int64_t ratio) {
        CrossFade(from_, from_ + lag, to_, lag);
        int64_t advance = lag;
        if (to_ + lag < length_ && from_ + 2 * lag < sourceLength_) {
            advance =
                std::min({Rounded(lag * sameLength, ratio - sameLength), sourceLength_ - from_ - lag, length_ - to_});
            Copy(from_ + 2 * lag, to_ + lag, advance - lag);
        }
        from_ += lag + advance;
        to_ += advance;
    }

    // One lag becomes two.
    void Expand(int lag, int64_t ratio) {
        Copy(from_, to_, lag);
        CrossFade(from_ + lag, from_, to_ + lag, lag);
        int64_t advance = lag;
        if (to_ + 2 * lag < length_ && from_ + lag < sourceLength_) {
            advance = std::min({Rounded(lag * ratio, sameLength - ratio), sourceLength_ - from_, length_ - to_ - lag});
            Copy(from_ + lag, to_ + 2 * lag, advance - lag);
        }
        from_ += advance;
        to_ += lag + advance;
    }

    const std::span<const Sample> source_;
    const std::span<Sample> destination_;
    const int channel_, channels_;
    const int64_t sourceLength_, length_;
    const LagSearch search_;
    std::vector<Number> searched_;  // the source from the place on, side by side
    int64_t from_ = 0, to_ = 0;     // the places in the source and in the destination
};

}  // namespace

int TimeStretch(const SoftSamples& source, SoftSamples& destination) {
    if (source.format != destination.format || source.Length() == destination.Length()) return -1;
    const auto [channels, rate, bits] = source.format.pcm;
    if (channels > 2) return 0;
    for (int channel = 0; channel < channels; ++channel) {
        if (source.format.isFloat) ChannelStretch<float, 0, 1>(source, destination, channel).Run();
        if (bits == 16) ChannelStretch<int16_t, 0, 32768>(source, destination, channel).Run();
        if (bits == 8) ChannelStretch<uint8_t, 128, 128>(source, destination, channel).Run();
    }
    return 0;
}

}  // namespace qz
