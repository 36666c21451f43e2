#include "MidiPlayer.h"

#include "SoundManager.h"
#include "midi_player.h"
#include "modules.h"

static_assert(MidiPlayer::loop == win::GGS_PLAY_LOOP && MidiPlayer::silent == win::GGS_SILENT);

static win::HMODULE midiModule = nullptr;

static std::optional<MidiPlayer> FindFunctions(win::HMODULE module) {
    MidiPlayer player{};
#define FIND(name) (player.name = reinterpret_cast<decltype(&win::name)>(win::GetProcAddress(module, #name)))
    const bool found = FIND(GGS4OpenDevice) && FIND(GGS4CloseDevice) && FIND(GGS4AddListFromMemory) &&
                       FIND(GGS4DeleteListItem) && FIND(GGS4ClearList) && FIND(GGS4GetSmfInformation) &&
                       FIND(GGS4Play) && FIND(GGS4Stop) && FIND(GGS4Pause) && FIND(GGS4Restart) &&
                       FIND(GGS4GetPlayerStatus) && FIND(GGS4SetMasterVolume) && FIND(GGS4SetMasterTempo);
#undef FIND
    return found ? std::optional(player) : std::nullopt;
}

bool LoadMidiPlayer(const std::string& programFolder) {
    UnloadMidiPlayer();
    midiModule = win::LoadLibraryA((programFolder + "GuruGuruSMF4.dll").c_str());
    const auto player = FindFunctions(midiModule);
    // A machine without a sound card is silent, but nothing is missing that a notice could name.
    if (player && player->GGS4OpenDevice() == 0) midiPlayer = player;
    return player.has_value();
}

void UnloadMidiPlayer() {
    if (midiPlayer) {
        midiPlayer->GGS4Stop(0);
        midiPlayer->GGS4ClearList();
        midiPlayer->GGS4CloseDevice();
    }
    midiPlayer.reset();
    soundManager.currentBgmIsMidi = soundManager.fadingBgmIsMidi = false;
    if (midiModule) win::FreeLibrary(midiModule);
    midiModule = nullptr;
}

int GetMidiPosition() {
    win::GGS_PLAYERSTATUS status;
    midiPlayer->GGS4GetPlayerStatus(&status);
    return status.milliseconds;
}

int GetMidiLength(int key) {
    win::GGS_SMFINFORMATION information;
    return midiPlayer->GGS4GetSmfInformation(&information, key) == 0 ? information.milliseconds : -1;
}
