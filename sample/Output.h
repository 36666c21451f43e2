#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

#include "GameFolder.h"

using Bytes = std::vector<uint8_t>;

// A picture or a sound, under the name that the game's data give it. Throws when it can't be written.
inline void WriteAsset(const std::string& name, const Bytes& file) {
    if (WriteGameFile(DataFolder() + name, file) != WriteResult::Done) throw std::runtime_error("can't write " + name);
}
