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

    // A voice as large as the block; null on failure. Some outputs play the block itself. The voices of the others have
    // memory of their own, into which the caller copies the samples.
    virtual std::unique_ptr<SoundVoice> CreateVoice(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block,
                                                    bool is3D) = 0;
    virtual bool PlaysBlocksInPlace() const = 0;

    // Nothing where the device has no clock. From any thread, but never during Reopen.
    virtual std::optional<OutputClock> ReadClock() { return std::nullopt; }

    // For an output that has to follow the default device by itself. The message pump asks on every pass whether that
    // has changed, or a lost one is worth another try. Voices survive Reopen and keep their positions.
    virtual bool NeedsReopen() { return false; }
    virtual void Reopen() {}

    // A notice: the sound system has started on this output.
    virtual void OnStarted() {}
};

struct SoundOutputOpening {
    std::unique_ptr<SoundOutput> output;  // null when it isn't wanted or doesn't work
    bool giveUp = false;                  // no other is to be tried
};

// Opens an output and logs how that went.
using SoundOutputOpener = SoundOutputOpening (*)();

// In the order in which they are tried. The table stands in Windows/Sound/Outputs/QzSoundOutputs.cpp.
extern const std::vector<SoundOutputOpener> soundOutputs;

// Opens the first of these that works. -1 when none does, one gives up, or one is open already.
int InitializeSoundOutput(std::span<const SoundOutputOpener> outputs);
void TerminateSoundOutput();
bool IsSoundOutputOpen();
SoundOutput& GetSoundOutput();  // while one is open
inline std::optional<OutputClock> GetSoundOutputPlayPosition() { return GetSoundOutput().ReadClock(); }

// Starts the sound system on other outputs than those of the table.
int InitializeSoundSystem(std::span<const SoundOutputOpener> outputs);

}  // namespace qz
