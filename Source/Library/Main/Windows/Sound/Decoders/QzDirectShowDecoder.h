#pragma once

#include "QzSoundDecoder.h"

namespace qz {

// MPEG audio that the codec manager has refused, decoded whole by a filter graph. On the main thread the window's
// messages are pumped meanwhile. Other kinds of files are refused at once and silently; every other failure is logged.
std::unique_ptr<SoundDecoder> OpenDirectShowMp3Decoder(DataStream& source, const SoundDecoderOptions& options);

}  // namespace qz
