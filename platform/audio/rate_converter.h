#pragma once

#include <array>
#include <cstdint>

#include "speaker.h"

// Converts a sound's rate to that of its player, by linear interpolation.
namespace win {

// Positions inside a sound count frames, in fixed point with this many bits of fraction.
inline constexpr int fractionBits = 32;
inline constexpr int64_t oneFrame = int64_t{1} << fractionBits;

// How far a sound moves on with each frame that is played.
inline int64_t StepBetween(double soundRate, int playedRate) {
    return static_cast<int64_t>(soundRate * oneFrame / playedRate);
}

// What is heard at a place that lies between two frames.
inline float Between(float from, float to, int64_t place) {
    return from + (to - from) * (static_cast<float>(static_cast<uint32_t>(place)) / oneFrame);
}

inline StereoFrame Between(StereoFrame from, StereoFrame to, int64_t place) {
    return {Between(from.left, to.left, place), Between(from.right, to.right, place)};
}

template <size_t Channels>
std::array<float, Channels> Between(std::array<float, Channels> from, const std::array<float, Channels>& to,
                                    int64_t place) {
    for (size_t channel = 0; channel < Channels; ++channel) from[channel] = Between(from[channel], to[channel], place);
    return from;
}

// For a sound whose frames come one after the other. It takes none before it needs it.
template <class Frame>
class RateConverter {
public:
    // The next frame to be played. `take` gives the sound's next one.
    template <class Take>
    Frame Next(int64_t step, Take take) {
        for (; place_ > 0; place_ -= oneFrame) {
            previous_ = newest_;
            newest_ = take();
        }
        const Frame frame = place_ == 0 ? newest_ : Between(previous_, newest_, place_);
        place_ += step;
        return frame;
    }

    // How many of the sound's frames it will take to play so many frames, which must be at least one.
    int64_t FramesNeeded(int64_t step, int64_t played) const {
        return (place_ + (played - 1) * step + oneFrame - 1) >> fractionBits;
    }

private:
    Frame previous_{}, newest_{};
    int64_t place_ = oneFrame;  // counted from the newest frame
};

}  // namespace win
