#pragma once

#include "QzSoundOutput.h"

// The output for a machine on which WASAPI fails: every sound buffer is one of the system, which mixes them.
namespace qz {

inline bool directSoundSoftwareBuffers = false;  // asks for buffers that the sound card doesn't mix itself

std::unique_ptr<SoundOutput> InitializeDirectSoundOutput();

}  // namespace qz
