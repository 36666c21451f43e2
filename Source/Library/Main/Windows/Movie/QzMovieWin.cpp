/*
 * Opens a movie with Media Foundation, or with DirectShow when that gives null. Both play from a
 * path on disk, so MovieFile uses a loose file where it lies and writes any other to a temporary
 * file. Its destructor deletes what it made, so it has to outlive whatever reads that path.
 */
#include "QzMovieWin.h"

#include <algorithm>

#include "QzStream.h"

namespace qz {

namespace {

bool CopyStream(DataStream& from, WriteOnlyFile& to) {
    constexpr uint64_t pieceSize = 1 << 20;
    const auto piece = AllocLibBuffer<uint8_t>(pieceSize);
    if (!piece) return false;
    // A stream of 2.5 MiB goes in pieces of 1, 1 and 0.5 MiB; an empty one writes nothing and
    // succeeds.
    for (uint64_t left = MeasureStream(from), size; left > 0; left -= size) {
        size = std::min(left, pieceSize);
        if (from.Read(piece.get(), 1, size) != size || to.Write(piece.get(), size) < 0) return false;
    }
    return to.Close() == 0;
}

}  // namespace

MovieFile::~MovieFile() {
    if (isCopy_) DeleteFileByPath(path_);
    if (!placeholder_.empty()) DeleteFileByPath(placeholder_);
}

bool MovieFile::Open(const std::u16string& fileName, bool keepsExtension) {
    const auto stream = StreamOpen(fileName);
    if (!stream) return false;
    path_ = MakeFullPath(fileName);
    if (!stream->IsInArchive() && GetFileStamp(path_)) return true;

    const std::u16string_view extension = keepsExtension ? SplitFileNameAndExt(fileName).extension : u"";
    auto copy = CreateTempFile(extension);
    if (!copy) return false;
    path_ = copy->path;
    // Set before the copying, so that a copy that breaks off is deleted too.
    isCopy_ = true;
    // Cuts off the extension and its dot.
    if (!extension.empty()) placeholder_ = path_.substr(0, path_.size() - extension.size() - 1);
    return CopyStream(*stream, copy->file);
}

std::unique_ptr<MoviePlayer> OpenPlatformMovie(const MovieLoadParams& params, const std::u16string& fileName) {
    auto player = OpenMovieMediaFoundation(params, fileName);
    return player ? std::move(player) : OpenMovieDirectShow(params, fileName);
}

}  // namespace qz
