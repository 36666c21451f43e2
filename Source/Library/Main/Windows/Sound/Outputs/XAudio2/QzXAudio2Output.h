#pragma once

#include "QzSoundOutput.h"

// Another output for a machine on which WASAPI fails. The system mixes the sounds, and gives 3D sounds a reverb and
// the Doppler effect. It is version 2.8 where the machine has that, else 2.7 or 2.6.
namespace qz {

struct XAudio2Settings {
    bool use = false;  // cleared by a start that failed
    int rate = 44100;
};

inline XAudio2Settings xaudio2Settings;  // written by QzXAudio2Output.cpp and QzDirectMusicOutput.cpp

SoundOutputOpening InitializeXAudio2Output();
bool IsXAudio2InUse();

}  // namespace qz
