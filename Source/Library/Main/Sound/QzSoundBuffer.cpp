/*
 * Wraps an output's voice and remembers the settings that the voice is given. Setters store a
 * value in the buffer first and then hand it on, so the same state can be applied again or copied
 * to a duplicate. Sample access goes through a lock that yields two spans, the second for what
 * wraps past the end. An output that doesn't play blocks in place needs LoadSoundBuffer before the
 * sound can be heard.
 */
#include "QzSoundBuffer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "QzLog.h"
#include "QzSoundOutput.h"

namespace qz {

namespace {

// The two spans together must be as long as the samples: the first takes the beginning, the second
// the rest.
void CopyInto(const LockedSpans& spans, std::span<const uint8_t> samples) {
    std::ranges::copy(samples.first(spans.first.size()), spans.first.begin());
    std::ranges::copy(samples.subspan(spans.first.size()), spans.second.begin());
}

bool IsChannel(int channel) { return channel >= 0 && channel < maxLevelChannels; }

bool IsNear(float a, float b) { return std::abs(a - b) < 0.001f; }
bool IsNear(const SoundVector& a, const SoundVector& b) {
    return IsNear(a.x, b.x) && IsNear(a.y, b.y) && IsNear(a.z, b.z);
}

// Shared by the three 3D setters, which pass the field to change. The comparison is with the
// stored value, so small steps add up: from 0, a move to 0.0006 is ignored, but the next one to
// 0.0012 is taken. A buffer that doesn't play just keeps the mark, and a later refresh hands the
// change on.
template <class Value>
int ChangeEmitter(SoundBuffer& buffer, Value SoundEmitter::*field, const Value& value) {
    if (!buffer.emitter) return -1;
    Value& stored = (*buffer.emitter).*field;
    if (IsNear(stored, value)) return 0;
    stored = value;
    buffer.emitterChanged = true;
    return IsSoundBufferPlaying(buffer) == 1 ? RefreshSoundBuffer3DParams(buffer, false) : 0;
}

}  // namespace

std::optional<SoundBuffer> CreateSoundBuffer(const PcmFormat& format, std::shared_ptr<WaveDataBlock> block, bool is3D) {
    if (!block) return std::nullopt;
    SoundBuffer buffer{.voice = GetSoundOutput().CreateVoice(format, block, is3D),
                       .format = format,
                       .block = block,
                       .size = block->size};
    if (!buffer.voice) return std::nullopt;
    // Having an emitter is what marks a buffer as 3D from here on.
    if (is3D) buffer.emitter.emplace();
    return buffer;
}

// The new buffer's emitterChanged is still true, so the copied emitter reaches the voice at the
// next 3D refresh. The samples are not loaded here.
std::optional<SoundBuffer> DuplicateSoundBuffer(SoundBuffer& source) {
    auto buffer = CreateSoundBuffer(source.format, source.block, source.emitter.has_value());
    if (!buffer) return std::nullopt;
    buffer->volume = source.volume;
    buffer->emitter = source.emitter;
    RefreshSoundBufferVolume(*buffer);
    const int frequency = GetSoundBufferFrequency(source);
    if (frequency != source.format.rate) SetSoundBufferFrequency(*buffer, frequency);
    return buffer;
}

int LoadSoundBuffer(SoundBuffer& buffer) {
    // An empty buffer has to leave here, since the lock refuses offset 0 when the size is 0.
    if (GetSoundOutput().PlaysBlocksInPlace() || buffer.size == 0) return 0;
    const auto spans = LockSoundBuffer(buffer, 0, buffer.size);
    if (!spans) return AddErrorLogTextUtf16(u"サウンドデータの転送に失敗しました_1");
    CopyInto(*spans, buffer.block->Bytes());
    if (UnlockSoundBuffer(buffer, *spans) < 0) return AddErrorLogTextUtf16(u"サウンドデータの転送に失敗しました_2");
    return 0;
}

std::optional<LockedSpans> LockSoundBuffer(SoundBuffer& buffer, int64_t offset, int64_t size) {
    // The end isn't checked against the buffer, because a stretch may wrap: in a buffer of 100
    // bytes, 40 bytes from offset 80 are allowed.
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
    // Samples of 8 bits are unsigned, so 0 would be their lowest value and not silence.
    const uint8_t silence = buffer.format.bits == 8 ? 127 : 0;
    std::ranges::fill(spans->first, silence);
    std::ranges::fill(spans->second, silence);
    return UnlockSoundBuffer(buffer, *spans);
}

int PlaySoundBuffer(SoundBuffer& buffer, bool loop) {
    // Remembered so that a suspended buffer can resume in the same way.
    buffer.loop = loop;
    buffer.suspended = false;
    return buffer.voice->Play(loop);
}

int StopSoundBuffer(SoundBuffer& buffer, ReverbTail tail) {
    buffer.suspended = false;
    return buffer.voice->Stop(tail);
}

// The voice is told only if the buffer was looping. Clearing the flag also keeps a suspended
// buffer from looping again when it resumes.
int EndSoundBufferLoop(SoundBuffer& buffer) { return std::exchange(buffer.loop, false) ? buffer.voice->EndLoop() : 0; }

int IsSoundBufferPlaying(SoundBuffer& buffer) { return buffer.suspended ? 1 : buffer.voice->IsPlaying(); }

void SuspendResumeSoundBuffer(SoundBuffer& buffer, bool suspend) {
    // Asks the voice itself, because IsSoundBufferPlaying also says 1 for a suspended buffer.
    // StopSoundBuffer would not do for the stop either: it clears the suspended flag, and the
    // sound would never resume.
    if (suspend && buffer.voice->IsPlaying() == 1) {
        buffer.voice->Stop(ReverbTail::CutOff);
        buffer.suspended = true;
    } else if (!suspend && buffer.suspended) {
        buffer.voice->ComeInSoftly();
        PlaySoundBuffer(buffer, buffer.loop);
    }
}

int64_t GetSoundBufferPosition(SoundBuffer& buffer) {
    const int64_t position = buffer.voice->Position();
    // Rounded down to the start of a frame: with frames of 4 bytes, 10 becomes 8.
    return position < 0 ? -1 : buffer.format.WholeBlocks(position);
}

int SetSoundBufferPosition(SoundBuffer& buffer, int64_t offset) {
    // The size itself is refused too, so the end of the buffer is no valid position.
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
    // Stored even if the voice then refuses it, so a later refresh tries the same level again.
    buffer.volume.levels[channel] = level;
    return RefreshSoundBufferVolume(buffer);
}

int SetSoundBufferVolumeAll(SoundBuffer& buffer, int level) {
    buffer.volume.levels.fill(level);
    return RefreshSoundBufferVolume(buffer);
}

int GetSoundBufferPan(const SoundBuffer& buffer) { return buffer.volume.pan; }

int SetSoundBufferPan(SoundBuffer& buffer, int pan) {
    buffer.volume.pan = std::clamp(pan, -maxPan, maxPan);
    return RefreshSoundBufferVolume(buffer);
}

int RefreshSoundBufferVolume(SoundBuffer& buffer) { return buffer.voice->SetVolume(buffer.volume); }

int SetSoundBuffer3DPosition(SoundBuffer& buffer, const SoundVector& position) {
    return ChangeEmitter(buffer, &SoundEmitter::position, position);
}

int SetSoundBuffer3DRadius(SoundBuffer& buffer, float radius) {
    return ChangeEmitter(buffer, &SoundEmitter::radius, radius);
}

int SetSoundBuffer3DVelocity(SoundBuffer& buffer, const SoundVector& velocity) {
    return ChangeEmitter(buffer, &SoundEmitter::velocity, velocity);
}

int RefreshSoundBuffer3DParams(SoundBuffer& buffer, bool force) {
    if (!buffer.emitter) return -1;
    if (!force && !buffer.emitterChanged) return 0;
    const int result = buffer.voice->Place(*buffer.emitter, buffer.volume);
    // The mark stays when the voice fails to follow, so that the next refresh tries again even
    // without force.
    buffer.emitterChanged = result < 0;
    return result;
}

}  // namespace qz
