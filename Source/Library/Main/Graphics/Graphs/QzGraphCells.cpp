#include "QzGraphCells.h"

#include <algorithm>
#include <vector>

#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzLog.h"
#include "QzMath.h"
#include "QzRect.h"
#include "QzWindowSystem.h"

namespace qz {

namespace {

bool CanHold(const GraphCells& cells, size_t count) {
    return count > 0 && cells.columns > 0 && cells.rows > 0 && count <= uint64_t{1} * cells.columns * cells.rows &&
           cells.width > 0 && cells.height > 0 && cells.stepX >= 0 && cells.stepY >= 0;
}

// The graphs of one load and their places in its picture.
class Division {
public:
    Division(const GraphCells& cells, std::span<const int> graphs)
        : cells_(cells), graphs_(graphs.begin(), graphs.end()) {
        if (cells_.stepX == 0) cells_.stepX = cells_.width;
        if (cells_.stepY == 0) cells_.stepY = cells_.height;
    }

    int Run(GraphAge age, const PictureOrigin& origin) const {
        return RunGraphLoad(graphs_, age, origin, newGraphSettings, [*this, age](const LoadedPicture& loaded) {
            const char16_t* name = loaded.origin.source.fileName.c_str();
            if (!loaded.picture) return AddErrorLogFormatUtf16(u"画像ファイル %s のロードに失敗しました", name);
            if ((age == GraphAge::New ? Cut(loaded) : Refill(loaded)) == 0) return 0;
            return AddErrorLogFormatUtf16(u"画像ファイル %s の分割読み込みに失敗しました", name);
        });
    }

private:
    RectF CellAt(size_t index) const {
        const size_t column = index % cells_.columns, row = index / cells_.columns;
        const float x = (cells_.mirror ? cells_.columns - 1 - column : column) * cells_.stepX, y = row * cells_.stepY;
        return {x, y, x + cells_.width, y + cells_.height};
    }

    int Cut(const LoadedPicture& loaded) const {
        const auto source = MakeLoadedSource(loaded);
        if (!source) return -1;
        for (size_t i = 0; i < graphs_.size(); ++i) {
            const RectF cell = CellAt(i);
            if (!(cell.right <= source->width && cell.top + cells_.stepY <= source->height)) {
                return AddErrorLogTextUtf16(
                    u"グラフィックの分割に失敗しました。分割後の総サイズが分割元の画像よりも大きい指定になってしまって"
                    u"います。"
                    u" in CreateDivGraphFromGraphImage\n");
            }
            GraphRecord* graph = LookupGraph(graphs_[i]);  // null when it was given up while it waited
            if (graph && SetupDerivedGraph(*graph, source, cell) < 0) {
                return AddErrorLogTextUtf16(u"グラフィックの分割に失敗しました in CreateDivGraphFromGraphImage\n");
            }
        }
        return 0;
    }

    // The image of which all the graphs are cells, if it has the size of the picture.
    GraphSource* FindSharedImage(const BaseImage& picture) const {
        const GraphRecord* first = LookupGraph(graphs_.front());
        if (!first || first->source->width != picture.width || first->source->height != picture.height) return nullptr;
        const bool isShared = std::ranges::all_of(graphs_, [&](int graph) {
            const GraphRecord* record = LookupGraph(graph);
            return record && record->source == first->source;
        });
        return isShared ? first->source.get() : nullptr;
    }

    int Refill(const LoadedPicture& loaded) const {
        const BaseImage& image = loaded.picture->image;
        const RECT whole = loaded.picture->Whole();
        if (!(cells_.columns * cells_.stepX <= image.width && cells_.rows * cells_.stepY <= image.height)) return -1;
        if (GraphSource* shared = FindSharedImage(image)) return TransferAndKeep(*shared, {whole}, loaded);

        const auto origin = MakeLastingOrigin(loaded.origin);  // one copy for all that keep it
        for (size_t i = 0; origin && i < graphs_.size(); ++i) {
            const GraphRecord* graph = LookupGraph(graphs_[i]);
            if (!graph) return -1;
            const RectF cell = CellAt(i);
            const PicturePlace place =
                FindPicturePlace(*graph, whole, -TruncateToInt(cell.left), -TruncateToInt(cell.top), image);
            if (IsEmptyRect(place.area)) continue;
            if (TransferAndKeep(*graph->source, place, {*origin, loaded.picture, loaded.settings}) < 0) return -1;
        }
        return origin ? 0 : -1;
    }

    GraphCells cells_;
    std::vector<int> graphs_;
};

int LoadCells(const PictureOrigin& origin, const GraphCells& cells, std::span<int> graphs) {
    if (!CanHold(cells, graphs.size())) return -1;
    WaitWhileInactive();
    GraphCreateSettings settings = newGraphSettings;
    for (size_t i = 0; i < graphs.size(); ++i) {
        settings.wantedHandle = cells.wantedHandles.size() >= graphs.size() ? cells.wantedHandles[i] : 0;
        graphs[i] = NewGraphHandle(settings);
    }
    if (Division(cells, graphs).Run(GraphAge::New, origin) == 0) return 0;
    std::ranges::fill(graphs, -1);
    return -1;
}

int ReloadCells(const PictureOrigin& origin, const GraphCells& cells, std::span<const int> graphs) {
    if (!CanHold(cells, graphs.size())) return -1;
    WaitWhileInactive();
    return Division(cells, graphs).Run(GraphAge::Existing, origin);
}

}  // namespace

int LoadDivGraphFile(const char* path, const GraphCells& cells, std::span<int> graphs) {
    return LoadCells(OriginOfFile(path, cells.mirror), cells, graphs);
}

int CreateDivGraphFromImageInMemory(std::span<const uint8_t> image, const GraphCells& cells, std::span<int> graphs,
                                    std::span<const uint8_t> alphaImage) {
    return LoadCells(OriginOfBytes(image, alphaImage, cells.mirror), cells, graphs);
}

int CreateDivGraphFromImageInMemory(std::span<const uint8_t> image, int columns, int rows, int cellWidth,
                                    int cellHeight, std::span<int> graphs) {
    const GraphCells cells{columns, rows, static_cast<float>(cellWidth), static_cast<float>(cellHeight)};
    return CreateDivGraphFromImageInMemory(image, cells, graphs);
}

int ReloadDivGraphFile(const char* path, const GraphCells& cells, std::span<const int> graphs) {
    return ReloadCells(OriginOfFile(path, cells.mirror), cells, graphs);
}

int RecreateDivGraphFromImageInMemory(std::span<const uint8_t> image, const GraphCells& cells,
                                      std::span<const int> graphs, std::span<const uint8_t> alphaImage) {
    return ReloadCells(OriginOfBytes(image, alphaImage, cells.mirror), cells, graphs);
}

}  // namespace qz
