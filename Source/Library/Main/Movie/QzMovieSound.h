#pragma once

#include "QzBaseImage.h"

namespace qz {

// The sound of a movie: a stream sound that reads the same file. For a movie without sound its functions do nothing.
class MovieSound {
public:
    MovieSound() = default;
    MovieSound(const MovieSound&) = delete;
    MovieSound& operator=(const MovieSound&) = delete;
    ~MovieSound();

    void Load(const ImageSource& source, int method);  // `method` is the bit of `soundMethod` to decode it with

    int64_t TotalTime() const { return totalTime_; }  // in milliseconds
    bool IsPlaying() const;

    // A sound that has ended stays silent until a seek brings it to a time within it. The seek stops it.
    void Play(bool loops);
    void Pause();
    void Seek(int64_t milliseconds);

    void SetVolume(int level);
    void SetSpeed(double rate);  // its pitch follows

private:
    int sound_ = -1;
    int frequency_ = 0;
    int64_t totalTime_ = 0;
    bool hasEnded_ = false;
};

}  // namespace qz
