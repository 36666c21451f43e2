#pragma once

#include "QzSoundOutput.h"

// The library's own mixer. It sums the voices that play, keeps the sum from clipping, and writes it as the device wants
// it. Everything here may be called from any thread.
namespace qz {

struct OutputFormat {
    int rate = 44100;
    int channels = 2;
    int containerBits = 16;
    int validBits = 16;  // the lower ones; those above them repeat the sign
    bool isFloat = false;
    // Over so many frames a voice that is heard goes to another volume, and to silence when it is stopped, because a
    // leap would be a click. 0: at once.
    int glideFrames = 0;
};

void LogOutputFormat(const OutputFormat& format);

// An output that asks the mixer for its samples.
class MixerOutput : public SoundOutput {
public:
    ~MixerOutput() override;  // ends the mixer; the thread that calls it must have ended
    bool PlaysBlocksInPlace() const final { return true; }
    std::unique_ptr<SoundVoice> CreateVoice(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block,
                                            bool is3D) final;
};

// Readies the mixer for a device that has just been opened, whose clock stands at 0, and for blocks of this many
// frames. `silentFrames` is how many it has got already. Voices that play go on. 0, or -1 when memory runs out or the
// rate makes no sense.
int SetupMixAccumulator(const OutputFormat& format, int frames, int silentFrames = 0);

// Writes the next frames. `left` and `right` are the first samples of the two channels, `stride` the bytes from one
// frame to the next. Further channels become silent. 0, or -1 when the mixer is not set up.
int MixSoundBuffers(uint8_t* left, uint8_t* right, int stride, int frames);

// By so many milliseconds a voice is heard later than its position tells. 0 without a mixer or a clock.
int GetSoundDelay();

}  // namespace qz
