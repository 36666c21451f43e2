#include <algorithm>
#include <cstdlib>

#include "QzImageFilter.h"
#include "QzPixelChange.h"

// The filters that take colours apart into hue, saturation and lightness.
namespace qz {

namespace {

constexpr int sextant = hueSextant;
constexpr int fullTurn = 6 * sextant;

// By -256, which is black, to 256, which is white.
int Brighten(int value, int amount) { return (value * (256 - std::abs(amount)) + 255 * std::max(amount, 0)) >> 8; }

// Divides as floats, because a processor can do that for several pixels at once. For numbers this small the result is
// the same as that of integers.
int Divide(int value, int divisor) { return static_cast<int>(static_cast<float>(value) / static_cast<float>(divisor)); }

struct Tone {
    int largest, smallest;  // of the channels
    int middle;             // what the third one is when the others are 255 and 0: 0 to 256
    int saturation;         // 0 to 256
    int lightness;
};
Tone ToneOf(const Channels& color) {
    const auto [red, green, blue] = color;
    const int largest = std::max(std::max(red, green), blue);
    const int smallest = std::min(std::min(red, green), blue);
    const int sum = largest + smallest, range = largest - smallest, lightness = sum >> 1;
    return {.largest = largest,
            .smallest = smallest,
            .middle = 256 - Divide((largest - (red + green + blue - sum)) * 256, std::max(range, 1)),
            .saturation = Divide(range * 256, std::max(lightness > 128 ? 512 - sum : sum, 1)),
            .lightness = lightness};
}

int HueOf(const Channels& color, const Tone& tone) {
    const auto [red, green, blue] = color;
    const bool isRed = red == tone.largest, isGreen = green == tone.largest;
    const int nearest = isRed ? 0 : isGreen ? 2 * sextant : 4 * sextant;
    const int ahead = isRed ? green - blue : isGreen ? blue - red : red - green;
    return nearest + (ahead < 0 ? -tone.middle : tone.middle);
}

// Into 0 to fullTurn, from one turn below.
int Turned(int hue) { return hue + (hue < 0 ? fullTurn : 0); }

// The red of a pure colour.
int RedOf(int hue) { return std::clamp((hue < 3 * sextant ? 3 * sextant - 1 - hue : hue - 3 * sextant) - 256, 0, 255); }

// A channel of a pure colour, mixed with grey and brought to a lightness.
int Toned(int pure, int saturation, int lightness) {
    return Brighten((pure * saturation + 128 * (256 - saturation)) >> 8, 2 * lightness - 256);
}

}  // namespace

void FilterImage(BaseImage& image, const HsbFilter& filter) {
    const HsbTerms terms = TermsOf(filter);
    const int hueMove = terms.hueMove, saturationFactor = terms.saturationFactor, brightness = terms.brightness;
    const int keptHue = filter.hueChange == HueChange::Replace ? 0 : -1;  // all bits of it, or none

    ChangePixels(image, filter.premultiplied, [=](uint32_t pixel) {
        const auto [red, green, blue] = ChannelsOf(pixel);
        const Channels color{Brighten(red, brightness), Brighten(green, brightness), Brighten(blue, brightness)};
        const Tone tone = ToneOf(color);
        const int hue = Turned(Turned((Turned(HueOf(color, tone)) & keptHue) + hueMove) - fullTurn);
        const int saturation = std::min(saturationFactor * tone.saturation >> 8, 256);
        const auto channel = [&](int angle) { return Toned(RedOf(Turned(hue - angle)), saturation, tone.lightness); };
        return WithChannels(pixel, {channel(0), channel(2 * sextant), channel(4 * sextant)});
    });
}

void FilterImage(BaseImage& image, const BrightnessScaleFilter& filter) {
    const BrightnessScaleTerms terms = TermsOf(filter);
    ChangePixels(image, filter.premultiplied, [=](uint32_t pixel) {
        const Channels color = ChannelsOf(pixel);
        const Tone tone = ToneOf(color);
        const int lightness = std::clamp((tone.lightness - terms.minimum) * terms.factor >> 12, 0, 255);
        const auto channel = [&](int value, bool isLargest) {
            const int pure = isLargest ? 255 : value == tone.smallest ? 0 : tone.middle;
            return std::min(Toned(pure, tone.saturation, lightness), 255);
        };
        const bool isRed = color.red == tone.largest, isGreen = !isRed && color.green == tone.largest;
        return WithChannels(
            pixel, {channel(color.red, isRed), channel(color.green, isGreen), channel(color.blue, !isRed && !isGreen)});
    });
}

}  // namespace qz
