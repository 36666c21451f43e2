#pragma once

#include "QzSoundDecoder.h"

// WAVE files, RIFF and RF64, with integer samples or floats of 32 bits.
namespace qz {

// Floats come out as 16 bits. A file that is cut off gives the frames that it still has.
std::unique_ptr<SoundDecoder> OpenWaveDecoder(DataStream& source, const SoundDecoderOptions& options);

// Converts float samples to 16 bits in place, into the first half of the bytes.
std::span<uint8_t> FloatsTo16Bits(std::span<uint8_t> bytes);

// The 46 bytes before the samples, and the whole file.
std::vector<uint8_t> BuildWaveFileHeader(const PcmFormat& format, int64_t dataSize, bool isFloat = false);
std::vector<uint8_t> BuildWaveFileImage(const PcmFormat& format, std::span<const uint8_t> samples,
                                        bool isFloat = false);

}  // namespace qz
