#pragma once

#include <optional>
#include <vector>

#include "QzSoundFormat.h"
#include "QzStream.h"

// What a reader of one kind of sound file must do. Its callers reach it through QzSoundConvert.h, which checks its
// format, keeps the position and cuts its pieces to size.
namespace qz {

// One thread at a time uses a decoder. Its source outlives it and is read by nobody else.
class SoundDecoder {
public:
    virtual ~SoundDecoder() = default;

    virtual PcmFormat Format() const = 0;
    virtual int64_t PcmSize() const = 0;  // the bytes of the whole sound, or an upper bound where that can't be known
    virtual std::optional<LoopArea> FileLoopArea() const = 0;  // in samples

    // The next piece of whole frames, valid until the next call. Empty at the end and where the file is damaged.
    virtual std::span<const uint8_t> Step() = 0;

    // Moves to a sample, or to a place before it, and gives the sample that the next step begins with.
    virtual int64_t Seek(int64_t sample) = 0;

    // A notice: a loop will come back to this sample.
    virtual void SetLoopTarget(int64_t /*sample*/) {}
};

// The kinds of decoders, as bits.
namespace soundMethod {
inline constexpr int wave = 0x01;
inline constexpr int vorbis = 0x02;
inline constexpr int opus = 0x04;
inline constexpr int compressedWave = 0x08;
inline constexpr int mp3 = 0x10;
inline constexpr int mp3ByGraph = 0x20;
inline constexpr int mediaFoundation = 0x40;
}  // namespace soundMethod

struct SoundDecoderOptions {
    int skippedMethods = 0;
    int oggSampleSize = 2;        // the bytes of a Vorbis sample: 1 or 2
    bool oggTwoStepOpen = false;  // for the sound of a movie
    bool foldsToStereo = false;   // the same
};

struct SoundDecoderMethod {
    int bit;
    // It is given the source at its start. Null when the file is not of this kind.
    std::unique_ptr<SoundDecoder> (*open)(DataStream& source, const SoundDecoderOptions& options);
};

// In the order in which they are tried. The table stands in QzSoundDecoders.cpp.
extern const std::vector<SoundDecoderMethod> soundDecoderMethods;

}  // namespace qz
