#pragma once

#include <array>
#include <optional>

#include "QzSoundFormat.h"

// What plays the samples of one sound buffer: the library's own mixer, or a buffer of the system.
namespace qz {

// Levels are hundredths of a decibel: 0 leaves a sound as it is. A pan lowers the other side by as much.
inline constexpr int silentLevel = -10000;
inline constexpr int maxPan = 10000;
inline constexpr int maxLevelChannels = 8;

// The effect of a 3D sound's position on its volume and pan.
struct SpatialVolume {
    float factor = 1;
    float pan = 0;  // from -1, left, to 1
};

struct VoiceVolume {
    std::array<int, maxLevelChannels> levels{};
    int pan = 0;
    std::optional<SpatialVolume> spatial;
};

float GainOfLevel(int level);  // 0 from the silent level down

struct SideLevels {
    int left = 0, right = 0;
};
struct LevelAndPan {
    int level = 0, pan = 0;
};

// The left and right level: for a 3D sound the first two channels' levels with its position applied, else the first
// channel's for both.
SideLevels GetSideLevels(const VoiceVolume& volume);

// Combines a left and a right level, each limited to 0 at most, and a pan into the one level and pan that sound the
// same.
LevelAndPan CombineSideLevels(SideLevels levels, int pan);

// A stretch of a buffer. It has a second span where it wraps around the end.
struct LockedSpans {
    std::span<uint8_t> first, second;
};

LockedSpans GetBlockSpans(const WaveDataBlock& block, int64_t offset, int64_t size);

// What a stop does to the reverb of a 3D sound that plays, where the output has one.
enum class ReverbTail { RingsOn, CutOff };

struct SoundEmitter;

// Offsets and sizes are bytes, whole frames, and lie inside the buffer: the caller has seen to that. Calls come from
// any thread, one at a time. An int result is 0, or -1 on failure. Deleting a voice stops it.
class SoundVoice {
public:
    virtual ~SoundVoice() = default;

    virtual std::optional<LockedSpans> Lock(int64_t offset, int64_t size) = 0;
    virtual int Unlock(const LockedSpans& spans) = 0;

    virtual int Play(bool loop) = 0;  // from its current position
    virtual int Stop(ReverbTail tail) = 0;
    virtual int EndLoop() = 0;    // it plays on to its end
    virtual int IsPlaying() = 0;  // 1, 0 or -1

    virtual int64_t Position() = 0;  // of the play cursor, or -1
    virtual int SetPosition(int64_t offset) = 0;

    virtual int Frequency() = 0;                  // or -1
    virtual int SetFrequency(int frequency) = 0;  // 0: the rate of its format
    virtual int SetVolume(const VoiceVolume& volume) = 0;
    // For the next play, which may begin with a wave in full swing: it doesn't click, where the output can help it.
    virtual void ComeInSoftly() {}

    // These two are for a 3D sound. On an output without 3D support the position changes only the volume, and there is
    // no reverb. The tick gives true for as long as the voice needs more ticks.
    virtual int Place(const SoundEmitter& emitter, VoiceVolume& volume);
    virtual bool TickReverb() { return false; }
};

}  // namespace qz
