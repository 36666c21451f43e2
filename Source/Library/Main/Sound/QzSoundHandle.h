#pragma once

#include "QzHandle.h"
#include "QzSound.h"
#include "QzSoundBuffer.h"
#include "QzSoundConvert.h"

// The record behind a sound handle. One lock guards all sounds and their buffers: that of their handle type. The
// mixer's lock is taken inside it.
namespace qz {

inline constexpr int maxSoundBuffers = 10;
inline constexpr int maxStreamEntries = 3;
inline constexpr uint8_t repeatForever = 255;

// One file of a stream sound.
struct SoundStreamEntry {
    std::unique_ptr<DataStream> source;
    SoundConvert convert;
    uint8_t repeatCount = 0;           // further passes before the next entry: up to 127, or `repeatForever`
    int64_t loopPoint = 0;             // the sample at which an endless loop goes on
    std::optional<int64_t> loopStart;  // the sample at which the entry ends early

    // One that doesn't lie behind the loop point would leave nothing to play, and is passed over.
    bool HasLoopStart() const { return loopStart && *loopStart > loopPoint; }
};

// The buffer that a stream plays in a loop while it is refilled. Several streams may share one.
struct StreamRing {
    SoundBuffer buffer;
    bool fromFile = false;  // a disk can keep a reader waiting, so more is read ahead
    int user = -1;          // the handle whose samples are in it
};

// A place in the ring where the sound jumps back to its loop point.
struct LoopJump {
    int64_t at = 0;  // counted like StreamFill::heard
    int64_t playPosition = 0;
    size_t entry = 0;          // that it leaves
    int64_t leftPosition = 0;  // the play position before it, once the cursor has passed it
};

// What a stream has put into its ring. All of it counts bytes.
struct StreamFill {
    int64_t cursor = 0;            // where the ring played when it was last asked
    int64_t lead = 0;              // written beyond the cursor
    int64_t heard = 0;             // written and played since the ring was first filled
    std::vector<LoopJump> jumps;   // those that the cursor has yet to pass
    std::vector<LoopJump> passed;  // the latest
    std::optional<int64_t> end;    // counted like `heard`: from there on the ring holds silence
};

// The position of a stream.
struct StreamPlace {
    size_t entry = 0;
    int repeats = 0;                 // how often the entry has been finished
    int64_t readPosition = 0;        // bytes of the entry that have gone into the ring
    int64_t playPosition = 0;        // bytes of the whole stream that have been heard
    std::optional<StreamFill> fill;  // while the stream is prepared
};

struct SoundStream {
    std::shared_ptr<StreamRing> ring;
    bool isGuest = false;  // the ring was made for another stream
    std::vector<SoundStreamEntry> entries;
    int64_t totalSamples = 0;
    StreamPlace place;
    SoundPlayType playType = SoundPlayType::Wait;
    bool playedThrough = false;  // the last entry has been read to its end
    bool stopAtEnd = false;
};

// What a buffer is given when it starts.
struct SoundSettings {
    std::array<int, maxLevelChannels> levels{};
    int pan = 0;
    int frequency = 0;  // 0: the rate of the format
    SoundEmitter emitter;
};

struct SoundHandle : HandleHeader {
    static constexpr HandleType type = HandleType::Sound;
    ~SoundHandle();

    bool is3D = false;
    bool keep = false;  // outlives DeleteAllSoundHandles
    bool isInPlayList = false;
    bool isIn3DList = false;
    PcmFormat format;
    SoundSettings settings;
    std::optional<SoundSettings> nextPlay;  // in place of `settings`, for one play
    std::optional<float> pitchRate;         // multiplies every frequency

    // A normal sound has these, a stream sound has `stream`.
    std::shared_ptr<WaveDataBlock> samples;
    std::vector<SoundBuffer> buffers;
    size_t currentBuffer = 0;  // of the last play
    std::unique_ptr<SoundStream> stream;
};

inline LibCriticalSection& SoundLock() { return handleTypes[static_cast<int>(HandleType::Sound)].lock; }

// An empty sound, or null.
SoundHandle* CreateSoundHandle(bool is3D, bool keep);

// A sound that has been loaded, once a load that was still running has finished; else null.
SoundHandle* FindSound(int handle);

// Runs `operation` on the sound under the lock, and gives its result; -1 for a bad handle.
template <class Operation>
auto WithSound(int handle, Operation operation) -> decltype(operation(std::declval<SoundHandle&>())) {
    if (!FindSound(handle)) return -1;
    const LibLockGuard guard(SoundLock());
    SoundHandle* sound = FindHandleRecord<SoundHandle>(handle);
    return sound ? operation(*sound) : -1;
}

// The handles that have been played and not yet been seen to stop. Never destroyed: when the process ends without the
// library's end, the sound thread still walks it.
inline auto& soundPlayList = *new std::vector<int>;  // written by QzSoundHandle.cpp

void AddToPlayList(SoundHandle& sound);
void ClearPlayList();  // when the sound system ends
void PrunePlayList();
void Process3DSounds();  // ends the reverb of stopped 3D sounds once its time is over

template <class Visit>
void ForEachPlayedSound(Visit visit) {
    for (const int handle : soundPlayList) {
        if (SoundHandle* sound = FindHandleRecord<SoundHandle>(handle)) visit(*sound);
    }
}

// The buffers that play the sound now. A stream has none while another one uses its ring.
std::span<SoundBuffer> GetSoundBuffers(SoundHandle& sound);
SoundBuffer* GetCurrentSoundBuffer(SoundHandle& sound);
bool IsSoundPlaying(SoundHandle& sound);

int64_t GetTotalSamples(const SoundHandle& sound);
int64_t SamplesToMilliseconds(int rate, int64_t samples);
int64_t MillisecondsToSamples(int rate, int64_t milliseconds);  // one below 0 stays below 0

int GetPitchedFrequency(const SoundHandle& sound, int frequency);

// Gives the buffer the volume, pan, frequency and place for the play that is about to begin.
void ApplySoundSettings(SoundHandle& sound, SoundBuffer& buffer);

// Readies the next buffer of a normal sound and makes it the current one, so that plays overlap. 0; 1 when that buffer
// still plays and may not be restarted; -1 on failure.
int PrepareNextSoundBuffer(SoundHandle& sound, bool fromStart);

// The message pump deletes the sound as soon as it doesn't play.
void DeleteSoundWhenStopped(int handle);

void DumpSoundHandle(const SoundHandle& sound);  // a line in the log

}  // namespace qz
