/*
 * Runs sound commands through the main interpreter and checks the sound manager's tracks, volumes
 * and loaded files. A script runs in full before time moves on, so its commands all take effect
 * between two calls of Update. Playing time advances separately, by the samples that
 * HandOutput::Hear takes.
 */
#include "EventStart.h"
#include "Game_Variables.h"
#include "ScriptSound.h"
#include "ScriptVariable.h"
#include "SoundManagerTest.h"

using namespace script;

namespace {

class SoundCommandsTest : public SoundManagerTest {
protected:
    static void Run(const Script& lines) {
        SetupMainInterpreter(mainInterpreter, true);
        mainInterpreter.Start(lines, {});
        RunInterpreter(mainInterpreter);
    }
};

TEST_F(SoundCommandsTest, PlayRowsAndFilesAndTellTheirTimes) {
    AddRow(bgm, Ramp("theme.wav"));
    Ramp("rain7.wav", 4000);
    WriteVariable(V(0), 7);
    Run({line::Sound{.type = 0, .row = 0, .startMs = 500}, Play(bgs, "rain\\v[0].wav", 0, 40, 200),
         Play(bgs, "rain7.wav", 0, 20, 50), line::Sound{.type = 3}});
    // The 4000 samples of rain7.wav last 500 ms, so 800 samples are 100 ms. The music, started at
    // 500, stands at 600 ms, and the background sound, at half speed, at only 50 ms.
    Update(2);
    HandOutput::Hear(800);
    EXPECT_EQ(VolumeOf(soundManager.bgs.currentHandle), 50);
    Run({line::TrackTime{0, 0, V(1)}, line::TrackTime{0, 1, V(2)}, line::TrackTime{1, 0, V(3)}, Stop(bgm),
         line::TrackTime{0, 0, V(4)}, line::SoundFileLength{V(5), "rain7.wav"},
         line::SoundFileLength{V(6), "gone.wav"}});
    std::vector<int> times;
    for (int variable = 1; variable <= 6; ++variable) times.push_back(ReadVariable(V(variable)));
    EXPECT_THAT(times, testing::ElementsAre(600, 2000, 50, -1, 500, -1));
}

// A volume set again and again must not cut a fade short, whereas one set a single time behind the
// play command ends it at once.
TEST_F(SoundCommandsTest, AFadeGoesOnThoughAScriptSetsTheSameInEveryFrame) {
    const std::vector<int> wholeFade = {0, 50, 100, 150, 200, 250, 250, 250}, atOnce(8, 250);
    for (const SoundType type : {bgm, bgs}) {
        const int volume = variableId::system + (type == bgm ? 95 : 97);
        const int setting = variableId::system + (type == bgm ? 100 : 101);
        const int loud = AddRow(type, Ramp("loud.wav")), quiet = AddRow(type, Ramp("quiet.wav"), 40);
        // For each case, before runs during four frames, change runs once, and after runs while
        // the volumes are collected.
        const struct {
            // The row's own volume of 40 would end the fade at 100. Reaching 250 shows that the
            // volume set by the script replaces it.
            const char* name;
            Script before, change, after;
            int every;  // frames
            std::vector<int> heard;
        } cases[] = {
            {"the options", Set(setting, 100), Play(type, "file.wav", 4), Set(setting, 100), 1, wholeFade},
            {"the row's volume", Set(volume, 100), Play(type, quiet, 4), Set(volume, 100), 1, wholeFade},
            {"behind a wait", Set(volume, 100), Play(type, "file.wav", 4), Set(volume, 100), 2, wholeFade},
            {"the music itself", {}, {}, Play(type, "file.wav", 4), 1, {0, 50, 90, 120, 152, 185, 217, 250}},
            {"only once", {}, {Play(type, "file.wav", 4), Set(setting, 100)}, {}, 1, atOnce},
            {"before and behind", {}, {Set(volume, 100), Play(type, "file.wav", 4), Set(volume, 100)}, {}, 1, atOnce},
        };
        Ramp("file.wav");
        for (const auto& c : cases) {
            // Every case starts from the loud row, so that nothing of the previous case's fade is
            // left to hear.
            PlaySoundCommand(type, loud);
            const auto run = [&](const Script& script, int frame) {
                if (frame % c.every == 0) Run(script);
            };
            for (int frame = 0; frame < 4; ++frame) run(c.before, frame), Update(1);
            Run(c.change);
            std::vector<int> heard;
            for (int frame = 0; frame < std::ssize(c.heard); ++frame) {
                run(c.after, frame);
                Update(1);
                heard.push_back(VolumeOf(soundManager.Track(type).currentHandle));
            }
            EXPECT_EQ(heard, c.heard) << c.name;
        }
    }
}

TEST_F(SoundCommandsTest, PreloadAndRelease) {
    AddRow(bgm, Ramp("theme.wav"));
    for (const char* name : {"a.wav", "b.wav"}) AddRow(se, Ramp(name));
    Run({Play(bgm, 0), line::PreloadSound{2, 0}, line::PreloadSound{2, 1}, line::ReleaseSound{2, 0},
         line::ReleaseSound{0, 0}});
    // Three files were loaded and two releases asked for, yet two files remain: music that is
    // playing is not released this way. ReleaseSounds{0} spares it too, while ReleaseSounds{1}
    // drops even that.
    EXPECT_EQ(soundManager.loaded.size(), 2u);
    Run(line::ReleaseSounds{0});
    EXPECT_EQ(soundManager.loaded.size(), 1u);
    Run(line::ReleaseSounds{1});
    EXPECT_TRUE(soundManager.loaded.empty());

    // A row whose file has been released can still be played, as it is loaded again.
    Run(Play(bgm, 0));
    Update(2);
    EXPECT_FALSE(IsSilent());
}

}  // namespace
