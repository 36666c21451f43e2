#pragma once

#include "QzHandle.h"
#include "QzSoftSoundPlayer.h"

// Soft sounds and their players as handles. The lock of their handle type is never held together with that of the
// sounds. Every function gives -1 for a bad handle, and for a player where it wants samples; else 0 or the value that
// it names.
namespace qz {

// A soft sound holds either samples or a player.
struct SoftSoundHandle : HandleHeader {
    static constexpr HandleType type = HandleType::SoftSound;

    std::optional<SoftSamples> samples;
    std::unique_ptr<SoftSoundPlayer> player;
};

inline LibCriticalSection& SoftSoundLock() { return handleTypes[static_cast<int>(HandleType::SoftSound)].lock; }

int InitializeSoftSounds();  // 0 or -1
void TerminateSoftSounds();

// The samples of a soft sound, once a load that was still running has finished; else null.
SoftSamples* FindSoftSamples(int handle);

struct SoftSoundParams {
    SoftFormat format;      // floats have 32 bits, whatever it says
    int64_t length = 0;     // in frames; a player has none
    int formatSource = -1;  // a soft sound whose format is used in place of `format`
    bool isPlayer = false;
};

// Each gives the new handle, or -1. An asynchronous one that fails deletes its handle. MakeSoftSound is asynchronous
// while GetUseAsyncLoadFlag says so.
int MakeSoftSound(int channels, int bits, int rate, int64_t length, bool isFloat);
int MakeSoftSoundWithParams(const SoftSoundParams& params, bool asynchronous = false);
int LoadSoftSound(const SoundDecoderOptions& options, const std::u16string& path, bool asynchronous = false);
int LoadSoftSound(const SoundDecoderOptions& options, std::span<const uint8_t> image, bool asynchronous = false);

int DeleteSoftSound(int handle);
int GetSoftSoundFormat(int handle, SoftFormat& format);
int64_t GetSoftSoundSampleCount(int handle);

// The operations of QzSoftSamples.h.
int ConvertSoftSoundIntToFloat(int source, int destination);
int ConvertSoftSoundFloatToInt(int source, int destination);
int CopySoftSoundData(int source, int destination);
int ResampleSoftSound(int source, int destination);
int TimeStretchSoundData(int source, int destination);

}  // namespace qz
