#pragma once

#include "dsound.h"
#include "speaker.h"

namespace win {

// A buffer with one reference, or the reason why the description makes none.
HRESULT NewSoundBuffer(std::shared_ptr<Speaker> speaker, const DSBUFFERDESC& description, IDirectSoundBuffer** buffer);

}  // namespace win
