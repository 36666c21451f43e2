#include <benchmark/benchmark.h>

#include <cstdlib>
#include <utility>

#include "QzBands.h"
#include "QzGraphFilter.h"
#include "QzProcessorLoop.h"
#include "SoftwareScreen.h"

// The filters that screens and pictures use, on a graph of 640 x 480 pixels in the processor's memory. A quarter of a
// frame lasts 4.17 ms. And a filter of a large screen as a processor of 2010 runs it, by all threads and by one.
namespace {

using namespace qz;

int MakePicture(int width, int height) {
    BaseImage image;
    CreateBaseImageXRGB8(width, height, image);
    uint32_t noise = 1;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            noise = noise * 1664525 + 1013904223;
            SetBaseImagePixel(image, x, y, x * 255 / width, y * 255 / height, noise >> 24, 255);
        }
    }
    return MakeGraphFromBaseImage(image);
}

void Filter(benchmark::State& state, const GraphFilter& filter) {
    const SoftwareScreen screen(640, 480);
    const int graph = MakePicture(640, 480);
    for (auto _ : state) ApplyGraphFilter(graph, filter);
}

void FilterOnOldCpu(benchmark::State& state, bool shared) {
    constexpr int width = 1920, height = 1080;
    const SoftwareScreen screen(width, height);
    const int graph = MakePicture(width, height), threads = SetBandThreadCount(1);
    if (shared) SetBandThreadCount(threads);
    const int generation = std::exchange(newestLoopGeneration, 2);
    for (auto _ : state) ApplyGraphFilter(graph, HsbFilter{.hue = 40});
    newestLoopGeneration = generation;
    SetBandThreadCount(threads);
}
BENCHMARK_CAPTURE(FilterOnOldCpu, , true)->Name("ScreenFilterOldCpu/ours")->UseRealTime();
BENCHMARK_CAPTURE(FilterOnOldCpu, , false)->Name("ScreenFilterOldCpu/one thread")->UseRealTime();

const struct {
    const char* name;
    GraphFilter filter;
} filters[] = {
    {"GaussFilter8/ours", GaussFilter{8, 800}},
    {"GaussFilter16/ours", GaussFilter{16, 1600}},
    {"GaussFilter32/ours", GaussFilter{32, 2720}},
    {"HsbFilter/ours", HsbFilter{.hue = 40, .saturation = 30, .brightness = 10}},
    {"InvertFilter/ours", InvertFilter{}},
    {"LevelFilter/ours", LevelFilter{.minimum = 20, .maximum = 200}},
};

const bool registered = [] {
    if (std::getenv("OLD_CPU")) newestLoopGeneration = 2;  // in all measurements
    for (const auto& [name, filter] : filters) {
        benchmark::RegisterBenchmark(name, Filter, filter)->Unit(benchmark::kMillisecond);
    }
    return true;
}();

}  // namespace
