#pragma once

#include "QzSoftSamples.h"
#include "QzSoundLoad.h"

// Loads that change the pitch or the length of a sound. Both load into a sound that is still empty, and give 0, or -1
// and the reason in the log.
namespace qz {

// `textLoop` is what a loop text says about the file as it is.
int LoadReshapedFile(SoundLoadParams params, SoundHandle& sound, const std::u16string& path, int bufferCount,
                     std::optional<LoopArea> textLoop);
int LoadReshapedImage(const SoundLoadParams& params, SoundHandle& sound, std::span<const uint8_t> image,
                      int bufferCount);

}  // namespace qz
