/*
 * Manages sound handles, which play either from buffers of their own or from a stream's ring
 * buffer that they have to claim. GetSoundBuffers and GetCurrentSoundBuffer hide that difference
 * from the rest. Before a play, PrepareNextSoundBuffer picks the next buffer in turn and gives it
 * the handle's settings. The lists hold handles, not pointers, so a sound deleted meanwhile is
 * noticed and dropped when its list is next pruned.
 */
#include "QzSoundHandle.h"

#include <algorithm>
#include <utility>

#include "QzLog.h"
#include "QzSoundOutput.h"
#include "QzSoundStream.h"
#include "QzSoundSystem.h"

namespace qz {

static std::vector<int> autoDeleteSounds;  // the main thread's alone

// The 3D sounds that have been played and may still be heard. Never destroyed, like the play list.
static auto& playing3DList = *new std::vector<int>;

SoundHandle::~SoundHandle() {
    // The ring may by now belong to another handle, whose sound must not be stopped.
    if (!stream || stream->ring->user != handle) return;
    StopSoundBuffer(stream->ring->buffer);
    stream->ring->user = -1;
}

SoundHandle* CreateSoundHandle(bool is3D, bool keep) {
    const LibLockGuard guard(SoundLock());
    SoundHandle* sound = FindHandleRecord<SoundHandle>(NewHandle(HandleType::Sound));
    if (!sound) return nullptr;
    sound->is3D = is3D;
    sound->keep = keep;
    return sound;
}

// A record with neither samples nor a stream counts as not found. Callers rely on that:
// GetTotalSamples, for one, reads the samples whenever there is no stream.
SoundHandle* FindSound(int handle) {
    SoundHandle* sound = FindLoadedRecord<SoundHandle>(handle);
    return sound && (sound->samples || sound->stream) ? sound : nullptr;
}

void AddToPlayList(SoundHandle& sound) {
    // The flag spares a search of the list and keeps a handle from being entered twice.
    if (!std::exchange(sound.isInPlayList, true)) soundPlayList.push_back(sound.handle);
    if (sound.is3D && !std::exchange(sound.isIn3DList, true)) playing3DList.push_back(sound.handle);
}

void ClearPlayList() {
    soundPlayList.clear();
    playing3DList.clear();
}

void PrunePlayList() {
    std::erase_if(soundPlayList, [](int handle) {
        SoundHandle* sound = FindHandleRecord<SoundHandle>(handle);
        if (sound) sound->isInPlayList = sound->isInPlayList && IsSoundPlaying(*sound);
        return !sound || !sound->isInPlayList;
    });
}

void Process3DSounds() {
    std::erase_if(playing3DList, [](int handle) {
        SoundHandle* sound = FindHandleRecord<SoundHandle>(handle);
        if (!sound) return true;
        sound->isIn3DList = false;
        for (SoundBuffer& buffer : GetSoundBuffers(*sound)) {
            // The |= always evaluates its right side, so a buffer that isn't suspended gets its
            // tick even after another has kept the sound in the list.
            sound->isIn3DList |= buffer.suspended || buffer.voice->TickReverb();
        }
        return !sound->isIn3DList;
    });
}

std::span<SoundBuffer> GetSoundBuffers(SoundHandle& sound) {
    if (!sound.stream) return sound.buffers;
    SoundBuffer* ring = ClaimStreamBuffer(sound);
    // Without a claimed ring the span is empty, and loops over it do nothing.
    return {ring, ring ? 1u : 0u};
}

SoundBuffer* GetCurrentSoundBuffer(SoundHandle& sound) {
    return sound.stream ? ClaimStreamBuffer(sound) : &sound.buffers[sound.currentBuffer];
}

bool IsSoundPlaying(SoundHandle& sound) {
    return std::ranges::any_of(GetSoundBuffers(sound),
                               [](SoundBuffer& buffer) { return IsSoundBufferPlaying(buffer) == 1; });
}

int64_t GetTotalSamples(const SoundHandle& sound) {
    return sound.stream ? sound.stream->totalSamples : sound.samples->size / sound.format.BlockAlign();
}

int64_t SamplesToMilliseconds(int rate, int64_t samples) {
    // The product is made in 128 bits, where it can't overflow. 22050 samples at a rate of 44100
    // are 500 ms.
    return static_cast<int64_t>(__int128_t{samples} * 1000 / rate);
}

// Rounds down, as does the way back: at 44100, 1 ms gives 44 samples, and those give 0 ms. Results
// are capped at 2^52, which times the 128 bytes of the largest playable frame is 2^59 and still
// fits 64 bits.
int64_t MillisecondsToSamples(int rate, int64_t milliseconds) {
    constexpr int64_t beyondEverySound = int64_t{1} << 52;  // and still a number of bytes in any format
    if (milliseconds < 0) return -beyondEverySound;
    return static_cast<int64_t>(std::min<__int128_t>(__int128_t{milliseconds} * rate / 1000, beyondEverySound));
}

int GetPitchedFrequency(const SoundHandle& sound, int frequency) {
    if (!sound.pitchRate) return frequency;
    // Clamped as a double, because a float can't hold INT32_MAX exactly and would round it up
    // beyond the range of an int.
    return static_cast<int>(std::clamp<double>(static_cast<float>(frequency) * *sound.pitchRate, 0, INT32_MAX));
}

void ApplySoundSettings(SoundHandle& sound, SoundBuffer& buffer) {
    // Settings for the next play replace the lasting ones once, and are gone after this call.
    const SoundSettings settings = std::exchange(sound.nextPlay, std::nullopt).value_or(sound.settings);
    // Set without a refresh, since the pan call below hands the whole volume to the voice.
    buffer.volume.levels = settings.levels;
    SetSoundBufferPan(buffer, settings.pan);
    SetSoundBufferFrequency(buffer, GetPitchedFrequency(sound, settings.frequency));
    if (!sound.is3D) return;
    SetSoundBuffer3DPosition(buffer, settings.emitter.position);
    SetSoundBuffer3DRadius(buffer, settings.emitter.radius);
    SetSoundBuffer3DVelocity(buffer, settings.emitter.velocity);
    // The three setters reach the voice by themselves only while the buffer plays, so a stopped
    // one needs this.
    RefreshSoundBuffer3DParams(buffer, false);
}

// Gives 0 when the buffer is ready, 1 when it still plays and may not be cut off, and -1 on
// failure. The sound must have at least one buffer. With three, buffer 2 is followed by buffer 0;
// with one, it follows itself.
int PrepareNextSoundBuffer(SoundHandle& sound, bool fromStart) {
    const size_t next = (sound.currentBuffer + 1) % sound.buffers.size();
    SoundBuffer& buffer = sound.buffers[next];
    const int playing = IsSoundBufferPlaying(buffer);
    if (playing < 0) return -1;
    if (playing && !fromStart) return 1;
    // Read before currentBuffer moves on and before the stop, as both may concern the very buffer
    // it is read from.
    const int64_t position = fromStart ? 0 : GetSoundBufferPosition(sound.buffers[sound.currentBuffer]);
    sound.currentBuffer = next;
    if (playing) StopSoundBuffer(buffer);
    SetSoundBufferPosition(buffer, position < buffer.size ? position : 0);  // one that has ended begins anew
    ApplySoundSettings(sound, buffer);
    return 0;
}

void DeleteSoundWhenStopped(int handle) { autoDeleteSounds.push_back(handle); }

int ProcessAutoDeleteSounds() {
    if (!IsSoundOutputOpen()) return -1;
    std::erase_if(autoDeleteSounds, [](int handle) {
        const int playing = CheckSoundHandlePlaying(handle);
        if (playing == 0) ReleaseHandle(handle);
        // A sound that still plays stays listed. Any answer but 0 and 1 drops the handle without
        // releasing it.
        return playing != 1;
    });
    return 0;
}

void DumpSoundHandle(const SoundHandle& sound) {
    const PcmFormat& format = sound.format;
    if (sound.stream) {
        AddLogFormatUtf16(u"Handle:0x%08x Type:Stream SamplePerSec:%d BitsPerSample:%d Channels:%d", sound.handle,
                          format.rate, format.bits, format.channels);
    } else if (sound.samples) {
        AddLogFormatUtf16(u"Handle:0x%08x Type:Normal SamplePerSec:%d BitsPerSample:%d Channels:%d Samples:%d",
                          sound.handle, format.rate, format.bits, format.channels,
                          static_cast<int>(GetTotalSamples(sound)));
    }
}

}  // namespace qz
