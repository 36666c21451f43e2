// The MIDI commands of mmsystem.h. Each open file has a sequencer of its own.
#include <fstream>
#include <map>

#include "failures.h"
#include "mmsystem.h"
#include "modules.h"
#include "paths.h"
#include "sequencer.h"
#include "user.h"

namespace win {

namespace {

struct MciDevice {
    std::shared_ptr<const MidiSong> song;
    Sequencer sequencer;
};

// Never destroyed: when the process ends with a device open, the speaker still plays it.
auto& devices = *new std::map<MCIDEVICEID, MciDevice>;
// Numbers only count up and are not given again after a close, so an old one finds no device. The
// first is 1.
MCIDEVICEID lastId = 0;

MCIERROR Open(MCI_OPEN_PARMS& parameters) {
    // A file that can't be opened yields no bytes, which ReadMidiFile refuses, so it ends as
    // MCIERR_INVALID_FILE too.
    std::ifstream file(HostPath(parameters.lpstrElementName), std::ios::binary);
    std::vector<uint8_t> bytes;
    for (char byte; file.get(byte);) bytes.push_back(byte);
    auto song = ReadMidiFile(bytes);
    if (!song) return MCIERR_INVALID_FILE;

    // Only a file that could be read uses up a number and adds a device.
    parameters.wDeviceID = ++lastId;
    MciDevice& device = devices[lastId];
    device.song = std::make_shared<const MidiSong>(std::move(*song));
    device.sequencer.LoadInstruments();
    return 0;
}

MCIERROR Play(MCIDEVICEID id, DWORD flags, const MCI_PLAY_PARMS& parameters) {
    MciDevice& device = devices.at(id);
    // The start is given in milliseconds, so 2500 becomes 2.5 seconds. Without MCI_FROM the song
    // starts at its beginning.
    Sequencer::Request request{.song = device.song, .start = flags & MCI_FROM ? parameters.dwFrom / 1000.0 : 0};
    if (flags & MCI_NOTIFY) {
        // The window and the number are captured by value, since the caller's parameters may be
        // gone when the song ends.
        request.onEnd = [id, window = parameters.dwCallback] {
            PostMessageW(window, MM_MCINOTIFY, MCI_NOTIFY_SUCCESSFUL, id);
        };
    }
    return device.sequencer.Play(request) ? 0 : MCIERR_HARDWARE;
}

}  // namespace

MCIERROR mciSendCommandW(MCIDEVICEID device, UINT command, DWORD flags, void* parameters) {
    if (MustFail("mciSendCommandW")) return MCIERR_HARDWARE;
    // Opening comes before the lookup, as there is no device yet to find.
    if (command == MCI_OPEN) return Open(*static_cast<MCI_OPEN_PARMS*>(parameters));
    if (!devices.contains(device)) return MCIERR_INVALID_DEVICE_ID;
    if (command == MCI_PLAY) return Play(device, flags, *static_cast<MCI_PLAY_PARMS*>(parameters));
    if (command != MCI_CLOSE) return MCIERR_UNRECOGNIZED_COMMAND;
    // This destroys the sequencer of the device along with its entry.
    devices.erase(device);
    return 0;
}

static const Export exports[] = {{"mciSendCommandW", mciSendCommandW}};
extern const ExportTable mciExports{"winmm.dll", exports};

}  // namespace win
