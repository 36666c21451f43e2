#include "QzSoundStream.h"

#include "QzLog.h"
#include "QzSoundLoad.h"

namespace qz {

namespace {

bool HasLoopBit(SoundPlayType playType) { return (static_cast<int>(playType) & 2) != 0; }

// Forgets what has been read ahead. A stream of several files can only begin again.
void DropFill(SoundStream& stream) {
    const int64_t position = stream.entries.size() == 1 ? stream.place.playPosition : 0;
    stream.place = {.readPosition = position, .playPosition = position};
}

void LeaveRing(SoundStream& stream) {
    DropFill(stream);
    stream.ring->user = -1;
}

SoundBuffer& StealStreamBuffer(SoundHandle& sound) {
    SoundHandle* user = FindHandleRecord<SoundHandle>(sound.stream->ring->user);
    if (user && user != &sound) {
        StopStreamSound(*user);
        LeaveRing(*user->stream);
    }
    return *ClaimStreamBuffer(sound);
}

// Readies the ring for a start. False when the stream plays already and may not be restarted.
bool PrepareStreamSoundBuffer(SoundHandle& sound, SoundPlayType playType, bool fromStart) {
    SoundStream& stream = *sound.stream;
    StealStreamBuffer(sound);
    if (!fromStart && CheckStreamSoundPlaying(sound)) return false;
    StopStreamSound(sound);

    // What follows the last sample in the ring was chosen by the former play type.
    const bool endIsWrong =
        stream.playedThrough && (stream.stopAtEnd || HasLoopBit(playType) != HasLoopBit(stream.playType));
    const bool mustGoBack = fromStart && (stream.place.playPosition != 0 || stream.playedThrough);
    if (mustGoBack) {
        stream.place = {};
    } else if (endIsWrong) {
        DropFill(stream);
    }
    if (mustGoBack || endIsWrong) stream.playedThrough = false;
    stream.playType = playType;
    stream.stopAtEnd = false;
    PrepareStreamSound(sound);
    ApplySoundSettings(sound, stream.ring->buffer);
    return true;
}

// After a change of the loop: reads again from what is being heard, where that doesn't lead into what was read ahead.
void FollowLoop(SoundHandle& sound) {
    SoundStream& stream = *sound.stream;
    if (stream.entries.size() > 1) return;
    const auto& fill = stream.place.fill;
    const bool hasLeftEntry = fill && (fill->end || !fill->jumps.empty());
    const SoundStreamEntry& entry = stream.entries.front();
    const bool isBeyondStart =
        entry.HasLoopStart() && stream.place.readPosition > *entry.loopStart * sound.format.BlockAlign();
    if (!hasLeftEntry && !isBeyondStart) return;
    stream.playedThrough = false;
    SetStreamSoundCurrentPosition(sound, GetStreamSoundCurrentPosition(sound));
}

bool IsLoopSample(const SoundHandle& sound, int64_t sample) { return sample >= -1 && sample < GetTotalSamples(sound); }

int64_t LoopSampleAt(const SoundHandle& sound, int64_t milliseconds) {
    return milliseconds == -1 ? -1 : MillisecondsToSamples(sound.format.rate, milliseconds);
}

// The one entry of the stream that the sound is or becomes. Null, with the message in the log, when it has several.
SoundStreamEntry* GetOnlyEntry(SoundHandle& sound, const char16_t* refusal) {
    if (ConvertSoundHandleToStream(sound) < 0) return nullptr;
    if (sound.stream->entries.size() == 1) return &sound.stream->entries.front();
    AddLogTextUtf16(refusal);
    return nullptr;
}

}  // namespace

SoundBuffer* ClaimStreamBuffer(SoundHandle& sound) {
    StreamRing& ring = *sound.stream->ring;
    if (ring.user == -1) ring.user = sound.handle;
    return ring.user == sound.handle ? &ring.buffer : nullptr;
}

void PrepareStreamSound(SoundHandle& sound) {
    StreamPlace& place = sound.stream->place;
    SoundBuffer* ring = ClaimStreamBuffer(sound);
    if (!ring || place.fill) return;
    SetSoundBufferPosition(*ring, 0);
    SeekSoundDecoder(sound.stream->entries[place.entry].convert, place.readPosition / sound.format.BlockAlign());
    place.fill.emplace();
    RefillStreamSound(sound);
}

int PlayStreamSound(SoundHandle& sound, SoundPlayType playType, bool fromStart) {
    if (!PrepareStreamSoundBuffer(sound, playType, fromStart)) return -1;
    // It may begin in the middle, and music that loops without a seam seldom begins with silence.
    SoundBuffer& ring = sound.stream->ring->buffer;
    ring.voice->ComeInSoftly();
    return PlaySoundBuffer(ring, true);
}

int StopStreamSound(SoundHandle& sound, bool loopEndOnly) {
    SoundStream& stream = *sound.stream;
    SoundBuffer* ring = ClaimStreamBuffer(sound);
    if (!ring) return 0;
    if (loopEndOnly) {
        stream.stopAtEnd = true;
        if (stream.playType == SoundPlayType::Loop) stream.playType = SoundPlayType::Once;
        EndStreamLoop(sound);
        return 0;
    }
    const int result = StopSoundBuffer(*ring);
    UpdateStreamPlayPosition(sound);
    if (stream.isGuest) LeaveRing(stream);
    return result;
}

bool CheckStreamSoundPlaying(SoundHandle& sound) {
    SoundBuffer* ring = ClaimStreamBuffer(sound);
    return ring && IsSoundBufferPlaying(*ring) == 1;
}

int64_t GetStreamSoundCurrentPosition(SoundHandle& sound) {
    UpdateStreamPlayPosition(sound);
    return sound.stream->place.playPosition;
}

int SetStreamSoundCurrentPosition(SoundHandle& sound, int64_t bytes) {
    SoundStream& stream = *sound.stream;
    if (bytes < 0 || bytes / sound.format.BlockAlign() > stream.totalSamples || stream.entries.size() > 1) return -1;
    const bool wasPlaying = CheckStreamSoundPlaying(sound);
    const bool wasSuspended = wasPlaying && stream.ring->buffer.suspended;
    StopStreamSound(sound);
    stream.place.playPosition = sound.format.WholeBlocks(bytes);
    DropFill(stream);
    if (wasPlaying) PlayStreamSound(sound, stream.playType, false);
    if (wasSuspended) SuspendResumeSoundBuffer(stream.ring->buffer, true);
    return 0;
}

int SetLoopPointCore(SoundHandle& sound, int64_t sample) {
    if (!IsLoopSample(sound, sample)) return -1;
    if (sample == -1) {
        if (!sound.stream) return 0;
        sound.stream->entries.front().loopPoint = 0;
        sound.stream->entries.front().repeatCount = 0;
        FollowLoop(sound);
        return 0;
    }
    SoundStreamEntry* entry = GetOnlyEntry(
        sound, u"二つ以上の音声ファイルから作成されたサウンドハンドルにループポイントを指定する事は出来ません\n");
    if (!entry) return -1;
    if (entry->repeatCount == repeatForever && entry->loopPoint == sample) return 0;
    entry->loopPoint = sample;
    entry->repeatCount = repeatForever;
    SetSoundDecoderLoopTarget(entry->convert, sample);
    FollowLoop(sound);
    return 0;
}

int SetLoopStartCore(SoundHandle& sound, int64_t sample) {
    if (!IsLoopSample(sound, sample)) return -1;
    if (sample == -1) {
        if (!sound.stream) return 0;
        sound.stream->entries.front().loopStart.reset();
        FollowLoop(sound);
        return 0;
    }
    SoundStreamEntry* entry = GetOnlyEntry(
        sound, u"二つ以上の音声ファイルから作成されたサウンドハンドルにループ開始位置を指定する事は出来ません\n");
    if (!entry) return -1;
    if (entry->loopStart == sample) return 0;
    entry->loopStart = sample;
    FollowLoop(sound);
    return 0;
}

int SetLoopPointTimeCore(SoundHandle& sound, int64_t milliseconds) {
    return SetLoopPointCore(sound, LoopSampleAt(sound, milliseconds));
}

int SetLoopStartTimeCore(SoundHandle& sound, int64_t milliseconds) {
    return SetLoopStartCore(sound, LoopSampleAt(sound, milliseconds));
}

}  // namespace qz
