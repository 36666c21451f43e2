#pragma once

#include <cstddef>
#include <cstdint>

// Sounds, named by handles. A normal sound holds all its samples and can be heard several times at once, once for each
// of its buffers. A stream sound decodes while it plays, and only it has loop points.
//
// Every function gives -1 for a bad handle and on a machine without sound, and else 0 or the value that it names. A
// sound is deleted like any other handle, by DeleteGraphHandle.
namespace qz {

enum class SoundDataType {
    Decoded = 0,  // a normal sound; with a loop area, or longer than 180 seconds, it is loaded as Image
    Image = 2,    // a stream sound that keeps its file in memory
    File = 3,     // a stream sound that reads its file as it plays
};

// Settings of all later loads.
int SetSoundLoadDataType(SoundDataType type);
int SetSoundLoadIgnoreLoopTags(bool ignore);  // those inside the file, and a "_loop.txt" beside it

// The new handle, or -1. `bufferCount` is 1 to 10. `ringHost` is a stream sound of the same format whose ring buffer a
// new stream shares, so that only one of them plays at a time. The image is not needed afterwards.
int LoadSoundFromMemoryImage(const void* image, size_t size, int bufferCount = 3, int ringHost = -1);

// A stream sound: read from the file as it plays when the name ends in "wav", else kept in memory. `readsLoopText`: a
// "_loop.txt" beside it gives its loop.
int LoadBgmFile(const char* name, bool readsLoopText = true);
int LoadBgmFileW(const char16_t* name, bool readsLoopText = true);

// A new handle with the samples of a normal sound, and a volume, pan and frequency of its own.
int DuplicateSoundHandle(int source, int bufferCount = 1);

int DeleteAllSoundHandles();  // except those of movies

enum class SoundPlayType {
    Wait = 0,  // once; returns when the sound has ended, and pumps messages until then
    Once = 1,
    Loop = 3,
};

// Without `fromStart` the sound resumes at its position; a stream that plays already is left alone and gives -1.
int PlaySoundHandle(int handle, SoundPlayType playType, bool fromStart = true);
int StopSoundHandle(int handle, bool loopEndOnly = false);  // `loopEndOnly` lets the current pass finish
int CheckSoundHandlePlaying(int handle);                    // 1 or 0

// 0 is silent and 255 unchanged; more amplifies. Half the number is 15 dB less, or 3 dB with a curve mode other than 0.
int SetSoundHandleVolume(int volume, int handle);
int SetVolumeCurveMode(int mode);

// Hundredths of a decibel above silence: 10000 is unchanged.
int SetSoundHandleVolumeLevel(int level, int handle);
int GetSoundHandleChannelVolumeLevel(int channel, int handle);

int SetSoundHandlePan(int pan, int handle);  // from -10000, left, to 10000, right
int GetSoundHandlePan(int handle);

int SetSoundHandleFrequency(int frequency, int handle);  // samples a second; -1: the sound's own rate
int GetSoundHandleFrequency(int handle);

// Positions count bytes of decoded samples, times milliseconds. One outside the sound is refused.
int64_t GetSoundHandleCurrentPosition(int handle);
int SetSoundHandleCurrentPosition(int64_t bytes, int handle);
int64_t GetSoundHandleCurrentTime(int handle);
int SetSoundHandleTime(int64_t milliseconds, int handle);
int64_t GetSoundHandleTotalSamples(int handle);
int64_t GetSoundHandleTotalTime(int handle);
// The time of what is heard now. The current time may be a little ahead of it, as that of what the device has got.
int64_t GetSoundHandleHeardTime(int handle);

// With a loop point the sound plays to its loop start, or else to its end, and goes on at the loop point, for ever. A
// normal sound becomes a stream for that. -1 clears the setting; a position beyond the sound is refused.
int SetSoundHandleLoopPoint(int64_t samples, int handle);
int SetSoundHandleLoopPointTime(int64_t milliseconds, int handle);
int SetSoundHandleLoopStart(int64_t samples, int handle);

}  // namespace qz
