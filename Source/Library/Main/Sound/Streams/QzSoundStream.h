#pragma once

#include "QzSoundHandle.h"

// Stream sounds: up to three files, one after the other, decoded a little ahead of what is heard. Every function here
// takes a sound that has a stream, unless it says otherwise, and its caller holds the lock of the sounds. An int result
// is 0, or -1 on failure.
namespace qz {

// Takes the ring buffer for this stream; null while another stream uses it.
SoundBuffer* ClaimStreamBuffer(SoundHandle& sound);

// Fills the ring for the first time, so that a play begins at once. Nothing happens where that has been done.
void PrepareStreamSound(SoundHandle& sound);

int PlayStreamSound(SoundHandle& sound, SoundPlayType playType, bool fromStart);
int StopStreamSound(SoundHandle& sound, bool loopEndOnly = false);  // keeps the place, and what the ring holds
bool CheckStreamSoundPlaying(SoundHandle& sound);

int64_t GetStreamSoundCurrentPosition(SoundHandle& sound);
int SetStreamSoundCurrentPosition(SoundHandle& sound, int64_t bytes);  // fails for a stream of several files

// These four take a normal sound as well, and make a stream of it. -1 clears the setting.
int SetLoopPointCore(SoundHandle& sound, int64_t sample);
int SetLoopStartCore(SoundHandle& sound, int64_t sample);
int SetLoopPointTimeCore(SoundHandle& sound, int64_t milliseconds);
int SetLoopStartTimeCore(SoundHandle& sound, int64_t milliseconds);

// The refill.

int64_t GetStreamRingSize(const PcmFormat& format, bool fromFile);

// Follows the ring's cursor, through the loop jumps that it has passed.
void UpdateStreamPlayPosition(SoundHandle& sound);

// Where the stream stood so many bytes before its play position.
int64_t GetEarlierPlayPosition(const SoundStream& stream, int64_t bytes);

// Keeps the ring of a prepared stream filled, and stops and rewinds a stream whose end has been heard.
void RefillStreamSound(SoundHandle& sound);

// After `stopAtEnd` was set: takes back what the ring holds of the loop's next pass.
void EndStreamLoop(SoundHandle& sound);

// How long the refill may wait, at the speed at which the stream plays: until it would be a step late, or the end has
// been heard. It may be below 0. Nothing for a stream that doesn't play.
std::optional<int64_t> MillisecondsUntilRefill(SoundHandle& sound);

void ProcessStreamSounds();  // refills every stream that plays

}  // namespace qz
