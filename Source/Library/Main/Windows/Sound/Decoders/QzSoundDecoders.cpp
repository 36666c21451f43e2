// The table of the sound decoders, and the start and end of what they need from the system.
#include <utility>

#include "QzAcmDecoder.h"
#include "QzDirectShowDecoder.h"
#include "QzMediaFoundationDecoder.h"
#include "QzOggSound.h"
#include "QzSoundSystem.h"
#include "QzWaveFile.h"

namespace qz {

const std::vector<SoundDecoderMethod> soundDecoderMethods = {
    {soundMethod::wave, OpenWaveDecoder},
    {soundMethod::vorbis, OpenVorbisDecoder},
    {soundMethod::opus, OpenOpusDecoder},
    {soundMethod::compressedWave, OpenAcmWaveDecoder},
    {soundMethod::mp3, OpenAcmMp3Decoder},
    {soundMethod::mp3ByGraph, OpenDirectShowMp3Decoder},
    {soundMethod::mediaFoundation, OpenMediaFoundationDecoder},
};

static bool decodersStarted = false;

int InitializeSoundDecoders() {
    if (decodersStarted || LoadAcmFunctions() < 0) return -1;
    decodersStarted = true;
    return 0;
}

int TerminateSoundDecoders() { return std::exchange(decodersStarted, false) ? UnloadAcmFunctions() : -1; }

}  // namespace qz
