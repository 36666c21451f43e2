#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Standard MIDI files, read into one list of events in the order of time.
namespace win {

// The upper half of a status byte. The lower half is the channel.
enum class MidiKind : uint8_t {
    NoteOff = 0x80,
    NoteOn = 0x90,
    KeyPressure = 0xA0,
    Control = 0xB0,
    Program = 0xC0,
    ChannelPressure = 0xD0,
    PitchBend = 0xE0,
    System = 0xF0,
};

struct MidiEvent {
    // Longer system exclusive messages are dumps for one make of instrument, and are left out.
    static constexpr size_t longestData = 13;

    double seconds = 0;
    MidiKind kind = MidiKind::NoteOff;
    uint8_t channel = 0;
    uint8_t size = 0;
    uint8_t data[longestData] = {};  // each below 128; system exclusive without its first and last byte
};

struct MidiSong {
    std::vector<MidiEvent> events;
    double seconds = 0;  // to the end of its longest track
};

inline int WholeMilliseconds(double seconds) {
    return static_cast<int>(std::min(seconds * 1000 + 0.5, 1.0 * INT32_MAX));
}

// Nothing for a file that isn't MIDI, or is cut off or damaged.
std::optional<MidiSong> ReadMidiFile(std::span<const uint8_t> file);

}  // namespace win
