/*
 * Plays ramps through a device that the tests drive by hand and compares its output with the runs
 * of samples that should be heard. A ramp's sample holds its place plus one, so a lost, repeated
 * or stale sample shows as a wrong value. In Stretches a pair {a, b} means the samples from place
 * a up to b, without b, and the second argument means silence after them. The sounds are 16-bit
 * mono at 8000 Hz: a millisecond is 8 samples, a sample 2 bytes. Successive Hears calls take up
 * the output where the last one left it, so their order matters.
 */
#include "QzSoundLoad.h"
#include "QzSoundThread.h"
#include "SoundTest.h"

using namespace qz;
using testing::HasSubstr;

namespace {

class SoundStreamTest : public SoundTest {
protected:
    static int LoadStream(int length) { return LoadRamp(length, SoundDataType::Image); }

    // The span only borrows the bytes of the string, so a temporary will do: it lives until the
    // call has returned. The record is dereferenced unchecked, so the handle has to be a valid
    // one.
    static int AddEntry(int sound, const std::string& file, uint8_t repeats = 0, int ringHost = -1,
                        SoundDataType type = SoundDataType::Image) {
        SoundLoadParams params{.dataType = type};
        const std::span image(reinterpret_cast<const uint8_t*>(file.data()), file.size());
        return AddStreamSoundImage(params, image, repeats, *FindHandleRecord<SoundHandle>(sound), ringHost);
    }
};

TEST_F(SoundStreamTest, PlaysEverySampleInItsPlace) {
    using enum SoundPlayType;
    using Runs = std::vector<std::pair<int, int>>;
    // Going by the runs, loopStart is where a pass ends and loopPoint where the next one begins;
    // -1 leaves either unset. With 7000 and 12345 the sound plays 0 to 12345 and then repeats 7000
    // to 12345. If the loop start lies before the loop point, as with 7000 and 8000, the passes
    // run to the end of the file instead. A loop start alone cuts the sound off there without
    // repeating anything.
    const struct {
        const char* name;
        int length;
        SoundPlayType playType;
        int loopPoint, loopStart;
        Runs heard;
        bool ends;
    } cases[] = {
        {"once", 20000, Once, -1, -1, {{0, 20000}}, true},
        {"once, shorter than the first fill", 900, Once, -1, -1, {{0, 900}}, true},
        {"without samples", 0, Once, -1, -1, {}, true},
        {"looped, without samples", 0, Loop, -1, -1, {}, true},
        {"looped", 9001, Loop, -1, -1, Runs(3, {0, 9001}), false},
        {"looped, shorter than the first fill", 900, Loop, -1, -1, Runs(20, {0, 900}), false},
        {"looped, shorter than a refill", 7, Loop, -1, -1, Runs(2000, {0, 7}), false},
        {"a loop point", 9000, Once, 2500, -1, {{0, 9000}, {2500, 9000}, {2500, 8000}}, false},
        {"a loop point in a short sound", 900, Once, 600, -1, {{0, 900}, {600, 900}, {600, 900}}, false},
        {"both", 20000, Loop, 7000, 12345, {{0, 12345}, {7000, 12345}, {7000, 9000}}, false},
        {"both inside the first fill", 20000, Loop, 100, 2000, {{0, 2000}, {100, 2000}, {100, 2000}}, false},
        {"only a loop start", 20000, Once, -1, 9000, {{0, 9000}}, true},
        {"a loop point beyond the loop start",
         12000,
         Loop,
         8000,
         7000,
         {{0, 12000}, {8000, 12000}, {8000, 9000}},
         false},
    };
    for (const auto& c : cases) {
        for (const SoundDataType type : {SoundDataType::Image, SoundDataType::File}) {
            SCOPED_TRACE(std::string(c.name) + (type == SoundDataType::File ? ", from a file" : ""));
            Write("ramp.wav", wave::File(wave::Ramp(0, c.length)));
            const int sound = LoadSoundFileWithParams({.dataType = type}, u"ramp.wav");
            EXPECT_EQ(SetSoundHandleLoopPoint(c.loopPoint, sound), 0);
            EXPECT_EQ(SetSoundHandleLoopStart(c.loopStart, sound), 0);
            EXPECT_EQ(PlaySoundHandle(sound, c.playType), 0);
            // The 160 silent samples show that an ended sound puts out nothing more. One that
            // loops is compared only as far as its last run and is still playing afterwards.
            EXPECT_TRUE(Hears(Stretches(c.heard, c.ends ? 160 : 0)));
            EXPECT_EQ(CheckSoundHandlePlaying(sound), !c.ends);
            // The test of ends has to come first, because the cases without samples have no last
            // run to look at. A loop that was heard exactly to the end of its file is left out.
            if (c.ends || c.heard.back().second < c.length) {
                // A pass that has just reached the loop start already stands at the loop point:
                // the case with 100 and 2000 gives byte 200. The one that was heard up to 9000,
                // short of its loop start, gives byte 18000.
                const int standsAt = c.ends                                 ? 0
                                     : c.heard.back().second == c.loopStart ? c.loopPoint
                                                                            : c.heard.back().second;
                EXPECT_EQ(GetSoundHandleCurrentPosition(sound), 2 * standsAt);
            }
            ReleaseHandle(sound);
        }
    }
}

TEST_F(SoundStreamTest, SeeksStopsAndGoesOn) {
    const int sound = LoadStream(24000);
    EXPECT_EQ(GetSoundHandleTotalTime(sound), 3000);
    // An odd byte position falls inside a 16-bit sample and is rounded down: 16001 becomes sample
    // 8000.
    SetSoundHandleCurrentPosition(16001, sound);
    PlaySoundHandle(sound, SoundPlayType::Loop, false);
    EXPECT_TRUE(Hears(Stretches({{8000, 9000}})));
    EXPECT_EQ(PlaySoundHandle(sound, SoundPlayType::Loop, false), -1);

    // 2900 ms is sample 23200, which leaves 800 samples before the loop wraps. The 400 samples
    // heard after that are the 50 ms expected below.
    EXPECT_EQ(SetSoundHandleTime(2900, sound), 0);
    EXPECT_TRUE(Hears(Stretches({{23200, 24000}, {0, 400}})));
    EXPECT_EQ(GetSoundHandleCurrentTime(sound), 50);
    // The sound is 3000 ms long, so 3001 is just too far. The two extremes would overflow 64 bits
    // if they were multiplied into samples before the range check.
    for (const int64_t outside : {int64_t{-1}, int64_t{3001}, INT64_MAX, INT64_MIN}) {
        EXPECT_EQ(SetSoundHandleTime(outside, sound), -1);
    }
    // The last sample is at place 23999, so a loop from 24000 would have nothing to repeat. The
    // refused calls must not move the sound, which goes on at 400.
    EXPECT_EQ(SetSoundHandleLoopPoint(24000, sound), -1);
    EXPECT_TRUE(Hears(Stretches({{400, 9000}})));

    StopSoundHandle(sound);
    EXPECT_TRUE(Hears(Stretches({}, 9000)));
    PlaySoundHandle(sound, SoundPlayType::Loop, false);
    EXPECT_TRUE(Hears(Stretches({{9000, 10000}})));
    PlaySoundHandle(sound, SoundPlayType::Loop, true);
    EXPECT_TRUE(Hears(Stretches({{0, 1000}})));
}

// The play type may change between a stop and the next start. Stopped at 300 and resumed as a
// loop, the sound finishes its pass and wraps to 0. Resumed at 400 to play once, it must end at
// 900, though the ring still holds samples that a loop would repeat.
TEST_F(SoundStreamTest, OneThatLiesInTheRingWholeGoesOnWhereItStoppedInALoopToo) {
    const int sound = LoadStream(900);
    PlaySoundHandle(sound, SoundPlayType::Once);
    EXPECT_TRUE(Hears(Stretches({{0, 300}})));
    StopSoundHandle(sound);
    PlaySoundHandle(sound, SoundPlayType::Loop, false);
    EXPECT_TRUE(Hears(Stretches({{300, 900}, {0, 900}, {0, 400}})));
    StopSoundHandle(sound);
    PlaySoundHandle(sound, SoundPlayType::Once, false);
    EXPECT_TRUE(Hears(Stretches({{400, 900}}, 100)));
}

// With true as its second argument, the stop only forbids the next pass. The current one plays to
// the end of the file, and then silence must last for 9000 samples, long enough for a wrongly
// repeated pass to be heard. Stopping at 15990 leaves just ten samples for the request to take
// effect.
TEST_F(SoundStreamTest, AStopAtTheLoopsEndLetsThePassFinish) {
    const struct {
        int length, loopPoint, stopAt;
    } cases[] = {{16000, 2000, 3000}, {16000, 2000, 15990}, {16000, 0, 12000}, {900, 600, 700}, {900, 0, 100}};
    for (const auto& [length, loopPoint, stopAt] : cases) {
        const int sound = LoadStream(length);
        if (loopPoint > 0) SetSoundHandleLoopPoint(loopPoint, sound);
        // The second round shows that a stop which has been carried out doesn't linger: the sound
        // has to loop again.
        for (int play = 0; play < 2; ++play) {
            PlaySoundHandle(sound, SoundPlayType::Loop);
            EXPECT_TRUE(Hears(Stretches({{0, length}, {loopPoint, stopAt}}))) << length;
            StopSoundHandle(sound, true);
            EXPECT_TRUE(Hears(Stretches({{stopAt, length}}, 9000))) << length;
            EXPECT_EQ(CheckSoundHandlePlaying(sound), 0);
        }
        ReleaseHandle(sound);
    }
}

TEST_F(SoundStreamTest, AStopAtTheLoopsEndGoesOnWithTheFileBehindIt) {
    const int sound = LoadStream(1000);
    // This file would repeat without end, so the one added next can be reached only through the
    // stop below. That stop is given at 3000, lets the pass run to 4000 and then hands over to the
    // next file instead of ending the sound.
    EXPECT_EQ(AddEntry(sound, wave::File(wave::Ramp(2000, 4000)), repeatForever), 0);
    EXPECT_EQ(AddEntry(sound, wave::File(wave::Ramp(5000, 6000))), 0);
    PlaySoundHandle(sound, SoundPlayType::Once);
    EXPECT_TRUE(Hears(Stretches({{0, 1000}, {2000, 4000}, {2000, 3000}})));
    StopSoundHandle(sound, true);
    EXPECT_TRUE(Hears(Stretches({{3000, 4000}, {5000, 6000}}, 9000)));
}

TEST_F(SoundStreamTest, AChangedLoopHoldsAtOnce) {
    using Runs = std::vector<std::pair<int, int>>;
    const struct {
        const char* name;
        int length, loopPoint, loopStart, heardBefore;
        // Points to one of the two setters, which share this signature. A sample of -1 takes the
        // setting away again.
        int (*change)(int64_t sample, int sound);
        int sample;
        Runs heardAfter;
        int silence = 0;
    } cases[] = {
        {"of a short sound", 900, 600, -1, 0, SetSoundHandleLoopPoint, 100, {{0, 900}, {100, 900}, {100, 900}}},
        {"its point", 5000, 1000, -1, 3000, SetSoundHandleLoopPoint, 2000, {{3000, 5000}, {2000, 5000}}},
        {"to before its start", 9000, 6000, 4000, 1000, SetSoundHandleLoopPoint, 500, {{1000, 4000}, {500, 900}}},
        {"its start", 5000, 1000, -1, 3000, SetSoundHandleLoopStart, 4000, {{3000, 4000}, {1000, 4000}}},
        {"without its start", 5000, 1000, 4000, 3000, SetSoundHandleLoopStart, -1, {{3000, 5000}, {1000, 5000}}},
        {"no longer a loop", 5000, 1000, -1, 3000, SetSoundHandleLoopPoint, -1, {{3000, 5000}}, 100},
    };
    for (const auto& c : cases) {
        const int sound = LoadStream(c.length);
        SetSoundHandleLoopPoint(c.loopPoint, sound);
        SetSoundHandleLoopStart(c.loopStart, sound);
        PlaySoundHandle(sound, SoundPlayType::Once);
        EXPECT_TRUE(Hears(Stretches({{0, c.heardBefore}}))) << c.name;
        EXPECT_EQ(c.change(c.sample, sound), 0);
        EXPECT_TRUE(Hears(Stretches(c.heardAfter, c.silence))) << c.name;
        ReleaseHandle(sound);
    }
}

TEST_F(SoundStreamTest, GoesOnWhenTheDeviceChangesOrTheWindowRests) {
    const int sound = LoadStream(20000);
    PlaySoundHandle(sound, SoundPlayType::Once);
    EXPECT_TRUE(Hears(Stretches({{0, 5000}})));

    // A suspended sound is silent but still counts as playing, and keeps its place for later.
    SuspendResumeSounds(true);
    EXPECT_TRUE(Hears(Stretches({}, 500)));
    EXPECT_EQ(CheckSoundHandlePlaying(sound), 1);
    SuspendResumeSounds(false);

    // The new device runs at half the sound's rate, so one output frame covers two samples. From
    // place 5000 on, that leaves the values 5001, 5003 and so on up to 19999.
    HandOutput::device = {.rate = 4000, .channels = 6};
    HandOutput::deviceChanged = true;
    PumpWindowMessages();
    Samples everyOther;
    for (int16_t sample = 5001; sample < 20000; sample += 2) everyOther.push_back(sample);
    EXPECT_TRUE(Hears(everyOther));

    PlaySoundHandle(sound, SoundPlayType::Once);
    // Resuming must not revive a sound that was stopped during the suspension.
    SuspendResumeSounds(true);
    StopSoundHandle(sound);
    SuspendResumeSounds(false);
    EXPECT_TRUE(Hears(Stretches({}, 100)));
}

TEST_F(SoundStreamTest, LosesNothingWhenTheRefillComesTooLate) {
    const int sound = LoadStream(20000);
    PlaySoundHandle(sound, SoundPlayType::Once);
    // The device takes 7000 frames in one go, with no step of the sound thread in between to
    // refill the ring. The sound must then go on at 6000: the frames pulled beyond that don't
    // count as played.
    HandOutput::Pull(7000);
    RunSoundThreadSteps();
    EXPECT_TRUE(Hears(Stretches({{6000, 20000}}, 100)));
}

TEST_F(SoundStreamTest, TheThreadRestsAsLongAsTheStreamAllows) {
    // At the plain speed ten rests of 50 ms make up the half second. A stream played seven times
    // as fast uses up its ring sooner, and one of 300 samples, 37.5 ms long, needs a step about
    // every 10 to 12 ms.
    const struct {
        int length, speed, fewestSteps, mostSteps;  // the steps of the thread in half a second
    } cases[] = {{30000, 1, 10, 10}, {30000, 7, 11, 50}, {300, 1, 40, 50}};
    for (const auto& c : cases) {
        const int sound = LoadStream(c.length);
        SetSoundHandleFrequency(8000 * c.speed, sound);
        PlaySoundHandle(sound, SoundPlayType::Loop);
        int steps = 0;
        // Each turn lets the device run for exactly as long as the thread would sleep, 8 frames to
        // the millisecond, and only then does the thread's work. A rest that is too long would
        // show as a wrong sample.
        for (int frame = 0; frame < 4000; ++steps, RunSoundThreadSteps()) {
            const Samples heard = HandOutput::Pull(8 * GetSoundThreadRest());
            // The output is interleaved stereo, so the index goes up by two for each frame. At
            // speed 7 the frames carry the values 1, 8, 15 and so on, wrapping at the length.
            for (size_t i = 0; i < heard.size(); i += 2) ASSERT_EQ(heard[i], frame++ * c.speed % c.length + 1);
        }
        EXPECT_THAT(steps, testing::AllOf(testing::Ge(c.fewestSteps), testing::Le(c.mostSteps))) << c.length;
        ReleaseHandle(sound);
    }

    PlaySoundHandle(LoadStream(8 * 23), SoundPlayType::Once);
    EXPECT_EQ(GetSoundThreadRest(), 23) << "it wakes for the end";
    HandOutput::Hear(8 * 23);
    EXPECT_TRUE(soundPlayList.empty());
    EXPECT_EQ(GetSoundThreadRest(), 50);
}

TEST_F(SoundStreamTest, PlaysItsFilesOneAfterTheOther) {
    const int sound = LoadStream(3000);
    EXPECT_EQ(AddEntry(sound, wave::File(wave::Ramp(0, 10), {.rate = 9000})), -1);
    EXPECT_EQ(AddEntry(sound, "no sound at all", 0, -1, SoundDataType::Decoded), -1);
    // Two repeats mean three passes in all, yet the total below counts each accepted file once:
    // 3000 + 4000 + 100 = 7100.
    EXPECT_EQ(AddEntry(sound, wave::File(wave::Ramp(5000, 9000)), 2, -1, SoundDataType::Decoded), 0);
    EXPECT_EQ(AddEntry(sound, wave::File(wave::Ramp(100, 200)), 200), 0);
    EXPECT_EQ(AddEntry(sound, wave::File(wave::Ramp(0, 10))), -1);
    EXPECT_EQ(GetSoundHandleTotalSamples(sound), 7100);
    // With several files in the stream, neither a loop point nor a time can be set any more.
    EXPECT_EQ(SetSoundHandleLoopPoint(0, sound), -1);
    EXPECT_EQ(SetSoundHandleTime(10, sound), -1);
    PlaySoundHandle(sound, SoundPlayType::Loop);
    EXPECT_TRUE(Hears(Stretches({{0, 3000}, {5000, 9000}, {5000, 9000}, {5000, 9000}, {100, 200}, {0, 3000}})));
    for (const char* text : {"フォーマットの違う音声データ", "音声データの変換に失敗しました",
                             "制御データ領域がいっぱいです", "ループポイントを指定する事は出来ません"}) {
        EXPECT_THAT(Log(), HasSubstr(text));
    }
}

TEST_F(SoundStreamTest, TwoStreamsTakeTurnsOnOneRing) {
    const int host = LoadStream(20000);
    const std::string file = wave::File(wave::Ramp(10000, 30000));
    // The guest's values begin above 10000 while the host is heard only up to 2000, so a sample
    // tells which stream it came from.
    const int guest = LoadSoundFromMemoryImage(file.data(), file.size(), 1, host);
    PlaySoundHandle(host, SoundPlayType::Once);
    EXPECT_TRUE(Hears(Stretches({{0, 1000}})));
    // Starting the guest takes the ring from the host. The host stops and has no pan to report
    // meanwhile, but keeps its place, 1000, for its next turn.
    PlaySoundHandle(guest, SoundPlayType::Once);
    EXPECT_TRUE(Hears(Stretches({{10000, 11000}})));
    EXPECT_EQ(CheckSoundHandlePlaying(host), 0);
    EXPECT_EQ(GetSoundHandlePan(host), -1);
    PlaySoundHandle(host, SoundPlayType::Once, false);
    EXPECT_TRUE(Hears(Stretches({{1000, 2000}})));
    // The ring must outlive the stream that brought it: the guest still plays on it and goes on at
    // 11000.
    ReleaseHandle(host);
    EXPECT_TRUE(Hears(Stretches({}, 100)));
    PlaySoundHandle(guest, SoundPlayType::Once, false);
    EXPECT_TRUE(Hears(Stretches({{11000, 30000}}, 100)));
}

// Setting a loop point turns the loaded sound into a stream. Pan and position have to survive
// that, so play begins at 500 ms, sample 4000, and repeats from 1000 ms, sample 8000. Afterwards
// the handle can't be duplicated.
TEST_F(SoundStreamTest, ALoopPointMakesAStreamOfANormalSound) {
    const int sound = LoadRamp(9000);
    SetSoundHandlePan(-10000, sound);
    SetSoundHandleTime(500, sound);
    ASSERT_EQ(SetSoundHandleLoopPointTime(1000, sound), 0);
    EXPECT_EQ(DuplicateSoundHandle(sound), -1);
    EXPECT_EQ(GetSoundHandlePan(sound), -10000);
    PlaySoundHandle(sound, SoundPlayType::Once, false);
    EXPECT_TRUE(Hears(Stretches({{4000, 9000}, {8000, 9000}, {8000, 9000}})));
    ReleaseHandle(sound);

    const int ended = LoadRamp(900);
    PlaySoundHandle(ended, SoundPlayType::Once);
    EXPECT_TRUE(Hears(Stretches({{0, 900}}, 100)));
    // A sound that has played out stands at its beginning, so after the change to a stream it
    // starts at 0, not at its end.
    SetSoundHandleLoopPoint(300, ended);
    PlaySoundHandle(ended, SoundPlayType::Once, false);
    EXPECT_TRUE(Hears(Stretches({{0, 900}, {300, 900}})));
}

}  // namespace
