#pragma once

#include "QzMoviePlayer.h"

// The system's two players of movies, and the file that they play.
namespace qz {

// A path by which the system can open a movie: its own, or that of a temporary copy, which goes when this does.
class MovieFile {
public:
    MovieFile() = default;
    MovieFile(const MovieFile&) = delete;
    MovieFile& operator=(const MovieFile&) = delete;
    ~MovieFile();

    // Copies a file that isn't loose, such as one of an archive. False when it can't be read or copied whole.
    bool Open(const std::u16string& fileName, bool keepsExtension);
    const std::u16string& Path() const { return path_; }

private:
    std::u16string path_;
    bool isCopy_ = false;
    std::u16string placeholder_;  // the empty file that keeps the name of a copy with an extension
};

// Each gives null for what it can't play.
std::unique_ptr<MoviePlayer> OpenMovieMediaFoundation(const MovieLoadParams& params, const std::u16string& fileName);
std::unique_ptr<MoviePlayer> OpenMovieDirectShow(const MovieLoadParams& params, const std::u16string& fileName);

}  // namespace qz
