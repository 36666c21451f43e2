#include "OutputTest.h"
#include "QzReverbPresets.h"
#include "QzSoundLoad.h"

using namespace qz;
using namespace hearing;

namespace {

class XAudio2OutputTest : public OutputTest {
protected:
    void SetUp() override {
        wasapiSettings.unavailable = true;
        xaudio2Settings = {.use = true, .rate = cardRate};
        StartOn({.rate = cardRate});
    }

    static int Load3D(const Samples& samples, const SoundEmitter& emitter, uint16_t channels = 1) {
        const std::string file = wave::File(samples, {.channels = channels, .rate = 44100});
        const int sound =
            LoadSoundImageWithParams({.is3D = true}, {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
        FindSound(sound)->settings.emitter = emitter;
        return sound;
    }

    static Frames HearFor(int milliseconds) { return win::testing::HearSoundCard(cardRate / 1000 * milliseconds); }
};

TEST_F(XAudio2OutputTest, ASoundIsHeardFromItsPlace) {
    const struct {
        SoundEmitter emitter;
        float left, right;  // of full scale, from samples at half of it
        uint16_t channels = 1;
    } cases[] = {
        {{.position = {0, 0, 0}}, 0.3536, 0.3536},  {{.position = {0, 0, 7}}, 0.1768, 0.1768},
        {{.position = {0, 0, -7}}, 0.1326, 0.1326},  // outside the cone
        {{.position = {-7, 0, 0}}, 0.2396, 0},       // a sixth of the way out of it
        {{.position = {7, 0, 0}}, 0, 0.2396, 32},   {{.position = {0, 0, 7}, .radius = 28}, 0.2652, 0.2652},
        {{.position = {0, 0, 14}}, 0, 0},
    };
    for (const auto& c : cases) {
        const int sound = DuplicateSoundHandle(Load3D(Samples(100 * c.channels, 16384), {}, c.channels));
        FindSound(sound)->settings.emitter = c.emitter;
        PlaySoundHandle(sound, SoundPlayType::Loop);
        const auto near = [](float value) { return testing::FloatNear(value, 1e-4); };
        // The first echo comes later than this.
        EXPECT_THAT(HearFor(20).back(), testing::FieldsAre(near(c.left), near(c.right))) << &c - cases;
        DeleteAllSoundHandles();
    }

    PlaySoundHandle(Load3D(Tone(300), {.position = {0, 0, 20}}), SoundPlayType::Once);
    EXPECT_EQ(Peak(HearFor(300)), 0) << "nor is its reverb heard from afar";
}

TEST_F(XAudio2OutputTest, WhatComesNearerIsHigherThanItsFrequency) {
    constexpr float twoSemitones = 37.5;  // 343.5 / (343.5 - 37.5) = 1.1225
    const struct {
        float speed;
        int frequency, key;
    } cases[] = {{0, -1, 69}, {twoSemitones, -1, 71}, {twoSemitones, 22050, 59}, {-42, -1, 67}, {1000, -1, 81}};
    for (const auto& c : cases) {
        const int sound = Load3D(Tone(1000), {.position = {0, 0, 3}});
        PlaySoundHandle(sound, SoundPlayType::Once);
        SetSoundBuffer3DVelocity(FindSound(sound)->buffers[0], {0, 0, -c.speed});
        SetSoundHandleFrequency(c.frequency, sound);
        EXPECT_EQ(StrongestKey(HearFor(200)), c.key);
        ReleaseHandle(sound);
    }
}

TEST_F(XAudio2OutputTest, TheReverbRingsOnForThreeSecondsUnlessTheSoundIsStopped) {
    const int sound = Load3D(Tone(100), {.position = {0, 0, 3}});
    PlaySoundHandle(sound, SoundPlayType::Once);
    HearFor(150);
    ASSERT_EQ(CheckSoundHandlePlaying(sound), 0);
    const auto hearAt = [](int milliseconds) {
        win::testing::SetClock(milliseconds);
        RunSoundThreadSteps();
        return Peak(HearFor(500));
    };
    const float first = hearAt(10'000), later = hearAt(12'990);
    EXPECT_GT(first, 0.005);
    EXPECT_NEAR(20 * std::log10(later / first), -20, 6) << "the forest loses 60 dB in 1.49 s";
    EXPECT_EQ(hearAt(13'010), 0);

    PlaySoundHandle(sound, SoundPlayType::Loop);
    HearFor(150);
    StopSoundHandle(sound);
    EXPECT_EQ(Peak(HearFor(100)), 0);
}

TEST_F(XAudio2OutputTest, ConvertsThePresets) {
    const auto preset = [](int index) {
        win::XAUDIO2FX_REVERB_PARAMETERS p;
        EXPECT_EQ(GetReverbPreset(&p, index), 0);
        return std::vector<float>{1.0f * p.ReflectionsDelay,
                                  1.0f * p.ReverbDelay,
                                  1.0f * p.LateDiffusion,
                                  1.0f * p.LowEQGain,
                                  1.0f * p.HighEQGain,
                                  p.RoomFilterMain,
                                  p.RoomFilterHF,
                                  p.ReflectionsGain,
                                  p.ReverbGain,
                                  p.DecayTime,
                                  p.Density};
    };
    const auto is = [](std::vector<float> numbers) { return testing::Pointwise(testing::FloatNear(1e-4), numbers); };
    EXPECT_THAT(preset(0), is({162, 84, 11, 8, 7, -10, -33, -25.6, -6.13, 1.49, 100}));
    EXPECT_THAT(preset(10), is({15, 22, 15, 8, 8, -10, 0, -6.02, -3.02, 3.783, 100}));
    EXPECT_THAT(preset(18), is({299, 84, 4, 8, 6, -10, -25, -27.8, -20.14, 1.49, 100}));
    EXPECT_EQ(GetReverbPreset(nullptr, 29), 0);
    EXPECT_EQ(GetReverbPreset(nullptr, 30), -1);
    EXPECT_EQ(GetReverbPreset(nullptr, -1), -1);
    ShutdownSoundSystem();
    EXPECT_EQ(GetReverbPreset(nullptr, 0), -1);
}

TEST_F(XAudio2OutputTest, PlaysMonoOfEveryWidthOnBothSides) {
    for (const uint16_t bits : {8, 24, 32}) {
        std::vector<uint8_t> sample(bits / 8);
        sample.back() = bits == 8 ? 192 : 64;
        const std::string file = wave::File(sample, {.rate = cardRate, .bits = bits});
        PlaySoundHandle(LoadSoundFromMemoryImage(file.data(), file.size()), SoundPlayType::Once);
        EXPECT_THAT(HearFor(10).front(), testing::FieldsAre(0.5, 0.5)) << bits;
    }
}

TEST_F(XAudio2OutputTest, AVoiceThatFailsLeavesNothing) {
    const int sound = Load3D(Tone(10), {});
    const int blocks = GetLibMemoryBlockCount();
    for (const char* call : {"CreateAudioReverb", "IXAudio2::CreateSubmixVoice", "IXAudio2Voice::SetEffectParameters",
                             "IXAudio2::CreateSourceVoice"}) {
        win::testing::FailCall(call);
        EXPECT_EQ(DuplicateSoundHandle(sound), -1) << call;
    }
    EXPECT_EQ(GetLibMemoryBlockCount(), blocks);
    win::testing::FailCall("IXAudio2SourceVoice::Start");
    EXPECT_EQ(PlaySoundHandle(sound, SoundPlayType::Once), -1);
    EXPECT_EQ(CheckSoundHandlePlaying(sound), 0);

    ShutdownSoundSystem();
    win::testing::HideModule("XAudio2_8.dll");
    ASSERT_EQ(InitializeSoundSystem(), 0);
    PlaySoundHandle(Load3D(Tone(10), {}), SoundPlayType::Once);
    HearFor(20);
    EXPECT_GT(Peak(HearFor(100)), 0.01) << "before 2.8 the reverb is a class";
}

}  // namespace
