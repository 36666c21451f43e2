#pragma once

#include <vector>

#include "QzSound3D.h"
#include "QzXAudio2Voice.h"

namespace qz {

// What the voice of a 3D sound needs to be heard from its place.
struct VoicePlacement {
    std::vector<float> directMatrix;  // to the speakers
    std::vector<float> reverbMatrix;  // to as many channels as the sound has
    win::XAUDIO2_FILTER_PARAMETERS directFilter, reverbFilter;
    float dopplerFactor = 1;
};

VoicePlacement PlaceEmitter(const XAudio2System& system, const SoundEmitter& emitter, int channels);

}  // namespace qz
