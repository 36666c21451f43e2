/*
 * Builds the script lines that start and stop sounds, by row or by file; they all pass
 * allSoundChannels, and fields left unnamed keep the defaults of line::Sound.
 */
#pragma once

#include "Script.h"
#include "SoundManager.h"

// Music, ambience and sound effects, by their row or by their file.
namespace script {

inline Script Play(SoundType type, int32_t row, int32_t fade = 0) {
    return line::Sound{.type = static_cast<int32_t>(type), .row = row, .fade = fade, .channel = allSoundChannels};
}
inline Script Play(SoundType type, std::string file, int32_t fade = 0, int32_t volume = 100, int32_t tempo = 100) {
    return line::Sound{.type = static_cast<int32_t>(type),
                       .fade = fade,
                       .channel = allSoundChannels,
                       .volume = volume,
                       .tempo = tempo,
                       .file = std::move(file)};
}
// Stopping is playing noSoundRow, so it shares the row form and its fade.
inline Script Stop(SoundType type, int32_t fade = 0) { return Play(type, noSoundRow, fade); }

}  // namespace script
