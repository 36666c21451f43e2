#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "QzSoftSamples.h"
#include "Tones.h"

using namespace qz;

namespace {

constexpr int untouched = 77;

template <class Sample>
constexpr Sample silence = sizeof(Sample) == 1 ? 128 : 0;

template <class Sample>
std::vector<Sample> Stretch(const std::vector<Sample>& samples, int64_t length, int rate = 44100, int channels = 1) {
    const SoftFormat format{{channels, rate, sizeof(Sample) * 8}, std::is_floating_point_v<Sample>};
    SoftSamples source = *AllocSoftSamples(format, samples.size() / channels),
                result = *AllocSoftSamples(format, length);
    std::ranges::copy(samples, source.As<Sample>().begin());
    std::ranges::fill(result.As<Sample>(), untouched);
    EXPECT_EQ(TimeStretch(source, result), 0);
    return {result.As<Sample>().begin(), result.As<Sample>().end()};
}

template <class Sample>
class TimeStretchOf : public testing::Test {
protected:
    using Samples = std::vector<Sample>;

    // `share` is of 128.
    static Sample Level(int share) {
        if (std::is_floating_point_v<Sample>) return static_cast<Sample>(share / 128.0);
        return static_cast<Sample>(sizeof(Sample) == 1 ? 128 + share : 256 * share);
    }

    // Silence with loud samples at these places. The first two that are a lag apart decide the first lag.
    static Samples Clicks(size_t length, std::initializer_list<int> places) {
        Samples samples(length, silence<Sample>);
        for (const int place : places) samples[place] = Level(120);
        return samples;
    }

    // Where the samples aren't silent.
    static std::vector<int> PlacesIn(const Samples& samples, size_t channel = 0, size_t channels = 1) {
        std::vector<int> places;
        for (size_t i = channel; i < samples.size(); i += channels) {
            if (samples[i] != silence<Sample>) places.push_back(i / channels);
        }
        return places;
    }
};

using SampleTypes = testing::Types<uint8_t, int16_t, float>;
TYPED_TEST_SUITE(TimeStretchOf, SampleTypes);

TYPED_TEST(TimeStretchOf, EachStepDropsOrRepeatsTheBestLag) {
    const struct {
        const char* name;
        int from, to;
        std::initializer_list<int> clicks;
        std::vector<int> heard;
    } cases[] = {
        // With a lag of 300 the first step takes 1500 samples and gives 1200, or takes 1191 and gives 1491.
        {"shorter", 5000, 4000, {0, 300, 1499, 1510}, {0, 1199, 1210}},
        {"longer", 4000, 5000, {0, 300, 1190, 1201}, {0, 300, 600, 1490, 1501, 1721}},
        {"half", 4000, 2000, {0, 300, 610}, {0, 310}},
        {"the shorter of two lags", 5000, 4000, {0, 500, 800, 1400}, {0, 300, 900}},
        {"the longest lag", 5000, 4000, {0, 882, 2000}, {0, 1118}},
        {"beyond the longest, and so the shortest", 5000, 4000, {0, 883}, {0, 663}},
        {"the last sample of the window", 5000, 4000, {440, 940}, {440}},
        {"beyond the window", 5000, 4000, {441, 941}, {221, 721}},
        {"almost as long", 4001, 4000, {0, 300, 3999}, {0, 300, 3999}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(this->PlacesIn(Stretch(this->Clicks(c.from, c.clicks), c.to)), c.heard) << c.name;
    }
}

TYPED_TEST(TimeStretchOf, FadesAcrossTheSeamAndEndsInSilence) {
    // At this rate the lags are 4 to 16, and a level that is the same everywhere takes the shortest.
    const auto level = [](int share) { return TestFixture::Level(share); };
    typename TestFixture::Samples expected(40, level(0));
    std::fill_n(expected.begin(), 4, level(64));
    std::ranges::copy(std::vector{level(0), level(16), level(32), level(48)}, expected.begin() + 4);
    EXPECT_EQ(Stretch(typename TestFixture::Samples(4, level(64)), 40, 800), expected);
}

TYPED_TEST(TimeStretchOf, EachChannelHasItsOwnLags) {
    const auto left = this->Clicks(5000, {0, 300, 1400}), right = this->Clicks(5000, {0, 400, 1400});
    typename TestFixture::Samples both;
    for (size_t i = 0; i < left.size(); ++i) both.insert(both.end(), {left[i], right[i]});
    const auto stretched = Stretch(both, 4000, 44100, 2);
    EXPECT_EQ(this->PlacesIn(stretched, 0, 2), (std::vector{0, 1100}));
    EXPECT_EQ(this->PlacesIn(stretched, 1, 2), (std::vector{0, 1000}));
}

TYPED_TEST(TimeStretchOf, WritesEverySampleAtAnyLengthAndRate) {
    std::mt19937 random(5);
    for (const int rate : {100, 199, 2000}) {
        for (const int from : {0, 1, 2, 79, 80, 81, 1200}) {
            for (const int to : {0, 1, 3, 78, 500, 1201}) {
                typename TestFixture::Samples noise(from);
                for (auto& sample : noise) sample = this->Level(-static_cast<int>(random() % 40));
                if (from == to) continue;
                EXPECT_THAT(Stretch(noise, to, rate), testing::Each(testing::Ne(untouched))) << from << " to " << to;
            }
        }
    }
}

TEST(TimeStretch, KeepsThePitchAndTheLevelOfATone) {
    constexpr int rate = 44100, length = rate / 2;
    const std::vector<float> tone = tones::Make(440, rate, length);
    for (const double factor : {0.5, 0.8, 1.25, 2.0}) {
        const std::vector<float> stretched = Stretch(tone, length * factor);
        const auto steady = std::span(stretched).first(stretched.size() - 3000);  // the end fades into silence
        EXPECT_NEAR(tones::FrequencyOf(steady, rate), 440, 1) << factor;
        EXPECT_NEAR(tones::DecibelsOf(steady), 0, 0.1) << factor;
        const auto isStep = [&](float a, float b) { return std::abs(a - b) > 1.01 * tone[1]; };
        EXPECT_EQ(std::ranges::adjacent_find(steady, isStep), steady.end()) << factor;
    }
}

TEST(TimeStretch, ALagWhoseMatchIsNotANumberIsNeverChosen) {
    std::vector<float> samples(5000);
    samples[0] = samples[300] = samples[1400] = 1;
    samples[1000] = std::nanf("");  // within reach of the lags from 560 on
    EXPECT_EQ(Stretch(samples, 4000)[1100], 1);
}

}  // namespace
