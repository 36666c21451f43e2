#include <benchmark/benchmark.h>

#include "QzGraphFilter.h"
#include "SoftwareScreen.h"

// The filters that screens and pictures use, on a graph of 640 x 480 pixels in the processor's memory. A quarter of a
// frame lasts 4.17 ms.
namespace {

using namespace qz;

int MakePicture() {
    BaseImage image;
    CreateBaseImageXRGB8(640, 480, image);
    uint32_t noise = 1;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            noise = noise * 1664525 + 1013904223;
            SetBaseImagePixel(image, x, y, x * 255 / 640, y * 255 / 480, noise >> 24, 255);
        }
    }
    return MakeGraphFromBaseImage(image);
}

void Filter(benchmark::State& state, const GraphFilter& filter) {
    const SoftwareScreen screen(640, 480);
    const int graph = MakePicture();
    for (auto _ : state) ApplyGraphFilter(graph, filter);
}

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
    for (const auto& [name, filter] : filters) {
        benchmark::RegisterBenchmark(name, Filter, filter)->Unit(benchmark::kMillisecond);
    }
    return true;
}();

}  // namespace
