/*
 * Checks the DirectSound output by comparing what the simulated sound card plays with ramps whose
 * samples all differ, so that a skipped or repeated frame shows. The fixture rules WASAPI out
 * before the start, which leaves the choice to DirectSound. The tests load a sound, set its
 * position, level, pan or frequency, and hear a chosen number of frames. Positions are read back
 * in bytes, two for each mono frame.
 */
#include "QzDirectSoundOutput.h"

#include "OutputTest.h"
#include "QzSoundHandle.h"

using namespace qz;
using testing::HasSubstr;

namespace {

class DirectSoundOutputTest : public OutputTest {
protected:
    void SetUp() override {
        wasapiSettings.unavailable = true;
        StartOn({.rate = rampRate});
    }
};

TEST_F(DirectSoundOutputTest, EachBufferGetsACopyOfTheSamples) {
    directSoundSoftwareBuffers = true;
    const int original = Load(wave::Ramp(0, 300)), duplicate = DuplicateSoundHandle(original, 2);
    PlaySoundHandle(original, SoundPlayType::Once);
    EXPECT_EQ(Hear(400), Joined({wave::Ramp(0, 300), Samples(100)}));
    EXPECT_EQ(CheckSoundHandlePlaying(original), 0);

    ReleaseHandle(original);
    PlaySoundHandle(duplicate, SoundPlayType::Once);
    EXPECT_EQ(Hear(100), wave::Ramp(0, 100));
    EXPECT_EQ(GetSoundHandleCurrentPosition(duplicate), 200);
    // A second play of the same handle adds a voice from 0 while the first goes on from 100, so
    // the card mixes 101 with 1 and 102 with 2.
    PlaySoundHandle(duplicate, SoundPlayType::Once);
    EXPECT_EQ(Hear(2), (Samples{101 + 1, 102 + 2}));
    ReleaseHandle(duplicate);
    EXPECT_EQ(Hear(10), Samples(10));

    // A buffer that can't be filled makes the load fail, and the log tells which step refused.
    for (const auto& [call, message] : {std::pair{"IDirectSoundBuffer::Lock", "転送に失敗しました_1"},
                                        {"IDirectSoundBuffer::Unlock", "転送に失敗しました_2"}}) {
        win::testing::FailCall(call);
        EXPECT_EQ(Load(wave::Ramp(0, 300)), -1);
        EXPECT_THAT(TakeLog(), HasSubstr(message));
    }
}

TEST_F(DirectSoundOutputTest, LoopsSeeksAndStopsAtTheEndOfAPass) {
    for (const auto& [type, length] : {std::pair{SoundDataType::Decoded, 400}, {SoundDataType::Image, 20000}}) {
        const int sound = Load(wave::Ramp(0, length), {}, type);
        SetSoundHandleTime(10, sound);
        // false keeps the position that was set: 10 ms are 80 frames. The loop then gives the
        // remaining length - 80 frames and 100 of the next pass, length + 20 in all.
        PlaySoundHandle(sound, SoundPlayType::Loop, false);
        EXPECT_TRUE(Hear(length + 20) == Joined({wave::Ramp(80, length), wave::Ramp(0, 100)}));
        EXPECT_EQ(GetSoundHandleCurrentPosition(sound), 200);
        SuspendResumeSounds(true);
        EXPECT_EQ(Hear(100), Samples(100));
        SuspendResumeSounds(false);
        // true lets the pass run out: length - 100 frames are left, then comes silence.
        StopSoundHandle(sound, true);
        EXPECT_TRUE(Hear(length + 200) == Joined({wave::Ramp(100, length), Samples(300)}));
        EXPECT_EQ(CheckSoundHandlePlaying(sound), 0);
    }
}

TEST_F(DirectSoundOutputTest, AStreamJumpsToItsLoopPoint) {
    const int sound = Load(wave::Ramp(0, 9000));
    SetSoundHandleLoopPoint(2500, sound);
    PlaySoundHandle(sound, SoundPlayType::Once);
    // The loop point makes even a sound played once repeat: 9000 frames, then twice the 6500 from
    // 2500 on, make 22000.
    EXPECT_TRUE(Hear(22000) == Joined({wave::Ramp(0, 9000), wave::Ramp(2500, 9000), wave::Ramp(2500, 9000)}));
}

TEST_F(DirectSoundOutputTest, SetsLevelAndPan) {
    // Level and pan count in hundredths of a decibel: 8000 is 20 dB below full, which turns 0.5
    // into 0.05. A pan of 2000 lowers the left by 20 dB more, to 0.005. A level above 10000 adds
    // nothing.
    const struct {
        uint16_t channels;
        int level, pan;
        float left, right;  // of full scale, from samples at half of it
    } cases[] = {
        {1, 10000, 0, 0.5, 0.5}, {2, 8000, 0, 0.05, 0.05}, {2, 10000, 10000, 0, 0.5},    {2, 10000, -2000, 0.5, 0.05},
        {2, 0, 3000, 0, 0},      {2, 12000, 0, 0.5, 0.5},  {5, 8000, 2000, 0.005, 0.05}, {5, 12000, 0, 0.5, 0.5},
    };
    for (const auto& c : cases) {
        const int sound = Load(Samples(100 * c.channels, 16384), {.channels = c.channels});
        PlaySoundHandle(sound, SoundPlayType::Loop);
        SetSoundHandleVolumeLevel(c.level, sound);
        SetSoundHandlePan(c.pan, sound);
        const auto near = [](float value) { return testing::FloatNear(value, 1e-5); };
        EXPECT_THAT(win::testing::HearSoundCard(1)[0], testing::FieldsAre(near(c.left), near(c.right))) << &c - cases;
        ReleaseHandle(sound);
    }
}

TEST_F(DirectSoundOutputTest, PlaysEveryWidthAtAnyFrequency) {
    const std::pair<uint16_t, std::vector<uint8_t>> widths[] = {
        {8, {128, 129, 126}}, {24, {0, 0, 0, 0, 0, 1, 0, 0, 0xFE}}, {32, {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0xFE}}};
    for (const auto& [bits, bytes] : widths) {
        const std::string file = wave::File(bytes, {.bits = bits});
        const int sound = LoadSoundFromMemoryImage(file.data(), file.size());
        SetSoundHandleFrequency(rampRate / 2, sound);
        PlaySoundHandle(sound, SoundPlayType::Once);
        EXPECT_EQ(GetSoundHandleFrequency(sound), rampRate / 2);
        // The samples are 0, 256 and -512 in each width. At half the frequency each takes two
        // frames, the second halfway to its neighbour: (256 - 512) / 2 = -128. The last one is
        // held, then silence follows.
        EXPECT_EQ(Hear(7), (Samples{0, 128, 256, -128, -512, -512, 0})) << bits;
    }

    // The second try for a buffer does without the frequency.
    win::testing::FailCall("IDirectSound::CreateSoundBuffer");
    const int plain = Load(wave::Ramp(0, 10));
    SetSoundHandleFrequency(rampRate / 2, plain);
    PlaySoundHandle(plain, SoundPlayType::Once);
    EXPECT_EQ(Hear(10), wave::Ramp(0, 10));
}

}  // namespace
