#pragma once

#include "QzSoundDecoder.h"

namespace qz {

// The outputs play only the first two channels of a sound, and a movie has its speech in the third. This mixes 3 to 8
// channels of 16 bits into two. Any other decoder comes back as it is.
std::unique_ptr<SoundDecoder> FoldToStereo(std::unique_ptr<SoundDecoder> decoder);

}  // namespace qz
