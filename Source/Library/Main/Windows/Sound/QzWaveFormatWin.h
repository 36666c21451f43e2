/*
 * Turns a Windows wave format header into the library's own PCM format.
 */
#pragma once

#include "QzSoundFormat.h"
#include "wave_format.h"

namespace qz {

inline PcmFormat PcmFormatOf(const win::WAVEFORMATEX& format) {
    return {format.nChannels, static_cast<int>(format.nSamplesPerSec), format.wBitsPerSample};
}

}  // namespace qz
