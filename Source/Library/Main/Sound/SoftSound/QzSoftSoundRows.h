#pragma once

#include <cstdint>
#include <span>

// The loops that take the time when soft sounds are reshaped.
namespace qz {

// Each frame of the destination is read at its exact place in the source, through a windowed sinc of 129 frames. There
// is no low-pass: what is too high for a shorter destination folds back.
void ResampleFloats(std::span<const float> source, std::span<float> destination, int channels);

struct LagSearch {
    static constexpr int lagsAtOnce = 32;

    int shortest, longest;
    int window;  // so many samples are compared

    // What a search reads, from the place on.
    int SamplesNeeded() const { return longest + lagsAtOnce + window; }
};

// The lag at which the samples are most like themselves; the shortest of equals, and the shortest of all when none is
// alike. Silence is 0 in them. Each product of integers is divided by `FullScale` before it is added.
template <class Number, int FullScale>
int FindBestLag(const Number* samples, const LagSearch& search);

}  // namespace qz
