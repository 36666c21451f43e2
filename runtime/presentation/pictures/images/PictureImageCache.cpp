#include "PictureImageCache.h"

#include <optional>

#include "BuiltinText.h"
#include "EventPosition.h"
#include "GameFolder.h"
#include "Game_Database.h"
#include "ImagesAhead.h"
#include "MaskScreens.h"
#include "PictureFilters.h"
#include "PictureList.h"
#include "PictureMovie.h"
#include "PictureSources.h"
#include "PicturesAhead.h"
#include "QzGraphics.h"
#include "RunState.h"
#include "ScreenCapture.h"
#include "ScreenMetrics.h"
#include "Strings.h"

Game_PictureImageCache pictureImageCache;

namespace {

using EntryPointer = std::shared_ptr<PictureImageEntry>;

// So much may stay of images that no picture shows: 128 MB.
constexpr int64_t maxUnusedPixels = 32 << 20;

std::optional<CaptureKind> CaptureOf(std::string_view name) {
    if (name == screenshotKeyword) return CaptureKind::Screen;
    if (name == mapScreenshotKeyword) return CaptureKind::Map;
    return std::nullopt;
}

bool IsUnused(const EntryPointer& entry) { return entry.use_count() == 1; }

bool DifferInCaseAtMost(std::string_view a, std::string_view b) {
    return a.size() == b.size() && AsciiLowerCase(a) == AsciiLowerCase(b);
}

// A capture's graph isn't the cache's.
void DeleteGraphs(PictureImageEntry& entry) {
    if (CaptureOf(entry.fileName)) entry.image.wholeGraph = -1;
    entry.image.Delete();
}

void RemoveEntries(const auto& goes) {
    std::erase_if(pictureImageCache.entries, [&](const auto& row) {
        if (!goes(row.second)) return false;
        DeleteGraphs(*row.second);
        return true;
    });
}

void LimitUnusedImages() {
    int64_t pixels = 0;
    for (const auto& [name, entry] : pictureImageCache.entries) {
        if (IsUnused(entry)) pixels += int64_t{entry->image.graphWidth} * entry->image.graphHeight;
    }
    if (pixels > maxUnusedPixels) DropUnusedPictureImages();
}

// An image that is too small for its divisions stays whole.
void CutNewImage(PictureImageEntry& entry, int graph) {
    PictureImage& image = entry.image;
    // A capture of the map has no graph before the frame is drawn, but will have the screen's size.
    image.graphWidth = ScreenWidth();
    image.graphHeight = ScreenHeight();
    if (graph != -1) qz::QueryGraphSize(graph, &image.graphWidth, &image.graphHeight);

    if (entry.divX <= image.graphWidth && entry.divY <= image.graphHeight) {
        image.columns = entry.divX;
        image.rows = entry.divY;
    }
    image.Cut(graph);
}

// Without a word: a file that is gone leaves its pictures blank.
void LoadAgain(PictureImageEntry& entry) {
    DeleteGraphs(entry);
    if (const auto capture = CaptureOf(entry.fileName)) {
        entry.image.Cut(CaptureGraph(*capture));
    } else if (const int graph = TakeImageAhead(entry.fileName); graph != -1) {
        entry.image.Cut(graph);
    } else if (const auto path = ResolveDataFile(entry.fileName)) {
        entry.image.Cut(qz::LoadGraphFile(path->c_str()));
    }
}

void FollowReloadedSource(Game_Picture& picture) {
    FitPictureToSource(picture);
    RerunPictureFilters(picture);
    if (picture.isMovie && picture.movie.seek >= 0) picture.movieSeekPending = true;
}

void ReportFileError(const std::string& reason) {
    ReportEventError(GetBuiltinText(text::pictureReadErrorTitle), reason);
}

}  // namespace

int LoadPictureSourceUncached(const std::string& name) {
    if (name.empty() || name == noString) return -1;  // the failed look-up of a string was reported then
    const auto path = ResolveDataFile(name);
    if (!path) return -1;
    if (name.starts_with('<') || !DataFileExists(name)) {
        ReportFileError(FormatBuiltinText(text::pictureFileIsMissing, DataFolder() + name));
        return -1;
    }

    int graph = TakeImageAhead(name);
    if (graph != -1) return graph;
    if (!TestPlayMode() || IsMovieFileName(name)) {
        graph = qz::LoadGraphFile(path->c_str());
    } else if (const auto bytes = ReadDataFile(name)) {
        graph = qz::CreateGraphFromImageInMemory(*bytes);
    }
    if (graph == -1) {
        ReportFileError(FormatBuiltinText(text::fileIsNoImage, DataFolder() + name));
    }
    return graph;
}

std::shared_ptr<const PictureImageEntry> AcquirePictureImage(const std::string& name, int divX, int divY) {
    for (auto [row, end] = pictureImageCache.entries.equal_range(name); row != end; ++row) {
        if (row->second->divX == divX && row->second->divY == divY) return row->second;
    }

    LimitUnusedImages();
    const auto capture = CaptureOf(name);
    const int graph = capture ? CaptureGraph(*capture) : LoadPictureSourceUncached(name);
    if (graph == -1 && !capture) return nullptr;

    const auto entry = std::make_shared<PictureImageEntry>();
    *entry = {.fileName = name, .divX = divX, .divY = divY, .isMovie = qz::IsGraphMovie(graph)};
    entry->loops = entry->isMovie && (name.find("_loop.") != name.npos || name.find("_LOOP.") != name.npos);
    CutNewImage(*entry, graph);
    if (entry->isMovie) StartPictureMovie(graph);
    pictureImageCache.entries.emplace(name, entry);

    if (const PictureImage& image = entry->image; image.columns != divX || image.rows != divY) {
        ReportEventError(
            FormatBuiltinText(text::moreDivisionsThanPixels, divX, divY, image.graphWidth, image.graphHeight));
    }
    return entry;
}

void SweepPictureImages() {
    auto& released = pictureImageCache.releasedSources;
    if (released.empty()) return LimitUnusedImages();
    for (const auto& picture : pictureList.pictureRecords) {
        if (released.empty()) break;
        if (!picture->erased) released.erase(picture->sourceName);
    }
    RemoveEntries([&](const EntryPointer& entry) {
        return released.contains(entry->fileName) || (entry->isMovie && IsUnused(entry));
    });
    released.clear();
    LimitUnusedImages();
}

void DropUnusedPictureImages() { RemoveEntries(IsUnused); }

void ClearPictureImages() {
    ForgetPicturesAhead();
    RemoveEntries([](const EntryPointer&) { return true; });
    pictureImageCache.releasedSources.clear();
}

void RefreshPictureSource(std::string_view name) {
    const auto isMeant = [&](const auto& entry) { return DifferInCaseAtMost(entry->fileName, name); };
    RemoveEntries([&](const EntryPointer& entry) { return IsUnused(entry) && isMeant(entry); });
    for (const auto& [fileName, entry] : pictureImageCache.entries) {
        if (isMeant(entry)) LoadAgain(*entry);
    }
    for (const auto& picture : pictureList.pictureRecords) {
        if (picture->source && isMeant(picture->source)) FollowReloadedSource(*picture);
    }
}

void RefreshMapScreenshot() {
    const auto [first, end] = pictureImageCache.entries.equal_range(mapScreenshotKeyword);
    if (std::all_of(first, end, [](const auto& row) { return IsUnused(row.second); })) return;
    RequestCapture(CaptureKind::Map);
    if (CaptureScreen(CaptureKind::Map)) RefreshPictureSource(mapScreenshotKeyword);
}

void ReloadPictureImages(GraphicsReload reason) {
    const bool handlesGone = reason == GraphicsReload::ModeChanged;
    if (handlesGone) {
        for (const auto& [name, entry] : pictureImageCache.entries) entry->image.Forget();
        for (const auto& picture : pictureList.pictureRecords) picture->filterCopy.Forget();
    }
    DropUnusedPictureImages();
    ForgetPicturesAhead();
    RecreateCaptureGraphs(reason);

    std::vector<std::string> names;
    for (const auto& [name, entry] : pictureImageCache.entries) {
        if (handlesGone) names.push_back(name);
    }
    const ImagesAhead ahead(names);
    for (const auto& [name, entry] : pictureImageCache.entries) {
        if (handlesGone || CaptureOf(name) || entry->isMovie) {
            LoadAgain(*entry);
        } else if (const auto path = ResolveDataFile(name)) {
            qz::ReloadGraphFile(path->c_str(), entry->image.wholeGraph);
        }
    }
    for (const auto& picture : pictureList.pictureRecords) {
        if (picture->source) FollowReloadedSource(*picture);
    }
    RecreateMaskScreens();
}
