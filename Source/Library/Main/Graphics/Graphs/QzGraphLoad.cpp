/*
 * Brings a picture from a file, from bytes or from a BaseImage into a graph. LoadGraph and
 * ReloadGraph build on RunGraphLoad, which reads the picture and then runs FillNewGraph or
 * RefillGraph on the main thread, while LoadGraphNow takes the same two steps without asking the
 * async flag. MakeGraphFromPicture stands apart: it uploads an image that is already decoded and
 * makes the handle last. The public functions choose the origin, the settings and one of these
 * paths.
 */
#include "QzGraphLoad.h"

#include <utility>

#include "QzChar.h"
#include "QzGraph.h"
#include "QzGraphTexture.h"
#include "QzHandleLoad.h"
#include "QzLog.h"
#include "QzStream.h"
#include "QzSystem.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

// An image, still empty, of the size and kind that the picture needs.
std::shared_ptr<GraphSource> MakeSourceForPicture(GraphCreateSettings settings, const BaseImage& image,
                                                  const BaseImage* alphaImage) {
    constexpr int cubeFaces = 6;
    const ColorFormat& format = image.format;
    // An alpha image of its own counts as much as alpha in the picture. Either one rules out the
    // palette in the next line, so a palette picture with an alpha image gets an image without
    // one.
    settings.alphaChannel = format.HasAlpha() || alphaImage;
    settings.palette = settings.keepPalette && !settings.alphaChannel && format.HasPalette();
    // Block formats are taken over only when the textures end exactly where the picture's blocks
    // end. Otherwise the block setting stays as the caller passed it.
    if (FillsTexturesOfBlocks(image.width, image.height)) settings.block = format.block;
    settings.cubeMap = image.cubeFaces == cubeFaces;
    // A picture that names no mip levels leaves the caller's choice in force, and so does one
    // without a channel count below.
    if (image.mipLevels > 0) settings.mipLevels = image.mipLevels;
    if (format.channelCount > 0) {
        settings.channelCount = format.channelCount;
        settings.channelBits = format.channelBits;
        settings.floatChannels = format.floatChannels;
    }
    return MakeGraphSource(settings, image.width, image.height);
}

// What holds no picture may hold a movie.
int FillNewGraph(int graph, const LoadedPicture& loaded) {
    // A picture wins if there is one. Without it, a BaseImage origin fails, since it has neither a
    // file nor bytes to open as a movie, and the other origins are tried as movies.
    const PictureOrigin& origin = loaded.origin;
    if (loaded.picture) return SetupGraph(*LookupGraph(graph), MakeLoadedSource(loaded));
    if (origin.image) return -1;
    // It stays open, so that one from an archive is unpacked once for all the players that look into it.
    const auto file = origin.IsFile() ? StreamOpen(origin.source.fileName) : nullptr;
    if (origin.IsFile() && !file) {
        return AddErrorLogFormatUtf16(u"画像ファイル %s がありません", origin.source.fileName.c_str());
    }
    if (SetupGraph(*LookupGraph(graph), MakeMovieSource(OpenMovieOf(origin.source), origin.source)) < 0) return -1;
    // Gives the graph defined content, zero in all four channels, until the movie delivers a
    // frame.
    FillGraphColor(graph, 0, 0, 0, 0);
    return 0;
}

// Looks the graph up only now, because an asynchronous load may end after the graph was deleted.
// The sizes must match exactly: a 64x64 graph takes a 64x64 picture and refuses a 64x32 one. The
// record's x and y lead to the right place when the graph is just a part of its image.
int RefillGraph(int graph, const LoadedPicture& loaded) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record || !loaded.picture || loaded.picture->Whole() != RECT{0, 0, record->width, record->height}) return -1;
    return TransferAndKeep(*record->source, {loaded.picture->Whole(), record->x, record->y}, loaded);
}

// The handle is made before the picture is read, so an asynchronous load can return it at once and
// fill it later.
int LoadGraph(const PictureOrigin& origin, const GraphCreateSettings& settings) {
    WaitWhileInactive();
    const int graph = NewGraphHandle(settings);
    return RunGraphLoad({&graph, 1}, GraphAge::New, origin, settings, std::bind_front(FillNewGraph, graph)) < 0 ? -1
                                                                                                                : graph;
}

// Of the settings, the refill uses only colorKeyTransparency. The image keeps the format and the
// textures that it was made with.
int ReloadGraph(const PictureOrigin& origin, int graph) {
    WaitWhileInactive();
    return RunGraphLoad({&graph, 1}, GraphAge::Existing, origin, newGraphSettings, std::bind_front(RefillGraph, graph));
}

// Reads the picture on the calling thread and leaves just the filling to the main thread. The
// lambdas refer to locals, so this relies on RunOnMainThread returning after they have run, which
// it must do to give their result.
int LoadGraphNow(const PictureOrigin& origin, const GraphCreateSettings& settings, int graph) {
    const auto picture = LoadGraphPicture(origin);
    const LoadedPicture loaded{origin, picture ? &*picture : nullptr, settings};
    if (graph >= 0) return RunOnMainThread([&] { return RefillGraph(graph, loaded); }) < 0 ? -1 : graph;
    const int made = NewGraphHandle(settings);
    return LoadNewHandle(made, false, [&] { return RunOnMainThread([&] { return FillNewGraph(made, loaded); }); });
}

}  // namespace

// Takes loadAlphaFile from the settings at the time of the call, so that changing it later doesn't
// affect a load that is still pending.
PictureOrigin OriginOfFile(const char* path, bool mirror) {
    return {.source = NarrowToWide(path), .loadAlphaFile = newGraphSettings.loadAlphaFile, .mirror = mirror};
}

PictureOrigin OriginOfBytes(std::span<const uint8_t> bytes, std::span<const uint8_t> alphaBytes, bool mirror) {
    return {.source = bytes, .alphaBytes = alphaBytes, .mirror = mirror};
}

int RunGraphLoad(std::span<const int> graphs, GraphAge age, const PictureOrigin& origin,
                 const GraphCreateSettings& settings, std::function<int(const LoadedPicture&)> fill) {
    const bool asynchronous = GetUseAsyncLoadFlag();
    // A job may run after the caller has let go of its bytes or its image, so it gets an origin
    // that lasts. A load at once can use the caller's data as it is.
    const std::optional<PictureOrigin> taken = asynchronous ? MakeLastingOrigin(origin) : origin;
    const auto load = [taken, settings, fill = std::move(fill)] {
        if (!taken) return -1;
        const auto picture = LoadGraphPicture(*taken);
        // What `fill` receives points into this lambda's captures and locals. It is valid during
        // the call only and must not be stored.
        return RunOnMainThread([&] { return fill({*taken, picture ? &*picture : nullptr, settings}); });
    };
    // Without a lasting origin no job is started: `load` runs at once, and the caller learns of
    // the failure from the result.
    return (age == GraphAge::New ? LoadNewHandles : LoadIntoHandles)(graphs, asynchronous && taken, load);
}

// When the transfer fails, the new image is dropped here with its last shared pointer, so no
// half-filled image gets out.
std::shared_ptr<GraphSource> MakeLoadedSource(const LoadedPicture& loaded) {
    const GraphPicture& picture = *loaded.picture;
    auto source = MakeSourceForPicture(loaded.settings, picture.image, picture.Alpha());
    return source && TransferAndKeep(*source, {picture.Whole()}, loaded) == 0 ? source : nullptr;
}

// Image and upload come first and the handle last, so a failure on the way leaves no handle to
// clean up.
int MakeGraphFromPicture(const GraphCreateSettings& settings, const BaseImage& image, const BaseImage* alphaImage) {
    if (!graphicsSystem.running) return -1;
    auto source = MakeSourceForPicture(settings, image, alphaImage);
    const PicturePlace whole{{0, 0, image.width, image.height}};
    if (!source || TransferToImage(*source, whole, image, alphaImage, settings.colorKeyTransparency) < 0) return -1;
    const int graph = NewGraphHandle(settings);
    if (graph >= 0) SetupGraph(*LookupGraph(graph), std::move(source));
    return graph;
}

int LoadGraphFile(const char* path, bool mirror) { return LoadGraph(OriginOfFile(path, mirror), newGraphSettings); }
int ReloadGraphFile(const char* path, int graph, bool mirror) { return ReloadGraph(OriginOfFile(path, mirror), graph); }

int LoadBlendImageGraph(const char* path) {
    GraphCreateSettings settings = newGraphSettings;
    settings.blendImage = true;
    return LoadGraph(OriginOfFile(path, false), settings);
}

int CreateGraphFromImageInMemory(std::span<const uint8_t> image, std::span<const uint8_t> alphaImage, bool mirror) {
    return LoadGraph(OriginOfBytes(image, alphaImage, mirror), newGraphSettings);
}

int RecreateGraphFromImageInMemory(std::span<const uint8_t> image, int graph, std::span<const uint8_t> alphaImage,
                                   bool mirror) {
    return ReloadGraph(OriginOfBytes(image, alphaImage, mirror), graph);
}

// Any negative `reusedGraph` asks for a new graph; otherwise the image must have the size of the
// graph that it refills.
int BuildGraphFromBaseImage(const BaseImage& image, const BaseImage* alphaImage, int reusedGraph) {
    const PictureOrigin origin{.image = &image, .alphaImage = alphaImage};
    return reusedGraph < 0 ? LoadGraph(origin, newGraphSettings) : ReloadGraph(origin, reusedGraph);
}

int MakeGraphFromBaseImageWithSettings(const GraphCreateSettings& settings, const BaseImage& image,
                                       const BaseImage* alphaImage, int graph) {
    return LoadGraphNow({.image = &image, .alphaImage = alphaImage}, settings, graph);
}

int CreateGraphFromMemWithSettings(const GraphCreateSettings& settings, std::span<const uint8_t> bytes,
                                   std::span<const uint8_t> alphaBytes, int graph) {
    return LoadGraphNow(OriginOfBytes(bytes, alphaBytes, false), settings, graph);
}

// Unlike BuildGraphFromBaseImage, this doesn't look at the async flag and keeps no copy of the
// picture.
int MakeGraphFromBaseImage(const BaseImage& image, const BaseImage* alphaImage) {
    WaitWhileInactive();
    return MakeGraphFromPicture(newGraphSettings, image, alphaImage);
}

// One shared graph of 8x8 opaque white pixels, made at the first call and again at the first call
// after `isDeleted` has become nonzero. The flag is static because the graph is given its address
// and outlasts this call.
int GetWhiteGraph() {
    constexpr int side = 8;
    static int whiteGraph = -1, isDeleted = 1;  // the handle alone may have come to name another graph
    if (!isDeleted) return whiteGraph;
    BaseImage image;
    if (CreateBaseImageARGB8(side, side, image) < 0) return -1;
    FillBaseImage(image, 255, 255, 255, 255);
    whiteGraph = MakeGraphFromPicture({.colorBits = 16}, image, nullptr);
    SetGraphLibraryOwned(whiteGraph, true);
    SetGraphDeletedFlag(whiteGraph, &isDeleted);
    return whiteGraph;
}

}  // namespace qz
