// The table of the sound outputs.
#include "QzDirectSoundOutput.h"
#include "QzSoundOutput.h"
#include "QzWasapiOutput.h"

namespace qz {

const std::vector<SoundOutputOpener> soundOutputs = {InitializeWasapiOutput, InitializeDirectSoundOutput};

}  // namespace qz
