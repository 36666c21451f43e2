#include "midi_player.h"

#include <map>
#include <utility>

#include "failures.h"
#include "modules.h"
#include "sequencer.h"

namespace win {

namespace {

constexpr int refused = -1;
constexpr double slowestTempo = 0.01, fastestTempo = 100;
constexpr int widestKeyShift = 127;

struct MidiDevice {
    std::map<int, std::shared_ptr<const MidiSong>> songs;
    Sequencer sequencer;
};

// A plain pointer: when the process ends with the device open, the speaker still plays it.
MidiDevice* device = nullptr;

std::shared_ptr<const MidiSong> FindSong(int key) {
    return device && device->songs.contains(key) ? device->songs[key] : nullptr;
}

double Seconds(int milliseconds) { return milliseconds / 1000.0; }

}  // namespace

int GGS4OpenDevice() {
    if (MustFail("GGS4OpenDevice")) return refused;
    if (!device) device = new MidiDevice;
    return 0;
}

void GGS4CloseDevice() { delete std::exchange(device, nullptr); }

int GGS4AddListFromMemory(const void* data, int size, int, int key) {
    if (!device) return refused;
    device->songs.erase(key);
    auto song = data && size > 0 ? ReadMidiFile({static_cast<const uint8_t*>(data), size_t(size)}) : std::nullopt;
    if (!song) return refused;
    device->sequencer.LoadInstruments();
    device->songs[key] = std::make_shared<const MidiSong>(std::move(*song));
    return 0;
}

int GGS4DeleteListItem(int key) { return device && device->songs.erase(key) > 0 ? 0 : refused; }

void GGS4ClearList() {
    if (device) device->songs.clear();
}

int GGS4GetSmfInformation(GGS_SMFINFORMATION* information, int key) {
    const auto song = FindSong(key);
    if (!song) return refused;
    *information = {.milliseconds = WholeMilliseconds(song->seconds)};
    return 0;
}

int GGS4Play(int options, int key, int startMilliseconds, int fadeMilliseconds, int keyShift) {
    const auto song = FindSong(key);
    if (!song) {
        GGS4Stop(0);
        return refused;
    }
    const Sequencer::Request request{.song = song,
                                     .key = key,
                                     .loop = (options & GGS_PLAY_LOOP) != 0,
                                     .start = Seconds(startMilliseconds),
                                     .fade = Seconds(fadeMilliseconds),
                                     .keyShift = std::clamp(keyShift, -widestKeyShift, widestKeyShift)};
    return device->sequencer.Play(request) ? 0 : refused;
}

void GGS4Stop(int fadeMilliseconds) {
    if (device) device->sequencer.Stop(Seconds(fadeMilliseconds));
}

void GGS4Pause() {
    if (device) device->sequencer.SetPaused(true);
}

void GGS4Restart() {
    if (device) device->sequencer.SetPaused(false);
}

void GGS4GetPlayerStatus(GGS_PLAYERSTATUS* status) {
    *status = device ? device->sequencer.Status() : GGS_PLAYERSTATUS{};
}

// The curve is that of a volume in General MIDI: half the way is 12 dB less.
void GGS4SetMasterVolume(int volume) {
    const float share = 1 - static_cast<float>(std::clamp(volume, GGS_SILENT, -GGS_SILENT)) / GGS_SILENT;
    if (device) device->sequencer.SetGain(share * share);
}

void GGS4SetMasterTempo(float factor) {
    if (device)
        device->sequencer.SetTempo(factor > slowestTempo ? std::min<double>(factor, fastestTempo) : slowestTempo);
}

static const Export exports[] = {
    {"GGS4AddListFromMemory", GGS4AddListFromMemory},
    {"GGS4ClearList", GGS4ClearList},
    {"GGS4CloseDevice", GGS4CloseDevice},
    {"GGS4DeleteListItem", GGS4DeleteListItem},
    {"GGS4GetPlayerStatus", GGS4GetPlayerStatus},
    {"GGS4GetSmfInformation", GGS4GetSmfInformation},
    {"GGS4OpenDevice", GGS4OpenDevice},
    {"GGS4Pause", GGS4Pause},
    {"GGS4Play", GGS4Play},
    {"GGS4Restart", GGS4Restart},
    {"GGS4SetMasterTempo", GGS4SetMasterTempo},
    {"GGS4SetMasterVolume", GGS4SetMasterVolume},
    {"GGS4Stop", GGS4Stop},
};
extern const ExportTable midiPlayerExports{"gurugurusmf4.dll", exports, Synthesizer::HasSoundFont};

}  // namespace win
