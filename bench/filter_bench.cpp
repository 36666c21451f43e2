#include <benchmark/benchmark.h>

#include "QzImageFilter.h"

// The filters that screens and pictures use, on a picture of 640 x 480 pixels. A frame lasts 16.7 ms.
namespace {

using namespace qz;

BaseImage MakePicture() {
    BaseImage image;
    CreateBaseImageARGB8(640, 480, image);
    uint32_t noise = 1;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            noise = noise * 1664525 + 1013904223;
            SetBaseImagePixel(image, x, y, x * 255 / 640, y * 255 / 480, noise >> 24, 255);
        }
    }
    return image;
}

void Filter(benchmark::State& state, const auto& filter) {
    BaseImage image = MakePicture();
    for (auto _ : state) FilterImage(image, filter);
}
BENCHMARK_CAPTURE(Filter, Gauss 8, GaussFilter{.pixelWidth = 8, .strength = 800})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, Gauss 16, GaussFilter{.pixelWidth = 16, .strength = 1600})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, Gauss 32, GaussFilter{.pixelWidth = 32, .strength = 2700})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, Hsb, HsbFilter{.hue = 40, .saturation = 30, .brightness = 10})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, Level, LevelFilter{.minimum=10})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, Invert, InvertFilter{})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, HsbP, HsbFilter{.hue = 40, .saturation = 30, .brightness = 10,.premultiplied=true})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, BriScale, BrightnessScaleFilter{.minimum = 40})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, Mono, MonoFilter{})->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Filter, DownScale, TwoColorFilter{})->Unit(benchmark::kMillisecond);

}  // namespace
