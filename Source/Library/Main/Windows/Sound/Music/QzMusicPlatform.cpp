/*
 * Plays songs in one of two ways: DirectMusic segments while its output is open, or else a single
 * song that MCI plays from a temporary file. What GetDirectMusic() answers at the moment of a call
 * picks the way. The MCI way keeps its state in mciSong, and MidiNotifyProcess() moves it on: a
 * looping song starts again, another one has its device closed.
 */
#include "QzMusicPlatform.h"

#include <utility>

#include "QzDirectMusicOutput.h"
#include "QzMciSong.h"
#include "QzSoundSystem.h"
#include "QzStream.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

// Clearing the loop flag first makes MidiNotifyProcess() close the device; with the flag still set
// it would start the song again. Without an open device nothing happens.
void CloseMciSong() {
    mciSong.loop = false;
    MidiNotifyProcess();
}

void DeleteTemporaryFile() {
    if (!mciSong.temporaryFile.empty()) DeleteFileByPath(std::exchange(mciSong.temporaryFile, {}));
}

}  // namespace

int MidiNotifyProcess() {
    if (mciSong.loop) {
        win::MCI_PLAY_PARMS fromStart{.dwCallback = GetMainWindowHandle(), .dwFrom = 0};
        WinApi().mciSendCommandW(mciSong.device, win::MCI_PLAY, win::MCI_NOTIFY | win::MCI_FROM, &fromStart);
        mciSong.playing = true;
    } else if (std::exchange(mciSong.playing, false)) {
        WinApi().mciSendCommandW(mciSong.device, win::MCI_CLOSE, 0, nullptr);
    }
    return 0;
}

int CheckMusicPlayingPlatform(const MusicHandle& music) {
    if (GetDirectMusic()) return music.playing;
    return midiMode == MidiMode::Mci ? mciSong.playing : -1;
}

// MCI has one song for the whole library, so its state counts for this handle only when mciSong
// names it. An answer of -1 counts as not playing.
bool IsOwnSongPlaying(const MusicHandle& music) {
    return CheckMusicPlayingPlatform(music) == 1 && (GetDirectMusic() || mciSong.music == music.handle);
}

void StopMusicPlatform(const MusicHandle& music) {
    if (DirectMusic* direct = GetDirectMusic()) {
        if (music.segment) direct->performance->StopEx(music.segment, 0, 0);
    } else {
        CloseMciSong();
    }
    // Comes after the close, because Windows may refuse to delete a file that the device still has
    // open.
    DeleteTemporaryFile();
}

void TakeLateMusicNotices() {
    constexpr int passes = 5;
    for (int pass = 0; pass < passes && midiMode == MidiMode::Mci; ++pass) PumpWindowMessagesUnlocked();
}

// A performance may need a moment to begin. Until it has, its answer says nothing about the song's end.
void UpdateMusicPlayingState(MusicHandle& music) {
    DirectMusic* direct = GetDirectMusic();
    if (!direct || !music.segment) return;
    const bool playing = direct->performance->IsPlaying(music.segment, nullptr) == win::S_OK;
    if (music.hasStarted) music.playing = playing;
    music.hasStarted |= playing;
}

// A handle with a segment has to come here while the DirectMusic output is still open, since its
// performance and loader are used. The loader gives up its own reference before the handle gives
// up the last one here.
void ReleaseMusicSegment(MusicHandle& music) {
    if (!music.segment) return;
    DirectMusic& direct = *GetDirectMusic();
    music.segment->Unload(direct.performance);
    direct.loader->ReleaseObjectByUnknown(music.segment);
    std::exchange(music.segment, nullptr)->Release();
}

void TerminateMusicPlatform() {
    CloseMciSong();
    DeleteTemporaryFile();
}

}  // namespace qz
