#pragma once

#include <optional>
#include <vector>

#include "QzHandle.h"

namespace win {
struct IDirectMusicSegment8;
}

// Music handles: MIDI songs that the system plays. Whoever loads and starts one fills in these records; the library
// follows the song from there, stops it and clears up. All of it is the main thread's.
namespace qz {

struct MusicHandle : HandleHeader {
    static constexpr HandleType type = HandleType::Music;

    ~MusicHandle();  // stops its song, and no other

    bool playing = false;
    bool hasStarted = false;  // DirectMusic has once said that it plays
    int volume = 255;
    std::vector<uint8_t> midiData;
    win::IDirectMusicSegment8* segment = nullptr;  // the record holds a reference
};

// The music that the library deletes by itself, at its end at the latest.
struct CurrentMusic {
    int handle = -1;
    bool isSound = false;  // a sound handle, which then answers for every music handle
};

inline std::optional<CurrentMusic> currentMusic;

int InitializeMusicHandles();  // 0 or -1
void TerminateMusicHandles();

// Both give -1 for a bad handle.
int CheckMusicPlaying(int handle);  // 1 or 0
int StopMusic(int handle);          // 0

}  // namespace qz
