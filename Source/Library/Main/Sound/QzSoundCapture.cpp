/*
 * Completes a recording by writing the header last, at the start of the file, since it needs the
 * final frame count; the recording ends even if this fails.
 */
#include "QzSoundCapture.h"

#include "QzWaveFile.h"

namespace qz {

int FinishSoundCapture() {
    if (!soundCapture) return -1;
    auto& [file, frames] = *soundCapture;
    const auto header = BuildWaveFileHeader(SoundCapture::format, frames * SoundCapture::format.BlockAlign());
    const bool isWhole =
        file.Seek(0, SeekOrigin::Start) == 0 && file.Write(header.data(), header.size()) == 0 && file.Close() == 0;
    soundCapture.reset();
    return isWhole ? 0 : -1;
}

}  // namespace qz
