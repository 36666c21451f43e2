// What every output must do, on those that only a setting chooses.
#include "OutputTest.h"
#include "QzHandle.h"

using namespace qz;

namespace {

// One output under test. choose writes the settings that make the library pick it and must run
// before the start; logLine is the text in the start's log that proves the choice.
struct Output {
    const char* name;
    const char* logLine;
    void (*choose)(int rate);
};

// GoogleTest calls it to print the parameter, so a failure shows the name instead of raw bytes.
void PrintTo(const Output& output, std::ostream* out) { *out << output.name; }

// WASAPI comes before XAudio2 in the search, so it is ruled out first.
void ChooseXAudio2(int rate) {
    wasapiSettings.unavailable = true;
    xaudio2Settings = {.use = true, .rate = rate};
}

const Output outputs[] = {
    {"waveOut", "waveOut の初期化は正常", [](int rate) { waveOutSettings = {.use = true, .rate = rate}; }},
    {"ASIO", "ASIO の初期化に成功",
     [](int rate) {
         InstallAsioDriver();
         asioSettings = {.use = true, .rate = rate};
     }},
    {"XAudio28", "成功 Ver2.8", ChooseXAudio2},
    {"XAudio27", "成功 Ver2.7",
     [](int rate) {
         // Without the 2.8 library the start falls back to 2.7.
         win::testing::HideModule("XAudio2_8.dll");
         ChooseXAudio2(rate);
     }},
    {"DirectMusic", "Output port", [](int) { midiMode = MidiMode::DirectMusic; }},
};

class OtherOutputs : public OutputTest, public testing::WithParamInterface<Output> {
protected:
    static constexpr int latency = 800;  // frames; no output has more

    void Start() {
        GetParam().choose(rampRate);
        StartOn({.rate = rampRate});
        ASSERT_TRUE(HasInOrder(TakeLog(), {GetParam().logLine}));
    }
};

INSTANTIATE_TEST_SUITE_P(Each, OtherOutputs, testing::ValuesIn(outputs));

TEST_P(OtherOutputs, PlayMonoAndStereoToTheLastSample) {
    Start();
    for (const int length : {0, 1, 80, 1001}) {
        for (const uint16_t channels : {1, 2}) {
            Samples samples;
            for (const int16_t sample : wave::Ramp(0, length)) {
                samples.push_back(sample);
                if (channels == 2) samples.push_back(-sample);
            }
            const int sound = Load(samples, {.channels = channels});
            // A loop of no samples has nothing to repeat and must end by itself.
            PlaySoundHandle(sound, length == 0 ? SoundPlayType::Loop : SoundPlayType::Once);
            Samples heard;
            for (const auto& [left, right] : win::testing::HearSoundCard(length + latency)) {
                // A ramp begins with 1 and holds no 0, so dropping zeros removes just the silence
                // around the sound.
                if (left != 0) heard.push_back(std::lround(left * 32768));
                ASSERT_EQ(right, channels == 2 ? -left : left);
            }
            EXPECT_EQ(heard, wave::Ramp(0, length));
            EXPECT_EQ(CheckSoundHandlePlaying(sound), 0) << length;
        }
    }
}

TEST_P(OtherOutputs, LoopFromASeekRestWithTheWindowAndEndWithThePass) {
    Start();
    constexpr int length = 20000;
    for (const SoundDataType type : {SoundDataType::Decoded, SoundDataType::Image}) {
        const int sound = Load(wave::Ramp(0, length), {}, type);
        // 2375 ms are 19000 frames at 8000 a second, so 1000 remain before the loop wraps.
        SetSoundHandleTime(2375, sound);
        PlaySoundHandle(sound, SoundPlayType::Loop, false);
        const Samples before = Hear(2000);
        SuspendResumeSounds(true);
        const Samples onItsWay = Hear(latency);
        EXPECT_EQ(Hear(100), Samples(100));
        EXPECT_EQ(CheckSoundHandlePlaying(sound), 1);
        // Frames already handed over still come out after the pause, at most latency of them. The
        // last value heard is the number of frames played in this pass, and each has 2 bytes.
        EXPECT_EQ(GetSoundHandleCurrentPosition(sound), 2 * WithoutSilence(Joined({before, onItsWay})).back());

        SuspendResumeSounds(false);
        StopSoundHandle(sound, true);
        EXPECT_TRUE(WithoutSilence(Joined({before, onItsWay, Hear(length + latency)})) ==
                    Joined({wave::Ramp(19000, length), wave::Ramp(0, length)}));
        EXPECT_EQ(CheckSoundHandlePlaying(sound), 0);
        // false goes on from the current position, which the finished pass has put back to the
        // start.
        PlaySoundHandle(sound, SoundPlayType::Once, false);
        EXPECT_TRUE(WithoutSilence(Hear(length + latency)) == wave::Ramp(0, length)) << "it goes on from its start";
    }
}

TEST_P(OtherOutputs, FollowVolumePanAndFrequency) {
    Start();
    const struct {
        uint16_t channels;
        int level, pan;
        float left, right;  // of full scale, from samples at half of it
    } cases[] = {{1, 8000, 0, 0.05, 0.05},
                 {1, 10000, 10000, 0, 0.5},
                 {2, 10000, -2000, 0.5, 0.05},
                 {2, 0, 0, 0, 0},
                 {12, 8000, 0, 0.05, 0.05}};
    for (const auto& c : cases) {
        const int sound = Load(Samples(100 * c.channels, 16384), {.channels = c.channels});
        PlaySoundHandle(sound, SoundPlayType::Loop);
        SetSoundHandleVolumeLevel(c.level, sound);
        SetSoundHandlePan(c.pan, sound);
        const auto near = [](float value) { return testing::FloatNear(value, 1e-4); };
        // A change reaches the card only after the output's delay, so the last of latency frames
        // is checked.
        EXPECT_THAT(win::testing::HearSoundCard(latency).back(), testing::FieldsAre(near(c.left), near(c.right)))
            << &c - cases;
        ReleaseHandle(sound);
    }
    // Lets the frames of the last released sound run out before the next part listens.
    Hear(latency);

    const int sound = DuplicateSoundHandle(Load(wave::Ramp(0, 600)));
    SetSoundHandleFrequency(2 * rampRate, sound);
    PlaySoundHandle(sound, SoundPlayType::Once);
    EXPECT_EQ(GetSoundHandleFrequency(sound), 2 * rampRate);
    Samples everyOther = wave::Ramp(0, 600);
    // Twice the frequency takes every other frame, beginning with the first: the values 1, 3, 5
    // and so on up to 599, 300 in all.
    std::erase_if(everyOther, [](int sample) { return sample % 2 == 0; });
    EXPECT_EQ(WithoutSilence(Hear(300 + latency)), everyOther);
}

TEST_P(OtherOutputs, SendAToneToTheSoundCard) {
    GetParam().choose(44100);
    ExpectToneInFile({GetParam().logLine});
}

TEST_P(OtherOutputs, LetSoundsGoAsTheyEndAndEndWhileTheyPlay) {
    win::testing::SetProcessorCount(4);
    Start();
    const int original = Load(wave::Ramp(0, 24)), music = Load(wave::Ramp(0, 9000), {}, SoundDataType::Image);
    PlaySoundHandle(music, SoundPlayType::Loop);
    const std::jthread card([](std::stop_token token) {
        // The card plays 40 frames at a time on its own thread, so sounds of 24 frames end while
        // the test starts and releases others. The jthread asks the loop to stop and waits for it
        // when the test ends.
        for (; !token.stop_requested(); std::this_thread::sleep_for(std::chrono::microseconds(200))) {
            win::testing::HearSoundCard(40);
        }
    });

    std::vector<int> playing;
    for (int deleted = 0; deleted < 500;) {
        while (playing.size() < 20) {
            playing.push_back(DuplicateSoundHandle(original));
            ASSERT_EQ(PlaySoundHandle(playing.back(), SoundPlayType::Once), 0);
        }
        // The condition also releases: && reaches ReleaseHandle only for a sound that has ended,
        // and only a successful release takes it off the list and counts.
        deleted += std::erase_if(
            playing, [](int sound) { return CheckSoundHandlePlaying(sound) == 0 && ReleaseHandle(sound) == 0; });
    }
    EXPECT_TRUE(hearing::Eventually([&] { return GetSoundHandleCurrentTime(music) > 500; }));
    // The music still loops and the card still runs when the system shuts down.
    EXPECT_EQ(ShutdownSoundSystem(), 0);
    EXPECT_EQ(hearing::Peak(win::testing::HearSoundCard(100)), 0);
}

}  // namespace
