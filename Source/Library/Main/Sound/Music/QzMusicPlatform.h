#pragma once

#include "QzMusic.h"

// What the Windows half does for music handles, through MCI or DirectMusic.
namespace qz {

int CheckMusicPlayingPlatform(const MusicHandle& music);  // 1, 0 or -1. MCI has one song, and answers for that
bool IsOwnSongPlaying(const MusicHandle& music);
// Stops the song and deletes its temporary file. MCI has one song, which stops whichever handle started it.
void StopMusicPlatform(const MusicHandle& music);
void TakeLateMusicNotices();  // after a stop; it may pump messages
void UpdateMusicPlayingState(MusicHandle& music);
void ReleaseMusicSegment(MusicHandle& music);
void TerminateMusicPlatform();  // when no handle is left

}  // namespace qz
