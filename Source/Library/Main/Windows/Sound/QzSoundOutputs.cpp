// The table of the sound outputs.
#include "QzSoundOutput.h"
#include "QzWasapiOutput.h"

namespace qz {

const std::vector<SoundOutputOpener> soundOutputs = {InitializeWasapiOutput};

}  // namespace qz
