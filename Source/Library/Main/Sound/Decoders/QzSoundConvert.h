#pragma once

#include "QzSoundDecoder.h"

// A sound file of any kind as one run of samples with reading and seeking.
namespace qz {

struct SoundConvert {
    std::unique_ptr<SoundDecoder> decoder;
    PcmFormat format;
    std::span<const uint8_t> piece;  // what is left of the decoder's last step
    int64_t position = 0;            // in bytes: of the first byte of `piece`
    bool atEnd = false;
};

// Opens the file with the first decoder that accepts it; nothing when none does. The source must outlive the result.
std::optional<SoundConvert> OpenSoundDecoder(DataStream& source, const SoundDecoderOptions& options = {});

// The next bytes, at most `limit` of them, valid until the next call. Empty at the end, until a seek.
std::span<const uint8_t> TakeDecodedSound(SoundConvert& convert, int64_t limit);

// Fills `destination`, or less of it at the end, and gives the bytes written.
int64_t ReadDecodedSound(SoundConvert& convert, std::span<uint8_t> destination);

void SeekSoundDecoder(SoundConvert& convert, int64_t sample);

// Tells where a loop will come back to, so that a decoder that seeks slowly can prepare for it.
inline void SetSoundDecoderLoopTarget(SoundConvert& convert, int64_t sample) { convert.decoder->SetLoopTarget(sample); }

// In samples; nothing when the file names none.
inline std::optional<LoopArea> GetSoundDecoderLoopArea(const SoundConvert& convert) {
    return convert.decoder->FileLoopArea();
}

int64_t GetSoundDecoderPcmSize(const SoundConvert& convert);  // in bytes, whole frames, never below 0

// All the samples that the file really holds; null when there is no room for them.
std::shared_ptr<WaveDataBlock> DecodeWholeSound(SoundConvert& convert);

}  // namespace qz
