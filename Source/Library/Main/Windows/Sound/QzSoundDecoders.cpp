// The table of the sound decoders, and the start and end of what they need from the system.
#include <utility>

#include "QzSoundDecoder.h"
#include "QzSoundSystem.h"
#include "QzWaveFile.h"

namespace qz {

const std::vector<SoundDecoderMethod> soundDecoderMethods = {
    {soundMethod::wave, OpenWaveDecoder},
};

static bool decodersStarted = false;

int InitializeSoundDecoders() { return std::exchange(decodersStarted, true) ? -1 : 0; }

int TerminateSoundDecoders() { return std::exchange(decodersStarted, false) ? 0 : -1; }

}  // namespace qz
