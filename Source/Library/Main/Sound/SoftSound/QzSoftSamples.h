#pragma once

#include <optional>

#include "QzSoundDecoder.h"

// Samples in plain memory, to be edited. Each operation fills a destination that its caller has made, and gives 0, or
// -1 and no change when the two don't go together.
namespace qz {

struct SoftFormat {
    PcmFormat pcm;
    bool isFloat = false;  // from -1 to 1, in 32 bits

    static SoftFormat Floats(int channels, int rate) { return {{channels, rate, 32}, true}; }
    bool operator==(const SoftFormat&) const = default;
};

struct SoftSamples {
    SoftFormat format;
    std::shared_ptr<WaveDataBlock> block;

    int64_t Length() const { return block->size / format.pcm.BlockAlign(); }  // in frames

    // Of all channels, side by side.
    template <class Sample>
    std::span<Sample> As() const {
        return {reinterpret_cast<Sample*>(block->data.get()), block->size / sizeof(Sample)};
    }
};

// Samples of zeros. Nothing for a format that isn't playable, from 2 GiB on, and when memory runs out.
std::optional<SoftSamples> AllocSoftSamples(const SoftFormat& format, int64_t length);

// Decodes a whole sound file. Logs a failure.
std::optional<SoftSamples> DecodeSoftSamples(DataStream& source, const SoundDecoderOptions& options);

// Convert between samples of the same length, mono or stereo. Of integers wider than 16 bits, the upper 16 count.
int ConvertIntToFloat(const SoftSamples& source, SoftSamples& destination);
int ConvertFloatToInt(const SoftSamples& source, SoftSamples& destination);

int CopySamples(const SoftSamples& source, SoftSamples& destination);  // of the same kind, length and channels

// Resamples to the destination's length, which changes the pitch. Both have the same format, mono or stereo.
int Resample(const SoftSamples& source, SoftSamples& destination);

// Stretches the sound to the destination's length and keeps its pitch. Both have the same format. It gives 0 and does
// nothing for more than two channels, and for integers wider than 16 bits.
int TimeStretch(const SoftSamples& source, SoftSamples& destination);

}  // namespace qz
