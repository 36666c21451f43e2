/*
 * Checks the two looping tracks, bgm and bgs, through volumes, frequencies, positions and the
 * calls that reach the MIDI player. PlaySoundCommand plays a database row, PlayFile and
 * PlaySoundFile play a named file through a spare row, and either way the choice is noted in
 * gameSystem, from which RestartSavedSoundTracks can begin it again. Two clocks drive the tests:
 * UpdateSounds moves fades by one frame, while HandOutput::Hear moves the sounds themselves. Ramp
 * files have 8000 samples a second, and those of the default length last two seconds.
 */
#include "BasicGameData.h"
#include "IniSettings.h"
#include "SaveDataStream.h"
#include "ScreenMetrics.h"
#include "SoundManagerTest.h"

using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class SoundTracksTest : public SoundManagerTest {
protected:
    // The volumes of two sounds after each of the next updates.
    static testing::AssertionResult Fades(int first, int second, const std::vector<std::pair<int, int>>& expected) {
        // VolumeOf gives -1 for a handle without a sound, so -1 in a list means that the sound is
        // gone or never was, while 0 is a sound that is loaded but silent.
        std::vector<std::pair<int, int>> steps;
        while (steps.size() < expected.size()) {
            UpdateSounds();
            steps.emplace_back(VolumeOf(first), VolumeOf(second));
        }
        return testing::AssertionResult(steps == expected) << "they are " << testing::PrintToString(steps);
    }

    // Restarts the manager and empties gameSystem between writing and reading, so whatever the
    // tracks know afterwards can only come from the save.
    static void SaveAndLoad() {
        auto written = SaveDataStream::Writer();
        ASSERT_TRUE(WriteSystemSave(written, gameSystem));
        const std::vector<uint8_t> save = written.TakeBytes();
        RestartSoundManager();
        gameSystem = {};
        auto stream = SaveDataStream::Reader(save);
        ASSERT_TRUE(ReadSystemSave(stream, gameSystem));
        RestartSavedSoundTracks();
    }
};

TEST_F(SoundTracksTest, CrossFadesStepByStep) {
    for (const SoundType type : {bgm, bgs}) {
        const SoundTrack& track = soundManager.Track(type);
        screenMetrics.frameUnit = 1;
        PlaySoundCommand(type, AddRow(type, Ramp("a.wav")));
        const int a = track.currentHandle;
        EXPECT_EQ(VolumeOf(a), 250) << "or it would lose its beginning";
        EXPECT_TRUE(Fades(0, a, {{-1, 250}, {-1, 250}}));
        EXPECT_EQ(track.fadeCounter, -1);

        PlaySoundCommand(type, AddRow(type, Ramp("b.wav"), 80), 3);
        const int b = track.currentHandle;
        // A fade of 3 is made in four parts, and the first update still shows its beginning. The
        // old sound loses a quarter of 250 each time, rounded down, and the new one gains a
        // quarter of 200.
        EXPECT_TRUE(Fades(a, b, {{250, 0}, {187, 50}, {125, 100}, {62, 150}, {-1, 200}, {-1, 200}}));
        EXPECT_EQ(Saved(type).fileName, "b.wav");

        // A third sound cuts off the one that still fades. The second fades out from where it stands.
        PlaySoundCommand(type, 0, 99);
        Update(50);
        const int again = track.currentHandle;
        screenMetrics.frameUnit = 2;
        PlaySoundCommand(type, 65535, 4);
        // After 50 of 100 parts the third sound stands at 125. A fade of 4 makes five parts of 25,
        // and a frame unit of 2 takes two of them per update: 125, 75, 25, gone. Row 65535 means
        // no sound and is saved as -1.
        EXPECT_TRUE(Fades(b, again, {{-1, 125}, {-1, 75}, {-1, 25}, {-1, -1}}));
        EXPECT_EQ(Saved(type).id, -1);
        EXPECT_TRUE(IsSilent());
        EXPECT_TRUE(soundManager.loaded.empty());
    }
}

TEST_F(SoundTracksTest, FollowsThePlayersVolumeAndTheAgeOfTheGame) {
    gameSystem.bgmVolumePercent = 50;
    gameSystem.bgsVolumePercent = 10;
    PlaySoundCommand(bgm, AddRow(bgm, Ramp("a.wav"), 80));
    PlaySoundCommand(bgs, AddRow(bgs, Ramp("b.wav")));
    const int music = soundManager.bgm.currentHandle, ambience = soundManager.bgs.currentHandle;
    // The row's 80 is 200 for the library, halved by the setting to 100. The ambience has 250, of
    // which 10 percent are 25.
    EXPECT_TRUE(Fades(music, ambience, {{100, 25}, {100, 25}}));
    gameSystem.bgmVolumePercent = 100;
    basicGameData.version = 210;
    RefreshTrackVolume(bgm);
    // For a game of version 210 the 80 is used as it stands instead of being multiplied by 2.5.
    EXPECT_TRUE(Fades(music, ambience, {{80, 25}}));

    SetTrackVolume(bgm, 40);
    PlaySoundCommand(bgm, 0);
    RefreshTrackVolume(bgm);
    EXPECT_TRUE(Fades(music, ambience, {{40, 25}})) << "the music that plays already keeps its volume";

    PlaySoundCommand(bgm, noSoundRow);
    EXPECT_EQ(VolumeOf(music), -1);
    iniSettings.sound = 1;
    PlaySoundCommand(bgm, 0);
    // With this setting nothing is loaded, but the row is still noted, so that a save knows it.
    EXPECT_EQ(gameSystem.currentBgmId, 0);
    EXPECT_EQ(soundManager.bgm.currentHandle, 0);
}

TEST_F(SoundTracksTest, BeginsAndLoopsWhereTheRowOrTheFileSays) {
    // The later LOOPSTART counts. The loop runs from 500 to 1000 milliseconds, so after 2250 the
    // song has gone 1250 past its end, which is two rounds and 250 more: 750.
    Ramp("tagged.wav", 16000, "LOOPSTART=1 LOOPSTART=4000 LOOPLENGTH=4000");
    // The tag lies behind 1000 spaces and is not found, so this file loops from its beginning
    // unless the row says otherwise.
    Ramp("late.wav", 16000, std::string(1000, ' ') + "LOOPSTART=4000");
    Write("Data/late_loop.txt", "LOOPSTART=4000\nLOOPLENGTH=5000"s);  // means nothing to a game
    const struct {
        SoundType type;
        const char* file;
        int tempo, loopMs, startMs;
        int standsAt;  // in milliseconds, 2.25 seconds later
    } cases[] = {
        {bgm, "late.wav", 0, 0, 0, 250},    {bgm, "late.wav", 0, 1000, 0, 1250}, {bgm, "late.wav", 50, 0, 500, 1625},
        {bgm, "tagged.wav", 0, 0, 0, 750},  {bgm, "tagged.wav", 0, 100, 0, 450}, {bgs, "tagged.wav", 0, 0, 0, 750},
        {bgs, "late.wav", 200, 0, -5, 500},
    };
    for (const auto& c : cases) {
        PlaySoundCommand(c.type, AddRow(c.type, c.file, 0, c.tempo, c.loopMs), 0, c.startMs);
        // At tempo 50 a start at 500 leads to 500 + 1125 = 1625. A loop point in the row replaces
        // only the start of a tagged loop: from 100 to 1000, the place is 100 + 1250 % 900 = 450.
        // A negative start counts as 0.
        HandOutput::Hear(18000);
        EXPECT_EQ(GetTrackPosition(c.type), c.standsAt) << &c - cases;
    }
    PlaySoundCommand(bgm, gameSystem.currentBgmId, 0, 300);
    EXPECT_EQ(GetTrackPosition(bgm), 300);
    // The row that already plays is left alone unless a start is given.
    PlaySoundCommand(bgm, gameSystem.currentBgmId);
    EXPECT_EQ(GetTrackPosition(bgm), 300);

    PlayFile(bgs, "tagged.wav");
    HandOutput::Hear(18000);
    EXPECT_EQ(GetTrackPosition(bgs), 750);
}

TEST_F(SoundTracksTest, TellsThePlaceThatIsHeardNotThatWhichIsMixed) {
    PlaySoundCommand(bgm, AddRow(bgm, Ramp("song.wav")));
    PlaySoundCommand(bgs, AddRow(bgs, Ramp("rain.wav"), 0, 50));
    HandOutput::Hear(8000);
    const struct {
        std::optional<qz::OutputClock> clock;
        int musicAt, ambienceAt;
    } cases[] = {{{}, 1000, 500}, {{{7200, 8000}}, 900, 450}, {{{0, 8000}}, 0, 0}, {{{9000, 8000}}, 1000, 500}};
    // The clock tells how many frames have been heard at 8000 a second. 7200 of the 8000 mixed
    // ones are 900 milliseconds, and half of that for the track at tempo 50. A clock ahead of the
    // mixer is held to what was mixed.
    for (const auto& c : cases) {
        HandOutput::clock = c.clock;
        EXPECT_EQ(GetTrackPosition(bgm), c.musicAt) << &c - cases;
        EXPECT_EQ(GetTrackPosition(bgs), c.ambienceAt) << &c - cases;
    }
    HandOutput::clock.reset();
}

TEST_F(SoundTracksTest, TellsTheTurnOfASongWhenItIsHeard) {
    PlaySoundCommand(bgm, AddRow(bgm, Ramp("song.wav"), 0, 0, 1500));
    PlaySoundCommand(bgs, AddRow(bgs, Ramp("rain.wav")));
    constexpr int delay = 800;
    const struct {
        int frames, musicAt, ambienceAt;
    } cases[] = {{16000, 1900, 1900}, {400, 1950, 1950}, {400, 1500, 0}, {400, 1550, 50}, {3200, 1950, 450}};
    // What is heard lags 100 milliseconds behind the mixer. After 16400 frames both sounds have
    // already turned in the mixer, at 16000, but 15600 are heard, which is still 1950. Only at
    // 16800 does the turn arrive, at 1500 for the song and at 0 for the rain.
    for (int mixed = 0; const auto& c : cases) {
        HandOutput::Hear(c.frames);
        mixed += c.frames;
        HandOutput::clock = {{static_cast<uint64_t>(mixed - delay), 8000}};
        EXPECT_EQ(GetTrackPosition(bgm), c.musicAt) << mixed;
        EXPECT_EQ(GetTrackPosition(bgs), c.ambienceAt) << mixed;
    }
    HandOutput::clock.reset();
}

TEST_F(SoundTracksTest, ReadsAWaveFileAsItPlaysHoweverLongItIs) {
    constexpr int seconds = 70'000;
    Write("Data/long.wav", wave::Riff(wave::FormatChunk() + wave::Chunk("data", {}, seconds * 16'000)));
    // The chunk states its size without holding any data, and this lengthens the file to match.
    // Its 560 million samples times 1000 would not fit into 32 bits on the way to milliseconds.
    std::filesystem::resize_file("Data/long.wav", 44 + seconds * int64_t{16'000});
    for (const SoundType type : {bgm, bgs}) {
        PlayFile(type, "long.wav");
        EXPECT_EQ(GetTrackLength(type), seconds * 1000);
    }
}

TEST_F(SoundTracksTest, PlaysFilesThroughTheSpareRows) {
    AddRow(bgm, Ramp("a.wav"));
    EXPECT_EQ(PlaySoundFile(bgm, 0, 0, 100, 100, 0, "a\nb"), noSoundRow);
    PlayFile(bgm, "a.wav\r\n80\n120\n500");
    const int music = soundManager.bgm.currentHandle;
    EXPECT_TRUE(Fades(0, music, {{-1, 200}, {-1, 200}}));
    EXPECT_EQ(gameSystem.currentBgmId, 1);
    EXPECT_EQ(qz::GetSoundHandleFrequency(music), 9600);
    EXPECT_EQ(gameSystem.bgmFileParams.loopPoint, 500);

    // The file that plays only changes.
    EXPECT_EQ(PlaySoundFile(bgm, 1, 0, 40, 50, 0, "a.wav"), nothingToPlay);
    // Two parts lead from 200 to 100, which is a volume of 40. The handle stays the same and only
    // its volume and frequency change.
    EXPECT_TRUE(Fades(0, music, {{-1, 200}, {-1, 150}, {-1, 100}}));
    EXPECT_EQ(qz::GetSoundHandleFrequency(music), 4000);
    PlayFile(bgm, "a.wav\n0");
    // A 0 in the text stands for the usual volume of 100. Even a fade of 0 shows the old volume
    // for one update.
    EXPECT_TRUE(Fades(0, music, {{-1, 100}, {-1, 250}}));

    for (int call = 1; call <= 10; ++call) PlayFile(bgm, Ramp(std::to_string(call) + ".wav", 10));
    EXPECT_EQ(gameSystem.currentBgmId, 1);
    // The newest file is always in the row right behind the one that was added, so playing files
    // does not make the table grow without end.
    EXPECT_EQ(RowFileName(bgm, 1), "10.wav");
    EXPECT_EQ(RowFileName(bgm, 10), "");
    Update(2);
    EXPECT_EQ(soundManager.loaded.size(), 1u);

    PlayFile(bgm, "missing.wav");
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("Cannot locate sound file [Data/missing.wav]")));
    Update(2);
    EXPECT_TRUE(IsSilent());
}

TEST_F(SoundTracksTest, AFileThatItsRowPlaysOnlyChanges) {
    for (const SoundType type : {bgm, bgs}) {
        PlaySoundCommand(type, AddRow(type, Ramp("a.wav")));
        const int handle = soundManager.Track(type).currentHandle;
        HandOutput::Hear(800);
        EXPECT_EQ(PlaySoundFile(type, 1, 0, 40, 100, 0, "a.wav"), nothingToPlay);
        EXPECT_TRUE(Fades(0, handle, {{-1, 250}, {-1, 175}, {-1, 100}}));
        PlaySoundCommand(type, 0, 1);
        EXPECT_TRUE(Fades(0, handle, {{-1, 100}, {-1, 175}, {-1, 250}})) << "its row brings it back";
        // Only the 800 samples heard before the change have moved it, as updates do not.
        EXPECT_EQ(GetTrackPosition(type), 100) << "it never began anew";
    }
}

TEST_F(SoundTracksTest, MidiFadesPausesAndGivesWay) {
    Write("Data/a.MIDI", "MThd"s);
    const int song = AddRow(bgm, "a.MIDI", 0, 150, 30), other = AddRow(bgm, "a.MIDI", 50, 0, -40);
    PlaySoundCommand(bgm, song, 1, 700);
    // The key shift of 30 is limited to 24, as -40 below is to -24. A fade begins at -127, which
    // is silence, and a volume of 100 ends at -12.
    EXPECT_EQ(TakeMidiCalls(), "add 1 4, add 2 4, volume -127, tempo 150, play 1 700 24");
    Update(4);
    EXPECT_EQ(TakeMidiCalls(), "volume -125, volume -76, volume -12");
    PlaySoundCommand(bgm, song, 0, 300);
    EXPECT_EQ(TakeMidiCalls(), "stop, play 1 300 24");

    gameSystem.bgmVolumePercent = 0;
    RefreshTrackVolume(bgm);
    Update(1);
    PlaySoundCommand(bgm, other);
    Update(2);
    // At a volume of 0 the music is paused rather than played silently, and a song that begins
    // then is started and paused at once.
    EXPECT_EQ(TakeMidiCalls(), "pause, volume -127, tempo 100, play 2 0 -24, pause, volume -125");
    gameSystem.bgmVolumePercent = 200;
    RefreshTrackVolume(bgm);
    Update(1);
    // The row's 50 at 200 percent makes 100, hence -12 again.
    EXPECT_EQ(TakeMidiCalls(), "restart, volume -12");

    PlaySoundCommand(bgm, AddRow(bgm, Ramp("b.wav"), 50), 1);
    EXPECT_TRUE(Fades(0, soundManager.bgm.currentHandle, {{-1, 0}, {-1, 125}, {-1, 250}}));
    EXPECT_EQ(TakeMidiCalls(), "volume -12, volume -76, volume -125, stop");

    PlayFile(bgm, "a.MIDI");
    EXPECT_EQ(TakeMidiCalls(), "add 4 4, volume 114, tempo 100, play 4 0 0");
    // This name is not looked up as a file: it stops the music and clears the player.
    PlayFile(bgm, "INITIALIZE");
    EXPECT_EQ(TakeMidiCalls(), "stop, clear");
    EXPECT_TRUE(IsSilent());
}

TEST_F(SoundTracksTest, SavedTracksPlayAgain) {
    PlaySoundCommand(bgm, AddRow(bgm, Ramp("old.wav")));
    const int old = soundManager.bgm.currentHandle;
    StopSoundTracks();
    gameSystem.currentBgmId = Game_System::soundPlayedByFile;
    gameSystem.bgmFileName = Ramp("saved.wav");
    gameSystem.bgmFileParams = {.volume = 60, .tempo = 200, .loopPoint = 1000};
    gameSystem.currentBgsId = AddRow(bgs, Ramp("rain.wav"), 20);
    RestartSavedSoundTracks();
    EXPECT_EQ(VolumeOf(old), -1);
    EXPECT_TRUE(Fades(soundManager.bgm.currentHandle, soundManager.bgs.currentHandle, {{150, 50}}));
    HandOutput::Hear(10000);
    // At tempo 200 the 1.25 seconds are 2500 milliseconds of the song, 500 past its end, and the
    // loop begins at 1000.
    EXPECT_EQ(GetTrackPosition(bgm), 1500);
    EXPECT_EQ(GetTrackPosition(bgs), 1250);
    EXPECT_EQ(gameSystem.bgmFileName, "saved.wav");

    // Unlike the 0 in a file's text, a track volume of 0 is kept as silence, also when it is
    // loaded twice.
    SetTrackVolume(bgm, 0);
    for (int load = 0; load < 2; ++load) {
        gameSystem.currentBgmId = Game_System::soundPlayedByFile;
        RestartSavedSoundTracks();
        EXPECT_EQ(VolumeOf(soundManager.bgm.currentHandle), 0);
    }
}

TEST_F(SoundTracksTest, ASaveMadeWithoutSoundKnowsTheTracks) {
    Write("Data/song.mid", "MThd"s);
    const int row = AddRow(bgm, Ramp("row.wav"), 60, 200);
    const struct {
        SoundType type;
        int row;
        std::string file;
        int volume, tempo;
    } cases[] = {
        {bgm, row, "", 60, 200},
        {bgm, noSoundRow, Ramp("file.wav") + "\n70\n50", 70, 50},
        {bgs, noSoundRow, "file.wav\n0\n0\n0", 100, 100},
        {bgm, noSoundRow, "song.mid\n80\n120\n7", 80, 120},
    };
    for (const bool hasSound : {false, true}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.file);
            const SoundTrack& track = soundManager.Track(c.type);
            iniSettings.sound = hasSound ? 3 : 1;
            c.file.empty() ? PlaySoundCommand(c.type, c.row) : PlayFile(c.type, c.file);
            EXPECT_EQ(track.rowVolume, c.volume);
            EXPECT_EQ(track.tempo, c.tempo);
            const int noted = track.rowVolume;  // by a menu, which turns the music down and up again
            SetTrackVolume(c.type, 10);
            SetTrackVolume(c.type, noted);

            iniSettings.sound = 3;
            // Drops the calls made so far, so that those checked below come from the load. For a
            // MIDI file the fourth line is the key, 7 here.
            TakeMidiCalls();
            SaveAndLoad();
            EXPECT_EQ(track.volume, c.volume);
            EXPECT_EQ(track.tempo, c.tempo);
            EXPECT_FALSE(Saved(c.type).fileName.empty());
            EXPECT_THAT(TakeMidiCalls(), HasSubstr(c.file.starts_with("song") ? "0 7" : ""));
            iniSettings.sound = hasSound ? 3 : 1;
            PlaySoundCommand(c.type, noSoundRow);
            EXPECT_EQ(Saved(c.type).fileName, "");
        }
    }
}

TEST_F(SoundTracksTest, MutedMusicStaysMutedWhenTheNextRowFailsToLoad) {
    gameSystem.bgmVolumePercent = 0;
    PlaySoundCommand(bgm, AddRow(bgm, Ramp("a.wav")));
    PlaySoundCommand(bgm, AddRow(bgm, "gone.wav", 100));
    Update(2);
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("gone.wav")));
    // A result of -1 would mean that no sound is left. The old music is still the current one, and
    // the 100 of the failed row must not reach it.
    EXPECT_EQ(VolumeOf(soundManager.bgm.currentHandle), 0);
}

TEST_F(SoundTracksTest, ReportsWhatItCannotLoadOnce) {
    Write("Data/a.mid", "MThd"s);
    Write("Data/noise.wav", "no sound at all"s);
    const struct {
        SoundType type;
        const char* file;
        const char* message;
    } cases[] = {
        {bgm, "gone.mid", "Cannot locate MIDI file type 1-0:gone.mid"},
        {bgm, "gone.wav", "Data/gone.wav"},
        {bgs, "", "2-0"},
        {bgs, "a.mid", "a MIDI file is set as BGS"},
        {se, "a.mid", "a MIDI file is set as SE"},
        {se, "../../outside.wav", "outside.wav"},
    };
    for (const auto& c : cases) {
        PlaySoundCommand(c.type, AddRow(c.type, c.file));
        EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr(c.message)));
    }
    // This file exists but cannot be read as a sound. Its load fails without a message, as the
    // only one taken below is about the picture.
    EXPECT_FALSE(LoadSoundFromDb(se, AddRow(se, "noise.wav")));
    PlayFile(se, Ramp("picture.png"));
    EXPECT_THAT(TakeErrors(), ElementsAre(HasSubstr("is an image")));
}

TEST_F(SoundTracksTest, TheMidiPlayerMayBeMissing) {
    midiPlayer.reset();
    win::testing::HideFunction("GGS4Play");
    EXPECT_FALSE(LoadMidiPlayer("Z:/games/"));
    Write("Data/a.mid", "MThd"s);
    const int song = AddRow(bgm, "a.mid");
    PlaySoundCommand(bgm, AddRow(bgm, Ramp("before.wav")));
    PlaySoundCommand(bgm, song);
    PlayFile(bgm, "a.mid");
    // Without a player a MIDI row still ends the wave before it, and the track then has no
    // position.
    Update(2);
    EXPECT_TRUE(IsSilent());
    EXPECT_EQ(GetTrackPosition(bgm), -1);
}

}  // namespace
