#pragma once

#include <cmath>
#include <cstring>
#include <optional>

#include "speaker.h"
#include "wave_format.h"

namespace win {

// Levels count hundredths of a decibel; 0 leaves a sound as it is.
inline constexpr LONG silentLevel = -10'000;
inline float GainOf(LONG level) { return level <= silentLevel ? 0 : std::pow(10.0f, static_cast<float>(level) / 2000); }

// How the frames of a buffer lie in its bytes. A single channel goes to both sides; channels after the second aren't
// heard.
struct SampleLayout {
    int channels = 0;
    int sampleSize = 0;
    bool isFloat = false;

    // Nothing for a format that isn't plain samples, or contradicts itself.
    static std::optional<SampleLayout> Of(const WAVEFORMATEX& format) {
        const GUID kind = ExtendWaveFormat(format).SubFormat;
        const SampleLayout layout{format.nChannels, format.wBitsPerSample / 8, kind == KSDATAFORMAT_SUBTYPE_IEEE_FLOAT};
        const bool known =
            layout.isFloat ? layout.sampleSize == 4 : kind == KSDATAFORMAT_SUBTYPE_PCM && layout.sampleSize <= 4;
        const bool fits = format.nBlockAlign > 0 && format.nBlockAlign == layout.FrameSize();
        return known && fits ? std::optional(layout) : std::nullopt;
    }

    size_t FrameSize() const { return channels * sampleSize; }

    float ReadChannel(const uint8_t* samples, size_t frame, size_t channel) const {
        return ReadSample(samples + frame * FrameSize() + channel * sampleSize);
    }

    StereoFrame Read(const uint8_t* samples, size_t frame) const {
        return {ReadChannel(samples, frame, 0), ReadChannel(samples, frame, channels > 1 ? 1 : 0)};
    }

private:
    float ReadSample(const uint8_t* bytes) const {
        if (isFloat) {
            float sample;
            std::memcpy(&sample, bytes, sizeof sample);
            return sample;
        }
        constexpr uint32_t sign = 0x80000000;
        uint32_t sample = 0;
        for (int i = 0; i < sampleSize; ++i) sample = sample >> 8 | uint32_t{bytes[i]} << 24;
        if (sampleSize == 1) sample ^= sign;  // bytes are unsigned
        return static_cast<float>(static_cast<int32_t>(sample)) / static_cast<float>(sign);
    }
};

}  // namespace win
