#pragma once

#include "QzSoundDecoder.h"

// Vorbis and Opus in Ogg files. More than two channels come out in the order of WAVE files, left and right first. A
// chain of several sounds plays on as long as their channels and rate stay the same. A damaged page ends the sound.
namespace qz {

// The comments LOOPSTART and LOOPLENGTH give the loop.
std::unique_ptr<SoundDecoder> OpenVorbisDecoder(DataStream& source, const SoundDecoderOptions& options);

// Always 48000 frames a second.
std::unique_ptr<SoundDecoder> OpenOpusDecoder(DataStream& source, const SoundDecoderOptions& options);

}  // namespace qz
