#include "QzSoundBuffer.h"

#include <algorithm>
#include <utility>

#include "QzLog.h"
#include "QzSoundOutput.h"

namespace qz {

namespace {

void CopyInto(const LockedSpans& spans, std::span<const uint8_t> samples) {
    std::ranges::copy(samples.first(spans.first.size()), spans.first.begin());
    std::ranges::copy(samples.subspan(spans.first.size()), spans.second.begin());
}

bool IsChannel(int channel) { return channel >= 0 && channel < maxLevelChannels; }

}  // namespace

std::optional<SoundBuffer> CreateSoundBuffer(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block, bool is3D) {
    if (!block) return std::nullopt;
    const int64_t size = block->size;
    SoundBuffer buffer{.voice = GetSoundOutput().CreateVoice(format, std::move(block)), .format = format, .size = size};
    if (!buffer.voice) return std::nullopt;
    if (is3D) buffer.emitter.emplace();
    return buffer;
}

int LoadSoundBuffer(SoundBuffer& buffer, const WaveDataBlock& block) {
    if (GetSoundOutput().UsesOwnMixer()) return 0;
    const auto spans = LockSoundBuffer(buffer, 0, block.size);
    if (!spans) return AddErrorLogTextUtf16(u"サウンドデータの転送に失敗しました_1");
    CopyInto(*spans, block.Bytes());
    if (UnlockSoundBuffer(buffer, *spans) < 0) return AddErrorLogTextUtf16(u"サウンドデータの転送に失敗しました_2");
    return 0;
}

std::optional<LockedSpans> LockSoundBuffer(SoundBuffer& buffer, int64_t offset, int64_t size) {
    if (offset < 0 || offset >= buffer.size || size < 0 || size > buffer.size) return std::nullopt;
    return buffer.voice->Lock(offset, size);
}

int UnlockSoundBuffer(SoundBuffer& buffer, const LockedSpans& spans) { return buffer.voice->Unlock(spans); }

int WriteSoundBuffer(SoundBuffer& buffer, int64_t offset, std::span<const uint8_t> samples) {
    const auto spans = LockSoundBuffer(buffer, offset, std::ssize(samples));
    if (!spans) return -1;
    CopyInto(*spans, samples);
    return UnlockSoundBuffer(buffer, *spans);
}

int FillSilence(SoundBuffer& buffer, int64_t offset, int64_t size) {
    const auto spans = LockSoundBuffer(buffer, offset, size);
    if (!spans) return -1;
    const uint8_t silence = buffer.format.bits == 8 ? 127 : 0;
    std::ranges::fill(spans->first, silence);
    std::ranges::fill(spans->second, silence);
    return UnlockSoundBuffer(buffer, *spans);
}

int PlaySoundBuffer(SoundBuffer& buffer, bool loop) {
    buffer.loop = loop;
    buffer.suspended = false;
    return buffer.voice->Play(loop);
}

int StopSoundBuffer(SoundBuffer& buffer) {
    buffer.suspended = false;
    return buffer.voice->Stop();
}

int EndSoundBufferLoop(SoundBuffer& buffer) {
    if (!std::exchange(buffer.loop, false) || buffer.voice->IsPlaying() != 1) return 0;
    // A buffer of the system takes the change only with a new start.
    if (!GetSoundOutput().UsesOwnMixer()) buffer.voice->Stop();
    return buffer.voice->Play(false);
}

int IsSoundBufferPlaying(SoundBuffer& buffer) { return buffer.suspended ? 1 : buffer.voice->IsPlaying(); }

void SuspendResumeSoundBuffer(SoundBuffer& buffer, bool suspend) {
    if (suspend && buffer.voice->IsPlaying() == 1) {
        buffer.voice->Stop();
        buffer.suspended = true;
    } else if (!suspend && buffer.suspended) {
        PlaySoundBuffer(buffer, buffer.loop);
    }
}

int64_t GetSoundBufferPosition(SoundBuffer& buffer) {
    const int64_t position = buffer.voice->Position();
    return position < 0 ? -1 : buffer.format.WholeBlocks(position);
}

int SetSoundBufferPosition(SoundBuffer& buffer, int64_t offset) {
    if (offset < 0 || offset >= buffer.size) return -1;
    return buffer.voice->SetPosition(buffer.format.WholeBlocks(offset));
}

int GetSoundBufferFrequency(SoundBuffer& buffer) { return buffer.voice->Frequency(); }

int SetSoundBufferFrequency(SoundBuffer& buffer, int frequency) {
    return buffer.voice->SetFrequency(std::max(frequency, 0));
}

int GetSoundBufferVolume(const SoundBuffer& buffer, int channel, int& level) {
    if (!IsChannel(channel)) return -1;
    level = buffer.volume.levels[channel];
    return 0;
}

int SetSoundBufferVolume(SoundBuffer& buffer, int channel, int level) {
    if (!IsChannel(channel)) return -1;
    buffer.volume.levels[channel] = level;
    return RefreshSoundBufferVolume(buffer);
}

int SetSoundBufferVolumeAll(SoundBuffer& buffer, int level) {
    buffer.volume.levels.fill(level);
    return RefreshSoundBufferVolume(buffer);
}

int SetSoundBufferPan(SoundBuffer& buffer, int pan) {
    buffer.volume.pan = std::clamp(pan, -maxPan, maxPan);
    return RefreshSoundBufferVolume(buffer);
}

int RefreshSoundBufferVolume(SoundBuffer& buffer) { return buffer.voice->SetVolume(buffer.volume); }

int SetSoundBuffer3DParams(SoundBuffer& buffer, const SoundEmitter& emitter) {
    if (!buffer.emitter) return -1;
    buffer.emitter = emitter;
    buffer.volume.spatial = HearEmitter(SoundListener{}, emitter);
    return RefreshSoundBufferVolume(buffer);
}

}  // namespace qz
