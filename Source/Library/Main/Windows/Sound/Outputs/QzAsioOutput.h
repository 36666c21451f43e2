#pragma once

#include "QzSoundOutput.h"

// The own mixer feeds a sound card's own driver, which asks for one half of its buffers while it plays the other.
namespace qz {

struct AsioSettings {
    bool use = false;       // cleared by a start that failed
    int driverIndex = 0;    // in the list of drivers; beyond it, the nearest one
    int bufferFrames = -1;  // as near as the driver allows; below 0: what it prefers
    int rate = 44100;       // a driver that refuses it plays at its own
};

inline AsioSettings asioSettings;  // written by QzAsioOutput.cpp

SoundOutputOpening InitializeAsioOutput();

}  // namespace qz
