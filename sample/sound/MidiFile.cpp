/*
 * Turns a score into a MIDI file of format 0. The events of all parts are first gathered by tick,
 * since parts sound at the same time but are read one after the other. They are then written in
 * order, each behind its delay since the last, and the headers go in front once the size is known.
 */
#include "MidiFile.h"

#include <map>

namespace {

constexpr int ticksPerEighth = 48;
constexpr int noteOff = 0x80, noteOn = 0x90, controller = 0xB0, programChange = 0xC0, meta = 0xFF;
constexpr int volumeControl = 7, panControl = 10, setTempo = 0x51, endOfTrack = 0x2F;
constexpr int programs[] = {73, 46, 10, 48, 32};  // of General MIDI, in the order of the instruments

void Append(Bytes& bytes, std::initializer_list<int> values) {
    for (const int value : values) bytes.push_back(static_cast<uint8_t>(value));
}

// Seven bits a byte, the highest first.
void AppendDelay(Bytes& track, int ticks, int more = 0) {
    // The higher bits go first, marked with 0x80: 200 ticks become 0x81 0x48.
    if (ticks >> 7) AppendDelay(track, ticks >> 7, 0x80);
    Append(track, {(ticks & 0x7F) | more});
}

}  // namespace

Bytes MidiFile(const Score& score) {
    // Events of the same tick keep the order in which they were added, so tempo, program and
    // controls come before the first notes.
    std::multimap<int, Bytes> events;  // by tick
    const auto add = [&](int tick, std::initializer_list<int> bytes) {
        Append(events.emplace(tick, Bytes())->second, bytes);
    };
    const int microseconds = 60'000'000 / score.tempo;
    add(0, {meta, setTempo, 3, microseconds >> 16, microseconds >> 8, microseconds});
    for (int channel = 0; const Part& part : score.parts) {
        add(0, {programChange | channel, programs[static_cast<int>(part.instrument)]});
        add(0, {controller | channel, volumeControl, static_cast<int>(127 * part.volume)});
        // Pan -1 gives 1, the middle 64 and 1 gives 127.
        add(0, {controller | channel, panControl, static_cast<int>(64 + 63 * part.pan)});
        for (const auto [start, length, key] : part.notes) {
            add(start * ticksPerEighth, {noteOn | channel, key, start % 2 ? 80 : 96});
            // Two ticks early, so that a key is released before the next note strikes it again.
            add((start + length) * ticksPerEighth - 2, {noteOff | channel, key, 0});
        }
        ++channel;
    }
    add(score.length * ticksPerEighth, {meta, endOfTrack, 0});

    Bytes track;
    for (int last = 0; const auto& [tick, bytes] : events) {
        AppendDelay(track, tick - last);
        for (const uint8_t byte : bytes) track.push_back(byte);
        last = tick;
    }
    const int size = static_cast<int>(track.size());
    Bytes file;
    Append(file, {'M', 'T', 'h', 'd', 0, 0, 0, 6, 0, 0, 0, 1, 0, 2 * ticksPerEighth});
    Append(file, {'M', 'T', 'r', 'k', size >> 24, size >> 16, size >> 8, size});
    for (const uint8_t byte : track) file.push_back(byte);
    return file;
}
