/*
 * Routes questions and stops for music handles either to the platform half or to the current
 * music. When currentMusic is a sound, CheckMusicPlaying and StopMusic turn to that sound handle,
 * though the music handle passed in must still be valid. StopMusic then deletes the sound through
 * ReleaseCurrentMusic, which calls back into StopMusic when the current music is a song.
 */
#include "QzMusic.h"

#include <string.h>

#include <utility>

#include "QzMusicPlatform.h"
#include "QzSound.h"
#include "QzSoundOutput.h"
#include "QzSoundSystem.h"

namespace qz {

static bool IsCurrentMusicASound() { return currentMusic && currentMusic->isSound; }

MusicHandle::~MusicHandle() {
    if (IsOwnSongPlaying(*this)) StopMusicPlatform(*this);
    ReleaseMusicSegment(*this);
    // A song may have come out of an archive, and is not to be found in freed memory.
    if (!midiData.empty()) explicit_bzero(midiData.data(), midiData.size());
}

int InitializeMusicHandles() {
    constexpr int maximum = 256;
    return RegisterHandleType<MusicHandle>(maximum, u"Music");
}

// The handles go first, because their destructors still call the platform half to stop songs and
// release segments.
void TerminateMusicHandles() {
    UnregisterHandleType(HandleType::Music);
    TerminateMusicPlatform();
    currentMusic.reset();
}

int CheckMusicPlaying(int handle) {
    const MusicHandle* music = FindLoadedRecord<MusicHandle>(handle);
    if (!music) return -1;
    return IsCurrentMusicASound() ? CheckSoundHandlePlaying(currentMusic->handle) : CheckMusicPlayingPlatform(*music);
}

int StopMusic(int handle) {
    MusicHandle* music = FindLoadedRecord<MusicHandle>(handle);
    if (!music) return -1;
    if (IsCurrentMusicASound()) return ReleaseCurrentMusic();
    StopMusicPlatform(*music);
    // Cleared before the late notices are taken: that may pump messages, and whatever runs then
    // must find the song stopped.
    music->playing = music->hasStarted = false;
    TakeLateMusicNotices();
    return 0;
}

int UpdateMusicHandles() {
    if (!IsSoundOutputOpen()) return -1;
    ForEachHandle<MusicHandle>([](MusicHandle& music) {
        if (music.playing) UpdateMusicPlayingState(music);
    });
    return 0;
}

int ReleaseCurrentMusic() {
    // Emptied before the stop, so that nothing called from here finds this music as the current
    // one again.
    const std::optional<CurrentMusic> music = std::exchange(currentMusic, std::nullopt);
    if (!music) return 0;
    music->isSound ? StopSoundHandle(music->handle) : StopMusic(music->handle);
    ReleaseHandle(music->handle);
    return 0;
}

}  // namespace qz
