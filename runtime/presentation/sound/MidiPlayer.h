#pragma once

#include <optional>

namespace win {
struct GGS_PLAYERSTATUS;
struct GGS_SMFINFORMATION;
}  // namespace win

// The functions of the outside MIDI player, as LoadMidiPlayer finds them. midi_player.h is their manual.
struct MidiPlayer {
    static constexpr int loop = 1;
    static constexpr int silent = -127;

    int (*GGS4OpenDevice)();
    void (*GGS4CloseDevice)();
    int (*GGS4AddListFromMemory)(const void* data, int size, int options, int key);
    int (*GGS4DeleteListItem)(int key);
    void (*GGS4ClearList)();
    int (*GGS4GetSmfInformation)(win::GGS_SMFINFORMATION* information, int key);
    int (*GGS4Play)(int options, int key, int startMilliseconds, int fadeMilliseconds, int keyShift);
    void (*GGS4Stop)(int fadeMilliseconds);
    void (*GGS4Pause)();
    void (*GGS4Restart)();
    void (*GGS4GetPlayerStatus)(win::GGS_PLAYERSTATUS* status);
    void (*GGS4SetMasterVolume)(int volume);
    void (*GGS4SetMasterTempo)(float factor);
};

inline std::optional<MidiPlayer> midiPlayer;  // none while it isn't loaded

// In milliseconds, while the player is loaded.
int GetMidiPosition();
int GetMidiLength(int key);  // -1 when the key has no song
