#pragma once

#include <initializer_list>
#include <string>
#include <vector>

// MIDI files with 100 ticks to the beat. At the standard tempo a tick takes 5 ms.
namespace midi {

inline std::string Bytes(std::initializer_list<int> bytes) { return {bytes.begin(), bytes.end()}; }

inline std::string Chunk(const std::string& name, const std::string& body) {
    const int size = static_cast<int>(body.size());
    return name + Bytes({size >> 24, size >> 16, size >> 8, size}) + body;
}

inline std::string Header(int tracks, int division = 100) {
    return Chunk("MThd", Bytes({0, 1, 0, tracks, division >> 8, division}));
}

// The waits before an event are below 128 ticks.
inline std::string End(int wait = 0) { return Bytes({wait, 0xFF, 0x2F, 0}); }
inline std::string Flute() { return Bytes({0, 0xC0, 73}); }
inline std::string Note(int key, int ticks, int channel = 0) {
    return Bytes({0, 0x90 + channel, key, 100, ticks, key, 0});
}
inline std::string Tempo(int wait, int microsecondsPerBeat) {
    return Bytes({wait, 0xFF, 0x51, 3, microsecondsPerBeat >> 16, microsecondsPerBeat >> 8, microsecondsPerBeat});
}

inline std::string File(const std::vector<std::string>& tracks) {
    std::string file = Header(static_cast<int>(tracks.size()));
    for (const std::string& track : tracks) file += Chunk("MTrk", track + End());
    return file;
}

}  // namespace midi
