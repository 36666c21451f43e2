#pragma once

#include <optional>
#include <string>

#include "QzSoundFormat.h"

// A text beside a sound file may name its loop, in samples: "LOOPSTART=1000", and then "LOOPEND=1500" or
// "LOOPLENGTH=500".
namespace qz {

std::u16string MakeLoopTextFileName(const std::u16string& soundPath);  // "bgm_loop.txt" for "bgm.ogg"

// Nothing when the file is missing or names no loop that ends behind its start.
std::optional<LoopArea> ReadLoopTextFile(const std::u16string& path);

}  // namespace qz
