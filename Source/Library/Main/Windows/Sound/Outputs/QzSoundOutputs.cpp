// The table of the sound outputs.
#include "QzAsioOutput.h"
#include "QzDirectMusicOutput.h"
#include "QzDirectSoundOutput.h"
#include "QzSoundOutput.h"
#include "QzWasapiOutput.h"
#include "QzWaveOutOutput.h"
#include "QzXAudio2Output.h"

namespace qz {

// All but WASAPI and DirectSound pass unless their settings ask for them.
const std::vector<SoundOutputOpener> soundOutputs = {
    InitializeDirectMusicOutput, InitializeAsioOutput,    InitializeWaveOutOutput,
    InitializeWasapiOutput,      InitializeXAudio2Output, InitializeDirectSoundOutput,
};

}  // namespace qz
