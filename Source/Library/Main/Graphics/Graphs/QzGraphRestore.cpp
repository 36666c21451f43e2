/*
 * Remembers the pictures that went into images and uploads them again after a lost device.
 * KeepPicture adds to an image's list, and RestoreAllGraphs replays those lists unless the program
 * has installed a handler of its own. RunGraphRestoreHandler runs whichever applies and then has
 * the fonts rebuilt.
 */
#include <unordered_set>
#include <utility>

#include "QzASyncLoad.h"
#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzSystem.h"

// What becomes of graphs when the graphics device was lost.
namespace qz {

namespace {

// Null until a handler is installed and after it is removed. RunGraphRestoreHandler then falls
// back to RestoreAllGraphs.
int (*restoreHandler)() = nullptr;

// Doesn't compare bytes or pixels: origins in memory are told apart by `storage` alone.
bool AreSame(const PictureOrigin& a, const PictureOrigin& b) {
    return a.storage == b.storage && a.source.fileName == b.source.fileName && a.loadAlphaFile == b.loadAlphaFile &&
           a.mirror == b.mirror;
}

// Loads kept pictures again. Those of one origin follow one another, so the last one stays.
class PictureReloader {
public:
    // Null when the picture can't be had.
    const GraphPicture* Load(const PictureOrigin& origin) {
        // The test of `picture_` matters after a failure, when `origin_` is already set: the same
        // origin is then tried again. A returned pointer holds until the next Load that has to
        // read another picture.
        if (picture_ && AreSame(origin, origin_)) return &*picture_;
        origin_ = origin;
        picture_ = LoadGraphPicture(origin);
        if (picture_) return &*picture_;
        if (origin.IsFile()) {
            AddErrorLogFormatUtf16(u"Image File Load Error : %s", origin.source.fileName.c_str());
        } else {
            AddErrorLogTextUtf16(u"メモリからの画像データのローができませんでした");
        }
        return nullptr;
    }

private:
    PictureOrigin origin_;
    std::optional<GraphPicture> picture_;
};

// What the new picture covers needs no restoring any more.
void Keep(GraphSource& image, KeptPicture picture) {
    // The rectangle in the image: an area of 32x32 put at (16, 0) covers columns 16 to 47.
    const auto areaOf = [](const PicturePlace& place) {
        return RECT{place.x, place.y, place.x + Width(place.area), place.y + Height(place.area)};
    };
    const RECT covered = areaOf(picture.place);
    // Only pictures that are wholly covered go. After a 64x64 picture, a 32x32 one at the same
    // corner leaves both in the list; another 64x64 one there removes both. The new one is added
    // at the end, because restoring replays the list in order and later pictures must land on top.
    std::erase_if(image.pictures, [&](const auto& old) { return IsWithin(areaOf(old->place), covered); });
    image.pictures.push_back(std::make_shared<const KeptPicture>(std::move(picture)));
}

int RestoreAllGraphs() {
    AddLogTextUtf16(u"グラフィックを復帰します\n");
    PictureReloader reloader;
    std::unordered_set<GraphSource*> restored;
    ForEachHandle<GraphRecord>([&](GraphRecord& graph) {
        if (!graph.source) return;  // its load has not finished
        // Several graphs can share one image, which needs restoring once.
        if (!restored.insert(graph.source.get()).second) return;
        for (const auto& kept : graph.source->pictures) {
            const GraphPicture* picture = reloader.Load(kept->origin);
            // The file may have changed since.
            if (!picture || !IsWithin(kept->place.area, picture->Whole())) continue;
            TransferToImage(*graph.source, kept->place, picture->image, picture->Alpha(), kept->colorKeyTransparency);
        }
    });
    return AddLogTextUtf16(u"グラフィックの復帰が完了しました\n");
}

}  // namespace

int KeepPicture(GraphSource& destination, const PicturePlace& place, const PictureOrigin& origin,
                bool colorKeyTransparency) {
    if (!destination.format.isTexture) return 0;
    // The caller's bytes or image may be gone by the time the device is lost, so the list needs an
    // origin that lasts.
    auto lasting = MakeLastingOrigin(origin);
    if (!lasting) return -1;
    Keep(destination, {*std::move(lasting), place, colorKeyTransparency});
    return 0;
}

int InstallGraphRestoreHandler(int (*handler)()) {
    // Null brings back the built-in restoring; it doesn't switch it off.
    restoreHandler = handler ? handler : RestoreAllGraphs;
    return 0;
}

void RemoveGraphRestoreHandler() { restoreHandler = nullptr; }
bool HasGraphRestoreHandler() { return restoreHandler != nullptr; }

int RunGraphRestoreHandler() {
    // Loads that a handler starts must be finished when it returns, so asynchronous loading is off
    // meanwhile. The program's own choice is put back before the fonts are rebuilt.
    const bool usedAsyncLoad = GetUseAsyncLoadFlag();
    SetUseAsyncLoadFlag(false);
    const int result = restoreHandler ? restoreHandler() : RestoreAllGraphs();
    SetUseAsyncLoadFlag(usedAsyncLoad);
    RebuildAllFontHandles();
    return result;
}

int RestoreGraphicsDevice() {
    // Pending loads end first, so that none of them works on images while the device is being
    // restored.
    WaitForAllAsyncLoads();
    return backEnd->RestoreDevice();
}

}  // namespace qz
