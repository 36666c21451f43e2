#pragma once

#include "asio.h"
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

// The one ASIO driver, as the registry lists it.
struct AsioCard {
    std::u16string file;  // it is only looked for
    ASIOSampleType sampleType = ASIOSTInt16LSB;
    std::u16string key = u"Card";
    std::u16string description;  // may be missing
};

void InstallAsioDriver(const AsioCard& card);
void AnnounceAsioRate(double rate);  // the driver tells its host, and goes over to the rate where that makes sense

}  // namespace win::testing
