/*
 * Tests what a transfer does to music and ambience, from the row or file that the new map names to
 * the volume heard in the frames after it. Enter stores a fresh one-tile map, fills in its sound
 * fields and transfers the player there. The tests then look at the sound manager's tracks, at the
 * volume of the handle that plays and at whether there is any sound at all. Scripts are played by
 * setting track volumes or replacing sounds between the frames.
 */
#include "Game_Interpreter.h"
#include "MapTransfer.h"
#include "Script.h"
#include "SoundManagerTest.h"
#include "TextMap.h"

namespace {

class MapMusicTest : public SoundManagerTest {
protected:
    // What a map can have in place of a row of the sound table.
    static constexpr int stop = -1, keep = -2, byFile = -3;

    // Onto a new map. `file` is what it names by file.
    void Enter(int musicRow, int ambienceRow, const std::string& file, int framesLater = 10) {
        // A new id each time, so every call leads onto a different map.
        ASSERT_TRUE(TextMap(1, 1).Store(++mapId_));
        SetDbNumber(systemDatabase, systemType::maps, mapId_, 1, musicRow);
        SetDbNumber(systemDatabase, systemType::maps, mapId_, 2, ambienceRow);
        // Music and ambience get the same text, which counts only for the one whose row is byFile.
        SetDbString(systemDatabase, systemType::maps, mapId_, 5, file);
        SetDbString(systemDatabase, systemType::maps, mapId_, 6, file);
        ASSERT_TRUE(TransferMap(mapId_, 0, 0));
        Update(framesLater);
    }

private:
    int mapId_ = -1;
};

TEST_F(MapMusicTest, ATransferStartsKeepsOrStopsMusicAndAmbience) {
    const int theme = AddRow(bgm, Ramp("Theme.wav"), 60);
    const std::string rain = Ramp("Rain.wav") + "\n40\n100";
    RestartSoundManager();

    gameSystem.bgmVolumePercent = 50;
    Enter(theme, byFile, rain);
    EXPECT_EQ(gameSystem.currentBgmId, theme);
    // The row's 60 at 50 percent. The 40 of the ambience is not lessened, as the percentage is for
    // music only.
    EXPECT_EQ(soundManager.bgm.volume, 30);
    EXPECT_EQ(soundManager.bgs.volume, 40);
    const int rainHandle = soundManager.bgs.currentHandle;

    Enter(keep, byFile, rain);
    EXPECT_EQ(gameSystem.currentBgmId, theme);
    // The same file named again goes on playing under its handle and doesn't start over.
    EXPECT_EQ(soundManager.bgs.currentHandle, rainHandle);
    EXPECT_FALSE(IsSilent());

    Enter(stop, stop, "");
    EXPECT_TRUE(IsSilent());
}

TEST_F(MapMusicTest, MusicThatASceneTurnedDownIsBackOnTheNextMap) {
    Write("Data/song.mid", "MThd");
    // Once as a wave file and once as MIDI.
    for (const std::string& file : {Ramp("theme.wav"), std::string("song.mid")}) {
        const int music = AddRow(bgm, file, 80), ambience = AddRow(bgs, "theme.wav");
        RestartSoundManager();
        Enter(music, ambience, "");
        const int handle = soundManager.bgm.currentHandle;
        SetTrackVolume(bgm, 10);
        SetTrackVolume(bgs, 20);
        Enter(keep, keep, "");
        EXPECT_EQ(soundManager.bgm.volume, 10);
        Enter(music, ambience, "");
        // Naming the music again brings back the volume of its row without a restart, while the
        // ambience stays at the 20 that the scene gave it.
        EXPECT_EQ(soundManager.bgm.volume, 80);
        EXPECT_EQ(soundManager.bgm.currentHandle, handle) << "it goes on";
        EXPECT_EQ(soundManager.bgs.volume, 20);
    }
}

TEST_F(MapMusicTest, AVolumeThatAScriptSetsInEveryFrameHoldsOnTheNextMapToo) {
    const int theme = AddRow(bgm, Ramp("theme.wav")), march = AddRow(bgm, Ramp("march.wav"));
    const int wind = AddRow(bgs, Ramp("wind.wav"));
    RestartSoundManager();
    const std::pair<int, int> maps[] = {{theme, stop}, {theme, wind}, {march, stop}, {byFile, byFile}, {keep, keep}};
    for (const auto& [music, ambience] : maps) {
        // Set anew in each of three frames, so the volume counts as one that a script looks after,
        // and the next map must not be loud before the script has its turn.
        for (const int volume : {12, 11, 10}) {  // as with the distance to a waterfall
            SetTrackVolume(bgm, volume);
            SetTrackVolume(bgs, volume);
            Update(1);
        }
        Enter(music, ambience, Ramp("rain.wav"), 0);
        // The first two frames have to stay quiet. In the third the sound may rise, but not yet to
        // the full volume of about 250. A stopped track gives -1 and passes as well.
        for (const int loudest : {30, 30, 150}) {
            EXPECT_LT(VolumeOf(soundManager.bgm.currentHandle), loudest) << music;
            EXPECT_LT(VolumeOf(soundManager.bgs.currentHandle), loudest) << ambience;
            Update(1);
        }
    }
    Update(20);
    EXPECT_LT(VolumeOf(soundManager.bgm.currentHandle), 30) << "kept";
    // No volume was set during the 20 frames before, so here the map's own volume counts at once.
    Enter(theme, wind, "", 1);
    EXPECT_GT(VolumeOf(soundManager.bgm.currentHandle), 200) << "no script sets it any more";
    EXPECT_GT(VolumeOf(soundManager.bgs.currentHandle), 200);
}

TEST_F(MapMusicTest, ASoundThatAScriptReplacesAtOnceIsNeverHeard) {
    // A file of zeros plays like any other but can't be heard, so any sound must come from what
    // the map named.
    Write("Data/silence.wav", wave::File(std::vector<int16_t>(8000)));
    Write("Data/song.mid", "MThd");
    const int music = AddRow(bgm, Ramp("music.wav")), song = AddRow(bgm, "song.mid"), rain = AddRow(bgs, "music.wav");
    const int silence = AddRow(bgm, "silence.wav"), calm = AddRow(bgs, "silence.wav");
    RestartSoundManager();
    for (const int named : {music, song}) {
        // By a page of the map, the script behind the transfer, and an autorun event.
        for (const int framesLater : {0, 1, 2}) {
            TakeMidiCalls();
            // A script that is still under way behind the transfer, as it would be when it goes on
            // to replace the music.
            mainInterpreter.Start(script::Script{script::line::Wait{1}}, {});
            Enter(named, rain, "", framesLater);
            EXPECT_TRUE(IsSilent()) << framesLater;
            PlaySoundCommand(bgm, silence);
            PlaySoundCommand(bgs, calm);
            for (int frame = 0; frame < 4; ++frame) {
                Update(1);
                EXPECT_TRUE(IsSilent()) << framesLater;
            }
            // The silence of the samples says nothing about MIDI, so its calls are looked at too:
            // the song must never have been started.
            EXPECT_THAT(TakeMidiCalls(), testing::Not(testing::HasSubstr("play")));
        }
    }
}

TEST_F(MapMusicTest, OneFileIsMusicHereAndAmbienceThere) {
    const std::string wind = Ramp("wind.wav");
    const std::pair<int, int> maps[] = {{stop, byFile}, {byFile, stop}, {stop, byFile}, {byFile, byFile}};
    for (const auto& [music, ambience] : maps) {
        Enter(music, ambience, wind);
        // 250 is the full volume for a file named without one, and -1 means that the track plays
        // nothing. On the last map both tracks play the file at once, each with a handle of its
        // own.
        EXPECT_EQ(VolumeOf(soundManager.bgm.currentHandle), music == byFile ? 250 : -1);
        EXPECT_EQ(VolumeOf(soundManager.bgs.currentHandle), ambience == byFile ? 250 : -1);
    }
}

}  // namespace
