/*
 * Decodes pictures from files or memory and makes graphs of them, or fills graphs that exist.
 * LoadGraph takes one of two ways: it decodes and builds at once, or, with asynchronous loading
 * on, hands out a handle and leaves the decoding to a loader thread and the building to the main
 * thread. Both ways meet in MakeGraphOrMovie, which tries a movie when no picture could be
 * decoded. A loaded graph gets its pixels first and then the record of where they came from, so
 * that it can be filled again after a lost device.
 */
#include "QzGraphLoad.h"

#include <algorithm>

#include "QzASyncLoad.h"
#include "QzChar.h"
#include "QzGraph.h"
#include "QzGraphicsBackEnd.h"
#include "QzLog.h"
#include "QzStream.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

PicturePlace WholeOf(const BaseImage& image) { return {{0, 0, image.width, image.height}}; }

int MakeLoadedGraph(const ImageSource& source, const ImageSource* alphaSource, const GraphCreateSettings& settings,
                    const GraphPicture& picture) {
    const int graph = MakeGraphFromPicture(settings, picture.image, picture.Alpha());
    if (graph < 0) return -1;
    KeepPictureSource(*LookupGraph(graph)->source, WholeOf(picture.image), source, alphaSource, settings);
    return graph;
}

// What holds no picture may hold a movie. `picture` is null then.
int MakeGraphOrMovie(const ImageSource& source, const ImageSource* alphaSource, const GraphCreateSettings& settings,
                     const GraphPicture* picture) {
    if (picture) return MakeLoadedGraph(source, alphaSource, settings, *picture);
    if (!source.fromMemory && !StreamOpen(source.fileName)) {
        return AddErrorLogFormatUtf16(u"画像ファイル %s がありません", source.fileName.c_str());
    }
    return MakeGraphFromMovie(source);
}

// A source that outlasts the caller's bytes and the current directory.
class OwnedSource {
public:
    explicit OwnedSource(const ImageSource& source)
        : path_(source.fromMemory ? u"" : MakeFullPath(source.fileName)),
          bytes_(source.memory.begin(), source.memory.end()) {}

    // What is returned for memory only views bytes_, so this object must outlive it. An empty
    // path_ stands for memory.
    ImageSource Source() const { return path_.empty() ? ImageSource(std::span(bytes_)) : ImageSource(path_); }

private:
    std::u16string path_;
    std::vector<uint8_t> bytes_;
};

// A loader thread decodes the picture. Images are the main thread's to make.
struct GraphLoadJob {
    int graph;
    OwnedSource ownSource;
    std::optional<OwnedSource> ownAlphaSource;
    GraphCreateSettings settings;

    int operator()() const {
        const ImageSource source = ownSource.Source();
        const auto alphaSource = ownAlphaSource ? std::optional(ownAlphaSource->Source()) : std::nullopt;
        const ImageSource* alpha = alphaSource ? &*alphaSource : nullptr;
        GraphPicture picture;
        const bool loaded = LoadGraphPicture(source, alpha, settings.loadAlphaFile, picture) == 0;
        // The lambda borrows the locals of this function, so it must have run before the function
        // returns. A picture that could not be decoded is passed on as null, for it may be a
        // movie.
        return RequestMainThreadCall([&] {
            const int result = MoveGraph(MakeGraphOrMovie(source, alpha, settings, loaded ? &picture : nullptr), graph);
            // The caller has had the handle since the load was queued, so the failure is marked on
            // the handle's own record.
            if (result < 0) LookupGraph(graph)->deleteRequested = true;
            return result;
        });
    }
};

// Hands out the handle before anything is loaded, so a handle from here is no proof that the load
// will succeed. The job gets its own copies of the sources, since the caller's may be gone when it
// runs. If the job is not accepted, the handle is released again.
int QueueGraphLoad(const ImageSource& source, const ImageSource* alphaSource, const GraphCreateSettings& settings) {
    const int graph = NewHandle(HandleType::Graph);
    if (graph < 0) return -1;
    LookupGraph(graph)->isProtected = settings.isProtected;
    GraphLoadJob job{graph, OwnedSource(source), std::nullopt, settings};
    if (alphaSource) job.ownAlphaSource.emplace(*alphaSource);
    if (AddAsyncLoadJob(graph, std::move(job)) >= 0) return graph;
    ReleaseHandle(graph);
    return -1;
}

int LoadGraph(const ImageSource& source, const ImageSource* alphaSource, const GraphCreateSettings& settings) {
    if (!graphicsSystem.running) return -1;
    WaitWhileInactive();
    if (GetUseAsyncLoadFlag()) return QueueGraphLoad(source, alphaSource, settings);
    GraphPicture picture;
    const bool loaded = LoadGraphPicture(source, alphaSource, settings.loadAlphaFile, picture) == 0;
    return MakeGraphOrMovie(source, alphaSource, settings, loaded ? &picture : nullptr);
}

// Fills an existing graph, and does so at once even when asynchronous loading is on. The picture
// must have exactly the graph's size. The options come from newGraphSettings as it stands now, not
// from those the graph was made with.
int ReloadGraph(const ImageSource& source, const ImageSource* alphaSource, int graph) {
    WaitWhileInactive();
    const GraphRecord* record = LookupGraph(graph);
    GraphPicture picture;
    if (!record || LoadGraphPicture(source, alphaSource, newGraphSettings.loadAlphaFile, picture) < 0) return -1;
    const BaseImage& image = picture.image;
    if (image.width != record->width || image.height != record->height) return -1;
    // A graph may show only a part of its image. For one of 32 x 32 at (64, 0), the picture's {0,
    // 0, 32, 32} goes to (64, 0) of the image.
    const PicturePlace place{{0, 0, image.width, image.height}, record->x, record->y};
    if (TransferToImage(*record->source, place, image, picture.Alpha(), newGraphSettings.colorKeyTransparency) < 0) {
        return -1;
    }
    KeepPictureSource(*record->source, place, source, alphaSource, newGraphSettings);
    return 0;
}

// For the loads from memory, where an empty alpha picture means none.
template <class Load>
int WithAlphaSource(std::span<const uint8_t> alphaImage, Load load) {
    if (alphaImage.empty()) return load(nullptr);
    const ImageSource alphaSource(alphaImage);
    return load(&alphaSource);
}

bool CanKeepPalette(const GraphCreateSettings& settings, const BaseImage& image, const BaseImage* alphaImage) {
    return settings.keepPalette && !alphaImage && image.format.HasPalette() && !image.format.HasAlpha();
}

}  // namespace

int LoadGraphPicture(const ImageSource& source, const ImageSource* alphaSource, bool loadAlphaFile,
                     GraphPicture& picture) {
    // An alpha source from the caller is used whatever the flag says; the flag alone counts only
    // when the picture comes from a file. A load that finds no alpha picture can still succeed,
    // but one of another size makes it fail.
    const bool wantsAlpha = alphaSource || (loadAlphaFile && !source.fromMemory);
    if (LoadImageWithAlphaFile(source, alphaSource, picture.image, wantsAlpha ? &picture.alphaImage : nullptr) < 0) {
        return -1;
    }
    const BaseImage* alpha = picture.Alpha();
    return alpha && (alpha->width != picture.image.width || alpha->height != picture.image.height) ? -1 : 0;
}

int MakeGraphFromPicture(const GraphCreateSettings& settings, const BaseImage& image, const BaseImage* alphaImage) {
    if (!graphicsSystem.running) return -1;
    // The picture overrules the settings, on a copy of them. Mip levels and channels are taken
    // over only where the picture names them; at 0 the values of the settings stay.
    GraphCreateSettings taken = settings;
    taken.alphaChannel = image.format.HasAlpha() || alphaImage;
    taken.palette = CanKeepPalette(settings, image, alphaImage);
    taken.block = image.format.block;
    taken.cubeMap = image.cubeFaces == 6;
    if (image.mipLevels > 0) taken.mipLevels = image.mipLevels;
    if (image.format.channelCount > 0) {
        taken.channelCount = image.format.channelCount;
        taken.channelBits = image.format.channelBits;
        taken.floatChannels = image.format.floatChannels;
    }
    const int graph = MakeGraphWithSettings(taken, image.width, image.height);
    if (graph < 0) return -1;
    if (TransferToImage(*LookupGraph(graph)->source, WholeOf(image), image, alphaImage, settings.colorKeyTransparency) <
        0) {
        ReleaseHandle(graph);
        return -1;
    }
    return graph;
}

int LoadGraphFile(const char* path) { return LoadGraph(NarrowToWide(path), nullptr, newGraphSettings); }
int ReloadGraphFile(const char* path, int graph) { return ReloadGraph(NarrowToWide(path), nullptr, graph); }

int LoadBlendImageGraph(const char* path) {
    GraphCreateSettings settings = newGraphSettings;
    settings.blendImage = true;
    return LoadGraph(NarrowToWide(path), nullptr, settings);
}

int CreateGraphFromImageInMemory(std::span<const uint8_t> image, std::span<const uint8_t> alphaImage) {
    return WithAlphaSource(alphaImage,
                           [&](const ImageSource* alpha) { return LoadGraph(image, alpha, newGraphSettings); });
}

int RecreateGraphFromImageInMemory(std::span<const uint8_t> image, int graph, std::span<const uint8_t> alphaImage) {
    return WithAlphaSource(alphaImage, [&](const ImageSource* alpha) { return ReloadGraph(image, alpha, graph); });
}

// Loads one picture, derives a graph for each cell and then releases the graph of the whole.
// Either all elements of `graphs` end up as new graphs, or those made so far are released again.
// There may be fewer elements than cells, but not more.
int CreateDivGraphFromImageInMemory(std::span<const uint8_t> image, int columns, int rows, int cellWidth,
                                    int cellHeight, std::span<int> graphs) {
    const int64_t count = static_cast<int64_t>(graphs.size());
    if (count == 0 || columns < 1 || rows < 1 || cellWidth < 1 || cellHeight < 1 || int64_t{columns} * rows < count) {
        return -1;
    }
    WaitWhileInactive();
    // The messages leave room for a file name, which a picture in memory lacks.
    GraphPicture picture;
    if (LoadGraphPicture(image, nullptr, false, picture) < 0) {
        return AddErrorLogTextUtf16(u"画像ファイル  のロードに失敗しました\n");
    }
    const int whole = MakeLoadedGraph(image, nullptr, newGraphSettings, picture);
    const GraphRecord* record = LookupGraph(whole);
    if (!record) return -1;

    // Only the cells that are asked for must fit: 10 graphs in 4 columns use 4 columns and (10 +
    // 3) / 4 = 3 rows, however many rows were given. The 64 bits keep the products from
    // overflowing.
    const int64_t usedColumns = std::min<int64_t>(columns, count), usedRows = (count + columns - 1) / columns;
    const bool fits = usedColumns * cellWidth <= record->width && usedRows * cellHeight <= record->height;
    if (!fits) {
        AddErrorLogTextUtf16(
            u"グラフィックの分割に失敗しました。分割後の総サイズが分割元の画像よりも大きい指定になってしまっています。 "
            u"in "
            u"CreateDivGraphFromGraphImage\n");
    }
    size_t made = 0;
    for (; fits && made < graphs.size(); ++made) {
        // Cells count along the rows: with 4 columns, number 5 is column 1 of row 1, and at 32 x
        // 32 it begins at (32, 32).
        const int column = static_cast<int>(made) % columns, row = static_cast<int>(made) / columns;
        graphs[made] = CreateDerivedGraph(column * cellWidth, row * cellHeight, cellWidth, cellHeight, whole);
        if (graphs[made] < 0) {
            AddErrorLogTextUtf16(u"グラフィックの分割に失敗しました in CreateDivGraphFromGraphImage\n");
            break;
        }
    }
    ReleaseHandle(whole);
    if (made == graphs.size()) return 0;
    for (int& graph : graphs.first(made)) ReleaseHandle(graph);
    return AddErrorLogTextUtf16(u"画像ファイル  の分割読み込みに失敗しました\n");
}

int MakeGraphFromBaseImage(const BaseImage& image, const BaseImage* alphaImage) {
    WaitWhileInactive();
    return MakeGraphFromPicture(newGraphSettings, image, alphaImage);
}

int GetWhiteGraph() {
    static int whiteGraph = -1;
    // The handle may have been deleted in the meantime; then a new graph is made. Its settings are
    // built here, not taken from newGraphSettings.
    if (IsGraphHandleValid(whiteGraph)) return whiteGraph;
    BaseImage image;
    if (CreateBaseImageARGB8(8, 8, image) < 0) return -1;
    FillBaseImage(image, 255, 255, 255, 255);
    whiteGraph = MakeGraphFromPicture({.colorBits = 16}, image, nullptr);
    SetGraphLibraryOwned(whiteGraph, true);
    return whiteGraph;
}

// Counts for the loads and reloads that follow; a load already queued has its own copy of the
// settings.
int EnableAlphaImageFileLoad(bool enable) {
    newGraphSettings.loadAlphaFile = enable;
    return 0;
}

int EnablePaletteGraphs(bool enable) {
    newGraphSettings.keepPalette = enable;
    return 0;
}

}  // namespace qz
