#pragma once

#include "QzSoundDecoder.h"

// Sound files that the system's audio compression manager decodes. Their data is read into memory once.
namespace qz {

// 0, or -1 when the system lacks the manager or one of its functions. Without them both decoders refuse every file.
int LoadAcmFunctions();
int UnloadAcmFunctions();  // 0; no decoder may be open

// WAVE files with ADPCM, A-law, MP3 and the like. Only a "bext" chunk may stand before their format.
std::unique_ptr<SoundDecoder> OpenAcmWaveDecoder(DataStream& source, const SoundDecoderOptions& options);

// Every frame is heard: the silence that an encoder puts before and behind the sound belongs to its length.
std::unique_ptr<SoundDecoder> OpenAcmMp3Decoder(DataStream& source, const SoundDecoderOptions& options);

}  // namespace qz
