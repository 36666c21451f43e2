/*
 * Checks the arithmetic of colours: how masks become channels, how a colour is packed into a pixel
 * and read back, and how screen colours, half floats and vertex colours are formed. The cases pin
 * down the rounding, which mostly cuts off instead of going to the nearest value. Changing a
 * formula even slightly is therefore likely to show here.
 */
#include "QzColorFormat.h"

#include <gtest/gtest.h>

#include "QzColor.h"
#include "QzColorRecords.h"
#include "QzPixelMath.h"

namespace {

using namespace qz;

TEST(ColorFormat, FindsShiftsAndWidthsOfMasks) {
    ColorFormat format;
    // A mask gives its lowest bit as shift and its number of bits as width: 0x7C00 covers bits 10
    // to 14. Bit 15 belongs to no colour and ends up in unused.
    SetupColorFormatFromMasks(format, 16, 0x7C00, 0x3E0, 0x1F, 0);
    EXPECT_EQ(format.bytesPerPixel, 2);
    const struct {
        ColorChannel channel;
        uint32_t mask;
        int shift, width;
    } cases[] = {
        {format.red, 0x7C00, 10, 5}, {format.green, 0x3E0, 5, 5},    {format.blue, 0x1F, 0, 5},
        {format.alpha, 0, 0, 0},     {format.unused, 0x8000, 15, 1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.channel.mask, c.mask);
        EXPECT_EQ(c.channel.shift, c.shift) << std::hex << c.mask;
        EXPECT_EQ(c.channel.width, c.width) << std::hex << c.mask;
    }

    // Two channels of 16 bits make 4 bytes. Such formats have no masks, and colorBits is 0.
    SetupColorFormatFromMasks(format, 0, 0, 0, 0, 0, 2, 16, true);
    EXPECT_EQ(format.bytesPerPixel, 4);
    EXPECT_EQ(format.colorBits, 0);
    EXPECT_TRUE(format.floatChannels);

    SetupColorFormatRGB8(format);
    format.red = ColorChannel(0xFF);
    // Changing a channel by hand does not update the unused bits. Red now lies on blue's bits, so
    // its old place, 0xFF0000, is free.
    UpdateColorFormatUnusedMask(format);
    EXPECT_EQ(format.unused.mask, 0xFF0000u);
}

TEST(ColorFormat, PacksAndUnpacksColours) {
    // Packing drops low bits and unpacking scales back, cutting the fraction: 130 becomes 16 in
    // five bits, and 16 * 255 / 31 gives 131; in six bits it becomes 32 and then 129. Bits outside
    // the channels are set to 1, hence 0x801F and the leading 0xFF of XRGB8.
    const struct {
        void (*setup)(ColorFormat&);
        ColorRGBA color;
        uint32_t code;
        ColorRGBA back;
    } cases[] = {
        {SetupColorFormatR5G6B5, {255, 255, 255, 0}, 0xFFFF, {255, 255, 255, 0}},
        {SetupColorFormatR5G6B5, {8, 4, 8, 0}, 0x0821, {8, 4, 8, 0}},
        {SetupColorFormatR5G6B5, {130, 130, 130, 0}, 0x8410, {131, 129, 131, 0}},
        {SetupColorFormatX1R5G5B5, {0, 0, 255, 0}, 0x801F, {0, 0, 255, 0}},
        {SetupColorFormatXRGB8, {1, 2, 3, 0}, 0xFF010203, {1, 2, 3, 0}},
        {SetupColorFormatARGB8, {1, 2, 3, 4}, 0x04010203, {1, 2, 3, 4}},
        {SetupColorFormatABGR8, {1, 2, 3, 4}, 0x04030201, {1, 2, 3, 4}},
    };
    for (const auto& c : cases) {
        ColorFormat format;
        c.setup(format);
        EXPECT_EQ(PackColorForFormat(format, c.color.red, c.color.green, c.color.blue, c.color.alpha), c.code);
        EXPECT_EQ(UnpackColorForFormat(format, c.code), c.back) << std::hex << c.code;
    }
}

TEST(ColorFormat, TakesTheFirstOfEquallyNearPaletteEntries) {
    ColorFormat format;
    SetupColorFormatPalette(format);
    format.palette[3] = format.palette[7] = {.blue = 10, .green = 20, .red = 30};
    EXPECT_EQ(PackColorForFormat(format, 30, 20, 10, 0), 3u);
    // No entry matches exactly, and 3 and 7 are equally far away; the lower index wins.
    EXPECT_EQ(PackColorForFormat(format, 31, 20, 11, 0), 3u);
    EXPECT_EQ(PackColorForFormat(format, 1, 0, 0, 0), 0u);
}

// Masks of a picture file may be anything.
TEST(ColorFormat, CopesWithOddMasks) {
    ColorFormat format;
    // Red covers all 32 bits, green has none and blue has ten that overlap red.
    SetupColorFormatFromMasks(format, 32, 0xFFFFFFFF, 0, 0x3FF00000, 0);
    EXPECT_EQ(UnpackColorForFormat(format, 0xFFFFFFFF), (ColorRGBA{255, 0, 255, 0}));
    // Eight bits go to the top of blue's ten: 255 * 4 = 0x3FC, moved up by 20. Green has no bits,
    // so its 99 vanishes.
    EXPECT_EQ(PackColorForFormat(format, 0, 99, 255, 0), 0x3FC00000u);
}

TEST(ScreenColor, FollowsTheScreen) {
    int red, green, blue;
    SetScreenColorBits(32);
    EXPECT_EQ(PackScreenColor(255, 128, 0), 0xFFFF8000);
    UnpackScreenColor(0xFF010203, red, green, blue);
    EXPECT_EQ((std::array{red, green, blue}), (std::array{1, 2, 3}));
    SetScreenColorBits(16);
    // In 5-6-5 bits, 255 gives 31 and 128 gives 32, which reads back as 32 * 255 / 63 = 129.
    EXPECT_EQ(PackScreenColor(255, 128, 0), 0xFC00u);
    UnpackScreenColor(0xFC00, red, green, blue);
    EXPECT_EQ((std::array{red, green, blue}), (std::array{255, 129, 0}));
    // The depth is shared by the whole program, so it is put back for tests that run later.
    SetScreenColorBits(32);
}

TEST(HalfFloat, CutsTheMantissa) {
    // The next half float after 1 is about 1.00098. 1.0009 is nearer to that, yet becomes 1,
    // because the surplus bits are cut. 1e-6 lies below the normal range of half floats and
    // becomes 0.
    const struct {
        float value;
        uint16_t half;
        float back;
    } cases[] = {{0, 0, 0}, {1, 0x3C00, 1}, {-2, 0xC000, -2}, {1e-6f, 0, 0}, {1.0009f, 0x3C00, 1}};
    for (const auto& c : cases) {
        EXPECT_EQ(ConvertFloatToHalf(c.value), c.half) << c.value;
        EXPECT_EQ(ConvertHalfToFloat(c.half), c.back) << c.value;
    }
}

TEST(PixelMath, DividesByAlpha) {
    // 200 * 255 / 100 would be 510 and is held at 255; 127.5 is cut to 127. With an alpha of 0
    // nothing is divided and the result is 0.
    EXPECT_EQ(Unpremultiply(200, 100), 255);
    EXPECT_EQ(Unpremultiply(50, 100), 127);
    EXPECT_EQ(Unpremultiply(9, 0), 0);
}

TEST(ColorRecords, KeepTheirChannelsApart) {
    // Each channel keeps only its low byte: 0x101 becomes 01 and -1 becomes FF. Otherwise the
    // surplus bits would run into the channels above.
    EXPECT_EQ(MakeColorU8(0x101, -1, 0x203, 0x184), 0x8401FF03);
    // The cast compiles only if the record is exactly four floats in size, and it shows that they
    // lie in the order of the arguments.
    const auto floats = std::bit_cast<std::array<float, 4>>(MakeColorF(1, 2, 3, 4));
    EXPECT_EQ(floats, (std::array<float, 4>{1, 2, 3, 4}));
}

}  // namespace
