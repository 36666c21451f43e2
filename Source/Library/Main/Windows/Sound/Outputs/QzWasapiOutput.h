#pragma once

#include "QzSoundOutput.h"

// The output of first choice: the own mixer feeds the default device, and follows it when it changes.
namespace qz {

struct WasapiUserFormat {
    int latency = -1;  // in units of 100 ns; below 0: the device's own
    int rate = 44100;  // of the exclusive mode
};

struct WasapiSettings {
    bool exclusiveMode = false;  // cleared when the device refuses that mode
    std::optional<WasapiUserFormat> userFormat;
    bool unavailable = false;  // set by a start that failed, so that later ones don't try
};
inline WasapiSettings wasapiSettings;  // written by QzWasapiOutput.cpp

SoundOutputOpening InitializeWasapiOutput();

}  // namespace qz
