#pragma once

#include "speaker.h"
#include "wasapi.h"

namespace win {

// A stream to the speaker, with one reference. It takes samples of any width, but only at the speaker's rate.
IAudioClient* NewAudioClient(std::shared_ptr<Speaker> speaker);

}  // namespace win
