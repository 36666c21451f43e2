#include "QzGeneralConversion.h"

#include <algorithm>

#include "QzPixelAccess.h"

namespace qz {

namespace {

constexpr int bayerMatrix[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};

constexpr uint64_t Highest(int width) { return (uint64_t{1} << width) - 1; }

bool IsPrecise(const ColorFormat& format) { return format.channelCount != 0 && format.channelBits != 8; }

// One or two channels of 8 bits stand for all four.
bool StandsForAll(const ColorFormat& format) {
    return format.channelBits == 8 && (format.channelCount == 1 || format.channelCount == 2);
}

// A channel of more than 8 bits as a number from 0 to `highest`; what the format lacks is full.
uint32_t PreciseChannel(const ColorFormat& format, const uint8_t* pixel, int channel, uint32_t highest) {
    if (channel >= format.channelCount) return highest;
    if (!format.floatChannels) return LoadChannel<uint16_t>(pixel, channel) >> (highest == 255 ? 8 : 0);
    const float value = LoadFloatChannel(format, pixel, channel);
    return value > 1 ? highest : value > 0 ? static_cast<uint32_t>(value * static_cast<float>(highest)) : 0;
}

float FloatChannel(const ColorFormat& format, const uint8_t* pixel, int channel) {
    if (channel >= format.channelCount) return 1;
    if (format.floatChannels) return LoadFloatChannel(format, pixel, channel);
    return static_cast<float>(LoadChannel<uint16_t>(pixel, channel) / 65535.0);
}

// A pixel as one code: of masks as it stands, of a palette its entry, of channels 0xAARRGGBB.
uint32_t ReadCode(const ColorFormat& format, const uint8_t* pixel) {
    if (format.HasPalette()) return format.palette[*pixel].Code();
    if (format.channelCount == 0) return LoadPixel(pixel, format.bytesPerPixel);
    if (StandsForAll(format)) return (pixel[0] | pixel[format.channelCount - 1] << 8) * 0x10001u;
    const auto channel = [&](int i) -> uint32_t {
        if (IsPrecise(format)) return PreciseChannel(format, pixel, i, 255);
        return i < format.channelCount ? pixel[i] : 255;
    };
    return channel(3) << 24 | channel(0) << 16 | channel(1) << 8 | channel(2);
}

}  // namespace

uint32_t TransparentCode(const ColorFormat& format, uint32_t color) {
    const uint32_t code = PackColorForFormat(format, color >> 16 & 255, color >> 8 & 255, color & 255, 255);
    return format.HasPalette() ? format.palette[code].Code() : code;
}

GeneralConversion::GeneralConversion(const ColorFormat& target, const ColorFormat& source,
                                     const PixelConversion& options)
    : target_(target), source_(source), options_(options), code_(source) {
    if (source.channelCount != 0) SetupColorFormatARGB8(code_);
    if (StandsForAll(source) && !target_.HasAlpha()) std::swap(target_.alpha, target_.unused);
    colorMask_ = code_.red.mask | code_.green.mask | code_.blue.mask;
    transparentCode_ = TransparentCode(code_, options.transparentColor) & colorMask_;
    red_ = {code_.red, target_.red};
    green_ = {code_.green, target_.green};
    blue_ = {code_.blue, target_.blue};
    alpha_ = {options.alphaImage.pixels ? options.alphaImage.format->red : code_.alpha, target_.alpha};
}

void GeneralConversion::ConvertRow(uint8_t* out, const uint8_t* in, const uint8_t* alphaIn, int width, int row) {
    const int outBytes = target_.bytesPerPixel;
    for (int x = 0; x < width; ++x, in += source_.bytesPerPixel) {
        const uint32_t code = ReadCode(source_, in);
        if (options_.skipTransparentColor && IsSkipped(in, code)) continue;
        uint8_t* pixel = out + static_cast<ptrdiff_t>(options_.mirror ? width - 1 - x : x) * outBytes;
        if (target_.channelCount != 0) {
            WriteChannels(pixel, in, code);
            continue;
        }
        const uint8_t* alphaPixel = alphaIn ? alphaIn + x * options_.alphaImage.format->bytesPerPixel : nullptr;
        StorePixel(pixel, outBytes, PackedPixel(code, alphaPixel, bayerMatrix[row & 3][x & 3]));
    }
}

uint32_t GeneralConversion::Scale::Convert(uint32_t code, DitherMode dither, int threshold) {
    if (from.width == 0) return 0;
    const uint64_t value = from.Of(code) & Highest(from.width);
    if (from.width <= to.width) return static_cast<uint32_t>(value * Highest(to.width) / Highest(from.width));

    const int dropped = from.width - to.width;
    const auto rest = static_cast<uint32_t>(value & Highest(dropped));
    bool grows = false;
    if (dither == DitherMode::Ordered) {
        grows = rest > (uint64_t{1} << dropped) * threshold / 16;
    } else if (dither == DitherMode::CarriedError) {
        carried += rest;
        grows = carried > Highest(dropped);
        carried &= Highest(dropped);
    }
    return static_cast<uint32_t>(std::min((value >> dropped) + grows, Highest(to.width)));
}

bool GeneralConversion::IsSkipped(const uint8_t* pixel, uint32_t code) const {
    if (source_.HasPalette()) return *pixel == (options_.transparentColor & 0xFF);
    const uint32_t channels = colorMask_ | source_.alpha.mask;
    return (code & channels) == (options_.transparentColor & channels);
}

uint32_t GeneralConversion::AlphaOf(uint32_t code, const uint8_t* alphaPixel, int threshold) {
    if (!target_.HasAlpha()) return 0;
    const uint32_t opaque = target_.alpha.Of(target_.alpha.mask);
    if (options_.alphaFromRed) return code_.red.Of(code) & opaque;
    if (options_.transparentColorToAlpha) return (code & colorMask_) == transparentCode_ ? 0 : opaque;
    if (alphaPixel) {
        return alpha_.Convert(ReadCode(*options_.alphaImage.format, alphaPixel), options_.dither, threshold);
    }
    return code_.HasAlpha() ? alpha_.Convert(code, options_.dither, threshold) : opaque;
}

uint32_t GeneralConversion::PackedPixel(uint32_t code, const uint8_t* alphaPixel, int threshold) {
    uint32_t pixel = AlphaOf(code, alphaPixel, threshold) << target_.alpha.shift;
    if (!options_.alphaOnly) {
        for (Scale* color : {&red_, &green_, &blue_}) {
            pixel |= color->Convert(code, options_.dither, threshold) << color->to.shift;
        }
    }
    return pixel | (target_.colorBits == 8 ? 0 : target_.unused.mask);
}

void GeneralConversion::WriteChannels(uint8_t* out, const uint8_t* in, uint32_t code) const {
    const ColorChannel* channels[] = {&code_.red, &code_.green, &code_.blue, &code_.alpha};
    for (int i = 0; i < target_.channelCount; ++i) {
        const uint64_t most = Highest(channels[i]->width);
        const uint64_t value = most ? channels[i]->Of(code) & most : 1;
        const auto share = [&](uint64_t highest) { return value * highest / std::max<uint64_t>(most, 1); };
        if (target_.floatChannels) {
            const float part = static_cast<float>(value) / static_cast<float>(std::max<uint64_t>(most, 1));
            StoreFloatChannel(target_, out, i, IsPrecise(source_) ? FloatChannel(source_, in, i) : part);
        } else if (target_.channelBits == 8) {
            out[i] = static_cast<uint8_t>(share(255));
        } else {
            const auto precise = IsPrecise(source_) ? PreciseChannel(source_, in, i, 65535) : share(65535);
            StoreChannel(out, i, static_cast<uint16_t>(precise));
        }
    }
}

}  // namespace qz
