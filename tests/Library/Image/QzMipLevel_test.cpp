/*
 * Checks how images are halved: HalveImageRect averages each channel by itself and cuts the
 * fraction, and MakeNextMipLevel also takes sizes and formats that it refuses.
 */
#include <gmock/gmock.h>

#include <vector>

#include "QzBaseImage.h"

namespace {

using namespace qz;
using testing::ElementsAre;

TEST(HalveImage, AveragesEachChannel) {
    ColorFormat argb, xrgb, rgb565;
    SetupColorFormatARGB8(argb);
    SetupColorFormatXRGB8(xrgb);
    SetupColorFormatR5G6B5(rgb565);
    const uint32_t pixels[4] = {0xFF000001, 0xFF000001, 0xFF000000, 0x0000FF05};
    uint32_t out = 0;
    // Blue is (1 + 1 + 0 + 5) / 4 = 1, green 255 / 4 = 63 and alpha 3 * 255 / 4 = 191.
    EXPECT_EQ(HalveImageRect({&out, 4, argb}, 0, 0, {pixels, 8, argb}, 0, 0, 2, 2), 0);
    EXPECT_EQ(out, 0xBF003F01);
    // A side of one pixel is averaged along the other side only. The unused byte becomes 0 here,
    // whereas a single pixel is copied whole.
    EXPECT_EQ(HalveImageRect({&out, 4, xrgb}, 0, 0, {pixels, 8, xrgb}, 1, 0, 1, 2), 0);
    EXPECT_EQ(out, 0x00007F03u);
    EXPECT_EQ(HalveImageRect({&out, 4, xrgb}, 0, 0, {pixels, 8, xrgb}, 1, 0, 1, 1), 0);
    EXPECT_EQ(out, 0xFF000001);

    const uint16_t row[2] = {0xF800, 0x0800};
    uint16_t half = 0;
    // Red 31 and 1 add up to 32, too much for five bits, before the half of 16 fits again.
    EXPECT_EQ(HalveImageRect({&half, 2, rgb565}, 0, 0, {row, 4, rgb565}, 0, 0, 2, 1), 0);
    EXPECT_EQ(half, 0x8000);
}

TEST(HalveImage, LeavesTheLastColumnOfOddSidesToMipLevels) {
    ColorFormat rgb;
    SetupColorFormatRGB8(rgb);
    const std::vector<uint8_t> pixels = {1, 2, 3, 3, 4, 5, 99, 99, 99, 5, 6, 7, 7, 8, 9, 99, 99, 99};
    uint8_t out[3] = {};
    EXPECT_EQ(HalveImageRect({out, 3, rgb}, 0, 0, {pixels.data(), 9, rgb}, 0, 0, 3, 2), -1);
    EXPECT_EQ(HalveImageRect({out, 3, rgb}, 0, 0, {pixels.data(), 9, rgb}, 0, 0, 2, 2), -1);
    // The column of 99 is left out, so the first byte is (1 + 3 + 5 + 7) / 4 = 4.
    MakeNextMipLevel({out, 3, rgb}, {pixels.data(), 9, rgb}, 3, 2);
    EXPECT_THAT(out, ElementsAre(4, 5, 6));
}

}  // namespace
