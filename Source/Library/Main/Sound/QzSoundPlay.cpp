// The public functions that play a sound and change it while it plays.
#include <algorithm>
#include <cmath>

#include "QzSoundMixer.h"
#include "QzSoundStream.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

// Read when a volume is set; levels that are already stored don't change with it.
int volumeCurveMode = 0;

// Changes every buffer. -1 when that fails for one of them.
template <class Change>
int ChangeBuffers(SoundHandle& sound, Change change) {
    // A failure doesn't keep the remaining buffers from being changed. With no buffers, as for a
    // stream whose ring another one uses, the result is 0, and what the callers stored in the
    // settings waits for the next play.
    int result = 0;
    for (SoundBuffer& buffer : GetSoundBuffers(sound)) result = std::min(result, change(buffer));
    return result;
}

// -1 stands for a bad handle as well as for a sound that has no current buffer.
template <class Query>
int AskCurrentBuffer(int handle, Query query) {
    return WithSound(handle, [&](SoundHandle& sound) {
        SoundBuffer* buffer = GetCurrentSoundBuffer(sound);
        return buffer ? query(*buffer) : -1;
    });
}

// 1 when every buffer plays already, and may not begin anew.
int PlayNormalSound(SoundHandle& sound, SoundPlayType playType, bool fromStart) {
    const int prepared = PrepareNextSoundBuffer(sound, fromStart);
    if (prepared != 0) return prepared;
    // The index is read only now, since preparing has moved it to the buffer that is to play.
    return PlaySoundBuffer(sound.buffers[sound.currentBuffer], playType == SoundPlayType::Loop);
}

int SetLevel(int64_t wantedLevel, int handle) {
    // The upper bound leaves room for `silentLevel` to be subtracted again when the level is read:
    // the result is at most INT32_MAX.
    const auto level = static_cast<int>(std::clamp<int64_t>(wantedLevel, silentLevel, INT32_MAX + silentLevel));
    return WithSound(handle, [&](SoundHandle& sound) {
        sound.settings.levels.fill(level);
        return ChangeBuffers(sound, [&](SoundBuffer& buffer) { return SetSoundBufferVolumeAll(buffer, level); });
    });
}

int64_t GetPosition(SoundHandle& sound) {
    return sound.stream ? GetStreamSoundCurrentPosition(sound) : GetSoundBufferPosition(*GetCurrentSoundBuffer(sound));
}

// The position less what the device has yet to let out. The delay is converted at the buffer's
// present frequency, as a faster sound gets through more samples in that time: 20 ms are 960
// samples at 48000 Hz but 1920 at 96000. A stream may have jumped back in its loop meanwhile, so a
// plain subtraction won't do for it.
int64_t GetHeardPosition(SoundHandle& sound) {
    const int64_t position = GetPosition(sound);
    SoundBuffer* buffer = GetCurrentSoundBuffer(sound);
    if (position < 0 || !buffer) return position;
    const int64_t samples = MillisecondsToSamples(GetSoundBufferFrequency(*buffer), GetSoundDelay());
    const int64_t delay = samples * sound.format.BlockAlign();
    return sound.stream ? GetEarlierPlayPosition(*sound.stream, delay) : std::max<int64_t>(position - delay, 0);
}

int64_t TimeAt(const SoundHandle& sound, int64_t position) {
    const int64_t samples = std::min(position / sound.format.BlockAlign(), GetTotalSamples(sound));
    // The position is tested, not the samples, because -1 divided by a block of 4 bytes gives 0
    // and would hide the failure.
    return position < 0 ? -1 : SamplesToMilliseconds(sound.format.rate, samples);
}

int SetPosition(SoundHandle& sound, int64_t bytes) {
    return sound.stream ? SetStreamSoundCurrentPosition(sound, bytes)
                        : SetSoundBufferPosition(*GetCurrentSoundBuffer(sound), bytes);
}

}  // namespace

int PlaySoundHandle(int handle, SoundPlayType playType, bool fromStart) {
    // Waits before the lock is taken, so that other sounds aren't held up.
    WaitWhileInactive();
    const int result = WithSound(handle, [&](SoundHandle& sound) {
        AddToPlayList(sound);
        return sound.stream ? PlayStreamSound(sound, playType, fromStart) : PlayNormalSound(sound, playType, fromStart);
    });
    // A result of 1, when the buffer still plays and may not restart, counts as success but isn't
    // waited for. The wait below runs without the lock, which the sound thread needs for refilling
    // streams. It also ends when the handle is deleted, because the check then gives -1.
    if (result != 0 || playType != SoundPlayType::Wait) return std::min(result, 0);
    while (PumpWindowMessagesUnlocked() == 0 && CheckSoundHandlePlaying(handle) == 1) SleepLibThread(1);
    return 0;
}

int StopSoundHandle(int handle, bool loopEndOnly) {
    return WithSound(handle, [&](SoundHandle& sound) {
        if (sound.stream) return StopStreamSound(sound, loopEndOnly);
        // Reaches all buffers, so that overlapping plays of the sound end together.
        return ChangeBuffers(sound, [&](SoundBuffer& buffer) {
            return loopEndOnly ? EndSoundBufferLoop(buffer) : StopSoundBuffer(buffer);
        });
    });
}

int CheckSoundHandlePlaying(int handle) {
    // The lambda must return int: WithSound takes over its result type, and as a bool the -1 for a
    // bad handle would become true.
    return WithSound(handle, [](SoundHandle& sound) -> int { return IsSoundPlaying(sound); });
}

int SetSoundHandleVolume(int volume, int handle) {
    // The logarithm has no finite value at 0.
    if (volume <= 0) return SetLevel(silentLevel, handle);
    const double decibelsPerTenfold = volumeCurveMode == 0 ? 50 : 10;
    // In hundredths of a decibel, with 255 as full volume. A volume of 128 gives -1496 in mode 0
    // and -299 in the others.
    return SetLevel(static_cast<int>(std::log10(volume / 255.0) * decibelsPerTenfold * 100), handle);
}

int SetVolumeCurveMode(int mode) {
    volumeCurveMode = mode;
    return 0;
}

// The caller counts from silence upwards. The sum is made in 64 bits, so that it can't overflow
// before SetLevel limits it.
int SetSoundHandleVolumeLevel(int level, int handle) { return SetLevel(int64_t{level} + silentLevel, handle); }

int GetSoundHandleChannelVolumeLevel(int channel, int handle) {
    return AskCurrentBuffer(handle, [&](SoundBuffer& buffer) {
        int level = 0;
        return GetSoundBufferVolume(buffer, channel, level) < 0 ? -1 : level - silentLevel;
    });
}

int SetSoundHandlePan(int pan, int handle) {
    return WithSound(handle, [&](SoundHandle& sound) {
        sound.settings.pan = pan;
        return ChangeBuffers(sound, [&](SoundBuffer& buffer) { return SetSoundBufferPan(buffer, pan); });
    });
}

int GetSoundHandlePan(int handle) { return AskCurrentBuffer(handle, GetSoundBufferPan); }

int SetSoundHandleFrequency(int frequency, int handle) {
    return WithSound(handle, [&](SoundHandle& sound) {
        // The settings keep the frequency without the pitch rate, and only the buffers get the
        // product; otherwise the rate would be applied again at the next play.
        sound.settings.frequency = std::max(frequency, 0);
        const int pitched = GetPitchedFrequency(sound, sound.settings.frequency);
        return ChangeBuffers(sound, [&](SoundBuffer& buffer) { return SetSoundBufferFrequency(buffer, pitched); });
    });
}

int GetSoundHandleFrequency(int handle) { return AskCurrentBuffer(handle, GetSoundBufferFrequency); }

int64_t GetSoundHandleCurrentPosition(int handle) { return WithSound(handle, GetPosition); }

int SetSoundHandleCurrentPosition(int64_t bytes, int handle) {
    return WithSound(handle, [&](SoundHandle& sound) { return SetPosition(sound, bytes); });
}

int64_t GetSoundHandleCurrentTime(int handle) {
    return WithSound(handle, [](SoundHandle& sound) { return TimeAt(sound, GetPosition(sound)); });
}

int64_t GetSoundHandleHeardTime(int handle) {
    return WithSound(handle, [](SoundHandle& sound) { return TimeAt(sound, GetHeardPosition(sound)); });
}

int SetSoundHandleTime(int64_t milliseconds, int handle) {
    return WithSound(handle, [&](SoundHandle& sound) {
        // Multiplying after the conversion keeps the position on a whole sample: 500 ms at 44100
        // Hz are 22050 samples, or 88200 bytes with blocks of 4.
        return SetPosition(sound, MillisecondsToSamples(sound.format.rate, milliseconds) * sound.format.BlockAlign());
    });
}

int64_t GetSoundHandleTotalSamples(int handle) { return WithSound(handle, GetTotalSamples); }

int64_t GetSoundHandleTotalTime(int handle) {
    return WithSound(
        handle, [](SoundHandle& sound) { return SamplesToMilliseconds(sound.format.rate, GetTotalSamples(sound)); });
}

int SetSoundHandleLoopPoint(int64_t samples, int handle) {
    return WithSound(handle, [&](SoundHandle& sound) { return SetLoopPointCore(sound, samples); });
}

int SetSoundHandleLoopPointTime(int64_t milliseconds, int handle) {
    return WithSound(handle, [&](SoundHandle& sound) { return SetLoopPointTimeCore(sound, milliseconds); });
}

int SetSoundHandleLoopStart(int64_t samples, int handle) {
    return WithSound(handle, [&](SoundHandle& sound) { return SetLoopStartCore(sound, samples); });
}

}  // namespace qz
