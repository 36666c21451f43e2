#include <algorithm>
#include <array>

#include "QzImageFilter.h"
#include "QzPixelChange.h"

// The filters that look at one pixel at a time, and at most at its place in another picture.
namespace qz {

namespace {

constexpr int lumaUnit = 4096;

// The usual weights of 0.299, 0.587 and 0.114, in units of `lumaUnit`.
int LumaOf(uint32_t pixel) {
    const auto [red, green, blue] = ChannelsOf(pixel);
    return 1224 * red + 2404 * green + 466 * blue;
}

// The values of the level filter by those of the source.
std::array<uint8_t, 256> LevelTable(const LevelFilter& filter) {
    const auto [minimum, maximum, lowest, highest] = TermsOf(filter);
    const auto curve = GammaCurveOf(filter);
    std::array<uint8_t, 256> table;
    for (int value = 0; value < 256; ++value) {
        int level = value < minimum ? 0 : 255;
        if (minimum < maximum) level = std::clamp((value - minimum) * 256 / (maximum - minimum), 0, 255);
        table[value] = static_cast<uint8_t>(lowest + curve[level] * (highest - lowest) / 255);
    }
    return table;
}

}  // namespace

void FilterImage(BaseImage& image, const InvertFilter& filter) {
    ChangePixels(image, filter.premultiplied, [](uint32_t pixel) { return pixel ^ 0xFFFFFF; });
}

void FilterImage(BaseImage& image, const LevelFilter& filter) {
    const auto table = LevelTable(filter);
    ChangePixels(image, filter.premultiplied, [&table](uint32_t pixel) {
        const auto [red, green, blue] = ChannelsOf(pixel);
        return WithChannels(pixel, {table[red], table[green], table[blue]});
    });
}

void FilterImage(BaseImage& image, const MonoFilter& filter) {
    const auto [red, green, blue] = TintOf(filter);
    const auto tint = [](float value) { return static_cast<int>(value * 255 * lumaUnit); };
    const Channels tints{tint(red), tint(green), tint(blue)};
    ChangePixels(image, false, [=](uint32_t pixel) {
        const int luma = LumaOf(pixel);
        const auto channel = [luma](int tint) { return ClampByte((luma + tint) / lumaUnit); };
        return WithChannels(pixel, {channel(tints.red), channel(tints.green), channel(tints.blue)});
    });
}

void FilterImage(BaseImage& image, const TwoColorFilter& filter) {
    const int threshold = ClampByte(filter.threshold) * lumaUnit;
    const uint32_t low = PixelOf(filter.low), high = PixelOf(filter.high);
    ChangePixels(image, filter.premultiplied, [=](uint32_t pixel) { return LumaOf(pixel) < threshold ? low : high; });
}

void FilterImage(BaseImage& image, const GradientMapFilter& filter, const BaseImage& map) {
    std::array<uint32_t, 256> colors;
    for (int i = 0; i < 256; ++i) colors[filter.reverse ? 255 - i : i] = PixelRow(map, 0)[int64_t{i} * map.width >> 8];
    ChangePixels(image, filter.premultiplied, [&colors](uint32_t pixel) { return colors[LumaOf(pixel) / lumaUnit]; });
}

void FilterImage(BaseImage& image, const ReplacementFilter& filter) {
    const uint32_t to = filter.premultiplied ? PremultiplyPixel(filter.to) : filter.to;
    ChangePixels(image, false, [=](uint32_t pixel) {
        return (filter.premultiplied ? UnpremultiplyPixel(pixel) : pixel) == filter.from ? to : pixel;
    });
}

void FilterImage(BaseImage& image, const BrightClipFilter& filter, const BaseImage& below) {
    const int threshold = ClampByte(filter.threshold) * lumaUnit;
    const uint32_t color = filter.fill ? PixelOf(*filter.fill) : 0;
    const uint32_t fill = filter.premultiplied ? PremultiplyPixel(color) : color;
    for (int y = 0; y < image.height; ++y) {
        uint32_t* row = PixelRow(image, y);
        const uint32_t* kept = PixelRow(below, y);
        for (int x = 0; x < image.width; ++x) {
            const int luma = LumaOf(filter.premultiplied ? UnpremultiplyPixel(row[x]) : row[x]);
            if (filter.brighter ? luma > threshold : luma < threshold) row[x] = filter.fill ? fill : kept[x];
        }
    }
}

void FilterImage(BaseImage& image, const PremultipliedAlphaFilter&) {
    ChangePixels(image, false, [](uint32_t pixel) {
        const auto [red, green, blue] = ChannelsOf(pixel);
        const int alpha = pixel >> 24;
        return WithChannels(pixel, {red * alpha >> 8, green * alpha >> 8, blue * alpha >> 8});
    });
}

void FilterImage(BaseImage& image, const InterpolatedAlphaFilter&) { ChangePixels(image, false, UnpremultiplyPixel); }

void FilterImage(BaseImage& image, const YuvToRgbFilter& filter, const BaseImage& chroma) {
    const int width = filter.alphaOnRight ? image.width / 2 : image.width;
    const int across = ChromaShift(image.width, chroma.width), down = ChromaShift(image.height, chroma.height);
    const YuvRange range = filter.videoRange ? YuvRange::Video : YuvRange::Full;
    for (int y = 0; y < image.height; ++y) {
        uint32_t* row = PixelRow(image, y);
        const uint32_t* samples = PixelRow(chroma, std::min(y >> down, chroma.height - 1));
        const auto termsAt = [&](int place) {
            const uint32_t sample = samples[std::min(place, chroma.width - 1)];
            return ChromaTermsOf(sample & 0xFF, sample >> 8 & 0xFF, range);
        };
        const auto lumaAt = [&](int x) { return LumaTermOf(row[x] & 0xFF, range); };
        for (int x = 0; x < width; ++x) {
            const int place = x >> across;
            uint32_t alpha = 0xFF;
            if (filter.alphaOnRight) {
                alpha = YuvChannel(lumaAt(width + x), termsAt(place + chroma.width / 2).red);
            }
            row[x] = alpha << 24 | YuvColor(lumaAt(x), termsAt(place));
        }
    }
}

}  // namespace qz
