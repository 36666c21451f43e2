#pragma once

#include "QzSoundVoice.h"
#include "QzThread.h"
#include "xaudio2.h"

namespace qz {

// The callback of a source voice: in each pass of the engine it hands the voice the next samples of a block, and it
// stops the voice when the last of them has been played. Its lock is taken inside the engine's, so it calls the voice
// only from a pass. Offsets and sizes are bytes of the block.
class XAudio2Feeder final : public win::IXAudio2VoiceCallback {
public:
    // With `doubled` it feeds a stereo copy of a mono block.
    XAudio2Feeder(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block, bool doubled);

    bool MakeStereoCopy();  // where it needs one that the block lacks; false when memory runs out
    PcmFormat FedFormat() const;
    void Feed(win::IXAudio2SourceVoice& voice) { voice_ = &voice; }  // before the voice is started

    // The engine waits from Lock to Unlock, so that it never reads what is half written.
    LockedSpans Lock(int64_t offset, int64_t size);
    void Unlock(const LockedSpans& spans);

    void SetPlaying(bool playing);
    void SetLoop(bool loop);
    bool IsPlaying();
    int64_t Position();
    void SetPosition(int64_t offset);

private:
    void OnVoiceProcessingPassStart(win::UINT bytesRequired) override;
    void OnVoiceProcessingPassEnd() override;
    void OnBufferEnd(void* context) override;

    void CopyDoubled(std::span<const uint8_t> samples);

    const PcmFormat format_;
    const std::shared_ptr<WaveDataBlock> block_;
    const bool doubled_;
    const int64_t length_;  // in frames, like the positions
    win::IXAudio2SourceVoice* voice_ = nullptr;

    LibCriticalSection lock_;
    int64_t position_ = 0;          // of the next frame to be handed in
    int64_t reportedPosition_ = 0;  // the same, when the last buffer ended
    int queuedBuffers_ = 0;
    bool playing_ = false;
    bool loop_ = false;
};

}  // namespace qz
