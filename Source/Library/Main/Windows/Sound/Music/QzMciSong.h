#pragma once

#include <string>

#include "mmsystem.h"

namespace qz {

// The one song that MCI plays, from a temporary file. Whoever starts one fills this in; the main thread owns it.
struct MciSong {
    int music = -1;  // the handle whose song it is
    win::MCIDEVICEID device = 0;
    bool playing = false;  // the device is open
    bool loop = false;
    std::u16string temporaryFile;  // to be deleted; empty when there is none
};

inline MciSong mciSong;

}  // namespace qz
