// Keeps the ring buffer of each stream sound filled, and follows how much of it has been heard.
#include <algorithm>

#include "QzSoundStream.h"

namespace qz {

namespace {

// In eighths of a second.
struct RingLengths {
    int ring;
    int lead;       // the first fill; nothing is written while more than this lies ahead of the cursor
    int leastLead;  // a ring that has fallen behind is filled up to this at once
};
constexpr RingLengths fromMemory{.ring = 8, .lead = 6, .leastLead = 3};
constexpr RingLengths fromFile{.ring = 104, .lead = 102, .leastLead = 96};
constexpr int stepLength = 1;

// A jump waits for the one before it to be heard, so that a loop ends soon when it is asked to. Only a loop too short
// to last from one refill to the next is written more often than that.
constexpr size_t maxPendingJumps = 32;

int64_t BytesOf(const PcmFormat& format, int eighths) {
    return format.WholeBlocks(format.BytesPerSecond() * eighths / 8);
}

// Writes a prepared stream's next samples into its ring.
class RingWriter {
public:
    explicit RingWriter(SoundHandle& sound)
        : stream_(*sound.stream),
          place_(stream_.place),
          fill_(*place_.fill),
          ring_(stream_.ring->buffer),
          blockAlign_(sound.format.BlockAlign()) {}

    void Write(int64_t size) {
        const int64_t wantedLead = fill_.lead + size;
        while (fill_.lead < wantedLead && !fill_.end) {
            if (!CopyDecodedSound(wantedLead - fill_.lead) && !AdvanceStreamEntry()) return;
        }
        if (fill_.lead == wantedLead) return;
        FillSilence(ring_, WriteOffset(), wantedLead - fill_.lead);
        fill_.lead = wantedLead;
    }

    // Writes what follows the loop in place of its next pass.
    void LeaveLoop() {
        if (fill_.jumps.empty()) return;
        const LoopJump next = fill_.jumps.front();
        fill_.jumps.clear();
        fill_.end.reset();
        fill_.lead = next.at - fill_.heard;
        place_.entry = next.entry;
        AdvanceStreamEntry();
        Write(std::max<int64_t>(BytesOf(ring_.format, fromMemory.leastLead) - fill_.lead, 0));
    }

private:
    int64_t WriteOffset() const { return (fill_.cursor + fill_.lead) % ring_.size; }
    int64_t Written() const { return fill_.heard + fill_.lead; }
    SoundStreamEntry& Entry() const { return stream_.entries[place_.entry]; }

    // False when the entry has nothing more: at the end of its file, or at its loop start.
    bool CopyDecodedSound(int64_t limit) {
        SoundStreamEntry& entry = Entry();
        if (entry.HasLoopStart()) limit = std::min(limit, *entry.loopStart * blockAlign_ - place_.readPosition);
        const auto samples = TakeDecodedSound(entry.convert, limit);
        if (samples.empty()) return false;
        WriteSoundBuffer(ring_, WriteOffset(), samples);
        fill_.lead += std::ssize(samples);
        place_.readPosition += std::ssize(samples);
        return true;
    }

    // Chooses what follows an entry. False when that has to wait for a later refill.
    bool AdvanceStreamEntry() {
        const SoundStreamEntry& entry = Entry();
        if (!stream_.stopAtEnd && entry.repeatCount == repeatForever) return Jump(place_.entry, entry.loopPoint);
        if (!stream_.stopAtEnd && place_.repeats < static_cast<int8_t>(entry.repeatCount)) {
            ReadFrom(place_.entry, 0, place_.repeats + 1);
        } else if (place_.entry + 1 < stream_.entries.size()) {
            ReadFrom(place_.entry + 1, 0);
        } else {
            stream_.playedThrough = true;
            if (stream_.playType == SoundPlayType::Loop) return Jump(0, 0);
            fill_.end = Written();
        }
        return true;
    }

    bool Jump(size_t entry, int64_t sample) {
        // A loop without a single sample, in an empty or cut-off file, ends the sound.
        if (!fill_.jumps.empty() && fill_.jumps.back().at == Written()) {
            fill_.end = Written();
            return true;
        }
        const bool isRunningDry = fill_.lead < BytesOf(ring_.format, stepLength);
        if (fill_.jumps.size() >= (isRunningDry ? maxPendingJumps : 1)) return false;
        fill_.jumps.push_back({.at = Written(), .playPosition = sample * blockAlign_, .entry = place_.entry});
        ReadFrom(entry, sample);
        return true;
    }

    void ReadFrom(size_t entry, int64_t sample, int repeats = 0) {
        place_.entry = entry;
        place_.repeats = repeats;
        place_.readPosition = sample * blockAlign_;
        SeekSoundDecoder(Entry().convert, sample);
    }

    SoundStream& stream_;
    StreamPlace& place_;
    StreamFill& fill_;
    SoundBuffer& ring_;
    const int blockAlign_;
};

const RingLengths& LengthsOf(bool isFromFile) { return isFromFile ? fromFile : fromMemory; }

// The bytes that are due now.
int64_t GetRefillSize(SoundHandle& sound) {
    const RingLengths& lengths = LengthsOf(sound.stream->ring->fromFile);
    const StreamFill& fill = *sound.stream->place.fill;
    const int64_t fullLead = BytesOf(sound.format, lengths.lead);
    if (fill.heard == 0 && fill.lead == 0) return fullLead;
    if (fill.lead > fullLead || !CheckStreamSoundPlaying(sound)) return 0;
    return std::max(BytesOf(sound.format, stepLength), BytesOf(sound.format, lengths.leastLead) - fill.lead);
}

}  // namespace

int64_t GetStreamRingSize(const PcmFormat& format, bool isFromFile) {
    return BytesOf(format, LengthsOf(isFromFile).ring);
}

void UpdateStreamPlayPosition(SoundHandle& sound) {
    StreamPlace& place = sound.stream->place;
    SoundBuffer& ring = sound.stream->ring->buffer;
    const int64_t cursor = place.fill ? GetSoundBufferPosition(ring) : -1;
    if (cursor < 0) return;
    StreamFill& fill = *place.fill;

    // A cursor that has overtaken the writer has played old samples. They don't count, and writing goes on from there.
    const int64_t heard = std::min((cursor - fill.cursor + ring.size) % ring.size, fill.lead);
    fill.cursor = cursor % ring.size;
    fill.lead -= heard;
    fill.heard += heard;
    place.playPosition += heard;
    while (!fill.jumps.empty() && fill.jumps.front().at <= fill.heard) {
        LoopJump& jump = fill.jumps.front();
        jump.leftPosition = place.playPosition - (fill.heard - jump.at);
        place.playPosition = jump.playPosition + fill.heard - jump.at;
        if (fill.passed.size() == maxPendingJumps) fill.passed.erase(fill.passed.begin());
        fill.passed.push_back(jump);
        fill.jumps.erase(fill.jumps.begin());
    }
}

int64_t GetEarlierPlayPosition(const SoundStream& stream, int64_t bytes) {
    const StreamPlace& place = stream.place;
    int64_t position = place.playPosition - bytes;
    if (place.fill) {
        const int64_t then = place.fill->heard - bytes;
        const auto next = std::ranges::upper_bound(place.fill->passed, then, {}, &LoopJump::at);
        if (next != place.fill->passed.end()) position = next->leftPosition - (next->at - then);
    }
    return std::max<int64_t>(position, 0);
}

void RefillStreamSound(SoundHandle& sound) {
    StreamPlace& place = sound.stream->place;
    if (!place.fill) return;
    UpdateStreamPlayPosition(sound);
    if (place.fill->end && place.fill->heard >= *place.fill->end) {
        StopSoundBuffer(sound.stream->ring->buffer, ReverbTail::RingsOn);
        place = {};
        return;
    }
    RingWriter(sound).Write(GetRefillSize(sound));
}

void EndStreamLoop(SoundHandle& sound) {
    UpdateStreamPlayPosition(sound);
    if (sound.stream->place.fill) RingWriter(sound).LeaveLoop();
}

std::optional<int64_t> MillisecondsUntilRefill(SoundHandle& sound) {
    const std::optional<StreamFill>& fill = sound.stream->place.fill;
    StreamRing& ring = *sound.stream->ring;
    if (!fill || ring.buffer.suspended || !CheckStreamSoundPlaying(sound)) return std::nullopt;
    int64_t bytes = fill->lead - BytesOf(sound.format, LengthsOf(ring.fromFile).lead - stepLength);
    if (fill->end) bytes = std::min(bytes, *fill->end - fill->heard);
    return SamplesToMilliseconds(std::max(GetSoundBufferFrequency(ring.buffer), 1), bytes / sound.format.BlockAlign());
}

void ProcessStreamSounds() {
    ForEachPlayedSound([](SoundHandle& sound) {
        if (sound.stream) RefillStreamSound(sound);
    });
}

}  // namespace qz
