/*
 * Compares the image filters with worked-out pixels or with slow, plain versions of the same
 * arithmetic written here. Images are made from lists of pixels, filtered in place and turned back
 * into lists, so that a comparison covers the whole picture. The expected values include the
 * rounding, so a filter may be made faster but not differ by a single step. Two tests look at the
 * threads that share an image in bands: the result must not depend on them, and a failure must
 * reach the caller after the work has ended.
 */
#include "QzImageFilter.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <functional>
#include <future>
#include <new>
#include <thread>
#include <vector>

#include "QzPixelChange.h"

namespace {

using namespace qz;
using Pixels = std::vector<uint32_t>;

// Takes the pixels row after row; there may be no more of them than width * height. Rows are
// reached through PixelRow, so the list need not know how far apart they lie in memory.
BaseImage MakeImage(int width, int height, const Pixels& pixels) {
    BaseImage image;
    EXPECT_EQ(CreateBaseImageARGB8(width, height, image), 0);
    for (size_t i = 0; i < pixels.size(); ++i) {
        PixelRow(image, static_cast<int>(i) / width)[static_cast<int>(i) % width] = pixels[i];
    }
    return image;
}

// The reverse of MakeImage: takes just the width of each row, without any bytes that may follow
// it.
Pixels PixelsOf(const BaseImage& image) {
    Pixels pixels;
    for (int y = 0; y < image.height; ++y)
        pixels.insert(pixels.end(), PixelRow(image, y), PixelRow(image, y) + image.width);
    return pixels;
}

// Starts from the same number each time, so two calls with the same count give the same pixels.
// Alpha is as random as the colours.
Pixels Noise(size_t count) {
    Pixels pixels(count);
    uint32_t random = 1;
    // The product is meant to wrap around at 32 bits.
    for (uint32_t& pixel : pixels) pixel = random = random * 1664525 + 1013904223;
    return pixels;
}

// Gives filters of different types one common form for a table. The filter is copied into the
// lambda, since the temporary it came from is gone when the lambda runs.
auto Use(const auto& filter) {
    return [filter](BaseImage& image) { FilterImage(image, filter); };
}

TEST(ImageFilter, ChangesColors) {
    const FilterColor orange{PackScreenColor(255, 128, 64), 128}, black{PackScreenColor(0, 0, 0)};
    // Some results worked out: a gamma of 50 squares the value, so 128 becomes 255 * (128 / 255)²,
    // or 0x40. Outputs from 10 to 110 turn 128 into 10 + 128 * 100 / 255 = 60, or 0x3C. Inverting
    // premultiplied colours subtracts them from alpha: 0x80 - 0x20 is 0x60. The TwoColorFilter
    // gives its first colour up to and including the threshold. Turning red by 400 or -400 degrees
    // gives cyan, as turns stop at half a circle.
    const struct {
        int line;
        uint32_t pixel;
        std::function<void(BaseImage&)> filter;
        uint32_t result;
    } cases[] = {
        {__LINE__, 0x80123456, Use(InvertFilter{}), 0x80EDCBA9},
        {__LINE__, 0x80402010, Use(InvertFilter{.premultiplied = true}), 0x80406070},

        {__LINE__, 0x80123456, Use(LevelFilter{}), 0x80123456},
        {__LINE__, 0x80FFFE00, Use(LevelFilter{}), 0x80FFFE00},
        {__LINE__, 0xFF00FF80, Use(LevelFilter{.gamma = 50}), 0xFF00FF40},
        {__LINE__, 0xFF00FF80, Use(LevelFilter{.gamma = 0}), 0xFF00FF00},
        {__LINE__, 0x8040B0FF, Use(LevelFilter{.minimum = 64, .maximum = 176}), 0x8000FFFF},
        {__LINE__, 0xFF00FF80, Use(LevelFilter{.outputMinimum = 10, .outputMaximum = 110}), 0xFF0A6E3C},
        {__LINE__, 0xFF3F4041, Use(LevelFilter{.minimum = 64, .maximum = 64}), 0xFF00FFFF},
        {__LINE__, 0xFF3F40FF, Use(LevelFilter{.minimum = 900, .maximum = 300}), 0xFF0000FF},
        {__LINE__, 0x80402010, Use(LevelFilter{.maximum = 128, .premultiplied = true}), 0x807F3F1F},

        {__LINE__, 0xFF123456, Use(MonoFilter{}), 0xFF2D2D2D},
        {__LINE__, 0x80123456, Use(MonoFilter{.cb = 255}), 0x802D01FF},
        {__LINE__, 0xFF000000, Use(MonoFilter{.cb = -255, .cr = 300}), 0xFFB20000},

        {__LINE__, 0xFF808080, Use(TwoColorFilter{127, black, orange}), 0x80FF8040},
        {__LINE__, 0xFF808080, Use(TwoColorFilter{128, orange, black}), 0x80FF8040},
        {__LINE__, 0xFF808080, Use(TwoColorFilter{128, orange, black, true}), 0x80804020},

        {__LINE__, 0xFF0A141E, Use(ReplacementFilter{0xFF0A141E, 0x40FF80FF}), 0x40FF80FF},
        {__LINE__, 0xFE0A141E, Use(ReplacementFilter{0xFF0A141E, 0x40FF80FF}), 0xFE0A141E},
        {__LINE__, 0x80402010, Use(ReplacementFilter{0x807F3F1F, 0x40FF80FF, true}), 0x40402040},
        {__LINE__, 0x80010101, Use(ReplacementFilter{0x807F3F1F, 0x40FF80FF, true}), 0x80010101},

        {__LINE__, 0xFFFFFFFF, Use(PremultipliedAlphaFilter{}), 0xFFFEFEFE},
        {__LINE__, 0x80FF8001, Use(PremultipliedAlphaFilter{}), 0x807F4000},
        {__LINE__, 0x80402010, Use(InterpolatedAlphaFilter{}), 0x807F3F1F},
        {__LINE__, 0x10402010, Use(InterpolatedAlphaFilter{}), 0x10FFFFFF},
        {__LINE__, 0x00402010, Use(InterpolatedAlphaFilter{}), 0x00000000},

        {__LINE__, 0xFFFF0000, Use(HsbFilter{}), 0xFFFD0000},
        {__LINE__, 0xFFFF0000, Use(HsbFilter{.hue = 120}), 0xFF00FD00},
        {__LINE__, 0xFFFF0000, Use(HsbFilter{.hue = 400}), 0xFF00FDFD},
        {__LINE__, 0xFFFF0000, Use(HsbFilter{.hue = -400}), 0xFF00FDFD},
        {__LINE__, 0xFF00FF00, Use(HsbFilter{.hueChange = HueChange::TurnForward, .hue = 240}), 0xFFFD0000},
        {__LINE__, 0xFF00FF00, Use(HsbFilter{.hueChange = HueChange::TurnForward, .hue = -120}), 0xFF00FD00},
        {__LINE__, 0x80336699, Use(HsbFilter{.hueChange = HueChange::Replace, .hue = 240}), 0x80333398},
        {__LINE__, 0xFF336699, Use(HsbFilter{.hueChange = HueChange::Replace, .hue = 360}), 0xFF983333},
        {__LINE__, 0xFF336699, Use(HsbFilter{.hueChange = HueChange::Replace, .hue = -5}), 0xFF983333},
        {__LINE__, 0xFF808080, Use(HsbFilter{.hueChange = HueChange::Replace, .hue = 240}), 0xFF808080},
        {__LINE__, 0xFF336699, Use(HsbFilter{.saturation = -255}), 0xFF666666},
        {__LINE__, 0xFF336699, Use(HsbFilter{.saturation = 600}), 0xFF0065CB},
        {__LINE__, 0xFF336699, Use(HsbFilter{.brightness = -255}), 0xFF000000},
        {__LINE__, 0xFF336699, Use(HsbFilter{.brightness = 9999}), 0xFFFEFEFE},
        {__LINE__, 0x80192633, Use(HsbFilter{HueChange::Turn, 90, 20, 10, true}), 0x80391739},

        {__LINE__, 0xFF336699, Use(BrightnessScaleFilter{}), 0xFF336698},
        {__LINE__, 0xFF336699, Use(BrightnessScaleFilter{50, 150}), 0xFF4583C1},
        {__LINE__, 0xFF336699, Use(BrightnessScaleFilter{100, 100}), 0xFFFDFEFE},
        {__LINE__, 0xFF336699, Use(BrightnessScaleFilter{200, 100}), 0xFFF4F8FB},
        {__LINE__, 0xFF7F7F00, Use(BrightnessScaleFilter{0, 126}), 0xFFFDFE00},
        {__LINE__, 0xFFFFFF00, Use(BrightnessScaleFilter{0, 252}), 0xFFFFFF00},
    };
    for (const auto& c : cases) {
        // Enough pixels for every way through the loop.
        BaseImage image = MakeImage(37, 2, Pixels(74, c.pixel));
        c.filter(image);
        // The first pixel is printed in hex to be held against the table, where the whole lists
        // would be hard to read.
        EXPECT_EQ(PixelsOf(image), Pixels(74, c.result))
            << "line " << c.line << ", first " << std::hex << PixelRow(image, 0)[0];
    }
}

// The hue filter as one would write it for a single pixel.
uint32_t TurnHue(uint32_t pixel, int turn, int saturationFactor) {
    // Hue is counted in 1536 steps, 256 for each sixth of the circle, with red at 0, green at 512
    // and blue at 1024. A saturation of 256 is full, and a lightness of 128 is the middle.
    int channels[3];  // blue, green, red
    for (int i = 0; i < 3; ++i) channels[i] = pixel >> (8 * i) & 0xFF;
    const auto [blue, green, red] = channels;
    const int largest = std::max({blue, green, red}), smallest = std::min({blue, green, red});
    const int lightness = (largest + smallest) / 2, range = largest - smallest;
    int hue = 0, saturation = 0;
    // Grey has no range to divide by; it keeps a saturation of 0, so its hue does not matter.
    if (range > 0) {
        // 0 for the strongest channel and 256 for the weakest.
        const auto distance = [&](int channel) { return (largest - channel) * 256 / range; };
        // Bright colours are measured by their distance from white. With 512 instead of 510 the
        // divisor stays above 0 there.
        saturation = range * 256 / (lightness > 128 ? 512 - largest - smallest : largest + smallest);
        // Where channels tie, red goes before green and green before blue. A red with more blue
        // than green comes out negative here.
        hue = red == largest     ? distance(blue) - distance(green)
              : green == largest ? distance(red) - distance(blue) + 512
                                 : distance(green) - distance(red) + 1024;
    }
    // The remainder of a negative number would be negative in C++, so two full turns are added
    // first.
    hue = (hue + turn + 2 * 1536) % 1536;
    // A factor above 256 must not push a colour beyond full saturation.
    saturation = std::min(saturation * saturationFactor / 256, 256);
    const int up = hue % 256, down = 255 - up;
    // One row for each sixth of the circle, with the channels as blue, green, red, as in the array
    // above. One channel is full, one empty, and the third moves between them.
    const int pure[6][3] = {{0, up, 255}, {0, 255, down}, {up, 255, 0}, {255, down, 0}, {255, 0, up}, {down, 0, 255}};
    uint32_t result = pixel & 0xFF000000;
    for (int i = 0; i < 3; ++i) {
        // Mixes the pure colour with the middle grey: at a saturation of 0 each channel is 128.
        const int mixed = (pure[hue / 256][i] * saturation + 128 * (256 - saturation)) >> 8;
        // Up to the middle the colour is scaled towards black, above it moved towards white. Pure
        // red has a lightness of 255 / 2 = 127, so its 255 becomes 254 * 255 / 256 = 253; this is
        // why the table above expects 0xFD.
        const int lit =
            lightness <= 128 ? 2 * lightness * mixed >> 8 : mixed + ((255 - mixed) * (2 * lightness - 256) >> 8);
        result |= lit << (8 * i);
    }
    return result;
}

TEST(ImageFilter, TurnsEveryHue) {
    Pixels colors;
    for (int red = 0; red < 256; red += 5) {
        for (int green = 0; green < 256; green += 5) {
            // Channels in steps of 5 from 0 to 255 are 52 values each, which is where the 52 in
            // the size below comes from. The alpha of 0x55 must come through unchanged.
            for (int blue = 0; blue < 256; blue += 5) colors.push_back(0x55000000 | red << 16 | green << 8 | blue);
        }
    }
    const int width = 52 * 52, height = 52;
    for (const int degrees : {0, 30, -75, 180}) {
        BaseImage image = MakeImage(width, height, colors);
        FilterImage(image, HsbFilter{.hue = degrees, .saturation = -51});
        Pixels expected;
        // 360 degrees are 1536 steps, so 30 degrees are 128. The factor 205 of 256 goes with the
        // saturation of -51 above; the two must be changed together.
        for (const uint32_t color : colors) expected.push_back(TurnHue(color, degrees * 1536 / 360, 205));
        EXPECT_EQ(PixelsOf(image), expected) << degrees;
    }
}

// One direction of the blur, pixel by pixel.
Pixels BlurredRows(const Pixels& pixels, int width, int pairs, float strength) {
    // Weight 0 is for the middle pixel, and weight j for the two pixels at the distances 2j - 1
    // and 2j on each side. With 3 pairs the blur covers 13 pixels.
    std::vector<float> weights;
    for (int i = 0; i <= pairs; ++i) weights.push_back(std::exp(i * i * -0.5f / strength));
    float total = weights[0];
    // Twice, although four pixels share a weight, because their sum is halved below.
    for (int i = 1; i <= pairs; ++i) total += 2 * weights[i];
    Pixels result(pixels.size());
    for (size_t i = 0; i < pixels.size(); ++i) {
        const int x = static_cast<int>(i) % width;
        for (int shift = 0; shift < 32; shift += 8) {
            // Beyond the ends of a row its first or last pixel is repeated; without the clamp the
            // index would run into the neighbouring row.
            const auto at = [&](int distance) {
                return pixels[i - x + std::clamp(x + distance, 0, width - 1)] >> shift & 0xFF;
            };
            // 32 bits are enough: the weights of the pairs add up to less than half of 65,536, so
            // the sum stays below 4 * 255 * 32,768.
            uint32_t sum = 0;
            for (int j = 1; j <= pairs; ++j) {
                // The cast cuts the fraction off, so the weights together may fall a little short
                // of 65,536 and an even colour may lose a step.
                const auto weight = static_cast<uint32_t>(weights[j] / total * 65536);
                sum += weight * (at(-2 * j) + at(1 - 2 * j) + at(2 * j - 1) + at(2 * j));
            }
            const auto weight = static_cast<uint32_t>(weights[0] / total * 65536);
            // The result is at most 255, so it cannot spill into the next channel.
            result[i] |= (sum / 2 + weight * at(0)) >> 16 << shift;
        }
    }
    return result;
}

// Swaps rows and columns, so that BlurredRows can also blur downwards. The width is that of the
// list passed in; the rows of the result are as long as the input has rows.
Pixels Turned(const Pixels& pixels, int width) {
    Pixels turned;
    for (int x = 0; x < width; ++x) {
        for (size_t i = x; i < pixels.size(); i += width) turned.push_back(pixels[i]);
    }
    return turned;
}

TEST(ImageFilter, BlursBothWays) {
    // The number of pairs follows the width in steps: 3 up to 8, 7 up to 16, then 15. The cases
    // sit on both sides of each step.
    const struct {
        GaussFilter filter;
        int pairs;
    } cases[] = {{{1, 800}, 3}, {{8, 1}, 3}, {{9, 1600}, 7}, {{16, 50}, 7}, {{17, 2720}, 15}, {{100, 100000}, 15}};
    // 15 pairs reach 30 pixels to each side, so in the small sizes the blur runs over both ends at
    // once.
    for (const auto& [width, height] : {std::pair{45, 70}, {1, 1}, {3, 40}, {64, 2}}) {
        const Pixels pixels = Noise(width * height);
        for (const auto& c : cases) {
            BaseImage image = MakeImage(width, height, pixels);
            FilterImage(image, c.filter);
            // The filter takes its strength in hundredths: 800 is 8.
            const float strength = c.filter.strength / 100.0f;
            const Pixels across = BlurredRows(pixels, width, c.pairs, strength);
            // Across first, then down: each pass cuts its results to whole bytes, so the other
            // order could give other pixels. The last turn takes the height, because the rows are
            // that long by then.
            const Pixels both = Turned(BlurredRows(Turned(across, width), height, c.pairs, strength), height);
            EXPECT_EQ(PixelsOf(image), both) << width << " x " << height << ", width " << c.filter.pixelWidth;
        }
        BaseImage image = MakeImage(width, height, pixels);
        // A strength of 0 or less must leave the picture alone rather than divide by it.
        for (const int strength : {0, -100}) FilterImage(image, GaussFilter{.strength = strength});
        EXPECT_EQ(PixelsOf(image), pixels);
    }
}

// Also for two images at once, of which only one finds the threads free. The second size has bands without a row.
TEST(ImageFilter, GivesTheSameOnSeveralThreads) {
    // The first looks at each pixel alone, while the blur needs neighbours that may belong to
    // another band.
    const std::function<void(BaseImage&)> filters[] = {Use(HsbFilter{.hue = 40, .premultiplied = true}),
                                                       Use(GaussFilter{8, 800})};
    const auto results = [&] {
        std::vector<Pixels> results;
        for (const auto& [width, height] : {std::pair{1021, 517}, {524'289, 1}}) {
            const Pixels pixels = Noise(width * height);
            for (const auto& filter : filters) {
                BaseImage image = MakeImage(width, height, pixels);
                filter(image);
                results.push_back(PixelsOf(image));
            }
        }
        return results;
    };
    // The results of a single thread are the measure for the others.
    SetBandThreadCount(1);
    const auto expected = results();
    SetBandThreadCount(4);
    // An image too small to be split would make this test pass without any threads at work.
    EXPECT_GT(CountBands(1021 * 517), 1);
    // Runs the same work beside the call below, so both ask for the band threads at the same time.
    auto other = std::async(std::launch::async, results);
    // EXPECT_TRUE keeps a failure from printing half a million pixels.
    EXPECT_TRUE(results() == expected);
    EXPECT_TRUE(other.get() == expected);
    // Comes after the other run has been waited for, as that one uses the threads too.
    StopBandThreads();
}

// Whichever thread a band falls to, its caller must hear of the failure, and not before the others let go of the image.
TEST(ImageFilter, FailsOnceNoThreadWorksOnTheImageAnyMore) {
    constexpr int bands = 4;
    SetBandThreadCount(bands);
    for (int failing = 0; failing < bands; ++failing) {
        // The first counts the bands that have started, the second those still at work. Both start
        // at 0 again for each failing band.
        std::atomic<int> begun = 0, working = 0;
        const auto work = [&](int band) {
            ++working;
            // No band gets past this before all four have begun, which takes four threads at once.
            // With a smaller thread count than bands it would wait forever.
            for (++begun; begun < bands;) std::this_thread::yield();  // so that each thread has one
            // Signs off before it throws, so the count below shows just the other bands.
            if (band == failing) --working, throw std::bad_alloc();
            // Keeps the other bands busy while the failure is on its way. If WorkOnBands threw at
            // once, they would still be counted as working.
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            --working;
        };
        EXPECT_THROW(WorkOnBands(bands, work), std::bad_alloc);
        EXPECT_EQ(working, 0);
    }
    WorkOnBands(bands, [](int) {});  // which has forgotten the failure
    StopBandThreads();
}

TEST(ImageFilter, ShrinksByBlocks) {
    const Pixels pixels = Noise(10 * 9);
    // The divisor is rounded up to a side of 2, 4 or 8, and anything above 8 stays at 8.
    for (const auto& [divisor, side] : {std::pair{0, 2}, {2, 2}, {3, 4}, {4, 4}, {5, 8}, {9, 8}}) {
        BaseImage image = MakeImage(10, 9, pixels);
        FilterImage(image, DownScaleFilter{divisor});
        Pixels expected;
        // Blocks that do not fit are dropped: of 10 x 9 pixels a side of 4 makes 2 x 2 and a side
        // of 8 a single one.
        for (int y = 0; y + side <= 9; y += side) {
            for (int x = 0; x + side <= 10; x += side) {
                uint32_t mean = 0;
                for (int shift = 0; shift < 32; shift += 8) {
                    uint32_t sum = 0;
                    // Counts through the block row by row: i / side is the row in it, i % side the
                    // column.
                    for (int i = 0; i < side * side; ++i)
                        sum += pixels[(y + i / side) * 10 + x + i % side] >> shift & 0xFF;
                    mean |= sum / (side * side) << shift;
                }
                expected.push_back(mean);
            }
        }
        EXPECT_EQ(PixelsOf(image), expected) << divisor;
    }
    BaseImage small = MakeImage(3, 9, Noise(27));
    FilterImage(small, DownScaleFilter{4});
    // No block of 4 fits into 3 columns, so the picture ends up empty, although its 9 rows would
    // do.
    EXPECT_EQ(small.width, 0);
}

TEST(ImageFilter, TakesOutBrightOrDarkPixels) {
    const uint32_t dark = 0xFF202020, middle = 0xFF808080, bright = 0x80E0E0E0;
    // The small numbers tell from which column of this image a pixel was taken.
    const BaseImage below = MakeImage(3, 1, {1, 2, 3});
    const FilterColor orange{PackScreenColor(255, 128, 64), 128};
    // A pixel right on the threshold counts as dark: middle is 128, so at a threshold of 128 it
    // stays when the bright ones go and goes when the dark ones do. At -1 nothing is dark enough.
    // A fill colour takes the place of the image below.
    const struct {
        int line;
        BrightClipFilter filter;
        Pixels result;
    } cases[] = {
        {__LINE__, {.brighter = true, .threshold = 128}, {dark, middle, 3}},
        {__LINE__, {.brighter = true, .threshold = 127}, {dark, 2, 3}},
        {__LINE__, {.brighter = false, .threshold = 127}, {1, middle, bright}},
        {__LINE__, {.brighter = false, .threshold = 128}, {1, 2, bright}},
        {__LINE__, {.brighter = false, .threshold = -1}, {dark, middle, bright}},
        {__LINE__, {.brighter = true, .threshold = 128, .fill = orange}, {dark, middle, 0x80FF8040}},
        {__LINE__,
         {.brighter = false, .threshold = 127, .fill = orange, .premultiplied = true},
         {0x80804020, middle, bright}},
    };
    for (const auto& c : cases) {
        BaseImage image = MakeImage(3, 1, {dark, middle, bright});
        FilterImage(image, c.filter, below);
        EXPECT_EQ(PixelsOf(image), c.result) << "line " << c.line;
    }
}

TEST(ImageFilter, MapsBrightnessToColors) {
    const BaseImage map = MakeImage(2, 1, {0x80FF0000, 0x4000FF00});
    // The last one is just below the middle of the map.
    const Pixels pixels = {0xFF000000, 0xFFFFFFFF, 0xFF808080, 0x10808080};
    // The pixel's own alpha gives way to that of the map. When premultiplied, the last pixel has
    // 0x80 at an alpha of just 0x10, which counts as full brightness and so takes the other end of
    // the map.
    const struct {
        int line;
        GradientMapFilter filter;
        Pixels result;
    } cases[] = {
        {__LINE__, {}, {0x80FF0000, 0x4000FF00, 0x80FF0000, 0x80FF0000}},
        {__LINE__, {.reverse = true}, {0x4000FF00, 0x80FF0000, 0x4000FF00, 0x4000FF00}},
        {__LINE__, {.premultiplied = true}, {0x80800000, 0x40004000, 0x80800000, 0x40004000}},
    };
    for (const auto& c : cases) {
        BaseImage image = MakeImage(4, 1, pixels);
        FilterImage(image, c.filter, map);
        EXPECT_EQ(PixelsOf(image), c.result) << "line " << c.line;
    }
}

TEST(ImageFilter, MakesColorsOfLuminanceAndChrominance) {
    // U is in the lowest byte and V in the next; 128 in both means no colour.
    const auto chroma = [](int u, int v) { return static_cast<uint32_t>(0xFF000000 | v << 8 | u); };
    // A sample is found by scaling the position: column 8 of 9 with 4 samples is 8 * 4 / 9 = 3.
    // Halving the column would give 4, outside the row.
    const struct {
        int line;
        int width, chromaWidth, chromaHeight;  // of 4 rows
        int x, y, chromaX, chromaY;            // a pixel and its sample
    } layouts[] = {
        {__LINE__, 8, 8, 4, 7, 3, 7, 3}, {__LINE__, 8, 4, 2, 5, 3, 2, 1}, {__LINE__, 8, 4, 4, 5, 3, 2, 3},
        {__LINE__, 8, 8, 2, 5, 3, 5, 1}, {__LINE__, 8, 2, 4, 7, 2, 1, 2}, {__LINE__, 8, 2, 1, 7, 3, 1, 0},
        {__LINE__, 9, 4, 2, 8, 3, 3, 1},
    };
    for (const auto& c : layouts) {
        BaseImage image = MakeImage(c.width, 4, Pixels(c.width * 4, 0xFFFFFFFF));
        BaseImage samples =
            MakeImage(c.chromaWidth, c.chromaHeight, Pixels(c.chromaWidth * c.chromaHeight, chroma(128, 128)));
        // One sample with much red among neutral ones shows which pixels read it.
        PixelRow(samples, c.chromaY)[c.chromaX] = chroma(128, 255);
        FilterImage(image, YuvToRgbFilter{}, samples);
        // Red is already full, and green falls by about 0.714 * 127, from 255 to 164 or 0xA4.
        EXPECT_EQ(PixelRow(image, c.y)[c.x], 0xFFFFA4FFu) << "line " << c.line;
        EXPECT_EQ(PixelRow(image, 0)[0], c.chromaX || c.chromaY ? 0xFFFFFFFFu : 0xFFFFA4FFu) << "line " << c.line;
    }

    // The right half is the alpha, of which only the red counts.
    BaseImage image = MakeImage(4, 1, {0, 128, 0, 100});
    FilterImage(image, YuvToRgbFilter{.alphaOnRight = true}, MakeImage(2, 1, {chroma(0, 0), chroma(0, 255)}));
    // With U and V at 0, green rises by about 135, or 0x87, while red and blue stop at 0. The
    // alpha is the red of the right half: brightness 0 with a V of 255 gives 1.402 * 127 = 178, or
    // 0xB2.
    EXPECT_EQ(PixelRow(image, 0)[0], 0xB2008700u);
    EXPECT_EQ(PixelRow(image, 0)[1], 0xFF00FF00u);

    // In the video range 16 is black and 235 white, so 236 must stop at full. The right half does
    // the same for alpha.
    image = MakeImage(4, 1, {16, 236, 236, 16});
    FilterImage(image, YuvToRgbFilter{.alphaOnRight = true, .videoRange = true},
                MakeImage(2, 1, {chroma(128, 128), chroma(128, 128)}));
    EXPECT_EQ(PixelRow(image, 0)[0], 0xFF000000u);
    EXPECT_EQ(PixelRow(image, 0)[1], 0x00FFFFFFu);
}

}  // namespace
