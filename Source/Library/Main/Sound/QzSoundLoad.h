#pragma once

#include <string>

#include "QzSoundHandle.h"

// From a file, or its image in memory, to a sound. Failures are logged. The callers don't hold the lock of the sounds,
// so that other sounds go on while one is decoded.
namespace qz {

struct SoundLoadParams {
    bool keep = false;
    bool is3D = false;
    SoundDataType dataType = SoundDataType::Decoded;
    // With either of these the sound is decoded at once, whatever the data type, and a loop inside its file is lost.
    std::optional<float> pitchRate;    // 2 is an octave higher, at the same length
    std::optional<float> stretchRate;  // 2 is twice as long, at the same pitch
    LoopArea loopTime;                 // in milliseconds; it takes precedence over `loopSamples`
    LoopArea loopSamples;              // with neither of them set, the file's own loop is used
    bool ignoreLoopTags = false;
    bool readsLoopText = true;  // "_loop.txt" beside a file
    SoundDecoderOptions decoder;

    bool Reshapes() const { return pitchRate || stretchRate; }
    bool WantsFileLoop() const { return !ignoreLoopTags && !loopTime.IsSet() && !loopSamples.IsSet(); }
};

SoundLoadParams FillSoundLoadParams();  // from the settings
void ResetSoundLoadSettings();

// The new handle, or -1. An asynchronous load that fails deletes its handle.
int LoadSoundFileWithParams(const SoundLoadParams& params, const std::u16string& path, int bufferCount = 1,
                            int ringHost = -1, bool asynchronous = false);
int LoadSoundImageWithParams(const SoundLoadParams& params, std::span<const uint8_t> image, int bufferCount = 1,
                             int ringHost = -1, bool asynchronous = false);

// Loads into a sound that is still empty. 0 or -1.
int LoadSoundFromMemoryImageCore(SoundLoadParams params, SoundHandle& sound, std::span<const uint8_t> image,
                                 int bufferCount, int ringHost);

// Adds a file to a stream that doesn't play, or makes an empty sound a stream. The file's loop area is stored in
// `params`. 0 or -1; the sound keeps the entries that it had.
int AddStreamSoundFile(SoundLoadParams& params, const std::u16string& path, uint8_t repeatCount, SoundHandle& sound,
                       int ringHost = -1);
int AddStreamSoundImage(SoundLoadParams& params, std::span<const uint8_t> image, uint8_t repeatCount,
                        SoundHandle& sound, int ringHost = -1);

// Makes a stream of a normal sound, stopped, with its volume, pan, frequency and position. 0, or -1 and no change.
int ConvertSoundHandleToStream(SoundHandle& sound);

}  // namespace qz
