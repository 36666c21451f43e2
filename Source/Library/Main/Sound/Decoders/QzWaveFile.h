#pragma once

#include "QzSoundDecoder.h"

// WAVE files, RIFF and RF64, with integer samples or floats of 32 bits.
namespace qz {

// Floats come out as 16 bits. A file that is cut off gives the frames that it still has.
std::unique_ptr<SoundDecoder> OpenWaveDecoder(DataStream& source, const SoundDecoderOptions& options);

std::vector<uint8_t> BuildWaveFileImage(const PcmFormat& format, std::span<const uint8_t> samples);

}  // namespace qz
