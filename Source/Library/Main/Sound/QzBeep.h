#pragma once

#include <vector>

#include "QzSoundBuffer.h"

// Three looping buffers of half a second for plain tones. They are silent until somebody gives one a tone and plays it.
// The lock of the sounds guards them.
namespace qz {

struct BeepBuffer {
    SoundBuffer buffer;
    std::vector<int16_t> tone;  // written into the buffer over and over
    size_t toneIndex = 0;
    int writePosition = 0;  // in samples
    // The millisecond counts at which these were asked for. They happen a moment later, so that a change doesn't click.
    std::optional<int> restoreVolumeSince;
    std::optional<int> stopSince;
};

std::span<BeepBuffer> GetBeepBuffers();  // none while the sound system doesn't run

int CreateBeepBuffers();  // 0 or -1
void ReleaseBeepBuffers();

int RefillBeepBuffer(BeepBuffer& beep);  // writes the next eighth of a second; 0 or -1
void ProcessBeepBuffers();               // every 10 ms while they are in use
bool AreBeepsInUse();                    // one plays, or waits for a change

}  // namespace qz
