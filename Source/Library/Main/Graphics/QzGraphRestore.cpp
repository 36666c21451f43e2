/*
 * Remembers which pictures were put into a texture and puts them there again after the device was
 * lost. KeepPictureSource and KeepPicture add to the list of a GraphSource; RestoreAllGraphs goes
 * through the graphs and replays those lists from oldest to newest. RunGraphRestoreHandler calls
 * that, or the function that was installed in its place.
 */
#include <unordered_set>
#include <utility>

#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsClients.h"
#include "QzLog.h"
#include "QzRect.h"
#include "QzStream.h"
#include "QzSystem.h"

// What becomes of graphs when the graphics device was lost.
namespace qz {

namespace {

// Null until a handler is installed, which RunGraphRestoreHandler takes to mean RestoreAllGraphs.
int (*restoreHandler)() = nullptr;

// Loads a kept picture again. Graphs that were loaded from one file follow one another, so the last one stays.
class PictureReloader {
public:
    // Null when the picture can't be had.
    const GraphPicture* Load(const KeptPicture& data) {
        if (data.picture.image.pixels) return &data.picture;
        // An empty name stands for bytes in memory, which are decoded anew each time.
        if (!data.fileName.empty() && data.fileName == fileName_ && data.loadAlphaFile == withAlphaFile_) {
            return &picture_;
        }
        picture_ = {};
        fileName_ = data.fileName;
        withAlphaFile_ = data.loadAlphaFile;
        if (LoadAgain(data) == 0) return &picture_;
        if (fileName_.empty()) {
            AddErrorLogTextUtf16(u"メモリからの画像データのローができませんでした");
        } else {
            AddErrorLogFormatUtf16(u"Image File Load Error : %s", fileName_.c_str());
        }
        // Without this, the next graph from the same file would be given the picture that failed
        // to load.
        fileName_.clear();
        return nullptr;
    }

private:
    int LoadAgain(const KeptPicture& data) {
        if (!data.fileName.empty()) return LoadGraphPicture(data.fileName, nullptr, data.loadAlphaFile, picture_);
        const std::span<const uint8_t> bytes = data.bytes, alphaBytes = data.alphaBytes;
        const ImageSource alphaSource(alphaBytes);
        return LoadGraphPicture(bytes, alphaBytes.empty() ? nullptr : &alphaSource, false, picture_);
    }

    std::u16string fileName_;
    bool withAlphaFile_ = false;
    GraphPicture picture_;
};

// What the new picture covers needs no restoring any more.
void Keep(GraphSource& image, KeptPicture picture) {
    const auto areaOf = [](const PicturePlace& place) {
        return RECT{place.x, place.y, place.x + Width(place.area), place.y + Height(place.area)};
    };
    const RECT covered = areaOf(picture.place);
    // An older picture that is covered only in part stays, and the new one goes behind it, since
    // pictures are replayed in this order. A new one over {32, 0, 96, 64} drops an old one over
    // {40, 8, 56, 24} but keeps one over {0, 0, 64, 64}.
    std::erase_if(image.pictures, [&](const auto& old) { return IsWithin(areaOf(old->place), covered); });
    image.pictures.push_back(std::make_shared<const KeptPicture>(std::move(picture)));
}

int RestoreAllGraphs() {
    AddLogTextUtf16(u"グラフィックを復帰します\n");
    PictureReloader reloader;
    std::unordered_set<GraphSource*> restored;
    ForEachHandle<GraphRecord>([&](GraphRecord& graph) {
        if (!graph.source) return;  // its load has not finished
        // Graphs may share one source; it is restored once, with the first of them.
        if (!restored.insert(graph.source.get()).second) return;
        for (const auto& kept : graph.source->pictures) {
            // The next call of Load may overwrite what this one returns, so it is used up within
            // this turn.
            const GraphPicture* picture = reloader.Load(*kept);
            // The file may have changed since.
            if (!picture || !IsWithin(kept->place.area, {0, 0, picture->image.width, picture->image.height})) continue;
            TransferToImage(*graph.source, kept->place, picture->image, picture->Alpha(), kept->colorKeyTransparency);
        }
    });
    return AddLogTextUtf16(u"グラフィックの復帰が完了しました\n");
}

}  // namespace

void KeepPictureSource(GraphSource& destination, const PicturePlace& place, const ImageSource& source,
                       const ImageSource* alphaSource, const GraphCreateSettings& settings) {
    if (!destination.format.isTexture) return;
    KeptPicture kept{
        .loadAlphaFile = settings.loadAlphaFile, .colorKeyTransparency = settings.colorKeyTransparency, .place = place};
    if (source.fromMemory) {
        kept.bytes.assign(source.memory.begin(), source.memory.end());
        if (alphaSource) kept.alphaBytes.assign(alphaSource->memory.begin(), alphaSource->memory.end());
    } else {
        kept.fileName = MakeFullPath(source.fileName);
    }
    Keep(destination, std::move(kept));
}

int KeepPicture(GraphSource& destination, const PicturePlace& place, const BaseImage& image,
                bool colorKeyTransparency) {
    if (!destination.format.isTexture) return 0;
    KeptPicture kept{.colorKeyTransparency = colorKeyTransparency, .place = place};
    // The caller may change or free its image afterwards, so a copy is kept.
    if (CloneBaseImage(image, kept.picture.image) < 0) {
        return AddErrorLogTextUtf16(u"転送する基本イメージを保存するメモリ領域の確保に失敗しました\n");
    }
    Keep(destination, std::move(kept));
    return 0;
}

int InstallGraphRestoreHandler(int (*handler)()) {
    restoreHandler = handler ? handler : RestoreAllGraphs;
    return 0;
}

int RunGraphRestoreHandler() {
    const bool usedAsyncLoad = GetUseAsyncLoadFlag();
    // The loads of a handler must be done when it returns, so they may not be queued. The old flag
    // comes back before the fonts are rebuilt.
    SetUseAsyncLoadFlag(false);
    const int result = restoreHandler ? restoreHandler() : RestoreAllGraphs();
    SetUseAsyncLoadFlag(usedAsyncLoad);
    RebuildAllFontHandles();
    return result;
}
int RestoreGraphicsDevice() { return backEnd->RestoreDevice(); }

}  // namespace qz
