#include "WindowImages.h"

#include "Game_Database.h"
#include "GraphicCache.h"
#include "Numbers.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"

namespace {

constexpr int fileItem = 0, frameCountItem = 1;
constexpr int mostFrames = 100'000;  // more than any image has rows of pixels
constexpr int slicesOfASide = 3;

bool HasItem(int item) { return GetDbItemCount(systemDatabase, systemType::windowImages) > item; }

void DrawOverBox(const WindowBox& box, int graph) {
    const auto onScreen = [](int64_t coordinate) { return ClampToInt(coordinate * ScreenScale()); };
    qz::DrawGraphStretched(onScreen(box.left), onScreen(box.top), onScreen(box.right), onScreen(box.bottom), graph,
                           true);
}

}  // namespace

std::string FileOf(WindowImage image) {
    if (!HasItem(fileItem)) return {};
    return GetDbString(systemDatabase, systemType::windowImages, static_cast<int>(image), fileItem);
}

WindowAnimation::WindowAnimation(WindowImage image) {
    if (!HasItem(frameCountItem)) return;
    const int count = GetDbNumber(systemDatabase, systemType::windowImages, static_cast<int>(image), frameCountItem);
    frameCount_ = std::clamp(count, 1, mostFrames);
}

NineSlice NineSlice::Load(WindowImage image, int frames) {
    NineSlice slices;
    const CellGrid grid{slicesOfASide, slicesOfASide * frames};
    const int whole = LoadDividedGraphic(FileOf(image), grid, &slices.graphs);
    if (whole == -1) return {};
    qz::QueryGraphSize(whole, &slices.cellWidth, &slices.cellHeight);
    slices.cellWidth /= grid.columns;
    slices.cellHeight /= grid.rows;
    return slices;
}

void NineSlice::Release() {
    for (const int graph : graphs) qz::DeleteGraphHandle(graph);
    *this = {};
}

void NineSlice::Draw(const WindowBox& box, int frame) const {
    constexpr int drawingOrder[] = {0, 2, 1, 3, 5, 4, 6, 8, 7};  // shows where a small box makes slices overlap
    const int64_t xs[] = {box.left, box.left + cellWidth, box.right - cellWidth, box.right};
    const int64_t ys[] = {box.top, box.top + cellHeight, box.bottom - cellHeight, box.bottom};
    for (const int slice : drawingOrder) {
        const int column = slice % slicesOfASide, row = slice / slicesOfASide;
        const int cell = 1 + frame * slicesOfASide * slicesOfASide + slice;
        if (HasIndex(graphs, cell)) DrawOverBox({xs[column], ys[row], xs[column + 1], ys[row + 1]}, graphs[cell]);
    }
}
