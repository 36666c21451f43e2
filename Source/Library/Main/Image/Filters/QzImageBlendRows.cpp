#include <algorithm>
#include <cmath>

#include "QzImageBlend.h"
#include "QzPixelChange.h"

// The blends of two pictures. In the formulas, `below` is a channel of the picture and `above` that of the blend image.
namespace qz {

namespace {

int AlphaOf(uint32_t pixel) { return static_cast<int>(pixel >> 24); }
uint32_t WithAlpha(uint32_t pixel, int alpha) { return static_cast<uint32_t>(alpha) << 24 | (pixel & 0xFFFFFF); }

// A pixel of that alpha whose colours are what `channel` makes of those of the two.
template <class Channel>
uint32_t Combine(uint32_t pixel, uint32_t blendPixel, int alpha, Channel channel) {
    const Channels below = ChannelsOf(pixel), above = ChannelsOf(blendPixel);
    return WithChannels(WithAlpha(0, alpha), {channel(below.red, above.red), channel(below.green, above.green),
                                              channel(below.blue, above.blue)});
}

// Multiplies where `deciding` is dark, and screens where it is light.
int MultiplyOrScreen(int deciding, int other) {
    if (deciding < 128) return 2 * deciding * other >> 8;
    return std::min(255, (2 * ((256 - other) * deciding + 256 * other) >> 8) - 255);
}

int BendByLight(int below, int above) {
    const float light = above / 255.0f, exponent = above >= 128 ? 0.5f / light : 2 * (1 - light);
    return ClampByte(static_cast<int>(255 * std::pow(below / 255.0f, exponent)));
}

class Blender {
public:
    Blender(BaseImage& image, const BaseImage& blendImage, const GraphBlend& blend)
        : image_(image),
          blendImage_(blendImage),
          premultiplied_(blend.premultiplied && blend.type != GraphBlendType::RgbaMix),
          ratio_(ClampByte(blend.ratio) * 256 / 255) {}

    template <class Target>
    void MoveToward(Target target) const {
        Apply([=, ratio = ratio_](uint32_t pixel, uint32_t blendPixel) {
            const int strength = ratio * AlphaOf(blendPixel);  // in 65536ths
            return Combine(pixel, blendPixel, AlphaOf(pixel), [=](int below, int above) {
                return below + (strength * (target(below, above) - below) >> 16);
            });
        });
    }

    void LayOver() const {
        Apply([ratio = ratio_](uint32_t pixel, uint32_t blendPixel) {
            const int opacity = ratio * AlphaOf(blendPixel) >> 8;
            const int weightAbove = 256 * opacity, weightBelow = (256 - opacity) * AlphaOf(pixel);
            const int weight = weightAbove + weightBelow;
            if (weight == 0) return uint32_t{0};
            return Combine(pixel, blendPixel, weight >> 8,
                           [=](int below, int above) { return (below * weightBelow + above * weightAbove) / weight; });
        });
    }

    void AddWithAlpha() const {
        Apply([ratio = ratio_](uint32_t pixel, uint32_t blendPixel) {
            const int opacity = ratio * AlphaOf(blendPixel) >> 8, alphaBelow = AlphaOf(pixel);
            const int alpha = (256 * opacity + (256 - opacity) * alphaBelow) >> 8;
            if (alpha == 0) return uint32_t{0};
            return Combine(pixel, blendPixel, alpha, [=](int below, int above) {
                return std::min(255, (above * opacity + below * alphaBelow) / alpha);
            });
        });
    }

    void MultiplyAlpha() const {
        Apply([ratio = ratio_](uint32_t pixel, uint32_t blendPixel) {
            const int alpha = AlphaOf(pixel), product = alpha * AlphaOf(blendPixel) >> 8;
            return WithAlpha(pixel, alpha + (255 * ratio * (product - alpha) >> 16));
        });
    }

    void Mix(const std::array<MixChannel, 4>& mix) const {
        // Where each MixChannel lies when the blend pixel stands above the pixel in 64 bits.
        static constexpr int shifts[] = {16, 8, 0, 24, 48, 40, 32, 56};
        Apply([mix](uint32_t pixel, uint32_t blendPixel) {
            const uint64_t both = uint64_t{blendPixel} << 32 | pixel;
            uint32_t mixed = 0;
            for (size_t i = 0; i < mix.size(); ++i) {
                const auto from = static_cast<size_t>(mix[i]);
                if (from < std::size(shifts)) mixed |= static_cast<uint32_t>(both >> shifts[from] & 0xFF) << shifts[i];
            }
            return mixed;
        });
    }

private:
    // `blend` sees and gives colours without their alpha.
    template <class Blend>
    void Apply(Blend blend) const {
        for (int y = 0; y < image_.height; ++y) {
            uint32_t* row = PixelRow(image_, y);
            const uint32_t *blendRow = PixelRow(blendImage_, y), *end = row + image_.width;
            if (!premultiplied_) {
                for (; row < end; ++row) *row = blend(*row, *blendRow++);
            } else {
                for (; row < end; ++row)
                    *row = PremultiplyPixel(blend(UnpremultiplyPixel(*row), UnpremultiplyPixel(*blendRow++)));
            }
        }
    }

    BaseImage& image_;
    const BaseImage& blendImage_;
    bool premultiplied_;
    int ratio_;  // 0 to 256
};

}  // namespace

void BlendBaseImagesSoftware(BaseImage& image, const BaseImage& blendImage, const GraphBlend& blend) {
    const Blender blender(image, blendImage, blend);
    switch (blend.type) {
        using enum GraphBlendType;
        case Normal:
            return blender.MoveToward([](int, int above) { return above; });
        case RgbaMix:
            return blender.Mix(blend.mix);
        case Multiple:
            return blender.MoveToward([](int below, int above) { return below * above >> 8; });
        case Difference:
            return blender.MoveToward([](int below, int above) { return std::max(0, below - above); });
        case Add:
            return blender.MoveToward([](int below, int above) { return std::min(255, below + above); });
        case Screen:
            return blender.MoveToward([](int below, int above) { return 255 - ((255 - below) * (255 - above) >> 8); });
        case Overlay:
            return blender.MoveToward([](int below, int above) { return MultiplyOrScreen(below, above); });
        case Dodge:
            return blender.MoveToward(
                [](int below, int above) { return above == 255 ? 255 : std::min(255, 256 * below / (255 - above)); });
        case Burn:
            return blender.MoveToward(
                [](int below, int above) { return std::max(0, 255 - 256 * (255 - below) / (above + 1)); });
        case Darken:
            return blender.MoveToward([](int below, int above) { return std::min(below, above); });
        case Lighten:
            return blender.MoveToward([](int below, int above) { return std::max(below, above); });
        case SoftLight:
            return blender.MoveToward(BendByLight);
        case HardLight:
            return blender.MoveToward([](int below, int above) { return MultiplyOrScreen(above, below); });
        case Exclusion:
            return blender.MoveToward(
                [](int below, int above) { return std::min(255, 2 * ((128 - above) * below + 128 * above) >> 8); });
        case NormalAlphaCh:
            return blender.LayOver();
        case AddAlphaCh:
            return blender.AddWithAlpha();
        case MultipleAOnly:
            return blender.MultiplyAlpha();
    }
}

}  // namespace qz
