#pragma once

#include <cstdint>
#include <span>

// The inner loops of resampling and time stretching.
namespace qz {

// Each frame of the destination is read at its exact place in the source, through a windowed sinc of 129 frames. There
// is no low-pass: what is too high for a shorter destination aliases.
void ResampleFloats(std::span<const float> source, std::span<float> destination, int channels);

struct LagSearch {
    static constexpr int lagsAtOnce = 32;

    int shortest, longest;
    int window;  // so many samples are compared

    // What a search reads, from the place on.
    int SamplesNeeded() const { return longest + lagsAtOnce + window; }
};

// The lag at which the samples are most like themselves; of equal ones the shortest, and `shortest` when none is alike.
// The samples must be centred on 0. Each product of integers is divided by `FullScale` before it is added.
template <class Number, int FullScale>
int FindBestLag(const Number* samples, const LagSearch& search);

}  // namespace qz
