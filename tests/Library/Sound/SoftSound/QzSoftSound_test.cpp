/*
 * Makes, converts, stretches and resamples soft sounds, and loads sounds with a changed pitch or
 * length. Conversions are compared value by value, while tones are judged by the frequency heard
 * at the output. Calls that must fail are checked for their result, for the log and for memory
 * blocks left behind. With asynchronous loading a failure first yields a handle and shows only
 * when that is used.
 */
#include "QzSoftSound.h"

#include "QzSoundLoad.h"
#include "SoundTest.h"
#include "Tones.h"

using namespace qz;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class SoftSoundTest : public SoundTest {
protected:
    static constexpr int rate = 8000;

    template <class Sample>
    static int Make(const std::vector<Sample>& samples, int bits = sizeof(Sample) * 8) {
        // The length is worked out from the bytes, so packed 24-bit samples can be given as
        // uint8_t: 12 bytes at 24 bits make 4 samples.
        const int sound =
            MakeSoftSound(1, bits, rate, samples.size() * sizeof(Sample) * 8 / bits, std::is_floating_point_v<Sample>);
        std::ranges::copy(samples, SamplesOf<Sample>(sound).begin());
        return sound;
    }

    template <class Sample>
    static std::span<Sample> SamplesOf(int sound) {
        return FindSoftSamples(sound)->As<Sample>();
    }

    // Borrows the bytes, so the string must outlive the use of the span.
    static std::span<const uint8_t> Image(const std::string& file) {
        return {reinterpret_cast<const uint8_t*>(file.data()), file.size()};
    }

    // A second of 220 Hz.
    static std::string ToneFile(uint16_t bits = 16) {
        std::vector<uint8_t> bytes;
        for (const float sample : tones::Make(220, rate, rate)) {
            const auto wide = static_cast<int32_t>(sample * 0x1p31);
            // Writes the top bits of the 32-bit value, lowest byte first. For 24 bits the shifts
            // are 8, 16 and 24, which makes three bytes.
            for (int shift = 32 - bits; shift < 32; shift += 8) bytes.push_back(wide >> shift);
        }
        return wave::File(bytes, {.bits = bits});
    }

    // By how many cents the sound is off, as it is heard.
    static double CentsOff(int sound, double frequency) {
        PlaySoundHandle(sound, SoundPlayType::Once);
        // Listens to three quarters of the sound, to stay clear of its end, and leaves out the
        // first 100 samples when measuring. An octave is 1200 cents.
        const Samples heard = HandOutput::Hear(GetSoundHandleTotalSamples(sound) * 3 / 4);
        StopSoundHandle(sound);
        return 1200 * std::log2(tones::FrequencyOf(std::span(heard).subspan(100), rate) / frequency);
    }
};

TEST_F(SoftSoundTest, ConvertsBetweenIntegersAndFloats) {
    // Eight-bit samples are centred on 127: 255 gives (255 - 127) / 128 = 1, and 0 gives -127 /
    // 128.
    const int floats = Make<float>({0, 0, 0, 0}), bytes = Make<uint8_t>({127, 255, 0, 191});
    const int words = Make<int16_t>({-32768, 16384, 1, 0}), copy = Make<int16_t>({0, 0, 0, 0});
    // Each 24-bit sample has 9 in its lowest byte. The results are the same as for the 16-bit
    // words, so that byte doesn't count.
    const int wide = Make<uint8_t>({9, 0, 0x80, 9, 0, 0x40, 9, 1, 0, 9, 0, 0}, 24);
    EXPECT_EQ(ConvertSoftSoundIntToFloat(bytes, floats), 0);
    EXPECT_THAT(SamplesOf<float>(floats), ElementsAre(0, 1, -127 / 128.0, 0.5));
    for (const int source : {words, wide}) {
        EXPECT_EQ(ConvertSoftSoundIntToFloat(source, floats), 0);
        EXPECT_THAT(SamplesOf<float>(floats), ElementsAre(-1, 0.5, 0x1p-15, 0));
    }

    // Values out of range are clamped and NaN becomes silence, which is 127 in eight bits. The
    // full scale of 1 becomes 32767, as 32768 doesn't fit. In 24 bits the lowest byte is written
    // as 0.
    const int loud = Make<float>({1, -1, -1e30f, std::nanf("")});
    for (const int destination : {bytes, words, wide}) EXPECT_EQ(ConvertSoftSoundFloatToInt(loud, destination), 0);
    EXPECT_EQ(CopySoftSoundData(words, copy), 0);
    EXPECT_THAT(SamplesOf<uint8_t>(bytes), ElementsAre(255, 0, 0, 127));
    EXPECT_THAT(SamplesOf<int16_t>(copy), ElementsAre(32767, -32768, -32768, 0));
    EXPECT_THAT(SamplesOf<uint8_t>(wide).first(6), ElementsAre(0, 0xFF, 0x7F, 0, 0, 0x80));
}

TEST_F(SoftSoundTest, RefusesWhatDoesNotGoTogether) {
    const int sound = Make(wave::Ramp(0, 100));
    const int player = MakeSoftSoundWithParams({.formatSource = sound, .isPlayer = true});
    ASSERT_GE(player, 0);
    // Each partner fails for the three operations in both directions: for its length, channels,
    // bits, rate or sample type, or because it's a player, a normal sound or no handle at all. The
    // float one also has 50 samples instead of 100, so even the conversion to float must refuse
    // it.
    for (const int other : {MakeSoftSound(1, 16, rate, 100, false), MakeSoftSound(2, 16, rate, 50, false),
                            MakeSoftSound(1, 8, rate, 50, false), MakeSoftSound(1, 16, rate + 1, 50, false),
                            MakeSoftSound(1, 16, rate, 50, true), player, LoadRamp(50), -1}) {
        for (const auto operation : {TimeStretchSoundData, ResampleSoftSound, ConvertSoftSoundIntToFloat}) {
            EXPECT_EQ(operation(sound, other), -1);
            EXPECT_EQ(operation(other, sound), -1);
        }
    }
    EXPECT_THAT(SamplesOf<int16_t>(sound), testing::ElementsAreArray(wave::Ramp(0, 100)));
    EXPECT_EQ(CopySoftSoundData(sound, MakeSoftSound(1, 8, rate, 100, false)), -1);
    EXPECT_EQ(ConvertSoftSoundIntToFloat(MakeSoftSound(3, 16, rate, 9, false), MakeSoftSound(3, 0, rate, 9, true)), -1);

    // For these formats a stretch returns 0 but leaves the destination as it was, so success
    // doesn't mean that samples were written.
    for (const auto& [channels, bits] : {std::pair{6, 16}, {1, 24}, {1, 32}}) {
        const int left = MakeSoftSound(channels, bits, rate, 50, false);
        std::ranges::fill(SamplesOf<uint8_t>(left), 7);
        EXPECT_EQ(TimeStretchSoundData(MakeSoftSound(channels, bits, rate, 100, false), left), 0);
        EXPECT_THAT(SamplesOf<uint8_t>(left), testing::Each(7));
    }

    SoftFormat format;
    EXPECT_EQ(GetSoftSoundFormat(player, format), -1);
    // A player can take its format from a soft sound, but can't serve as such a source itself.
    EXPECT_EQ(MakeSoftSoundWithParams({.length = 1, .formatSource = player}), -1);
    EXPECT_EQ(DeleteSoftSound(player), -1);
    EXPECT_EQ(DeleteSoftSound(sound), 0);
    EXPECT_EQ(GetSoftSoundSampleCount(sound), -1);
}

TEST_F(SoftSoundTest, ResamplesIntegersInEachChannel) {
    // Stretching 2000 frames to 3100 at an unchanged rate lowers each tone by 1.55, so 400 Hz
    // becomes about 258 Hz. Different tones in the two channels reveal any mixing of them.
    const std::vector<float> left = tones::Make(400, rate, 2000), right = tones::Make(1000, rate, 2000);
    const int source = MakeSoftSound(2, 16, rate, 2000, false), longer = MakeSoftSound(2, 16, rate, 3100, false);
    for (size_t i = 0; i < 4000; ++i) SamplesOf<int16_t>(source)[i] = (i % 2 ? right : left)[i / 2] * 32768;
    ASSERT_EQ(ResampleSoftSound(source, longer), 0);
    const std::vector<float> expected[] = {tones::Make(400 / 1.55, rate, 3100), tones::Make(1000 / 1.55, rate, 3100)};
    // Skips the first 100 frames, where the filter has no full history, and stops at the 3000th.
    for (size_t i = 200; i < 6000; ++i) {
        ASSERT_NEAR(SamplesOf<int16_t>(longer)[i] / 32768.0, expected[i % 2][i / 2], 0.006) << i;
    }
}

TEST_F(SoftSoundTest, IsMadeOrLoadedWholeOrNotAtAll) {
    const std::string file = wave::File(wave::Ramp(0, 10), {.channels = 2});
    Write("a.wav", file);
    for (const bool asynchronous : {false, true}) {
        const int blocks = GetLibMemoryBlockCount();
        SetUseAsyncLoadFlag(asynchronous);
        for (const int failed :
             {MakeSoftSound(2, 16, rate, 1 << 29, false), MakeSoftSound(2, 16, rate, INT64_MAX, true),
              MakeSoftSound(2, 16, rate, -1, false), MakeSoftSound(0, 16, rate, 1, false),
              MakeSoftSoundWithParams({.format = {{2, 0, 16}}, .isPlayer = true}, asynchronous),
              LoadSoftSound({}, u"none.wav", asynchronous), LoadSoftSound({}, Image("no sound"), asynchronous),
              LoadSoftSound({.skippedMethods = ~0}, u"a.wav", asynchronous)}) {
            // A synchronous failure returns -1 at once. An asynchronous one returns a handle, and
            // asking for the sample count then gives -1 and leaves no record.
            EXPECT_EQ(failed >= 0, asynchronous);
            EXPECT_EQ(GetSoftSoundSampleCount(failed), -1);
            EXPECT_EQ(FindHandleRecord(failed), nullptr);
        }
        EXPECT_EQ(GetLibMemoryBlockCount(), blocks);

        for (const int sound :
             {LoadSoftSound({}, u"a.wav", asynchronous), LoadSoftSound({}, Image(file), asynchronous)}) {
            SoftFormat format;
            EXPECT_EQ(GetSoftSoundFormat(MakeSoftSoundWithParams({.formatSource = sound}, asynchronous), format), 0);
            EXPECT_EQ(format, (SoftFormat{{2, rate, 16}}));
            EXPECT_THAT(SamplesOf<int16_t>(sound), testing::ElementsAreArray(wave::Ramp(0, 10)));
        }
    }
    for (const char* text :
         {"in AddSoftSoundData", "プレイヤー用サウンドバッファの作成に失敗", "ＰＣＭへの変換に失敗"}) {
        EXPECT_THAT(Log(), HasSubstr(text));
    }
    ShutdownSoundSystem();
    // No handle comes back, although the last round above switched asynchronous loading on.
    EXPECT_EQ(MakeSoftSound(1, 16, rate, 1, false), -1);
}

TEST_F(SoftSoundTest, ALoadChangesThePitchOrTheLength) {
    const struct {
        std::optional<float> pitch, stretch;
        uint16_t bits = 16;
        bool asynchronous = false;
    } cases[] = {{0.5f}, {1.0595f}, {5.0f}, {{}, 1.5f, 24}, {2.0f, 0.75f, 32, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const std::string file = ToneFile(c.bits);
        Write("tone.wav", file);
        SetUseAsyncLoadFlag(c.asynchronous);
        const SoundLoadParams params{.dataType = SoundDataType::File, .pitchRate = c.pitch, .stretchRate = c.stretch};
        for (const int sound : {LoadSoundFileWithParams(params, u"tone.wav", 11, -1, c.asynchronous),
                                LoadSoundImageWithParams(params, Image(file), 1, -1, c.asynchronous)}) {
            // Only the stretch changes the length: 1.5 makes 12000 samples of the 8000, and a
            // pitch of 0.5 keeps 8000 but sounds at 110 Hz. The 5 cents allowed are about 0.3
            // percent.
            EXPECT_EQ(GetSoundHandleTotalSamples(sound), rate * c.stretch.value_or(1));
            EXPECT_NEAR(CentsOff(sound, 220 * c.pitch.value_or(1)), 0, 5);
        }
    }

    const std::string ramp = wave::File(wave::Ramp(0, 500));
    // Rates of exactly 1 must give back the samples unchanged.
    PlaySoundHandle(LoadSoundImageWithParams({.pitchRate = 1, .stretchRate = 1}, Image(ramp)), SoundPlayType::Once);
    EXPECT_TRUE(Hears(Stretches({{0, 500}}, 10)));
}

TEST_F(SoftSoundTest, ALoopTextFollowsTheStretch) {
    Write("tone.wav", ToneFile());
    Write("tone_loop.txt", "LOOPSTART=1000 LOOPEND=3000"s);
    const SoundHandle* sound = FindSound(LoadSoundFileWithParams({.pitchRate = 2, .stretchRate = 1.5}, u"tone.wav"));
    ASSERT_TRUE(sound && sound->stream);
    // The loop positions are scaled by the stretch alone, 1000 * 1.5 and 3000 * 1.5; the pitch
    // doesn't move them. The text's LOOPEND ends up in loopStart.
    EXPECT_EQ(sound->stream->entries[0].loopPoint, 1500);
    EXPECT_EQ(sound->stream->entries[0].loopStart, 4500);
}

TEST_F(SoftSoundTest, ALoadThatMakesNoSenseNamesItsStep) {
    const int blocks = GetLibMemoryBlockCount();
    const auto expectStep = [&](int step, const SoundLoadParams& params, const std::string& file) {
        Write("a.wav", file);
        // Only what the log gains from here on is searched, so an earlier error with the same
        // number can't satisfy the check.
        const size_t before = Log().size();
        EXPECT_EQ(LoadSoundFileWithParams(params, u"a.wav"), -1);
        EXPECT_EQ(LoadSoundImageWithParams(params, Image(file)), -1);
        EXPECT_THAT(Log().substr(before), testing::AllOf(HasSubstr("Setup Error " + std::to_string(step) + " : "),
                                                         HasSubstr("Core Error " + std::to_string(step))));
    };
    const std::string ramp = wave::File(wave::Ramp(0, 60));
    for (const float senseless : {0.0f, -1.0f, 1e-9f, std::nanf(""), INFINITY, -INFINITY}) {
        expectStep(3, {.pitchRate = senseless}, ramp);
        expectStep(4, {.stretchRate = senseless}, ramp);
    }
    // 60 samples would become 600 million.
    expectStep(4, {.stretchRate = 1e7}, ramp);
    expectStep(3, {.pitchRate = 3}, wave::File(Samples()));
    expectStep(1, {.pitchRate = 2}, wave::File(wave::Ramp(0, 60), {.channels = 3}));
    EXPECT_EQ(LoadSoundFileWithParams({.pitchRate = 2}, u"none.wav"), -1);
    EXPECT_THAT(Log(), HasSubstr("Sound File Load Error 2 : "));
    EXPECT_EQ(GetLibMemoryBlockCount(), blocks);
}

}  // namespace
