#pragma once

#include "QzSoundVoice.h"
#include "dsound.h"

namespace qz {

// A voice on a buffer of the system, of `size` bytes; null when the system has none. `inSoftware` asks for a buffer
// that the sound card doesn't mix itself.
std::unique_ptr<SoundVoice> CreateDirectSoundVoice(win::IDirectSound& directSound, const PcmFormat& format,
                                                   int64_t size, bool inSoftware);

}  // namespace qz
