#pragma once

#include "QzSoundMixer.h"

// The mixer's loops over samples. They know nothing of locks.
namespace qz {

// One stereo frame: on the scale of 16-bit samples for a device that takes integers, else from -1 to 1.
struct MixFrame {
    float left = 0, right = 0;
};

// Positions inside a sound count frames, in fixed point with this many bits of fraction.
inline constexpr int mixFractionBits = 32;

// A sound as the mixer goes through it.
struct MixSource {
    std::span<const uint8_t> samples;
    PcmFormat format;
    uint64_t place = 0;
    int frequency = 0;  // 0: the rate of the format
    bool loop = false;
    MixFrame volume{1, 1};  // of the two sides

    // On the way to that volume: where it began, how long it takes, and how many frames of it are left.
    MixFrame formerVolume;
    int glideLength = 0, glideLeft = 0;

    int64_t Length() const { return std::ssize(samples) / format.BlockAlign(); }
    int64_t Frame() const { return static_cast<int64_t>(place >> mixFractionBits); }
    int Frequency() const { return frequency > 0 ? frequency : format.rate; }
    MixFrame VolumeNow() const;
    void GlideFrom(MixFrame former, int frames);
};

// Adds the source to the block and moves it on. False once it has ended; it then stands at its length.
bool MixSourceInto(MixSource& source, const OutputFormat& output, std::span<MixFrame> block);

// Turns a peak down to full scale at once, and the volume back up over half a second.
struct MixLimiter {
    bool active = false;
    double gain = 1;  // at the last peak
    int counter = 0;  // frames since then
};
void LimitPeaks(MixLimiter& limiter, const OutputFormat& output, std::span<MixFrame> block);

void WriteMixFrames(std::span<const MixFrame> block, const OutputFormat& output, uint8_t* left, uint8_t* right,
                    int stride);

}  // namespace qz
