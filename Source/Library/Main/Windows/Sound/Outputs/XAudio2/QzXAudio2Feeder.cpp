/*
 * Feeds a source voice from a block of samples, from inside the engine's processing passes. The
 * start of a pass queues as many frames as the engine asks for, a buffer's end updates the
 * reported position, and the end of a pass decides whether the sound is over. Callers change the
 * state between passes under the same lock.
 */
#include "QzXAudio2Feeder.h"

#include <algorithm>

namespace qz {

// Short buffers keep the reported position fresh: at 44100 Hz one holds at most 735 frames.
constexpr int chunksPerSecond = 60;

// The length is read from block_, which is declared before it, because the parameter has been
// moved from by then.
XAudio2Feeder::XAudio2Feeder(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block, bool doubled)
    : format_(format), block_(std::move(block)), doubled_(doubled), length_(block_->size / format.BlockAlign()) {}

// The copy belongs to the block, so a block that already has one is not copied again.
bool XAudio2Feeder::MakeStereoCopy() {
    if (!doubled_ || block_->stereoCopy) return true;
    block_->stereoCopy = AllocLibBuffer<uint8_t>(2 * block_->size);
    if (block_->stereoCopy) CopyDoubled(block_->Bytes());
    return block_->stereoCopy != nullptr;
}

PcmFormat XAudio2Feeder::FedFormat() const { return {doubled_ ? 2 : format_.channels, format_.rate, format_.bits}; }

LockedSpans XAudio2Feeder::Lock(int64_t offset, int64_t size) {
    lock_.Lock();
    return GetBlockSpans(*block_, offset, size);
}

// Only the written spans are doubled again, and before the lock is released, so that a pass never
// reads an outdated copy.
void XAudio2Feeder::Unlock(const LockedSpans& spans) {
    if (doubled_) {
        CopyDoubled(spans.first);
        CopyDoubled(spans.second);
    }
    lock_.Unlock();
}

void XAudio2Feeder::SetPlaying(bool playing) {
    const LibLockGuard guard(lock_);
    playing_ = playing;
}

void XAudio2Feeder::SetLoop(bool loop) {
    const LibLockGuard guard(lock_);
    loop_ = loop;
}

bool XAudio2Feeder::IsPlaying() {
    const LibLockGuard guard(lock_);
    return playing_;
}

int64_t XAudio2Feeder::Position() {
    const LibLockGuard guard(lock_);
    return reportedPosition_ * format_.BlockAlign();
}

void XAudio2Feeder::SetPosition(int64_t offset) {
    const LibLockGuard guard(lock_);
    position_ = reportedPosition_ = offset / format_.BlockAlign();
}

// The engine reads the samples until the pass ends, so the lock is held until then.
void XAudio2Feeder::OnVoiceProcessingPassStart(win::UINT bytesRequired) {
    lock_.Lock();
    const uint8_t* samples = doubled_ ? block_->stereoCopy.get() : block_->data.get();
    const int frameSize = FedFormat().BlockAlign();
    // If 1000 frames are required at 44100 Hz, this queues 735 and then 265.
    for (int64_t required = bytesRequired / frameSize; playing_ && required > 0;) {
        if (position_ == length_ && loop_) position_ = 0;
        const int64_t frames = std::min<int64_t>({format_.rate / chunksPerSecond, length_ - position_, required});
        const win::XAUDIO2_BUFFER buffer{.AudioBytes = static_cast<win::UINT>(frames * frameSize),
                                         .pAudioData = samples + position_ * frameSize};
        // No frames are left at the end of an unlooped block or in an empty one; without this
        // check the loop would never end.
        if (frames == 0 || win::FAILED(voice_->SubmitSourceBuffer(&buffer))) break;
        ++queuedBuffers_;
        position_ += frames;
        required -= frames;
    }
}

void XAudio2Feeder::OnVoiceProcessingPassEnd() {
    const bool goesOn = position_ < length_ || (loop_ && length_ > 0);
    // Handing in the last frame is not the end: the queued buffers must be played out first.
    if (!goesOn && queuedBuffers_ == 0) playing_ = false;
    if (!playing_) voice_->Stop();
    lock_.Unlock();
}

void XAudio2Feeder::OnBufferEnd(void*) {
    const LibLockGuard guard(lock_);
    --queuedBuffers_;
    reportedPosition_ = loop_ && position_ == length_ ? 0 : position_;
}

void XAudio2Feeder::CopyDoubled(std::span<const uint8_t> samples) {
    const size_t sampleSize = format_.BlockAlign();
    // Each byte offset doubles in the copy: a span at byte 100 of the block goes to byte 200.
    uint8_t* copy = block_->stereoCopy.get() + 2 * (samples.data() - block_->data.get());
    for (size_t first = 0; first + sampleSize <= samples.size(); first += sampleSize) {
        for (int side = 0; side < 2; ++side) copy = std::copy_n(&samples[first], sampleSize, copy);
    }
}

}  // namespace qz
