#pragma once

#include "QzSound3D.h"
#include "QzSoundVoice.h"

// Every sound plays from a sound buffer: a voice of the open output, with what the engine remembers of it. Offsets and
// sizes are bytes. An int result is 0, or -1 on failure. The callers hold the lock of the sounds. Deleting
// a buffer stops it.
namespace qz {

struct SoundBuffer {
    std::unique_ptr<SoundVoice> voice;
    PcmFormat format;
    std::shared_ptr<WaveDataBlock> block;  // what it was made for
    int64_t size = 0;
    VoiceVolume volume;
    std::optional<SoundEmitter> emitter;  // of a 3D sound
    bool emitterChanged = true;           // since the voice last followed it
    bool loop = false;
    bool suspended = false;  // stopped only while the window is inactive
};

// Nothing when the output has no voice for it. The samples are not in it yet; LoadSoundBuffer sees to that.
std::optional<SoundBuffer> CreateSoundBuffer(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block, bool is3D);

// Another buffer for the same block, with the same volume, pan, frequency and 3D position.
std::optional<SoundBuffer> DuplicateSoundBuffer(SoundBuffer& source);

// Copies the block into a voice that doesn't play from the block itself. Logs a failure.
int LoadSoundBuffer(SoundBuffer& buffer);

// Nothing for a stretch that is longer than the buffer or begins outside it.
std::optional<LockedSpans> LockSoundBuffer(SoundBuffer& buffer, int64_t offset, int64_t size);
int UnlockSoundBuffer(SoundBuffer& buffer, const LockedSpans& spans);

// Both wrap around the end of the buffer.
int WriteSoundBuffer(SoundBuffer& buffer, int64_t offset, std::span<const uint8_t> samples);
int FillSilence(SoundBuffer& buffer, int64_t offset, int64_t size);

int PlaySoundBuffer(SoundBuffer& buffer, bool loop);
// Stops it for good: it doesn't resume when the window becomes active.
int StopSoundBuffer(SoundBuffer& buffer, ReverbTail tail = ReverbTail::CutOff);
int EndSoundBufferLoop(SoundBuffer& buffer);    // it plays on to its end
int IsSoundBufferPlaying(SoundBuffer& buffer);  // 1, 0 or -1; a suspended buffer counts as playing
void SuspendResumeSoundBuffer(SoundBuffer& buffer, bool suspend);

int64_t GetSoundBufferPosition(SoundBuffer& buffer);
int SetSoundBufferPosition(SoundBuffer& buffer, int64_t offset);  // refuses one outside the buffer

int GetSoundBufferFrequency(SoundBuffer& buffer);
int SetSoundBufferFrequency(SoundBuffer& buffer, int frequency);  // 0 and less: the rate of its format

int GetSoundBufferVolume(const SoundBuffer& buffer, int channel, int& level);
int SetSoundBufferVolume(SoundBuffer& buffer, int channel, int level);
int SetSoundBufferVolumeAll(SoundBuffer& buffer, int level);
int GetSoundBufferPan(const SoundBuffer& buffer);
int SetSoundBufferPan(SoundBuffer& buffer, int pan);
int RefreshSoundBufferVolume(SoundBuffer& buffer);  // hands `volume` to the voice

// For a 3D buffer; -1 for any other. A change below 0.001 is ignored. A buffer that plays follows at once.
int SetSoundBuffer3DPosition(SoundBuffer& buffer, const SoundVector& position);
int SetSoundBuffer3DRadius(SoundBuffer& buffer, float radius);
int SetSoundBuffer3DVelocity(SoundBuffer& buffer, const SoundVector& velocity);
int RefreshSoundBuffer3DParams(SoundBuffer& buffer, bool force);  // makes the voice follow what has changed

}  // namespace qz
