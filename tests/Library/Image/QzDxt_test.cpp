/*
 * Checks how block-compressed pictures are expanded in place to 32-bit ARGB pixels. One helper
 * wraps raw block bytes in an image, another builds a single block and returns its first row after
 * the expansion, which the table compares with worked-out colours. The other tests cover sizes
 * that are no multiple of 4, a format that is refused, and cube faces with mip levels.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <vector>

#include "QzBaseImage.h"

namespace {

using namespace qz;

// Copies the data into memory that the image owns. The ARGB setup comes first, so that the block
// format and the missing pixel size set after it have the last word.
BaseImage Blocks(BlockFormat block, int width, int height, const std::vector<uint8_t>& data) {
    BaseImage image{.width = width, .height = height};
    SetupColorFormatARGB8(image.format);
    image.format.block = block;
    // A pixel has no whole number of bytes here, as 16 of them share a block of 8 or 16 bytes.
    image.format.bytesPerPixel = 0;
    image.pixels = OwnPixels(AllocLibBuffer<uint8_t>(data.size()));
    std::ranges::copy(data, image.pixels.get());
    return image;
}

// The first row of a block whose pixels have the indices 0 to 3.
std::vector<uint32_t> FirstRow(BlockFormat block, std::vector<uint8_t> alpha, uint16_t color0, uint16_t color1) {
    // The colours are stored low byte first. 0xE4 is 11 10 01 00 in bits and is read from the low
    // end, which gives the indices 0, 1, 2, 3.
    alpha.insert(alpha.end(), {static_cast<uint8_t>(color0), static_cast<uint8_t>(color0 >> 8),
                               static_cast<uint8_t>(color1), static_cast<uint8_t>(color1 >> 8), 0xE4, 0, 0, 0});
    BaseImage image = Blocks(block, 4, 4, alpha);
    EXPECT_EQ(ExpandDxtBaseImage(image), 0);
    std::vector<uint32_t> row;
    for (int x = 0; x < 4; ++x) row.push_back(GetBaseImagePixelARGB(image, x, 0));
    return row;
}

TEST(Dxt, DecodesEachKindOfBlock) {
    // A first colour above the second gives Dxt1 two mixed colours: 0xAA is two thirds of 255.
    // Otherwise it gives one half-way colour and a hole. Dxt3 has 4 bits of alpha for a pixel, low
    // half first, so 0x80, 0x1F are 0, 8, 15, 1. Dxt5 index 6 between 255 and 0 is 255 * 2 / 7 =
    // 72, or 0x48. Dxt2 and Dxt4 divide by alpha: 123 * 255 / 128 is 245, or 0xF5, and larger
    // results stop at 255.
    const struct {
        const char* what;
        BlockFormat block;
        // Empty for Dxt1, whose block has colours alone; 8 bytes for the others.
        std::vector<uint8_t> alpha;
        uint16_t color0, color1;
        std::vector<uint32_t> row;
    } cases[] = {
        {"four colours", BlockFormat::Dxt1, {}, 0xF800, 0x1F, {0xFFFF0000, 0xFF0000FF, 0xFFAA0055, 0xFF5500AA}},
        {"three and a hole", BlockFormat::Dxt1, {}, 0x1F, 0xF800, {0xFF0000FF, 0xFFFF0000, 0xFF7F007F, 0x007F007F}},
        {"alpha by itself",
         BlockFormat::Dxt3,
         {0x80, 0x1F, 0, 0, 0, 0, 0, 0},
         0x1F,
         0xF800,
         {0x000000FF, 0x88FF0000, 0xFF5500AA, 0x11AA0055}},
        {"premultiplied, with colours above their alpha",
         BlockFormat::Dxt2,
         {0x80, 0x1F, 0, 0, 0, 0, 0, 0},
         0x1F,
         0x4000,
         {0, 0x88790000, 0xFF1500AA, 0x11FF00FF}},
        // Indices 0, 1, 6, 7.
        {"interpolated alpha",
         BlockFormat::Dxt5,
         {255, 0, 0x88, 0x0F, 0, 0, 0, 0},
         0x1F,
         0x1F,
         {0xFF0000FF, 0x000000FF, 0x480000FF, 0x240000FF}},
        {"interpolated alpha with both ends",
         BlockFormat::Dxt5,
         {0, 255, 0x88, 0x0F, 0, 0, 0, 0},
         0x1F,
         0x1F,
         {0x000000FF, 0xFF0000FF, 0x000000FF, 0xFF0000FF}},
        {"premultiplied, interpolated",
         BlockFormat::Dxt4,
         {128, 0, 0x08, 0, 0, 0, 0, 0},
         0x0F,
         0x0F,
         {0x800000F5, 0x0000007B, 0x800000F5, 0x800000F5}},
    };
    for (const auto& c : cases) {
        EXPECT_THAT(FirstRow(c.block, c.alpha, c.color0, c.color1), testing::ElementsAreArray(c.row)) << c.what;
    }
}

TEST(Dxt, ExpandsWholeBlocks) {
    // 6 x 6 pixels take 2 x 2 blocks of 8 bytes.
    BaseImage image = Blocks(BlockFormat::Dxt1, 6, 6, std::vector<uint8_t>(32));
    ASSERT_EQ(ExpandDxtBaseImage(image), 0);
    // Rows keep the full 8 pixels of their blocks at 4 bytes each, while the width stays 6.
    EXPECT_EQ(image.pitch, 32);
    EXPECT_EQ(image.width, 6);
    // An image that is already expanded counts as a success.
    EXPECT_EQ(ExpandDxtBaseImage(image), 0);

    BaseImage bc7 = Blocks(BlockFormat::Bc7, 4, 4, std::vector<uint8_t>(16));
    EXPECT_EQ(ExpandDxtBaseImage(bc7), -1);
    // After a refusal the image must still say what its data is.
    EXPECT_EQ(bc7.format.block, BlockFormat::Bc7);
}

// Each face is followed by its mip levels, which the expansion drops.
TEST(Dxt, FindsTheFacesOfCubes) {
    // Levels of 8 x 4, 4 x 2 and 2 x 1 pixels take 2 + 1 + 1 blocks, so a face has 4 blocks of 8
    // bytes.
    std::vector<uint8_t> data(6 * 4 * 8);
    // This is the low byte of the face's first colour, so the face number becomes its 5 bits of
    // blue.
    for (int face = 0; face < 6; ++face) data[face * 32] = static_cast<uint8_t>(face);
    BaseImage image = Blocks(BlockFormat::Dxt1, 8, 4, data);
    image.cubeFaces = 6;
    image.mipLevels = 3;
    ASSERT_EQ(GetBaseImageDataSize(image), data.size());
    ASSERT_EQ(ExpandDxtBaseImage(image), 0);
    EXPECT_EQ(image.mipLevels, 0);
    // The faces lie below each other, 4 rows apart. Blue is the first byte of a pixel and grows
    // from 31 steps to 255, so face 5 gives 41.
    for (int face = 0; face < 6; ++face) EXPECT_EQ(*image.Pixel(0, face * 4), face * 255 / 31);
}

}  // namespace
