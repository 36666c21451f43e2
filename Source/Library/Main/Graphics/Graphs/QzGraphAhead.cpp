#include <algorithm>
#include <condition_variable>
#include <list>
#include <mutex>
#include <new>
#include <string>

#include "QzASyncLoad.h"
#include "QzGraph.h"
#include "QzGraphAhead.h"
#include "QzGraphLoad.h"
#include "QzGraphicsBackEnd.h"
#include "QzHandleLoad.h"
#include "QzWindowSystem.h"

// Pictures that are loaded before they are needed. Only graphics devices want the main thread for a part of that.
namespace qz {

namespace {

constexpr int64_t mostPixels = 32 << 20;  // of the pictures that are loaded and not taken yet: 128 MB

struct PictureAhead {
    enum class State { Waiting, Loading, Loaded };

    std::string path;
    PictureOrigin origin;
    GraphCreateSettings settings;
    State state = State::Waiting;
    int64_t pixels = 0;
    // One of the two, or none on failure.
    std::shared_ptr<GraphSource> source{};
    std::optional<GraphPicture> picture{};
};

// Guards what follows, but for a picture that is being loaded.
std::mutex lock;
std::condition_variable loaded;
std::list<PictureAhead> pictures;
int64_t loadedPixels = 0;

void Load(PictureAhead& ahead) try {
    ahead.picture = LoadGraphPicture(ahead.origin);
    if (!ahead.picture) return;
    ahead.pixels = int64_t{ahead.picture->image.width} * ahead.picture->image.height;
    if (backEnd->Api() != GraphicsApi::Software) return;
    ahead.source = MakeLoadedSource({ahead.origin, &*ahead.picture, ahead.settings});
    ahead.picture.reset();
} catch (const std::bad_alloc&) {
    ahead.picture.reset();
}

// False when none waits, or those that are loaded take too much memory.
bool LoadNext(std::unique_lock<std::mutex>& guard) {
    const auto next = std::ranges::find(pictures, PictureAhead::State::Waiting, &PictureAhead::state);
    if (next == pictures.end() || loadedPixels >= mostPixels) return false;
    next->state = PictureAhead::State::Loading;
    guard.unlock();
    Load(*next);
    guard.lock();
    next->state = PictureAhead::State::Loaded;
    loadedPixels += next->pixels;
    loaded.notify_all();
    return true;
}

void LoadAll() {
    std::unique_lock guard(lock);
    while (LoadNext(guard)) {
    }
}

}  // namespace

int LoadGraphAhead(const char* path) {
    const auto origin = MakeLastingOrigin(OriginOfFile(path, false));
    if (!origin) return -1;
    {
        const std::lock_guard guard(lock);
        pictures.push_back({.path = path, .origin = *origin, .settings = newGraphSettings});
    }
    return AddAsyncWork(LoadAll) < 0 ? -1 : 0;
}

int TakeGraphAhead(const char* path) {
    std::unique_lock guard(lock);
    const auto found = std::ranges::find(pictures, path, &PictureAhead::path);
    if (found == pictures.end()) return -1;
    // Meanwhile this thread helps with the others.
    while (found->state == PictureAhead::State::Loading) {
        if (!LoadNext(guard)) loaded.wait(guard);
    }
    std::list<PictureAhead> taken;
    taken.splice(taken.begin(), pictures, found);
    loadedPixels -= found->pixels;
    guard.unlock();

    AddAsyncWork(LoadAll);  // there may be room again
    const LoadedPicture picture{found->origin, found->picture ? &*found->picture : nullptr, found->settings};
    if (!found->source && !picture.picture) return -1;
    WaitWhileInactive();
    const int graph = NewGraphHandle(found->settings);
    return LoadNewHandle(graph, false, [&] {
        return SetupGraph(*LookupGraph(graph), found->source ? found->source : MakeLoadedSource(picture));
    });
}

int ForgetGraphsAhead() {
    std::unique_lock guard(lock);
    std::erase_if(pictures, [](const PictureAhead& ahead) { return ahead.state == PictureAhead::State::Waiting; });
    loaded.wait(guard, [] {
        return std::ranges::all_of(
            pictures, [](const PictureAhead& ahead) { return ahead.state == PictureAhead::State::Loaded; });
    });
    pictures.clear();
    loadedPixels = 0;
    return 0;
}

}  // namespace qz
