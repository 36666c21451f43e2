/*
 * Runs the sound code against real threads, with a device that pulls frames on its own while the
 * test plays, loads, stops and deletes sounds. The results depend on timing, so the tests check
 * final states, return values and memory counts, not single samples. The device thread lives as
 * long as the jthread that StartDevice returns.
 */
#include <thread>

#include "QzHandle.h"
#include "SoundTest.h"

using namespace qz;

namespace {

// With the sound thread, and a device that asks for samples from a thread of its own.
class SoundThreadsTest : public SoundTest {
protected:
    SoundThreadsTest() : SoundTest(4) {}

    // The caller has to keep the returned thread: its destructor requests the stop and joins, so a
    // discarded result would end the device at once.
    static std::jthread StartDevice(int framesAtOnce, std::chrono::microseconds pause) {
        return std::jthread([=](std::stop_token token) {
            while (!token.stop_requested()) {
                HandOutput::Pull(framesAtOnce);
                std::this_thread::sleep_for(pause);
            }
        });
    }
};

TEST_F(SoundThreadsTest, ASoundMayBeDeletedInTheMomentItEnds) {
    const int original = LoadRamp(24);
    const int music = LoadRamp(9000, SoundDataType::Image);
    PlaySoundHandle(music, SoundPlayType::Loop);
    // Counted once the original and the music are loaded, so that only leftovers of the duplicates
    // can change it.
    const int blocks = GetLibMemoryBlockCount();
    const std::jthread device = StartDevice(16, std::chrono::microseconds(1));

    // Many play at once, so that the test doesn't wait for each of them.
    std::vector<int> playing;
    // Once 10000 are deleted no more are started, and the loop runs on until the list is empty. A
    // duplicate has 24 samples and ends within the second pull of 16 frames.
    for (int deleted = 0; deleted < 10000 || !playing.empty();) {
        while (deleted < 10000 && playing.size() < 50) {
            playing.push_back(DuplicateSoundHandle(original));
            ASSERT_EQ(PlaySoundHandle(playing.back(), SoundPlayType::Once), 0);
        }
        // A sound leaves the list only if its release succeeded.
        deleted += std::erase_if(
            playing, [](int sound) { return CheckSoundHandlePlaying(sound) == 0 && ReleaseHandle(sound) == 0; });
    }
    EXPECT_EQ(GetLibMemoryBlockCount(), blocks);
    EXPECT_EQ(CheckSoundHandlePlaying(music), 1);
}

TEST_F(SoundThreadsTest, TheThreadCarriesAStreamToItsEndWhileOthersLoad) {
    SetUseAsyncLoadFlag(true);
    const int stream = LoadRamp(16000, SoundDataType::Image);
    const int damaged = Load("no sound at all");
    const int effect = LoadRamp(100);
    // An asynchronous load hands out a handle before it knows whether the data is any good. The
    // failure shows later, when the total is -1 and the record is gone.
    ASSERT_GE(damaged, 0);
    const std::jthread device = StartDevice(80, std::chrono::milliseconds(1));
    EXPECT_EQ(PlaySoundHandle(stream, SoundPlayType::Wait), 0);
    EXPECT_EQ(CheckSoundHandlePlaying(stream), 0);
    EXPECT_EQ(GetSoundHandleTotalSamples(effect), 100);
    EXPECT_EQ(GetSoundHandleTotalSamples(damaged), -1);
    EXPECT_EQ(FindHandleRecord(damaged), nullptr);
}

TEST_F(SoundThreadsTest, NobodyWaitsForASoundThatPlayedAlready) {
    const std::jthread device = StartDevice(80, std::chrono::milliseconds(1));
    for (const SoundDataType type : {SoundDataType::Decoded, SoundDataType::Image}) {
        const int sound = LoadRamp(30000, type);
        PlaySoundHandle(sound, SoundPlayType::Loop);
        // Ends the sound after half a second, so that a call which wrongly waits returns and finds
        // it stopped instead of hanging. The thread is joined at the end of each round.
        std::jthread end([=] {
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
            StopSoundHandle(sound);
        });
        PlaySoundHandle(sound, SoundPlayType::Wait, false);
        EXPECT_EQ(CheckSoundHandlePlaying(sound), 1);
    }
}

}  // namespace
