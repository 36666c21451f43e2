/*
 * Plays MIDI through the player into a simulated sound card and judges it by what the card puts
 * out, then has the device and the module fail.
 */
#include "Hearing.h"
#include "MidiFiles.h"
#include "SoundManagerTest.h"

namespace {

class MidiMusicTest : public SoundManagerTest {
protected:
    MidiMusicTest() { win::testing::SetSoundCard({.rate = hearing::cardRate}); }
    void SetUp() override {
        SoundManagerTest::SetUp();
        midiPlayer.reset();
    }
    ~MidiMusicTest() override { UnloadMidiPlayer(); }

    static hearing::Frames Hear() { return win::testing::HearSoundCard(hearing::cardRate / 10); }
};

TEST_F(MidiMusicTest, ARowIsHeardInItsKeyAndAtItsTempo) {
    ASSERT_TRUE(LoadMidiPlayer("games/harbour/"));
    Write("Data/song.mid", midi::File({midi::Flute() + midi::Note(69, 120)}));
    const int row = AddRow(bgm, "song.mid", 100, 200, 5);
    PlaySoundCommand(bgm, row, 0, 0, 0);
    Update(2);
    // The last number of a MIDI row shifts its key, so note 69 plus 5 is heard as 74. Hear takes a
    // tenth of a second, which at tempo 200 moves the song by 200 milliseconds.
    EXPECT_EQ(hearing::StrongestKey(Hear()), 74);
    EXPECT_EQ(GetMidiPosition(), 200);
    EXPECT_EQ(GetMidiLength(row + 1), 600);

    PlaySoundCommand(bgm, -1, 0, 0, 0);
    Update(2);
    Hear();
    EXPECT_EQ(hearing::Peak(Hear()), 0);
}

TEST_F(MidiMusicTest, OnlyAMissingModuleIsReported) {
    win::testing::FailCall("GGS4OpenDevice");
    // A device that fails to open leaves no player, yet the call still returns true.
    EXPECT_TRUE(LoadMidiPlayer(""));
    EXPECT_FALSE(midiPlayer);
    win::testing::HideModule("GuruGuruSMF4.dll");
    EXPECT_FALSE(LoadMidiPlayer("games/"));
}

}  // namespace
