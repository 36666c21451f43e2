#pragma once

#include <optional>

#include "QzSoundFormat.h"
#include "QzStream.h"

// A recording of the sound into a WAVE file. Whoever starts one leaves room for the header, and writes and counts the
// frames; the library completes the file.
namespace qz {

struct SoundCapture {
    static constexpr PcmFormat format{.channels = 2, .rate = 44100, .bits = 16};

    WriteOnlyFile file;
    int64_t frames = 0;
};

inline std::optional<SoundCapture> soundCapture;

int FinishSoundCapture();  // 0; -1 when none runs or its file couldn't be written

}  // namespace qz
