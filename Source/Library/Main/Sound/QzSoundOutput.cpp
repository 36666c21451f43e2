#include "QzSoundOutput.h"

#include <utility>

namespace qz {

// A plain pointer: when the process ends without the library's end, threads may still use the output.
static SoundOutput* output = nullptr;

int InitializeSoundOutput(std::span<const SoundOutputOpener> outputs) {
    if (output) return -1;
    for (const SoundOutputOpener open : outputs) {
        SoundOutputOpening opening = open();
        output = opening.output.release();
        if (output) return 0;
        if (opening.giveUp) break;
    }
    return -1;
}

void TerminateSoundOutput() { delete std::exchange(output, nullptr); }

bool IsSoundOutputOpen() { return output != nullptr; }

SoundOutput& GetSoundOutput() { return *output; }

}  // namespace qz
