/*
 * Feeds a soft sound player through its queue and listens to what comes out of the sound card
 * behind the mixer. A test calls Start first, then Queue, then Play; after that the queue can be
 * filled again at will. Ramps show lost or repeated samples, and the player's own state is read
 * directly.
 */
#include "OutputTest.h"
#include "QzSoftSound.h"
#include "QzSoundThread.h"

using namespace qz;

namespace {

// On WASAPI, whose mixer runs ahead of the card on a thread of its own.
class SoftSoundPlayerTest : public OutputTest {
protected:
    void Start(bool isFloat = false) {
        StartOn({.rate = rampRate});
        handle = MakeSoftSoundWithParams({.format = {{1, rampRate, 16}, isFloat}, .isPlayer = true});
        player = FindHandleRecord<SoftSoundHandle>(handle)->player.get();
    }

    // These two do what the caller of a player would do.
    template <class Sample>
    void Queue(const std::vector<Sample>& samples) {
        const LibLockGuard guard(SoftSoundLock());
        WriteRingBuffer(player->queue, samples.data(), samples.size() * sizeof(Sample));
    }

    void Play() {
        const LibLockGuard guard(SoftSoundLock());
        player->playing = true;
        // Runs before the buffer starts, so that the buffer can begin with queued samples.
        ProcessSoftSoundPlayers();
        PlaySoundBuffer(player->buffer, true);
    }

    // The samples from the first that isn't silent to the last.
    static Samples Trimmed(const Samples& samples) {
        const auto isHeard = [](int16_t sample) { return sample != 0; };
        const auto first = std::ranges::find_if(samples, isHeard);
        // The base of the reverse iterator lies just behind the last sample heard. If all are
        // silent it is the beginning while first is the end, and the max then makes an empty
        // range. Zeros in the middle stay, so a gap makes a comparison fail.
        return {first, std::max(first, std::find_if(samples.rbegin(), samples.rend(), isHeard).base())};
    }

    int handle = -1;
    // Owned by the handle's record, so it's invalid once the handle is released.
    SoftSoundPlayer* player = nullptr;
};

TEST_F(SoftSoundPlayerTest, GivesItsQueueWholeAndThenSilence) {
    Start();
    EXPECT_EQ(GetSoundThreadRest(), 50);
    Queue(wave::Ramp(0, 9001));
    Play();
    EXPECT_EQ(GetSoundThreadRest(), 10);
    const Samples first = Hear(8000);
    // 1001 of the 9001 samples are still to come here. The flag is set only after the queue has
    // run dry, and new samples clear it again.
    EXPECT_FALSE(player->ranOut);
    EXPECT_TRUE(Trimmed(Joined({first, Hear(11000)})) == wave::Ramp(0, 9001));
    EXPECT_TRUE(player->ranOut);

    Queue(wave::Ramp(0, 3000));
    const Samples again = Hear(2000);
    EXPECT_FALSE(player->ranOut);
    EXPECT_TRUE(Trimmed(Joined({again, Hear(3000)})) == wave::Ramp(0, 3000));
}

TEST_F(SoftSoundPlayerTest, GoesOnAfterALateTickWithNothingOld) {
    Start();
    Queue(wave::Ramp(0, 14000));
    Play();
    const Samples before = Hear(9000);
    Samples meanwhile;
    // Takes the card's output directly, while the player gets no refill. It must fall silent
    // instead of repeating old samples. The factor 32768 turns the floats back into 16-bit values.
    for (const auto& [left, right] : win::testing::HearSoundCard(3000)) meanwhile.push_back(std::lround(left * 32768));
    EXPECT_EQ(meanwhile.back(), 0);
    const Samples heard = WithoutSilence(Joined({before, meanwhile, Hear(7000)}));

    // The mixer may move on between the look at the cursor and the writing, by no more than the device's buffer.
    EXPECT_TRUE(std::ranges::is_sorted(heard));
    EXPECT_GE(heard.size(), 14000 - 400);
    EXPECT_EQ(heard.back(), 14000);
}

TEST_F(SoftSoundPlayerTest, PlaysFloatsAndRestsWithTheWindow) {
    Start(true);
    Queue(std::vector<float>(20000, -0.5f));
    Play();
    EXPECT_EQ(Hear(1000).back(), -16384);
    SuspendResumeSoftPlayers(true);
    EXPECT_EQ(Hear(1000).back(), 0);
    SuspendResumeSoftPlayers(false);
    EXPECT_EQ(Hear(1000).back(), -16384);

    SuspendResumeSoftPlayers(true);
    player->playing = false;
    SuspendResumeSoftPlayers(false);
    EXPECT_EQ(IsSoundBufferPlaying(player->buffer), 0) << "one that was stopped meanwhile stays so";
}

TEST_F(SoftSoundPlayerTest, IsFedByTheSoundThreadUntilItIsDeleted) {
    // Set before Start, so that it already holds when the sound system comes up.
    win::testing::SetProcessorCount(4);
    Start();
    Queue(wave::Ramp(0, 20000));
    Play();
    // Polls, because the thread feeds the player in its own time.
    EXPECT_TRUE(hearing::Eventually([] { return Hear(40).back() > 3000; }));
    EXPECT_EQ(ReleaseHandle(handle), 0);
    EXPECT_EQ(Hear(1000).back(), 0);
}

}  // namespace
