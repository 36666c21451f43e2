#pragma once

#include <vector>

#include "QzSoundVoice.h"

// The way by which sound leaves the machine. One output is open at a time; deleting it closes it.
namespace qz {

// How long the device has played since it was opened: `position` / `frequency` seconds.
struct OutputClock {
    uint64_t position = 0;
    uint64_t frequency = 1;
};

// No voice outlives its output. An output that feeds its device from the own mixer derives from MixerOutput.
class SoundOutput {
public:
    virtual ~SoundOutput() = default;

    virtual bool UsesOwnMixer() const = 0;

    // A voice as large as the block; null on failure. The own mixer plays the block itself. Every other voice has
    // memory of its own, into which the caller copies the samples.
    virtual std::unique_ptr<SoundVoice> CreateVoice(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block) = 0;

    virtual std::optional<OutputClock> ReadClock() = 0;  // from any thread, but never during Reopen

    // The message pump asks on every pass whether the default device has changed, or a lost one is worth another try.
    // Voices live through Reopen and go on where they are.
    virtual bool NeedsReopen() = 0;
    virtual void Reopen() = 0;

    // A notice: the sound system has started on this output.
    virtual void OnStarted() {}
};

// Opens an output and logs how that went; null when it can't.
using SoundOutputOpener = std::unique_ptr<SoundOutput> (*)();

// In the order in which they are tried. The table stands in Windows/Sound/QzSoundOutputs.cpp.
extern const std::vector<SoundOutputOpener> soundOutputs;

// Opens the first of these that works. -1 when none does or one is open already.
int InitializeSoundOutput(std::span<const SoundOutputOpener> outputs);
void TerminateSoundOutput();
bool IsSoundOutputOpen();
SoundOutput& GetSoundOutput();  // while one is open
inline std::optional<OutputClock> GetSoundOutputPlayPosition() { return GetSoundOutput().ReadClock(); }

// Starts the sound system on other outputs than those of the table.
int InitializeSoundSystem(std::span<const SoundOutputOpener> outputs);

}  // namespace qz
