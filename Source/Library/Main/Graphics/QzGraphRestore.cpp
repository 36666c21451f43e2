#include <utility>

#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzGraphicsBackEnd.h"
#include "QzLog.h"

// What becomes of graphs when the graphics device was lost.
namespace qz {

namespace {

int (*restoreHandler)() = nullptr;

// Loads a kept picture again. Graphs that were loaded from one file follow one another, so the last one stays.
class PictureReloader {
public:
    // Null when the picture can't be had.
    const GraphPicture* Load(const GraphReloadData& data) {
        if (data.picture.image.pixels) return &data.picture;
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
        fileName_.clear();
        return nullptr;
    }

private:
    int LoadAgain(const GraphReloadData& data) {
        if (!data.fileName.empty()) return LoadGraphPicture(data.fileName, nullptr, data.loadAlphaFile, picture_);
        const std::span<const uint8_t> bytes = data.bytes, alphaBytes = data.alphaBytes;
        const ImageSource alphaSource(alphaBytes);
        return LoadGraphPicture(bytes, alphaBytes.empty() ? nullptr : &alphaSource, false, picture_);
    }

    std::u16string fileName_;
    bool withAlphaFile_ = false;
    GraphPicture picture_;
};

int RestoreAllGraphs() {
    AddLogTextUtf16(u"グラフィックを復帰します\n");
    ForEachHandle<GraphRecord>([](GraphRecord& graph) { graph.source->restored = false; });
    PictureReloader reloader;
    ForEachHandle<GraphRecord>([&](GraphRecord& graph) {
        GraphSource& source = *graph.source;
        if (std::exchange(source.restored, true) || !source.reloadData) return;
        const GraphReloadData& data = *source.reloadData;
        const GraphPicture* picture = reloader.Load(data);
        if (!picture) return;
        const BaseImage& image = picture->image;
        TransferToImage(source, {0, 0, image.width, image.height}, data.x, data.y, image, picture->Alpha(),
                        data.colorKeyTransparency);
    });
    return AddLogTextUtf16(u"グラフィックの復帰が完了しました\n");
}

}  // namespace

int InstallGraphRestoreHandler(int (*handler)()) {
    restoreHandler = handler ? handler : RestoreAllGraphs;
    return 0;
}

int RunGraphRestoreHandler() { return restoreHandler ? restoreHandler() : RestoreAllGraphs(); }
int RestoreGraphicsDevice() { return backEnd->RestoreDevice(); }

}  // namespace qz
