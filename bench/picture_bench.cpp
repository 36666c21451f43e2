#include <benchmark/benchmark.h>

#include "PictureImageCache.h"
#include "PictureList.h"
#include "QzGraphFilter.h"
#include "QzGraphics.h"
#include "ScreenMetrics.h"
#include "SoftwareScreen.h"

// A frame of 5,000 moving pictures of 32 x 32 pixels with soft edges, beside the library's draws alone; and showing
// 10,000 pictures in front of them; and a filter set anew on a large picture, beside the filter and a copy alone; and a
// gradient over a large screen from left to right, beside one from top to bottom.
namespace {

constexpr int width = 640, height = 480, size = 32, pictures = 5000, moveFrames = 1000;

// Two places on the screen for each picture.
PicturePoint<int> PlaceOf(int picture, int end) {
    return {(picture * 37 + end * 211) % (width - size), (picture * 53 + end * 173) % (height - size)};
}

struct Stage {
    explicit Stage(int across = size, int down = size) {
        qz::newGraphSettings.alphaChannel = true;
        const int graph = qz::MakeEmptyGraph(across, down);
        for (const int edge : {0, 2, 4}) {
            qz::FillGraphRect(graph, edge, edge, across - 2 * edge, down - 2 * edge, 250, 200, 90, edge * 255 / 4);
        }
        qz::SetSamplingFilter(qz::SamplingFilter::Bilinear);
        entry->image.Cut(graph);
        pictureImageCache.entries.emplace(entry->fileName, entry);
    }
    ~Stage() { ClearPictures(pictureList, true); }

    const int software = qz::EnableHardwareAcceleration(false);
    const SoftwareScreen screen{width, height};
    const std::shared_ptr<PictureImageEntry> entry =
        std::make_shared<PictureImageEntry>(PictureImageEntry{"spark.png"});
};

void MoveAll(int end, int frames) {
    for (int i = 0; i < pictures; ++i) {
        const auto [x, y] = PlaceOf(i, end);
        ChangePictures(i, i, {.operation = PictureOperation::Move, .x = x, .y = y, .frames = frames});
    }
}

void Pictures(benchmark::State& state) {
    const Stage stage;
    ShowPictures(0, pictures - 1, {.source = "spark.png"});
    int frame = 0;
    for (auto _ : state) {
        if (frame++ % moveFrames == 0) {
            state.PauseTiming();
            MoveAll(0, 0);
            MoveAll(1, moveFrames);
            state.ResumeTiming();
        }
        UpdatePictures();
        DrawPictureRange(PictureLayer::BehindWindows);
    }
}
BENCHMARK(Pictures)->Name("PictureScene/ours");

void BareDraws(benchmark::State& state) {
    const Stage stage;
    const int graph = stage.entry->image.cellGraphs[0];
    std::vector<PicturePoint<int>> places;
    for (int i = 0; i < pictures; ++i) places.push_back(PlaceOf(i, 0));
    qz::ChangeDrawBlendMode(qz::BlendMode::Alpha, 255);
    for (auto _ : state) {
        for (const auto [x, y] : places) qz::DrawGraphAt(x, y, graph, true);
    }
}
BENCHMARK(BareDraws)->Name("PictureScene/bare draws");

// The new numbers come first in the list, so that all others have to make room. Two commands stay below the warning.
void ShowMany(benchmark::State& state) {
    const Stage stage;
    for (auto _ : state) {
        state.PauseTiming();
        ClearPictures(pictureList, false);
        ShowPictures(20'000, 20'000 + pictures - 1, {.source = "spark.png"});
        state.ResumeTiming();
        ShowPictures(1, 9'999, {.source = "spark.png"});
        ShowPictures(0, 0, {.source = "spark.png"});
    }
}
BENCHMARK(ShowMany)->Name("Showing 10000 pictures before 5000");

constexpr int largeWidth = 1280, largeHeight = 720, hueTurn = 40;

void Refilter(benchmark::State& state) {
    const Stage stage(largeWidth, largeHeight);
    ShowPictures(1, 1, {.source = "spark.png"});
    for (auto _ : state) {
        ApplyPictureEffect(1, 1, {PictureEffectKind::ResetFilters});
        ApplyPictureEffect(1, 1, {PictureEffectKind::TurnHue, hueTurn});
    }
}
BENCHMARK(Refilter)->Name("Refilter/ours");

void CopyAndFilter(benchmark::State& state) {
    const Stage stage(largeWidth, largeHeight);
    const int copy = qz::MakeEmptyGraph(largeWidth, largeHeight);
    for (auto _ : state) {
        qz::CopyGraphArea({.graph = stage.entry->image.wholeGraph}, {0, 0, largeWidth, largeHeight}, 0, 0, copy);
        qz::ApplyGraphFilter(copy, qz::HsbFilter{.hue = hueTurn});
    }
}
BENCHMARK(CopyAndFilter)->Name("Refilter/a copy and the filter");

void Gradient(benchmark::State& state, const char* shape) {
    constexpr int fullWidth = 1920, fullHeight = 1080;
    const Stage stage;
    const SoftwareScreen screen(fullWidth, fullHeight);
    screenMetrics = {.width = fullWidth, .height = fullHeight};
    ShowPictures(1, 1, {PictureOperation::ShowShape, shape, fullWidth, fullHeight});
    for (auto _ : state) DrawPictureRange(PictureLayer::BehindWindows);
    screenMetrics = {};
}
BENCHMARK_CAPTURE(Gradient, , "<GRADX-900-009>")->Name("GradientX/ours");
BENCHMARK_CAPTURE(Gradient, , "<GRADY-900-009>")->Name("GradientX/GradientY");

}  // namespace
