#pragma once

#include "QzSoundOutput.h"

// The own mixer feeds the system's oldest kind of device, through two blocks in turn.
namespace qz {

struct WaveOutSettings {
    bool use = false;     // cleared by a start that failed
    int blockFrames = 0;  // 0 and less: a thirtieth of a second
    int rate = 44100;
};

inline WaveOutSettings waveOutSettings;  // written by QzWaveOutOutput.cpp

SoundOutputOpening InitializeWaveOutOutput();

}  // namespace qz
