#pragma once

#include "QzComPtr.h"
#include "QzSoundOutput.h"
#include "dsound.h"

// The output for a machine on which WASAPI fails: every sound buffer is one of the system, which mixes them.
namespace qz {

inline bool directSoundSoftwareBuffers = false;  // asks for buffers that the sound card doesn't mix itself

// The system keeps the positions of its buffers, and moves them to a new default device by itself.
class DirectSoundOutput : public SoundOutput {
public:
    ~DirectSoundOutput() override;

    bool Open();  // with a DirectSound object of its own; logs how it goes

    std::unique_ptr<SoundVoice> CreateVoice(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block,
                                            bool is3D) final;
    bool PlaysBlocksInPlace() const final { return false; }
    void OnStarted() final;

protected:
    // Keeps the system's mixer awake, and tells the log of the device, of the start and of the end.
    void StandInForWasapi();

    ComPtr<win::IDirectSound> directSound_;  // DirectMusic brings its own

private:
    bool OpenDevice();
    bool CreatePrimaryBuffer();
    void PlaySilence();
    win::DSCAPS Capabilities() const;

    bool standsIn_ = false;
    ComPtr<win::IDirectSoundBuffer> primary_;
    std::unique_ptr<SoundVoice> silence_;
};

SoundOutputOpening InitializeDirectSoundOutput();

}  // namespace qz
