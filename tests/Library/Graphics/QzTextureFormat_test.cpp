/*
 * Checks which texture format is chosen for a graph's wishes, and how the stock colour formats
 * pack a colour.
 */
#include "QzTextureFormat.h"

#include <gtest/gtest.h>

namespace {

using namespace qz;
using enum TextureFormat;

TEST(TextureFormat, FitsTheGraph) {
    // Alpha in 16 bits gives A4R4G4B4, but a render target with alpha gets the full A8R8G8B8 at 4
    // bytes. Block formats report 0 bytes per pixel, since their pixels have no bytes of their
    // own. Fields not named keep the defaults of GraphFormat.
    const struct {
        GraphFormat graph;
        TextureFormat format;
        int bytesPerPixel;
    } cases[] = {
        {{.colorBits = 16}, R5G6B5, 2},
        {{.hasAlpha = true, .colorBits = 16}, A4R4G4B4, 2},
        {{.hasAlphaTest = true, .colorBits = 16}, A1R5G5B5, 2},
        {{.isRenderTarget = true, .colorBits = 16}, R5G6B5, 2},
        {{.isRenderTarget = true, .hasAlpha = true, .colorBits = 16}, A8R8G8B8, 4},
        {{.colorBits = 32}, X8R8G8B8, 4},
        {{.hasAlphaTest = true, .colorBits = 32}, A8R8G8B8, 4},
        {{.block = BlockFormat::Dxt1, .colorBits = 32}, Dxt1, 0},
        {{.block = BlockFormat::Bc7Srgb, .colorBits = 32}, Bc7Srgb, 0},
        {{.channelCount = 4, .channelBits = 16}, Rgba16, 8},
        {{.floatChannels = true, .colorBits = 64}, Rgba16F, 8},
        {{.floatChannels = true, .colorBits = 128}, Rgba32F, 16},
        {{.colorBits = 8, .channelCount = 1}, R8, 1},
        {{.channelCount = 1, .channelBits = 16}, R16, 2},
        {{.floatChannels = true, .channelCount = 1, .channelBits = 32}, R32F, 4},
        {{.colorBits = 16, .channelCount = 2}, Rg8, 2},
        {{.floatChannels = true, .colorBits = 32, .channelCount = 2}, Rg16F, 4},
    };
    for (size_t i = 0; i < std::size(cases); ++i) {
        const TextureFormat format = ChooseTextureFormat(cases[i].graph);
        EXPECT_EQ(format, cases[i].format) << "case " << i;
        EXPECT_EQ(GetTextureColorFormat(format).bytesPerPixel, cases[i].bytesPerPixel) << "case " << i;
    }
}

TEST(StockColorFormat, PacksAsScreensDo) {
    // Yellow fills red and green, so it shows where both lie. With 5, 6 and 5 bits that is F800 +
    // 07E0 = FFE0; with five bits of green and a spare top bit, 7C00 + 03E0 = 7FE0.
    const uint32_t yellows[] = {0xFFE0, 0xFFC0, 0x7FE0, 0x00FFFF, 0xFFFF00};
    for (int type = 0; type < 5; ++type) {
        const ColorFormat& format = *GetStockColorFormat(type);
        // Bits that the format doesn't use are masked out, so their value doesn't count.
        EXPECT_EQ(PackColorForFormat(format, 255, 255, 0, 255) & ~format.unused.mask, yellows[type]) << type;
    }
    // The types run from 0 to 4, and a number on either side gives null.
    for (const int type : {-1, 5}) EXPECT_FALSE(GetStockColorFormat(type));
}

}  // namespace
