/*
 * Ties a movie to the image of a graph. OpenMovieOf opens the movie, then MakeMovieSource makes an
 * image for it and registers UpdateGraphFromMovieFrame, which writes arriving frames into that
 * image: UploadFrame for pixels, FilterPlanes for separate colour planes. The remaining functions
 * reach the movie from a graph handle by way of WithMovie.
 */
#include "QzGraph.h"
#include "QzGraphFilter.h"
#include "QzGraphLoad.h"
#include "QzGraphicsClients.h"
#include "QzLog.h"

// Movies whose frames a graph shows.
namespace qz {

namespace {

// Gives -1 for an unknown graph and 0 for a graph without a movie, so a 0 from the functions below
// can also mean that there is nothing to play. The result type follows the operation, which lets
// times and positions stay 64 bits wide.
template <class Operation>
auto WithMovie(int graph, Operation operation) -> decltype(operation(0)) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    return record->source->movie < 0 ? 0 : operation(record->source->movie);
}

// With alphaOnRight the frame is twice as wide as the image. For an image of 320x240, columns 0 to
// 319 of the frame are colour, and the rectangle (320, 0, 640, 240) becomes the alpha image.
bool UploadFrame(GraphSource& image, const BaseImage& frame, bool alphaOnRight) {
    BaseImage alpha;
    if (alphaOnRight && DeriveBaseImage(frame, image.width, 0, 2 * image.width, image.height, alpha) < 0) return false;
    const PicturePlace whole{{0, 0, image.width, image.height}};
    return TransferToImage(image, whole, frame, alphaOnRight ? &alpha : nullptr, false) == 0;
}

// The filter wants a graph of the whole image, and the one that the movie was loaded into may be gone.
bool FilterPlanes(const std::shared_ptr<GraphSource>& image, const MovieFrame& frame, bool alphaOnRight) {
    const int graph = NewGraphHandle({});
    if (graph < 0) return false;
    SetupGraph(*LookupGraph(graph), image);
    const YuvToRgbFilter filter{.uvGraph = frame.uvPlaneGraph, .alphaOnRight = alphaOnRight, .videoRange = true};
    const int result =
        ApplyGraphFilterRect(frame.yPlaneGraph, graph, {0, 0, image->width, image->height}, 0, 0, filter);
    // Removes just the temporary handle. The caller's shared pointer still holds the image.
    DeleteGraphHandle(graph);
    return result == 0;
}

bool UpdateGraphFromMovieFrame(const std::weak_ptr<GraphSource>& shown, bool alphaOnRight, const MovieFrame& frame) {
    const auto image = shown.lock();
    return frame.image ? UploadFrame(*image, *frame.image, alphaOnRight) : FilterPlanes(image, frame, alphaOnRight);
}

}  // namespace

OpenedMovie OpenMovieOf(const ImageSource& source) {
    OpenedMovie movie{.params = FillMovieLoadParams()};
    movie.handle = OpenMovie(movie.params, source, movie.format);
    return movie;
}

// From here on the movie belongs to the image, or is released when no image can be made. A
// negative handle needs no release.
std::shared_ptr<GraphSource> MakeMovieSource(const OpenedMovie& opened, const ImageSource& source) {
    const auto& [movie, params, format] = opened;
    if (movie < 0) {
        AddErrorLogFormatUtf16(u"Image File Load Error : %s \n", source.fileName.c_str());
        return nullptr;
    }
    // Planes are turned into colours by a filter that draws into the image, hence a render target,
    // which must lie in a single texture.
    const GraphCreateSettings settings{.alphaChannel = params.alphaOnRight || format.hasAlpha,
                                       .renderTarget = format.hasPlanes,
                                       .undivided = format.hasPlanes};
    // A movie 640 wide with its alpha on the right shows as a graph 320 wide.
    auto image = MakeGraphSource(settings, params.alphaOnRight ? format.width / 2 : format.width, format.height);
    if (!image) {
        ReleaseHandle(movie);
        AddErrorLogFormatUtf16(u"Graph Handle Setup Error : %s", source.fileName.c_str());
        return nullptr;
    }
    image->movie = movie;
    // The callback holds the image weakly. A shared pointer would let the movie keep alive the
    // very image that owns it.
    SetMovieFrameCallback(movie, std::bind_front(UpdateGraphFromMovieFrame, std::weak_ptr(image), params.alphaOnRight));
    return image;
}

// Only a result of 1 counts, since WithMovie gives 0 or -1 when there is no movie or no graph.
bool IsGraphMovie(int graph) {
    return WithMovie(graph, [](int) { return 1; }) == 1;
}

int PlayGraphMovie(int graph, MoviePlayType playType, bool bySystem) {
    return WithMovie(graph, [=](int movie) { return PlayMovie(movie, playType, bySystem); });
}
int PauseGraphMovie(int graph, bool bySystem) {
    return WithMovie(graph, [=](int movie) { return PauseMovie(movie, bySystem); });
}
int SeekGraphMovie(int graph, int milliseconds) {
    return WithMovie(graph, [=](int movie) { return SeekMovie(movie, milliseconds); });
}
int GetGraphMovieState(int graph) { return WithMovie(graph, GetMovieState); }
int GetGraphMovieTotalFrames(int graph) { return WithMovie(graph, GetMovieTotalFrames); }
int64_t GetGraphMovieFrameTime(int graph) { return WithMovie(graph, GetMovieFrameTime); }
int64_t GetGraphMoviePosition(int graph) { return WithMovie(graph, TellMovie); }
int SetGraphMovieVolume(int graph, int volume) {
    return WithMovie(graph, [=](int movie) { return SetMovieVolume(volume, movie); });
}
int SetGraphMovieSpeed(int graph, double rate) {
    return WithMovie(graph, [=](int movie) { return SetMovieSpeed(movie, rate); });
}

}  // namespace qz
