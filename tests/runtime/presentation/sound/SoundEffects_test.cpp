/*
 * Plays short sounds of constant value and checks them by adding: the values 1, 10 and 100 fill
 * different digits, so one mixed sample tells which effects sound in that frame. PlaySoundCommand
 * queues an effect in soundManager.seQueue with a delay in frames and a channel, and UpdateSounds
 * starts or stops what is due. HearFrames updates before it takes each sample, so its result is a
 * timeline by frame. The last test mixes calls at random and counts memory blocks instead.
 */
#include <random>

#include "InterpreterClients.h"
#include "ScreenMetrics.h"
#include "SoundManagerTest.h"

using testing::ElementsAre;

namespace {

class SoundEffectsTest : public SoundManagerTest {
protected:
    // An effect of one value throughout, at the volume that leaves it as it is. The sum tells which ones play.
    static int AddEffect(int16_t value, int length) {
        const std::string name = std::to_string(value) + ".wav";
        Write("Data/" + name, wave::File(std::vector<int16_t>(length, value)));
        return AddRow(se, name, 102);
    }

    // One sample after each of the next updates.
    static std::vector<int16_t> HearFrames(int frames) {
        std::vector<int16_t> heard;
        for (int frame = 0; frame < frames; ++frame) {
            UpdateSounds();
            heard.push_back(HandOutput::Hear(1)[0]);
        }
        return heard;
    }
};

TEST_F(SoundEffectsTest, WaitOverlapAndGo) {
    const int one = AddEffect(1, 3), ten = AddEffect(10, 2);
    PlaySoundCommand(se, one, 0, 0, 0);
    PlaySoundCommand(se, one, 5, 0, 0);  // needs the sound after its first play has ended
    PlaySoundCommand(se, ten, 1, 0, 3);
    PlaySoundCommand(se, ten, 2, 0, 3);
    // The long 1 sounds in frames 1 to 3, and the 10 in frames 2 and 3 and again in 3 and 4, so
    // frame 3 holds 1 + 10 + 10 = 21. A delay of 5 starts the second 1 in frame 6.
    EXPECT_THAT(HearFrames(10), ElementsAre(1, 11, 21, 10, 0, 1, 1, 1, 0, 0));
    EXPECT_TRUE(soundManager.seQueue.empty());
    EXPECT_EQ(FindRowHandle(se, one), 0);
    EXPECT_NE(FindRowHandle(se, ten), 0);

    screenMetrics.frameUnit = 2;
    // With two units per frame a delay of 3 is used up after two updates, so the effect starts in
    // the third. Releasing the sounds takes the handle from the row but does not cancel the queued
    // play.
    PlaySoundCommand(se, ten, 3);
    ReleaseSounds(false);
    EXPECT_EQ(FindRowHandle(se, ten), 0);
    EXPECT_THAT(HearFrames(5), ElementsAre(0, 0, 10, 10, 0));
}

TEST_F(SoundEffectsTest, StopByChannel) {
    const int one = AddEffect(1, 99), ten = AddEffect(10, 99), hundred = AddEffect(100, 99);
    PlaySoundCommand(se, one, 0, 0, 0);
    PlaySoundCommand(se, ten, 0, 0, 3);
    PlaySoundCommand(se, ten, 0, 0, 3);
    PlaySoundCommand(se, noSoundRow, 2, 0, 3);
    PlaySoundCommand(se, hundred, 2, 0, 4);  // due in the frame of the stop
    PlaySoundCommand(se, ten, 3, 0, 3);
    // The stop in frame 3 ends both tens and also drops the one of channel 3 that was due a frame
    // later, or the last sum would be 111. Channels 0 and 4 go on.
    EXPECT_THAT(HearFrames(4), ElementsAre(21, 21, 101, 101));

    // An effect that has lost its spare row to others is still reached.
    PlayFile(se, "10.wav\n102", 0, 0);
    for (int call = 0; call < spareSoundRows; ++call) PlayFile(se, "100.wav", 99, 5);
    EXPECT_THAT(HearFrames(1), ElementsAre(111));
    StopSoundEffects(0);
    EXPECT_THAT(HearFrames(1), ElementsAre(100));
    gameSystem.seVolumePercent = 0;  // the player mutes what plays
    // No channel is given here, so the stop reaches them all, including the effects of channel 5
    // that still had most of their 99 frames to wait.
    PlaySoundCommand(se, noSoundRow);
    EXPECT_THAT(HearFrames(1), ElementsAre(0));
    EXPECT_TRUE(soundManager.seQueue.empty());
}

TEST_F(SoundEffectsTest, ALoadedGameHearsNoneThatTheOldOneWasWaitingFor) {
    const int one = AddEffect(1, 99), ten = AddEffect(10, 2), hundred = AddEffect(100, 2);
    PlaySoundCommand(se, one, 0, 0, 4);
    PlaySoundCommand(se, noSoundRow, 8, 0, 4);
    PlaySoundCommand(se, hundred, 3, 0, 0);
    PlaySoundCommand(se, hundred, 4);
    EXPECT_THAT(HearFrames(2), ElementsAre(1, 1));
    PlaySoundCommand(se, ten);  // the answer to the choice that loads
    RestartSavedSoundTracks();
    PlaySoundCommand(se, hundred, 0, 0, 4);  // its own
    // Only the 10 asked for in the frame of the load survives, next to the new 100, which makes
    // 110 for two samples. Had the old 1 gone on playing, the sum would be 111, and an old 100
    // that still waited would show up in a later frame.
    EXPECT_THAT(HearFrames(10), ElementsAre(110, 110, 0, 0, 0, 0, 0, 0, 0, 0));
    EXPECT_TRUE(soundManager.seQueue.empty());
}

TEST_F(SoundEffectsTest, TakeVolumeAndTempoFromTheRowAndTheSetting) {
    const int row = AddRow(se, Ramp("a.wav"), 80, 150);
    gameSystem.seVolumePercent = 50;
    PlaySystemSound(row);
    PlaySystemSound(AddRow(se, ""));
    PlaySystemSound(-1);
    gameSystem.seVolumePercent = 0;
    PlaySystemSound(row);
    // The empty row, the row -1 and the play at a setting of 0 queue nothing.
    ASSERT_EQ(soundManager.seQueue.size(), 1u);
    // A volume of 100 is 250 for the library, so 80 gives 200 and the setting of 50 percent halves
    // it. Tempo 150 turns 8000 Hz into 12000.
    EXPECT_EQ(VolumeOf(soundManager.seQueue[0].handle), 100);
    EXPECT_EQ(qz::GetSoundHandleFrequency(soundManager.seQueue[0].handle), 12000);
    WriteSystemVariable(102, 25);
    EXPECT_EQ(VolumeOf(soundManager.seQueue[0].handle), 50) << "it follows the setting";
}

TEST_F(SoundEffectsTest, GoWhenTooManyAreLoadedUnlessTheyWaitOrPlay) {
    const int waiting = AddEffect(1, 3);
    PlaySoundCommand(se, waiting, 99, 0, 0);
    // This file holds 6 MB of samples. Each of the eight rows below loads it anew and is stopped
    // at once, so it neither waits nor plays when the next one comes.
    AddEffect(10, 3'000'000);
    for (int voice = 0; voice < 8; ++voice) {
        PlaySoundCommand(se, AddRow(se, "10.wav"), 0, 0, 3);
        StopSoundEffects(3);
    }
    EXPECT_EQ(soundManager.loaded.size(), 3u);
    EXPECT_NE(FindRowHandle(se, waiting), 0);
}

TEST_F(SoundEffectsTest, NoOrderOfHostileCallsLeavesASoundBehind) {
    const std::vector<int> numbers = {INT32_MIN, -10, -3, -1, 0, 0, 0, 1, 1, 2, 3, 5, 12, 100, 65535, INT32_MAX};
    Write("Data/c.mid", std::string("MThd"));
    const std::vector<std::string> files = {Ramp("a.wav", 300), Ramp("b.wav", 0), "c.mid", "gone.wav", "",
                                            "a.wav\n-1\n"};
    // The seed is fixed so that a failing run can be repeated.
    std::mt19937 random(7);
    const auto any = [&](const auto& list) { return list[random() % list.size()]; };
    for (const SoundType type : {bgm, bgs, se}) {
        for (const std::string& file : files) AddRow(type, file, any(numbers), any(numbers), any(numbers));
    }
    // Counted after the rows are made, so that only what the calls leave behind makes a
    // difference.
    const int blocks = qz::GetLibMemoryBlockCount();
    for (int call = 0; call < 5000; ++call) {
        const auto type = static_cast<SoundType>(random() % soundTypeCount);
        const int kind = random() % 16, a = any(numbers), b = any(numbers), c = any(numbers), d = any(numbers);
        if (kind < 5) PlaySoundCommand(type, a, b, c, d);
        if (kind > 9) Update(1);
        if (kind == 5) PlaySoundCommand(type, PlaySoundFile(type, a, b, c, d, any(numbers), any(files)), a, b, c);
        if (kind == 6) a < 1 ? UnloadSound(type, b) : LoadSoundFromDb(type, b);
        if (kind == 7) ReleaseSounds(a == -1);
        if (kind == 8 && type != se) gameSystem.bgmVolumePercent = a, RefreshTrackVolume(type), SetTrackTempo(type, b);
        if (kind == 9) HandOutput::Hear(100);
    }
    TakeErrors();

    PlaySoundCommand(bgm, noSoundRow);
    PlaySoundCommand(bgs, noSoundRow);
    StopSoundEffects(allSoundChannels);
    RefreshTrackVolume(bgm);
    RefreshTrackVolume(bgs);
    Update(1);
    EXPECT_TRUE(IsSilent());
    ReleaseSounds(false);
    EXPECT_EQ(qz::GetLibMemoryBlockCount(), blocks);
}

}  // namespace
