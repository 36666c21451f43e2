#pragma once

#include "QzSoundDecoder.h"

namespace qz {

// The first sound of any file that the system's Media Foundation reads: AAC, FLAC, WMA, extensible WAVE, movies. It is
// started by the first call; when that fails, every file is refused.
std::unique_ptr<SoundDecoder> OpenMediaFoundationDecoder(DataStream& source, const SoundDecoderOptions& options);

}  // namespace qz
