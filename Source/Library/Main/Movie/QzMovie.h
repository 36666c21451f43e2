#pragma once

#include "QzHandle.h"
#include "QzMoviePlayer.h"

// The record behind a movie's handle. Only graphs use movies, so their operations stand in QzGraphicsClients.h. All
// but OpenMovie run on the main thread.
namespace qz {

struct MovieHandle : HandleHeader {
    static constexpr HandleType type = HandleType::Movie;

    std::unique_ptr<MoviePlayer> player;
    MovieFrameCallback frameCallback;
    MoviePlayType playType = MoviePlayType::Once;
    bool playing = false;  // it is meant to play, though the system may have paused it
    bool stopped = true;   // its clock stands still
};

inline MovieHandle* GetMovieRecord(int movie) { return FindLoadedRecord<MovieHandle>(movie); }

extern MovieLoadParams movieLoadSettings;  // of all later loads

}  // namespace qz
