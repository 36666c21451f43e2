#include <algorithm>
#include <array>
#include <vector>

#include "QzImageFilter.h"
#include "QzPixelChange.h"

// The filters whose pixels depend on those around them.
namespace qz {

namespace {

// The weights, in 65536ths, of a pixel and of the pairs of pixels to each side of it. Both pixels of a pair weigh half.
struct Kernel {
    int pairs = 0;
    uint32_t center = 0;
    std::array<uint16_t, 15> side{};

    int Reach() const { return 2 * pairs; }
};
using Places = std::array<const uint16_t*, 4 * std::tuple_size_v<decltype(Kernel::side)>>;  // twice the longest reach

Kernel MakeKernel(const GaussFilter& filter) {
    const auto [pairs, weights] = TermsOf(filter);
    Kernel kernel{.pairs = pairs, .center = static_cast<uint32_t>(weights[0] * 65536)};
    for (int i = 0; i < pairs; ++i) kernel.side[i] = static_cast<uint16_t>(weights[i + 1] * 65536);
    return kernel;
}

void AddRows(uint16_t* sums, const uint8_t* first, const uint8_t* second, size_t bytes) {
    RunLoop([=] {
        for (size_t i = 0; i < bytes; ++i) sums[i] = first[i] + second[i];
    });
}

// `sums[i]` holds, for each byte of the row, the sum of that byte in two neighbours: in the pixels that stand i - reach
// and i - reach + 1 further on.
template <int pairs>
void BlurRow(uint8_t* row, const uint16_t* const* sums, const Kernel& kernel, size_t bytes) {
    std::array<const uint16_t*, pairs> before, after;
    std::array<uint16_t, pairs> weights;
    for (int i = 0; i < pairs; ++i) {
        before[i] = sums[2 * (pairs - 1 - i)];
        after[i] = sums[2 * (pairs + i) + 1];
        weights[i] = kernel.side[i];
    }
    RunLoop([=, center = kernel.center] {
#pragma GCC ivdep
        for (size_t x = 0; x < bytes; ++x) {
            uint32_t sides = 0;
#pragma GCC unroll 15
            for (int i = 0; i < pairs; ++i) {
                const uint16_t pixels = before[i][x] + after[i][x];
                sides += uint32_t{pixels} * weights[i];
            }
            row[x] = static_cast<uint8_t>((sides / 2 + center * row[x]) >> 16);
        }
    });
}

void BlurRow(uint8_t* row, const uint16_t* const* sums, const Kernel& kernel, size_t bytes) {
    (kernel.pairs == 3 ? BlurRow<3> : kernel.pairs == 7 ? BlurRow<7> : BlurRow<15>)(row, sums, kernel, bytes);
}

// What it takes to blur rows across.
struct WideRow {
    std::vector<uint32_t> pixels;  // the row, with its ends repeated
    std::vector<uint16_t> sums;

    WideRow(int width, const Kernel& kernel) : pixels(width + 2 * kernel.Reach()), sums((pixels.size() - 1) * 4) {}
};

void BlurAcross(const BaseImage& image, const Kernel& kernel, int firstRow, int endRow, WideRow& wide) {
    const size_t reach = kernel.Reach(), width = image.width;
    auto& [pixels, sums] = wide;
    Places places;
    for (size_t i = 0; i < 2 * reach; ++i) places[i] = &sums[4 * i];
    for (int y = firstRow; y < endRow; ++y) {
        const uint32_t* row = PixelRow(image, y);
        std::fill_n(pixels.begin(), reach, row[0]);
        std::copy_n(row, width, pixels.begin() + reach);
        std::fill_n(pixels.begin() + reach + width, reach, row[width - 1]);
        const auto* bytes = reinterpret_cast<const uint8_t*>(pixels.data());
        AddRows(sums.data(), bytes, bytes + 4, sums.size());
        BlurRow(image.Row(y), places.data(), kernel, 4 * width);
    }
}

size_t RowBytes(const BaseImage& image) { return size_t{4} * image.width; }

// Goes down row by row. The ring, as wide as the image, holds the sums of the rows within reach. Beyond the image, its
// outermost row repeats.
void BlurDown(const BaseImage& image, const Kernel& kernel, int firstColumn, int endColumn, uint16_t* ring) {
    const int reach = kernel.Reach(), last = image.height - 1;
    const size_t bytes = size_t{4} * (endColumn - firstColumn);
    const auto row = [&](int y) { return image.Pixel(firstColumn, y); };
    const auto sumsOf = [&](int y) {
        return ring + (std::clamp(y, -1, last) + 1) % (2 * reach) * RowBytes(image) + 4 * firstColumn;
    };
    Places places;
    for (int y = 0, next = -1; y <= last; ++y) {
        for (; next <= std::min(y + reach - 1, last); ++next) {
            AddRows(sumsOf(next), row(std::max(next, 0)), row(std::min(next + 1, last)), bytes);
        }
        for (int i = 0; i < 2 * reach; ++i) places[i] = sumsOf(y - reach + i);
        BlurRow(row(y), places.data(), kernel, bytes);
    }
}

}  // namespace

void FilterImage(BaseImage& image, const GaussFilter& filter) {
    if (filter.strength <= 0) return;
    const Kernel kernel = MakeKernel(filter);
    const int bands = CountBands(PixelsIn(image));
    // All memory is taken in this thread: another that lacks some would wait for this one to free it, while this one
    // waits for the bands.
    std::vector<WideRow> rows(bands, WideRow(image.width, kernel));
    std::vector<uint16_t> ring(size_t{2} * kernel.Reach() * RowBytes(image));
    WorkOnBands(bands, [&](int band) {
        BlurAcross(image, kernel, StartOfBand(image.height, band, bands), StartOfBand(image.height, band + 1, bands),
                   rows[band]);
    });
    WorkOnBands(bands, [&](int band) {
        BlurDown(image, kernel, StartOfBand(image.width, band, bands), StartOfBand(image.width, band + 1, bands),
                 ring.data());
    });
}

void FilterImage(BaseImage& image, const DownScaleFilter& filter) {
    const int side = DivisorOf(filter);
    image.width /= side;
    image.height /= side;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            std::array<int, 4> sums{};
            for (int i = 0; i < side * side; ++i) {
                const uint8_t* pixel = image.Pixel(x * side + i % side, y * side + i / side);
                for (int channel = 0; channel < 4; ++channel) sums[channel] += pixel[channel];
            }
            // All that this overwrites has been added up.
            for (int channel = 0; channel < 4; ++channel) {
                image.Pixel(x, y)[channel] = static_cast<uint8_t>(sums[channel] / (side * side));
            }
        }
    }
}

}  // namespace qz
