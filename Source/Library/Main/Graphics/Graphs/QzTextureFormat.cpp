#include "QzTextureFormat.h"

#include <array>

namespace qz {

namespace {

constexpr auto formatCount = static_cast<size_t>(TextureFormat::Count);

struct FormatRow {
    TextureFormat format;
    int colorBits;
    uint32_t red, green, blue, alpha;
    int channelCount, channelBits;
    bool floatChannels;
};

constexpr FormatRow pixelFormats[] = {
    {TextureFormat::R5G6B5, 16, 0xF800, 0x07E0, 0x001F, 0, 0, 0, false},
    {TextureFormat::X8R8G8B8, 32, 0xFF0000, 0xFF00, 0xFF, 0, 0, 0, false},
    {TextureFormat::A4R4G4B4, 16, 0x0F00, 0x00F0, 0x000F, 0xF000, 0, 0, false},
    {TextureFormat::A8R8G8B8, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000, 0, 0, false},
    {TextureFormat::A1R5G5B5, 16, 0x7C00, 0x03E0, 0x001F, 0x8000, 0, 0, false},
    {TextureFormat::Rgba16, 0, 0, 0, 0, 0, 4, 16, false},
    {TextureFormat::Rgba16F, 0, 0, 0, 0, 0, 4, 16, true},
    {TextureFormat::Rgba32F, 0, 0, 0, 0, 0, 4, 32, true},
    {TextureFormat::R8, 0, 0, 0, 0, 0, 1, 8, false},
    {TextureFormat::R16, 0, 0, 0, 0, 0, 1, 16, false},
    {TextureFormat::R16F, 0, 0, 0, 0, 0, 1, 16, true},
    {TextureFormat::R32F, 0, 0, 0, 0, 0, 1, 32, true},
    {TextureFormat::Rg8, 0, 0, 0, 0, 0, 2, 8, false},
    {TextureFormat::Rg16, 0, 0, 0, 0, 0, 2, 16, false},
    {TextureFormat::Rg16F, 0, 0, 0, 0, 0, 2, 16, true},
    {TextureFormat::Rg32F, 0, 0, 0, 0, 0, 2, 32, true},
};

constexpr TextureFormat BlockTexture(BlockFormat block) {
    return static_cast<TextureFormat>(static_cast<int>(TextureFormat::Dxt1) + static_cast<int>(block) -
                                      static_cast<int>(BlockFormat::Dxt1));
}

std::array<ColorFormat, formatCount> MakeColorFormats() {
    std::array<ColorFormat, formatCount> formats;
    const auto at = [&](TextureFormat format) -> ColorFormat& { return formats[static_cast<size_t>(format)]; };
    for (const auto& row : pixelFormats) {
        SetupColorFormatFromMasks(at(row.format), row.colorBits, row.red, row.green, row.blue, row.alpha,
                                  row.channelCount, row.channelBits, row.floatChannels);
    }
    for (auto block = BlockFormat::Dxt1; block <= BlockFormat::Bc7Srgb;
         block = static_cast<BlockFormat>(static_cast<int>(block) + 1)) {
        ColorFormat& format = at(BlockTexture(block));
        format.block = block;
        format.colorBits = block == BlockFormat::Dxt1 ? 4 : 8;
    }
    return formats;
}

// The first format that is wide enough; `wide` for everything else.
TextureFormat ByBits(int bits, int limit, TextureFormat narrow, TextureFormat wide) {
    return bits < limit ? narrow : wide;
}

}  // namespace

TextureFormat ChooseTextureFormat(const GraphFormat& format) {
    using enum TextureFormat;
    if (format.block != BlockFormat::None) return BlockTexture(format.block);

    // Without a width of their own, channels share the bits of the pixel.
    const bool few = format.channelCount == 1 || format.channelCount == 2;
    const int bits = format.channelBits > 0 ? format.channelBits : format.colorBits / (few ? format.channelCount : 4);
    if (format.channelCount == 1) {
        return format.floatChannels ? ByBits(bits, 32, R16F, R32F) : ByBits(bits, 16, R8, R16);
    }
    if (format.channelCount == 2) {
        return format.floatChannels ? ByBits(bits, 32, Rg16F, Rg32F) : ByBits(bits, 16, Rg8, Rg16);
    }
    if (format.floatChannels) return ByBits(bits, 32, Rgba16F, Rgba32F);
    if (format.channelBits > 8) return Rgba16;

    if (format.colorBits > 16 || format.isRenderTarget) {
        if (format.hasAlpha || format.hasAlphaTest) return A8R8G8B8;
        return format.colorBits > 16 ? X8R8G8B8 : R5G6B5;
    }
    if (format.hasAlpha) return A4R4G4B4;
    return format.hasAlphaTest ? A1R5G5B5 : R5G6B5;
}

const ColorFormat& GetTextureColorFormat(TextureFormat format) {
    static const auto formats = MakeColorFormats();
    return formats[static_cast<size_t>(format)];
}

const ColorFormat& GetTextureColorFormat(bool alphaChannel, bool alphaTest, int colorBits, bool renderTarget) {
    return GetTextureColorFormat(ChooseTextureFormat({.isTexture = true,
                                                      .isRenderTarget = renderTarget,
                                                      .hasAlpha = alphaChannel,
                                                      .hasAlphaTest = alphaTest,
                                                      .colorBits = colorBits}));
}

int ChooseTextureColorFormatIndex(const GraphFormat& format) {
    using enum TextureFormat;
    const TextureFormat chosen = ChooseTextureFormat(format);
    const auto after = [&](TextureFormat first) { return static_cast<int>(chosen) - static_cast<int>(first); };
    if (chosen >= Rgba16) return (format.isRenderTarget ? 38 : 24) + after(Rgba16);
    if (chosen >= Dxt1) return 12 + after(Dxt1);
    if (format.isRenderTarget) return chosen == A8R8G8B8 ? 37 : 35 + after(R5G6B5);
    return chosen == A8R8G8B8 && !format.hasAlpha ? 11 : 6 + after(R5G6B5);
}

const ColorFormat* GetStockColorFormat(int type) {
    static const auto formats = [] {
        std::array<ColorFormat, 5> all;
        SetupColorFormatFromMasks(all[0], 16, 0xF800, 0x07E0, 0x001F, 0);
        SetupColorFormatFromMasks(all[1], 16, 0xF800, 0x07C0, 0x003E, 0);
        SetupColorFormatFromMasks(all[2], 16, 0x7C00, 0x03E0, 0x001F, 0);
        SetupColorFormatFromMasks(all[3], 32, 0xFF, 0xFF00, 0xFF0000, 0);
        SetupColorFormatFromMasks(all[4], 32, 0xFF0000, 0xFF00, 0xFF, 0);
        return all;
    }();
    return type >= 0 && type < std::ssize(formats) ? &formats[type] : nullptr;
}

}  // namespace qz
