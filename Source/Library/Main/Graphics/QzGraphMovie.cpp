/*
 * Lets a graph show a movie and passes playback calls on to that movie. MakeGraphFromMovie opens
 * it and gives it to the source of a new graph; the other functions find it there through
 * WithMovie.
 */
#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzGraphicsClients.h"
#include "QzLog.h"

// Movies whose frames a graph shows.
namespace qz {

namespace {

// Gives -1 for an unknown graph, 0 for a graph without a movie, and otherwise the operation's
// result. The return type follows the operation, so 64-bit times and positions come through whole
// although the -1 here is an int.
template <class Operation>
auto WithMovie(int graph, Operation operation) -> decltype(operation(0)) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record) return -1;
    return record->source->movie < 0 ? 0 : operation(record->source->movie);
}

}  // namespace

int MakeGraphFromMovie(const ImageSource& source) {
    int width = 0, height = 0;
    const int movie = OpenMovie(source, &width, &height);
    if (movie < 0) return AddErrorLogFormatUtf16(u"Image File Load Error : %s \n", source.fileName.c_str());

    const int graph = MakeGraphWithSettings({.isProtected = newGraphSettings.isProtected}, width, height);
    if (graph < 0) {
        ReleaseHandle(movie);
        return AddErrorLogFormatUtf16(u"Graph Handle Setup Error : %s", source.fileName.c_str());
    }
    // From here on the source owns the movie and releases it when it is destroyed; before this, a
    // failure has to release it by hand, as above.
    LookupGraph(graph)->source->movie = movie;
    FillGraphColor(graph, 0, 0, 0, 0);
    return graph;
}

int PlayGraphMovie(int graph, int playType) {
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
