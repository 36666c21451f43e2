#pragma once

#include "xaudio2.h"

// The usual kinds of rooms, as presets of XAudio2's reverb.
namespace qz {

inline constexpr int reverbPresetCount = 30;
inline constexpr int forestReverb = 0;  // with which every 3D sound begins

// 0, also without a record to fill in. -1 when there is no such preset or XAudio2 is not the output.
int GetReverbPreset(win::XAUDIO2FX_REVERB_PARAMETERS* parameters, int preset);

}  // namespace qz
