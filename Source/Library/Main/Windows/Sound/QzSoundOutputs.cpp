// The table of the sound outputs.
#include "QzSoundOutput.h"

namespace qz {

const std::vector<SoundOutputOpener> soundOutputs = {};

}  // namespace qz
