/*
 * Plays songs of one note in each MIDI mode, listens to the simulated sound card and checks what
 * the music functions report. Start chooses the mode, then Play hands the song to DirectMusic if
 * that is running and otherwise to MCI through a file. HearFor moves time forward and lets window
 * messages through, by which MCI tells that a song has ended. Further tests cover a sound as the
 * current music and a capture that becomes a WAVE file.
 */
#include "QzMusic.h"

#include "MidiFiles.h"
#include "OutputTest.h"
#include "QzMciSong.h"
#include "QzSoundCapture.h"
#include "QzSoundLoad.h"

using namespace qz;
using namespace hearing;

namespace {

class MusicTest : public OutputTest {
protected:
    // The settings must be in place before StartOn, since the start acts on them.
    static void Start(MidiMode mode) {
        midiMode = mode;
        waveOutSettings.use = true;  // needs no real time when the test plays the sound card by hand
        StartOn({.rate = cardRate});
    }

    // Does what a loader of songs would do. The song is one note of 300 ms.
    static int Play(int key, bool loop = false) {
        MusicHandle& music = *FindHandleRecord<MusicHandle>(NewHandle(HandleType::Music));
        const std::string file = midi::File({midi::Flute() + midi::Note(key, 60)});
        music.midiData.assign(file.begin(), file.end());
        music.playing = true;
        GetDirectMusic() ? PlaySegment(music, *GetDirectMusic()) : PlayFile(music, loop);
        return music.handle;
    }

    // A step hears a hundredth of a second and then handles the messages, so news of a song's end
    // waits 10 ms at most.
    static Frames HearFor(int milliseconds) {
        Frames heard;
        for (int time = 0; time < milliseconds; time += 10) {
            std::ranges::copy(win::testing::HearSoundCard(cardRate / 100), std::back_inserter(heard));
            PumpWindowMessages();
        }
        return heard;
    }

    // What is left of a song after the moment that it takes to fade.
    static float PeakOfRest() {
        HearFor(10);
        return Peak(HearFor(20));
    }

    static bool HasSongFile() { return std::filesystem::exists("song.mid"); }

private:
    // ASSERT_EQ needs a function that returns void, and a failure leaves only this helper: Play
    // still returns the handle.
    static void PlaySegment(MusicHandle& music, DirectMusic& direct) {
        const win::DMUS_OBJECTDESC file{.llMemLength = std::ssize(music.midiData), .pbMemData = music.midiData.data()};
        void* segment = nullptr;
        ASSERT_EQ(direct.loader->GetObject(&file, win::IID_IDirectMusicSegment8, &segment), win::S_OK);
        music.segment = static_cast<win::IDirectMusicSegment8*>(segment);
        music.segment->Download(direct.performance);
        ASSERT_EQ(direct.performance->PlaySegment(music.segment, 0, 0), win::S_OK);
    }

    static void PlayFile(MusicHandle& music, bool loop) {
        Write("song.mid", music.midiData);
        win::MCI_OPEN_PARMS open{.lpstrElementName = u"song.mid"};
        ASSERT_EQ(WinApi().mciSendCommandW(0, win::MCI_OPEN, win::MCI_OPEN_ELEMENT, &open), 0);
        // MCI_NOTIFY has MCI post a message to the main window when the song ends, which HearFor
        // pumps.
        win::MCI_PLAY_PARMS play{.dwCallback = GetMainWindowHandle()};
        ASSERT_EQ(WinApi().mciSendCommandW(open.wDeviceID, win::MCI_PLAY, win::MCI_NOTIFY, &play), 0);
        mciSong = {music.handle, open.wDeviceID, true, loop, u"song.mid"};
    }
};

class MusicInEachMode : public MusicTest, public testing::WithParamInterface<int> {};

INSTANTIATE_TEST_SUITE_P(Mode, MusicInEachMode, testing::Values(0, 1, 2));

TEST_P(MusicInEachMode, ASongPlaysUntilItEndsIsStoppedOrIsDeleted) {
    Start(MidiMode{GetParam()});
    const int ended = Play(69);
    // The song lasts 300 ms: it still sounds up to 250, and 100 more take it past its end.
    EXPECT_EQ(StrongestKey(HearFor(250)), 69);
    EXPECT_EQ(CheckMusicPlaying(ended), 1);
    HearFor(100);
    EXPECT_EQ(CheckMusicPlaying(ended), 0);

    const int stopped = Play(76);
    ReleaseHandle(ended);
    EXPECT_EQ(StrongestKey(HearFor(150)), 76) << "the other song goes on";
    EXPECT_EQ(CheckMusicPlaying(stopped), 1);
    EXPECT_EQ(StopMusic(stopped), 0);
    EXPECT_EQ(CheckMusicPlaying(stopped), 0);
    EXPECT_EQ(PeakOfRest(), 0);
    EXPECT_FALSE(HasSongFile());

    const int deleted = Play(72);
    EXPECT_GT(Peak(HearFor(100)), 0.01);
    ReleaseHandle(deleted);
    EXPECT_EQ(PeakOfRest(), 0);
    // A deleted handle gives -1, while a song that ended or was stopped gave 0.
    EXPECT_EQ(CheckMusicPlaying(deleted), -1);
    EXPECT_EQ(StopMusic(deleted), -1);
}

TEST_F(MusicTest, MciLoopsAndLeavesNoFile) {
    Start(MidiMode::Mci);
    const int music = Play(69, true);
    // 650 ms lie in the third pass, from 600 to 900, and the next 200 stay within it. With the
    // loop off, another 150 reach 1000, past the end of that pass.
    HearFor(650);
    EXPECT_EQ(StrongestKey(HearFor(200)), 69);
    EXPECT_EQ(CheckMusicPlaying(music), 1);

    mciSong.loop = false;
    HearFor(150);
    EXPECT_EQ(CheckMusicPlaying(music), 0);
    EXPECT_TRUE(HasSongFile());
    TerminateLibrary();
    EXPECT_FALSE(HasSongFile());
}

TEST_F(MusicTest, DirectMusicNoticesASongThatEndedUnseenAndAnError) {
    Start(MidiMode::DirectMusic);
    const int unseen = Play(69);
    // Half a second passes without messages, longer than the song, so its end can be noticed only
    // afterwards.
    win::testing::HearSoundCard(cardRate / 2);
    HearFor(20);
    EXPECT_EQ(CheckMusicPlaying(unseen), 0);

    const int broken = Play(69);
    HearFor(20);
    win::testing::FailCall("IDirectMusicPerformance8::IsPlaying");
    HearFor(10);
    EXPECT_EQ(CheckMusicPlaying(broken), 0);
}

TEST_F(MusicTest, TheCurrentMusicMayBeASound) {
    Start(MidiMode::Mci);
    const int music = NewHandle(HandleType::Music), sound = LoadTone(500);
    EXPECT_EQ(CheckMusicPlaying(sound), -1);
    PlaySoundHandle(sound, SoundPlayType::Loop);
    currentMusic = {.handle = sound, .isSound = true};
    // While a sound is the current music, a music handle without a song reports the sound's state,
    // and stopping it deletes the sound.
    EXPECT_EQ(CheckMusicPlaying(music), 1);
    EXPECT_EQ(StopMusic(music), 0);
    EXPECT_EQ(CheckSoundHandlePlaying(sound), -1);
    EXPECT_EQ(CheckMusicPlaying(music), 0);

    currentMusic = {.handle = music};
    EXPECT_EQ(ReleaseCurrentMusic(), 0);
    EXPECT_EQ(CheckMusicPlaying(music), -1);
}

TEST_F(MusicTest, ACaptureIsAWaveFileOnceTheSystemHasEnded) {
    Start(MidiMode::Mci);
    EXPECT_EQ(FinishSoundCapture(), -1);
    // 46 bytes leave room for the header. The 200 samples behind it are 100 stereo frames or 400
    // bytes. Shutting the sound system down fills the header in: the size at offset 4 leaves out
    // the first 8 bytes, so it is 446 - 8 = 438.
    const std::string written = std::string(46, '?') + wave::Bytes(wave::Ramp(0, 200));
    soundCapture.emplace(WriteOnlyFile(u"capture.wav"), 100);
    soundCapture->file.Write(written.data(), written.size());
    ShutdownSoundSystem();

    ASSERT_EQ(InitializeSoundSystem(), 0);
    const SoundHandle* sound = FindSound(LoadSoundFileWithParams({}, u"capture.wav"));
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->format, (PcmFormat{2, 44100, 16}));
    EXPECT_EQ(std::string(sound->samples->Bytes().begin(), sound->samples->Bytes().end()), written.substr(46));
    EXPECT_EQ(Read("capture.wav").substr(4, 4), wave::Bytes<uint32_t>({400 + 38}));

    soundCapture.emplace(WriteOnlyFile(u"no folder/capture.wav"));
    EXPECT_EQ(FinishSoundCapture(), -1);
}

}  // namespace
