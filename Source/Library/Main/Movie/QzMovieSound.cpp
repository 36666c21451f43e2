/*
 * Plays a movie's sound through a stream sound handle of the sound library. Load opens the handle
 * and notes its frequency and length, on which later calls rely. Pause and Seek record in
 * `hasEnded_` whether the sound is over, and Play then keeps silent, so a short sound doesn't
 * start afresh under the remaining pictures.
 */
#include "QzMovieSound.h"

#include <algorithm>

#include "QzSoundLoad.h"

namespace qz {

MovieSound::~MovieSound() { ReleaseHandle(sound_); }

void MovieSound::Load(const ImageSource& source, int method) {
    SoundLoadParams params = FillSoundLoadParams();
    params.keep = true;
    params.dataType = source.fromMemory ? SoundDataType::Image : SoundDataType::File;
    params.ignoreLoopTags = true;  // the movie ends only when its sound does
    // Skips every decoding method except the given one.
    params.decoder.skippedMethods = ~method;
    params.decoder.oggTwoStepOpen = true;
    params.decoder.foldsToStereo = true;
    sound_ = source.fromMemory ? LoadSoundImageWithParams(params, source.memory)
                               : LoadSoundFileWithParams(params, source.fileName);
    frequency_ = GetSoundHandleFrequency(sound_);
    totalTime_ = std::max<int64_t>(GetSoundHandleTotalTime(sound_), 0);
}

bool MovieSound::IsPlaying() const { return CheckSoundHandlePlaying(sound_) == 1; }

void MovieSound::Play(bool loops) {
    if (sound_ >= 0 && !hasEnded_) PlaySoundHandle(sound_, loops ? SoundPlayType::Loop : SoundPlayType::Once, false);
}

void MovieSound::Pause() {
    // This must be asked before the stop, after which the sound would always seem to have ended.
    hasEnded_ = !IsPlaying();
    StopSoundHandle(sound_);
}

void MovieSound::Seek(int64_t milliseconds) {
    StopSoundHandle(sound_);
    hasEnded_ = milliseconds >= totalTime_ || SetSoundHandleTime(milliseconds, sound_) < 0;
}

void MovieSound::SetVolume(int level) { SetSoundHandleVolumeLevel(level, sound_); }

void MovieSound::SetSpeed(double rate) {
    // The rate applies to the original frequency, so calls don't add up: at 44100, a rate of 2
    // gives 88200, and 1 then gives 44100 again.
    SetSoundHandleFrequency(static_cast<int>(std::clamp<double>(frequency_ * rate, 1, INT32_MAX)), sound_);
}

}  // namespace qz
