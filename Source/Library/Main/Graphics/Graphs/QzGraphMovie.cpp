#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzGraphicsClients.h"
#include "QzLog.h"

// Movies whose frames a graph shows.
namespace qz {

namespace {

template <class Operation>
auto WithMovie(int graph, Operation operation) -> decltype(operation(0)) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    return record->source->movie < 0 ? 0 : operation(record->source->movie);
}

}  // namespace

std::shared_ptr<GraphSource> MakeMovieSource(const ImageSource& source) {
    int width = 0, height = 0;
    const int movie = OpenMovie(source, &width, &height);
    if (movie < 0) {
        AddErrorLogFormatUtf16(u"Image File Load Error : %s \n", source.fileName.c_str());
        return nullptr;
    }
    auto image = MakeGraphSource({}, width, height);
    if (!image) {
        ReleaseHandle(movie);
        AddErrorLogFormatUtf16(u"Graph Handle Setup Error : %s", source.fileName.c_str());
        return nullptr;
    }
    image->movie = movie;
    return image;
}

int PlayGraphMovie(int graph, MoviePlayType playType) {
    return WithMovie(graph, [=](int movie) { return PlayMovie(movie, playType); });
}
int PauseGraphMovie(int graph) { return WithMovie(graph, PauseMovie); }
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
