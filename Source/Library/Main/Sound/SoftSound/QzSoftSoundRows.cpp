/*
 * Does the heavy arithmetic of soft sounds on bare arrays. ResampleFloats interpolates with a
 * windowed sinc from a table that its first call makes, and FindBestLag finds the shift at which a
 * sound is most like itself. Neither checks its input, so the caller must see to the sizes.
 */
#include "QzSoftSoundRows.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace qz {

namespace {

constexpr int reach = 64;           // frames on each side of a place
constexpr int stepsPerFrame = 128;  // how finely a place is known
constexpr int one = 1 << 14;        // of the weights, which are worked out in fixed point
constexpr int fullTurn = 65536;

int SineTable(int angle) {
    const float radians = static_cast<float>(angle % fullTurn) * std::numbers::pi_v<float> * 2 / fullTurn;
    return static_cast<int>(std::sin(radians) * one);
}

// By the distance in steps.
std::vector<float> MakeWeights() {
    constexpr int piInSteps = 402, windowFrames = 257;
    std::vector<float> weights(reach * stepsPerFrame + 1, one);
    // Distance 0 keeps the weight that the vector was filled with, because the sinc would divide
    // by 0 there.
    for (int steps = 1; steps < std::ssize(weights); ++steps) {
        // 128 steps are half a turn, so the weight is 0 at whole frames, and a place right on a
        // source frame takes that sample alone. At 64 steps this gives 16384 * 16384 / 25728 =
        // 10433, about 2/pi of one.
        const int sinc = SineTable(steps * (fullTurn / 2 / stepsPerFrame)) * one / (steps * piInSteps);
        const int cosine = SineTable(steps * (fullTurn / stepsPerFrame) / windowFrames + fullTurn / 4);
        const int weight = sinc * ((one + cosine) / 2) / one;
        weights[steps] = static_cast<float>(weight);
    }
    return weights;
}

}  // namespace

void ResampleFloats(std::span<const float> source, std::span<float> destination, int channels) {
    static const std::vector<float> weights = MakeWeights();
    const int64_t from = std::ssize(source) / channels, to = std::ssize(destination) / channels;
    for (int64_t frame = 0; frame < to; ++frame) {
        // From 100 to 200 frames, frame 3 lies at 1.5: whole is 1 and steps is 100 * 128 / 200 =
        // 64.
        const int64_t whole = frame * from / to, steps = frame * from % to * stepsPerFrame / to;
        // Between two frames, the one 64 before whole would be more than 8192 steps away, past the
        // table's end. Frames outside the source count as silence.
        const int64_t first = std::max<int64_t>(whole - reach + (steps > 0), 0),
                      last = std::min(whole + reach, from - 1);
        for (int channel = 0; channel < channels; ++channel) {
            float sum = 0;
            for (int64_t near = first; near <= last; ++near) {
                sum += weights[std::abs((near - whole) * stepsPerFrame - steps)] * source[near * channels + channel];
            }
            destination[frame * channels + channel] = sum / one;
        }
    }
}

// Works out the sums of several lags side by side. Each sum still adds its samples in their order, because the rounding
// of floats depends on it.
template <class Number, int FullScale>
int FindBestLag(const Number* samples, const LagSearch& search) {
    constexpr int lagsAtOnce = LagSearch::lagsAtOnce;
    int bestLag = search.shortest;
    Number best = 0;
    // Each group of lags is summed in full, even past the longest, so samples must be readable up
    // to index longest + lagsAtOnce + window - 2.
    for (int first = search.shortest; first <= search.longest; first += lagsAtOnce) {
        Number sums[lagsAtOnce] = {};
        for (int i = 0; i < search.window; ++i) {
            const Number* later = samples + first + i;
#pragma GCC unroll 32
            for (int lag = 0; lag < lagsAtOnce; ++lag) sums[lag] += samples[i] * later[lag] / FullScale;
        }
        for (int lag = first; lag < first + lagsAtOnce && lag <= search.longest; ++lag) {
            // A tie keeps the shorter lag, and without a positive sum the shortest one is the
            // answer.
            if (!(sums[lag - first] > best)) continue;
            best = sums[lag - first];
            bestLag = lag;
        }
    }
    return bestLag;
}

// Other files can use only the kinds named here; a further one needs its own line.
template int FindBestLag<int32_t, 128>(const int32_t*, const LagSearch&);
template int FindBestLag<int32_t, 32768>(const int32_t*, const LagSearch&);
template int FindBestLag<float, 1>(const float*, const LagSearch&);

}  // namespace qz
