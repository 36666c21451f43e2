#include "QzSoundMixRows.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "QzByteReader.h"

namespace qz {

namespace {

constexpr uint64_t oneFrame = uint64_t{1} << mixFractionBits;
constexpr float fullScale = 32768;

// On the scale of 16 bits; wider samples lose their lower bytes.
template <int Bytes>
float FetchSample(const uint8_t* sample) {
    if constexpr (Bytes == 1) return static_cast<float>(*sample * 257 - 32768);
    if constexpr (Bytes > 1) return LoadNumber<int16_t>(sample + Bytes - 2);
}

float FractionOf(uint64_t place) { return static_cast<float>(static_cast<uint32_t>(place)) * (1.0f / oneFrame); }

MixFrame Between(MixFrame from, MixFrame to, float fraction) {
    return {from.left + (to.left - from.left) * fraction, from.right + (to.right - from.right) * fraction};
}

// For a device that takes integers, each sample is cut to one before it is added.
template <bool Integers>
void AddScaled(MixFrame& sum, MixFrame frame, MixFrame factors) {
    const auto cut = [](float value) { return Integers ? std::trunc(value) : value; };
    sum.left += cut(frame.left * factors.left);
    sum.right += cut(frame.right * factors.right);
}

// Mixes a source of one sample width.
template <int Bytes, bool Integers>
class SourceMixer {
public:
    SourceMixer(const MixSource& source, const OutputFormat& output)
        : samples_(source.samples.data()),
          stride_(source.format.BlockAlign()),
          toRight_(source.format.channels > 1 ? Bytes : 0),
          step_((uint64_t(source.Frequency()) << mixFractionBits) / output.rate) {
        const float scale = Integers ? 1 : 1 / fullScale;
        factors_ = {source.volume.left * scale, source.volume.right * scale};
    }

    bool Mix(MixSource& source, std::span<MixFrame> block) const {
        const uint64_t end = uint64_t(source.Length()) << mixFractionBits;
        for (;;) {
            if (source.place >= end) {
                const bool goesOn = source.loop && end > 0;
                source.place = goesOn ? source.place % end : end;
                if (!goesOn) return false;
            }
            if (block.empty()) return true;
            const size_t mixed = source.place < end - oneFrame ? MixRun(source.place, end - oneFrame, block)
                                                               : MixLastFrame(source, block.front());
            source.place += mixed * step_;
            block = block.subspan(mixed);
        }
    }

private:
    MixFrame Fetch(uint64_t frame) const {
        const uint8_t* bytes = samples_ + frame * stride_;
        return {FetchSample<Bytes>(bytes), FetchSample<Bytes>(bytes + toRight_)};
    }

    static void Add(MixFrame& sum, MixFrame frame, MixFrame factors) { AddScaled<Integers>(sum, frame, factors); }

    // Up to `limit`, before which every frame has a next one. Gives the frames added.
    size_t MixRun(uint64_t place, uint64_t limit, std::span<MixFrame> block) const {
        const auto run = block.first(std::min<uint64_t>(block.size(), (limit - place + step_ - 1) / step_));
        const MixFrame factors = factors_;
        if (step_ == oneFrame && place % oneFrame == 0) {
            uint64_t frame = place >> mixFractionBits;
            for (MixFrame& sum : run) Add(sum, Fetch(frame++), factors);
            return run.size();
        }
        for (MixFrame& sum : run) {
            const uint64_t frame = place >> mixFractionBits;
            Add(sum, Between(Fetch(frame), Fetch(frame + 1), FractionOf(place)), factors);
            place += step_;
        }
        return run.size();
    }

    // The last frame leads to the first in a loop, and else to silence.
    size_t MixLastFrame(const MixSource& source, MixFrame& sum) const {
        const MixFrame next = source.loop ? Fetch(0) : MixFrame{};
        Add(sum, Between(Fetch(source.Frame()), next, FractionOf(source.place)), factors_);
        return 1;
    }

    const uint8_t* samples_;
    size_t stride_;
    size_t toRight_;
    uint64_t step_;
    MixFrame factors_;
};

template <int Bytes>
bool MixWidth(MixSource& source, const OutputFormat& output, std::span<MixFrame> block) {
    return output.isFloat ? SourceMixer<Bytes, false>(source, output).Mix(source, block)
                          : SourceMixer<Bytes, true>(source, output).Mix(source, block);
}

template <class Convert>
void WriteSamples(std::span<const MixFrame> block, const OutputFormat& output, uint8_t* left, uint8_t* right,
                  int stride, Convert convert) {
    const size_t bytes = std::min<size_t>(output.containerBits / 8, sizeof(uint32_t));
    const auto write = [&](uint8_t* sample, float value) {
        const auto converted = convert(value);
        std::memcpy(sample, &converted, bytes);
    };
    for (const MixFrame& frame : block) {
        if (output.channels == 1) {
            write(left, (frame.left + frame.right) * 0.5f);
        } else {
            if (output.channels > 2) std::memset(left, 0, stride);
            write(left, frame.left);
            write(right, frame.right);
            right += stride;
        }
        left += stride;
    }
}

}  // namespace

MixFrame MixSource::VolumeNow() const {
    if (glideLeft == 0) return volume;
    return Between(volume, formerVolume, static_cast<float>(glideLeft) / static_cast<float>(glideLength));
}

void MixSource::GlideFrom(MixFrame former, int frames) {
    formerVolume = former;
    glideLength = glideLeft = frames;
}

bool MixSourceInto(MixSource& source, const OutputFormat& output, std::span<MixFrame> block) {
    static constexpr decltype(&MixWidth<1>) byWidth[] = {MixWidth<1>, MixWidth<2>, MixWidth<3>, MixWidth<4>};
    const auto mix = byWidth[source.format.bits / 8 - 1];
    // A glide is rare, so it doesn't burden the loops above: they fill a small block with the plain samples.
    while (source.glideLeft > 0 && !block.empty()) {
        MixFrame samples[64]{};
        const size_t count = std::min({std::size(samples), block.size(), size_t(source.glideLeft)});
        const MixFrame volume = std::exchange(source.volume, {1, 1});
        const bool goesOn = mix(source, output, std::span(samples).first(count));
        source.volume = volume;
        for (size_t i = 0; i < count; ++i) {
            --source.glideLeft;
            const auto add = output.isFloat ? AddScaled<false> : AddScaled<true>;
            add(block[i], samples[i], source.VolumeNow());
        }
        if (!goesOn) return false;
        block = block.subspan(count);
    }
    return mix(source, output, block);
}

void LimitPeaks(MixLimiter& limiter, const OutputFormat& output, std::span<MixFrame> block) {
    const float highest = output.isFloat ? 1 : fullScale - 1, lowest = output.isFloat ? -1 : -fullScale;
    const int releaseLength = output.rate / 2;
    const auto scale = [&](float value, double gain) {
        const auto scaled = static_cast<float>(value * gain);
        return output.isFloat ? scaled : std::trunc(scaled);
    };
    for (MixFrame& frame : block) {
        double gain = limiter.active ? (1 - limiter.gain) * limiter.counter / releaseLength + limiter.gain : 1;
        for (const float value : {frame.left, frame.right}) {
            const float scaled = scale(value, gain);
            if (scaled <= highest && scaled >= lowest) continue;
            gain = double{scaled > 0 ? highest : lowest} / value;
            limiter = {.active = true, .gain = gain};
        }
        if (!limiter.active) continue;
        frame = {scale(frame.left, gain), scale(frame.right, gain)};
        if (++limiter.counter >= releaseLength) limiter = {};
    }
}

void WriteMixFrames(std::span<const MixFrame> block, const OutputFormat& output, uint8_t* left, uint8_t* right,
                    int stride) {
    if (output.isFloat) return WriteSamples(block, output, left, right, stride, [](float value) { return value; });
    if (output.validBits < 16 || output.validBits > 32) return;
    WriteSamples(block, output, left, right, stride, [shift = output.validBits - 16](float value) {
        return static_cast<int32_t>(std::floor(value)) << shift;
    });
}

}  // namespace qz
