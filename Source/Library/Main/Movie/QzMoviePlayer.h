#pragma once

#include <memory>

#include "QzMoviePicture.h"

// What plays a movie: the library's own Theora decoder, or one of the system's two players.
namespace qz {

inline constexpr int fullMovieVolume = 10'000;

// A new player is paused at its first frame. Its callers have checked the arguments.
class MoviePlayer {
public:
    virtual ~MoviePlayer() = default;

    virtual void Play(bool loops) = 0;  // from its current position
    virtual void Pause() = 0;
    virtual int Seek(int milliseconds) = 0;  // 0, or -1 and no change
    virtual void SetVolume(int level) = 0;
    virtual void SetSpeed(double rate) = 0;

    // While it plays: advances to the present moment, wrapping around at the end when it loops. False when it is over.
    virtual bool FollowClock() = 0;
    // Brings the picture as near to the current frame as it can without holding the program up.
    virtual void FetchFrame() = 0;
    // The device was lost, and with it what the picture has been handed to.
    virtual void InvalidateFrame() { picture.Invalidate(); }

    virtual int64_t Tell() = 0;             // in milliseconds
    virtual bool HasStoppedByItself() = 0;  // at its end, without having been asked to follow the clock
    virtual int TotalFrames() const = 0;
    virtual int64_t FrameTime() const = 0;  // in microseconds

    MoviePicture picture;
};

// Each gives null for a file that it can't play.
std::unique_ptr<MoviePlayer> OpenTheoraMovie(const MovieLoadParams& params, const ImageSource& source);
std::unique_ptr<MoviePlayer> OpenPlatformMovie(const MovieLoadParams& params, const std::u16string& fileName);

int ShutdownMediaFoundation();  // 0; the first movie that needs it starts it

}  // namespace qz
