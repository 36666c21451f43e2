#include "QzGraphAhead.h"

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <list>
#include <mutex>
#include <new>
#include <string>

#include "QzASyncLoad.h"
#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzGraphicsBackEnd.h"
#include "QzHandleLoad.h"
#include "QzStream.h"
#include "QzWindowSystem.h"

// In software the loader threads make the whole graph. A device needs the main thread for a part of it.
namespace qz {

namespace {

constexpr int64_t mostPixels = 32 << 20;  // of what is loaded and not taken yet: 128 MB
constexpr int64_t framesOfMovie = 8;      // an open movie takes the memory of so many frames

struct GraphAhead {
    enum class State { Waiting, Loading, Loaded };

    std::string path;
    PictureOrigin origin;
    GraphCreateSettings settings;
    GraphNeed need;
    State state = State::Waiting;
    bool isGivenUp = false;  // while it is being loaded
    int64_t pixels = 0;
    // One of the three, or none on failure.
    std::shared_ptr<GraphSource> source{};
    std::optional<GraphPicture> picture{};
    OpenedMovie movie{};
};
using Graphs = std::list<GraphAhead>;

// Guards what follows, but for a graph that is being loaded.
std::mutex lock;
// Never destroyed: when the process ends without the library's end, threads still load.
auto& loadEnded = *new std::condition_variable;
auto& graphs = *new Graphs;
int64_t loadedPixels = 0;

// What the header of a PNG claims; 0 for any other file.
uint64_t PixelsOfPng(DataStream& file) {
    uint8_t start[24];
    if (file.Read(start, 1, sizeof start) != sizeof start || std::memcmp(start + 12, "IHDR", 4) != 0) return 0;
    const auto number = [&](int at) {
        return uint64_t{start[at]} << 24 | start[at + 1] << 16 | start[at + 2] << 8 | start[at + 3];
    };
    return number(16) * number(20);
}

void Load(GraphAhead& ahead) try {
    const auto file = StreamOpen(ahead.origin.source.fileName);  // kept open: an archive then unpacks it only once
    if (!file || PixelsOfPng(*file) > mostPixels) return;
    ahead.picture = LoadGraphPicture(ahead.origin);
    if (!ahead.picture) {
        if (ahead.need == GraphNeed::Later) ahead.movie = OpenMovieOf(ahead.origin.source);
        ahead.pixels = int64_t{ahead.movie.format.width} * ahead.movie.format.height * framesOfMovie;
        return;
    }
    ahead.pixels = int64_t{ahead.picture->image.width} * ahead.picture->image.height;
    if (backEnd->Api() != GraphicsApi::Software) return;
    ahead.source = MakeLoadedSource({ahead.origin, &*ahead.picture, ahead.settings});
    ahead.picture.reset();
} catch (const std::bad_alloc&) {
    ahead.picture.reset();
}

void Drop(const GraphAhead& ahead) {
    if (ahead.movie.handle >= 0) RunOnMainThread([&] { return ReleaseHandle(ahead.movie.handle); });
}

Graphs TakeOut(Graphs::iterator graph) {
    loadedPixels -= graph->state == GraphAhead::State::Loaded ? graph->pixels : 0;
    Graphs taken;
    taken.splice(taken.begin(), graphs, graph);
    return taken;
}

// False when none waits, or those that are loaded take too much memory.
bool LoadNext(std::unique_lock<std::mutex>& guard, bool onlyNeededNow = false) {
    const auto next = std::ranges::find_if(graphs, [&](const GraphAhead& graph) {
        return graph.state == GraphAhead::State::Waiting && (!onlyNeededNow || graph.need == GraphNeed::Now);
    });
    if (next == graphs.end() || loadedPixels >= mostPixels) return false;
    next->state = GraphAhead::State::Loading;
    guard.unlock();
    Load(*next);
    guard.lock();
    loadEnded.notify_all();
    if (next->isGivenUp) {
        const Graphs dropped = TakeOut(next);
        guard.unlock();
        Drop(dropped.front());  // which may have to wait for the main thread
        guard.lock();
        return true;
    }
    next->state = GraphAhead::State::Loaded;
    loadedPixels += next->pixels;
    return true;
}

void LoadAll() {
    std::unique_lock guard(lock);
    while (LoadNext(guard)) {
    }
}

Graphs::iterator Find(std::string_view path) {
    return std::ranges::find_if(graphs,
                                [&](const GraphAhead& graph) { return !graph.isGivenUp && graph.path == path; });
}

std::shared_ptr<GraphSource> MakeSource(const GraphAhead& ahead) {
    if (ahead.source) return ahead.source;
    return ahead.picture ? MakeLoadedSource({ahead.origin, &*ahead.picture, ahead.settings})
                         : MakeMovieSource(ahead.movie, ahead.origin.source);
}

}  // namespace

int LoadGraphAhead(const char* path, GraphNeed need) {
    const auto origin = MakeLastingOrigin(OriginOfFile(path, false));
    if (!origin) return -1;
    {
        const std::lock_guard guard(lock);
        graphs.push_back({.path = path, .origin = *origin, .settings = newGraphSettings, .need = need});
    }
    return AddAsyncWork(LoadAll) < 0 ? -1 : 0;
}

int TakeGraphAhead(const char* path) {
    std::unique_lock guard(lock);
    const auto found = Find(path);
    if (found == graphs.end()) return -1;
    // Meanwhile this thread helps with the others.
    while (found->state == GraphAhead::State::Loading) {
        if (!LoadNext(guard, true)) loadEnded.wait(guard);
    }
    const Graphs taken = TakeOut(found);
    guard.unlock();

    AddAsyncWork(LoadAll);  // there may be room again
    const GraphAhead& ahead = taken.front();
    if (!ahead.source && !ahead.picture && ahead.movie.handle < 0) return -1;
    WaitWhileInactive();
    const int graph = NewGraphHandle(ahead.settings);
    return LoadNewHandle(graph, false, [&] {
        if (SetupGraph(*LookupGraph(graph), MakeSource(ahead)) < 0) return -1;
        return ahead.movie.handle < 0 ? 0 : FillGraphColor(graph, 0, 0, 0, 0);
    });
}

int GiveUpGraphAhead(const char* path) {
    std::unique_lock guard(lock);
    const auto found = Find(path);
    if (found == graphs.end()) return 0;
    if (found->state == GraphAhead::State::Loading) {
        found->isGivenUp = true;
        return 0;
    }
    const Graphs dropped = TakeOut(found);
    guard.unlock();
    Drop(dropped.front());
    return 0;
}

void EndGraphsAhead() {
    std::unique_lock guard(lock);
    std::erase_if(graphs, [](const GraphAhead& graph) { return graph.state == GraphAhead::State::Waiting; });
    loadEnded.wait(guard, [] {
        return std::ranges::none_of(graphs,
                                    [](const GraphAhead& graph) { return graph.state == GraphAhead::State::Loading; });
    });
    const Graphs dropped = std::move(graphs);
    graphs.clear();
    loadedPixels = 0;
    guard.unlock();
    std::ranges::for_each(dropped, Drop);
}

}  // namespace qz
