#include "QzBeep.h"
#include "QzSoundLoad.h"
#include "QzSoundThread.h"
#include "SoundTest.h"

using namespace qz;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

class SoundMixerTest : public SoundTest {
protected:
    static int Play(const std::string& file, SoundPlayType playType = SoundPlayType::Once) {
        const int sound = Load(file);
        PlaySoundHandle(sound, playType);
        return sound;
    }
};

TEST_F(SoundMixerTest, ReadsEveryKindOfSample) {
    using Bytes = std::vector<uint8_t>;
    const struct {
        wave::Format format;
        Bytes samples;
        Samples heard;
    } cases[] = {
        {{.bits = 8}, {0, 128}, {-32768, -32768, 128, 128}},
        {{.channels = 2, .bits = 8}, {255, 127, 1, 2}, {32767, -129, -32511, -32254}},
        {{.channels = 2}, {1, 0, 0xFE, 0xFF}, {1, -2, 0, 0}},
        {{.channels = 2, .bits = 24}, {9, 1, 0, 9, 0, 0x80}, {1, -32768, 0, 0}},
        {{.bits = 32}, {9, 9, 5, 0, 9, 9, 0, 1}, {5, 5, 256, 256}},
        {{.channels = 3}, {1, 0, 2, 0, 3, 0, 4, 0, 5, 0, 6, 0}, {1, 2, 4, 5}},
    };
    for (const auto& c : cases) {
        const int sound = Play(wave::File(c.samples, c.format));
        EXPECT_EQ(HandOutput::Pull(2), c.heard) << c.format.channels << " x " << c.format.bits;
        EXPECT_EQ(CheckSoundHandlePlaying(sound), 0);
    }
}

TEST_F(SoundMixerTest, WritesEveryKindOfDevice) {
    const std::pair<OutputFormat, std::string> cases[] = {
        {{8000, 1, 16, 16}, wave::Bytes<int16_t>({-4096})},
        {{8000, 4, 16, 16}, wave::Bytes<int16_t>({8193, -16384, 0, 0})},
        {{8000, 2, 24, 24}, wave::Bytes<uint8_t>({0, 0x01, 0x20, 0, 0, 0xC0})},
        {{8000, 2, 32, 24}, wave::Bytes<uint32_t>({0x200100, 0xFFC00000})},
        {{8000, 2, 32, 18}, wave::Bytes<int32_t>({8193 * 4, -16384 * 4})},
        {{8000, 2, 32, 32}, wave::Bytes<uint32_t>({0x20010000, 0xC0000000})},
        {{8000, 2, 32, 32, true}, wave::Bytes<float>({8193 / 32768.0f, -0.5f})},
        {{8000, 1, 32, 32, true}, wave::Bytes<float>({-8191 / 65536.0f})},
    };
    for (const auto& [device, bytes] : cases) {
        HandOutput::Start(device);
        Play(wave::File({8193, -16384}, {.channels = 2}));
        EXPECT_THAT(HandOutput::Pull<char>(1), ElementsAreArray(bytes)) << device.channels << " x " << device.validBits;
    }
}

TEST_F(SoundMixerTest, ResamplesAcrossTheSeamAndIntoSilence) {
    const int sound = Play(wave::File({100, 200, 400}, {.rate = 4000}), SoundPlayType::Loop);
    EXPECT_TRUE(Hears({100, 150, 200, 300, 400, 250, 100}));
    StopSoundHandle(sound, true);
    EXPECT_TRUE(Hears({150, 200, 300, 400, 200, 0, 0}));
    EXPECT_EQ(GetSoundHandleCurrentPosition(sound), 6);

    SetSoundHandleFrequency(16000, sound);
    PlaySoundHandle(sound, SoundPlayType::Loop);
    EXPECT_TRUE(Hears({100, 400, 200, 100}));
    SetSoundHandleFrequency(INT32_MAX, sound);
    EXPECT_THAT(HandOutput::Hear(8000), testing::Each(testing::AllOf(testing::Ge(100), testing::Le(400))));
    SetSoundHandleFrequency(-1, sound);
    EXPECT_EQ(GetSoundHandleFrequency(sound), 4000);
}

TEST_F(SoundMixerTest, FollowsVolumeAndPan) {
    const int sound = Play(wave::File({10000}), SoundPlayType::Loop);
    const struct {
        int volume, pan, level;
        int16_t left, right;
    } cases[] = {
        {255, 0, 0, 10000, 10000},   {128, 0, -1496, 1786, 1786},
        {300, 0, 352, 14996, 14996}, {1, 0, -10000, 0, 0},
        {-5, 0, -10000, 0, 0},       {255, 600, 0, 5011, 10000},
        {255, -99999, 0, 10000, 0},  {INT32_MAX, 0, 34626, 32767, 32767},
    };
    for (const auto& c : cases) {
        SetSoundHandleVolume(c.volume, sound);
        SetSoundHandlePan(c.pan, sound);
        EXPECT_EQ(GetSoundHandleChannelVolumeLevel(7, sound), c.level + 10000);
        EXPECT_THAT(HandOutput::Pull(1), ElementsAre(c.left, c.right)) << c.volume << ", " << c.pan;
    }
    SetVolumeCurveMode(1);
    SetSoundHandleVolume(128, sound);
    EXPECT_EQ(GetSoundHandleChannelVolumeLevel(0, sound), 10000 - 299);
    SetSoundHandleVolumeLevel(INT32_MIN, sound);
    EXPECT_EQ(GetSoundHandleChannelVolumeLevel(0, sound), 0);
    EXPECT_EQ(GetSoundHandleChannelVolumeLevel(8, sound), -1);
}

TEST_F(SoundMixerTest, TurnsAPeakDownAndComesBackInHalfASecond) {
    Play(wave::File({16000}), SoundPlayType::Loop);
    Play(wave::File({32767}));
    Play(wave::File({16767}));
    const Samples heard = HandOutput::Hear(4002);
    EXPECT_EQ(heard[0], 32767);
    EXPECT_EQ(heard[1], 8002);
    EXPECT_EQ(heard[2000], 12000);
    EXPECT_EQ(heard[3999], 15998);
    EXPECT_EQ(heard[4000], 16000);
}

TEST_F(SoundMixerTest, ASoundBeginsWhereTheClockOfItsDeviceStands) {
    SetupMixAccumulator(HandOutput::device, 160, 100);
    EXPECT_TRUE(Hears(Samples(50)));
    for (const int late : {30, 0, -10, 500}) {
        HandOutput::clock = OutputClock{.position = 2500, .frequency = 400000};  // the 50th frame
        HandOutput::clock->position += late * 50;
        Play(wave::File({7}));
        Samples expected(std::clamp(late, 0, 100));
        expected.push_back(7);
        EXPECT_TRUE(Hears(expected)) << late;
        SetupMixAccumulator(HandOutput::device, 160, 100);
        EXPECT_TRUE(Hears(Samples(50)));
    }
    HandOutput::clock.reset();
}

TEST_F(SoundMixerTest, TracksThatAreStartedShortlyAfterEachOtherBeginTogether) {
    HandOutput::clock.emplace();
    EXPECT_TRUE(Hears(Samples(50)));
    Play(wave::File(Samples(300, 3)), SoundPlayType::Loop);
    EXPECT_TRUE(Hears(Samples(40)));
    Play(wave::File(Samples(300, 5)), SoundPlayType::Loop);
    Samples expected(70);
    expected.resize(200, 8);
    EXPECT_TRUE(Hears(expected));
    HandOutput::clock.reset();
}

TEST_F(SoundMixerTest, PlacesA3DSoundInTheRoom) {
    const std::string file = wave::File({10000});
    const int sound =
        LoadSoundImageWithParams({.is3D = true}, {reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    const struct {
        SoundVector position;
        int left, right;
    } cases[] = {{{0, 0, 0}, 10000, 10000}, {{0, 0, 7}, 5000, 5000}, {{0, 0, -7}, 3750, 3750}, {{0, 15, 0}, 0, 0}};
    for (const auto& c : cases) {
        FindSound(sound)->settings.emitter.position = c.position;
        PlaySoundHandle(sound, SoundPlayType::Once);
        const Samples heard = HandOutput::Pull(1);
        EXPECT_NEAR(heard[0], c.left, 6);
        EXPECT_NEAR(heard[1], c.right, 6);
    }
    FindSound(sound)->nextPlay = SoundSettings{.emitter = {.position = {-7, 0, 0}}};
    PlaySoundHandle(sound, SoundPlayType::Once);
    const Samples fromTheLeft = HandOutput::Pull(1);
    EXPECT_NEAR(fromTheLeft[0], 4792, 6);
    EXPECT_LT(fromTheLeft[1], fromTheLeft[0] / 4);
    PlaySoundHandle(sound, SoundPlayType::Loop);
    EXPECT_THAT(HandOutput::Pull(1), ElementsAre(0, 0));

    SoundBuffer& buffer = *GetCurrentSoundBuffer(*FindSound(sound));
    SetSoundBuffer3DRadius(buffer, 30);
    EXPECT_NEAR(HandOutput::Pull(1)[0], 4792, 6) << "a sound that plays follows at once";
    EXPECT_EQ(SetSoundBuffer3DVelocity(buffer, {1, 0, 0}), 0);
    EXPECT_EQ(SetSoundBuffer3DPosition(FindSound(Load(file))->buffers[0], {1, 0, 0}), -1);
}

TEST_F(SoundMixerTest, ADuplicateBufferKeepsTheSamplesAndSettingsOfItsSource) {
    auto source = CreateSoundBuffer({.channels = 1, .rate = 8000, .bits = 16}, AllocWaveDataBlock(8), false);
    const int16_t samples[] = {400, 100, 200, 300};
    const std::span bytes(reinterpret_cast<const uint8_t*>(samples), sizeof samples);
    EXPECT_EQ(WriteSoundBuffer(*source, 6, bytes), 0);
    EXPECT_FALSE(LockSoundBuffer(*source, 0, 10));
    EXPECT_EQ(SetSoundBufferVolume(*source, 8, 0), -1);
    SetSoundBufferPan(*source, -20000);
    SetSoundBufferFrequency(*source, 4000);

    auto duplicate = DuplicateSoundBuffer(*source);
    source.reset();
    EXPECT_EQ(GetSoundBufferPan(*duplicate), -10000);
    EXPECT_EQ(SetSoundBufferPosition(*duplicate, 8), -1);
    EXPECT_EQ(SetSoundBufferPosition(*duplicate, 6), 0);
    PlaySoundBuffer(*duplicate, true);
    EXPECT_THAT(HandOutput::Pull(3), ElementsAre(400, 0, 250, 0, 100, 0));
}

TEST_F(SoundMixerTest, AToneBufferRepeatsItsToneUntilItsStopIsDue) {
    HandOutput::Start({.rate = 44100});
    ASSERT_EQ(GetBeepBuffers().size(), 3u);
    EXPECT_TRUE(Hears(Stretches({}, 1000)));

    BeepBuffer& beep = GetBeepBuffers()[1];
    beep.tone = wave::Ramp(0, 101);
    RefillBeepBuffer(beep);
    PlaySoundBuffer(beep.buffer, true);
    EXPECT_EQ(GetSoundThreadRest(), 10);
    EXPECT_TRUE(Hears(Stretches(std::vector<std::pair<int, int>>(300, {0, 101}))));

    // It has kept its rate, so the device's clock tells where it is heard.
    HandOutput::clock = OutputClock{.position = 1000 + 22050 + 7, .frequency = 44100};
    EXPECT_EQ(GetSoundBufferPosition(beep.buffer), 14);
    HandOutput::clock.reset();

    beep.stopSince = GetMillisecondCount();
    EXPECT_TRUE(Hears(Stretches({{0, 101}})));
    SleepLibThread(16);
    RunSoundThreadSteps();
    EXPECT_TRUE(Hears(Stretches({}, 100)));
}

}  // namespace
