#pragma once

#include "types.h"

// The outside MIDI player, "GuruGuruSMF4.dll". It is loaded by a path that ends in that name, and its functions are
// looked up by name. It keeps a list of songs, each under a key, and plays one of them at a time. An int result is 0,
// or something else on failure. The module is missing on a machine without a sound font. The instruments begin to load
// when the first song is added, and the first play waits for them.
namespace win {

inline constexpr int GGS_PLAY_LOOP = 1;
inline constexpr int GGS_SILENT = -127;

enum class GGS_STATE { Stopped, Playing, Paused };

struct GGS_PLAYERSTATUS {
    GGS_STATE state = GGS_STATE::Stopped;
    int key = 0;
    int milliseconds = 0;  // inside the song, at its own tempo
};

struct GGS_SMFINFORMATION {
    int milliseconds = 0;  // the length of the song, at its own tempo
};

int GGS4OpenDevice();
void GGS4CloseDevice();

// The bytes are copied. The song takes the place of one with the same key. A file that is damaged is refused.
int GGS4AddListFromMemory(const void* data, int size, int options, int key);
int GGS4DeleteListItem(int key);
void GGS4ClearList();
int GGS4GetSmfInformation(GGS_SMFINFORMATION* information, int key);

// Ends what plays or is paused, also when the key has no song. `keyShift` counts semitones.
int GGS4Play(int options, int key, int startMilliseconds, int fadeMilliseconds, int keyShift);
void GGS4Stop(int fadeMilliseconds);
void GGS4Pause();
void GGS4Restart();  // after a pause
void GGS4GetPlayerStatus(GGS_PLAYERSTATUS* status);

// Both hold for later songs too, and take any number.
void GGS4SetMasterVolume(int volume);  // 0 leaves the song as it is, GGS_SILENT and less silence it
void GGS4SetMasterTempo(float factor);

}  // namespace win
