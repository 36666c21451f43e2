#pragma once

#include "QzRingBuffer.h"
#include "QzSoftSamples.h"
#include "QzSoundBuffer.h"

// A player plays the samples that are put into its queue, and silence while there are none. Whoever starts one plays
// its buffer in a loop and sets `playing`. The lock of the soft sounds guards all players.
namespace qz {

struct SoftSoundPlayer {
    ~SoftSoundPlayer();

    SoftFormat format;  // of the queue
    RingBuffer queue;
    SoundBuffer buffer;  // a ring of one second
    bool playing = false;
    bool ranOut = false;  // the last sample of the queue has been heard

    // Bytes of the buffer.
    int64_t cursor = 0;              // where it played when it was last asked
    int64_t lead = 0;                // written beyond the cursor
    std::optional<int64_t> dataEnd;  // how far beyond the cursor the silence begins
};

// Null when the output has no buffer for it. The caller holds the lock.
std::unique_ptr<SoftSoundPlayer> CreateSoftSoundPlayer(const SoftFormat& format);

// These take the lock, and so their caller must not hold that of the sounds.
int ProcessSoftSoundPlayers();  // keeps the buffers fed, every 10 ms; 0, or -1 without an output
bool IsAnySoftSoundPlayerPlaying();

}  // namespace qz
