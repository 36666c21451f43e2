#pragma once

#include "endpoints.h"
#include "speaker.h"

// What tests may do to the sound of the platform. Methods fail through FailCall, by names like "IAudioClient::Start".
// TellDefaultDeviceChanged makes the outputs look for their device again.
namespace win::testing {

// From the next time that sound is opened, the card is this one. It plays only what HearSoundCard asks for, and waits
// for a stream that is late.
void SetSoundCard(const SoundCard& card);
std::vector<StereoFrame> HearSoundCard(int frames);

WAVEFORMATEX PrimarySoundFormat();  // the last that DirectSound was given

}  // namespace win::testing
