#pragma once

#include "QzComPtr.h"
#include "QzSoundOutput.h"
#include "dmusic.h"

// The output for a library that plays its MIDI songs through DirectMusic. Sounds use the DirectSound object that comes
// with it.
namespace qz {

enum class MidiMode {
    Mci = 0,  // which goes with every output
    DirectMusicWithReverb = 1,
    DirectMusic = 2,
};

inline MidiMode midiMode = MidiMode::Mci;  // set back by a start that finds no DirectMusic

struct DirectMusic {
    ComPtr<win::IDirectMusicLoader8> loader;
    ComPtr<win::IDirectMusicPerformance8> performance;
    win::LONG masterVolume = 0;  // as the performance had it at the start
};

DirectMusic* GetDirectMusic();  // null while another output is open, or none

// It gives up when DirectMusic is there but doesn't start.
SoundOutputOpening InitializeDirectMusicOutput();

}  // namespace qz
