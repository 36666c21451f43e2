/*
 * Checks the functions that create, measure, share, fill, draw, flip and copy a BaseImage. Most
 * drawing tests use 8-bit images made by EmptyImage and compare them as text through Rows, so an
 * expectation looks like the picture. Status results are 0 for done and -1 for refused, and many
 * cases sit right at the edge between the two.
 */
#include "QzBaseImage.h"

#include <gmock/gmock.h>

#include <vector>

namespace {

using namespace qz;
using testing::ElementsAre;

// Rows of an 8-bit image as text: '.' for 0, '#' for anything else.
std::vector<std::string> Rows(const BaseImage& image) {
    std::vector<std::string> rows;
    for (int y = 0; y < image.height; ++y) {
        rows.emplace_back();
        for (int x = 0; x < image.width; ++x) rows.back() += *image.Pixel(x, y) ? '#' : '.';
    }
    return rows;
}

BaseImage EmptyImage(int width, int height) {
    BaseImage image;
    EXPECT_EQ(CreateBaseImagePal8(width, height, image, false), 0);
    // Clears the image explicitly, so that the dots in the tests do not depend on what creation
    // leaves in memory. In these images the first colour argument is the value stored.
    FillBaseImage(image, 0, 0, 0, 0);
    return image;
}

TEST(BaseImage, RoundsRowsUpAndRefusesWhatCannotBe) {
    BaseImage image;
    ASSERT_EQ(CreateBaseImageRGB8(5, 1, image), 0);
    // Rows are padded to a multiple of 4 bytes: 5 pixels of 3 bytes take 15 and become 16.
    EXPECT_EQ(image.pitch, 16);
    ASSERT_EQ(CreateBaseImagePal8(1, 1, image, false), 0);
    EXPECT_EQ(image.pitch, 4);
    // The third size needs 2^15 * 2^14 * 4 = 2^31 bytes, one more than a signed 32-bit number
    // holds. The last would overflow if multiplied in 32 bits.
    for (const auto& [width, height] : {std::pair{0, 1}, {1, -1}, {1 << 15, 1 << 14}, {INT32_MAX, INT32_MAX}}) {
        EXPECT_EQ(CreateBaseImageARGB8(width, height, image), -1) << width;
        // The image held pixels before the loop; a refused creation must not leave them there.
        EXPECT_FALSE(image.pixels);
    }
}

TEST(BaseImage, CountsTheBytesOfLevelsAndFaces) {
    const auto size = [](BlockFormat block, int width, int height, int levels, int faces) {
        BaseImage image{.width = width, .height = height, .pitch = width * 4, .mipLevels = levels, .cubeFaces = faces};
        SetupColorFormatARGB8(image.format);
        image.format.block = block;
        return GetBaseImageDataSize(image);
    };
    // 6 x 6 pixels round up to 2 x 2 blocks of 16 bytes. 0 levels and 0 faces count as one of
    // each.
    EXPECT_EQ(size(BlockFormat::Dxt5, 6, 6, 0, 0), 64u);
    // Blocks take 8 bytes here. The levels 8, 4, 2 and 1 need 4, 1, 1 and 1 of them, so 7 * 8 =
    // 56.
    EXPECT_EQ(size(BlockFormat::Dxt1, 8, 8, 4, 0), 56u);
    EXPECT_EQ(size(BlockFormat::None, 4, 2, 3, 6), 6 * (32 + 8 + 4u));
    // One face needs 2^30 + 2^28 bytes, and six go beyond 32 bits. The answer is then 0, not a
    // wrapped number.
    EXPECT_EQ(size(BlockFormat::None, 1 << 14, 1 << 14, 2, 6), 0u);
}

TEST(BaseImage, ViewsShareTheirPixels) {
    BaseImage image = EmptyImage(4, 3), view;
    // The last two numbers are the right and bottom edges, not a size: columns 1 and 2 of rows 1
    // and 2 belong to the view.
    ASSERT_EQ(DeriveBaseImage(image, 1, 1, 3, 3, view), 0);
    FillBaseImage(view, 1, 0, 0, 0);
    EXPECT_THAT(Rows(image), ElementsAre("....", ".##.", ".##."));
    // Left equal to right is an empty view, and 5 lies beyond the width of 4; both are refused.
    EXPECT_EQ(DeriveBaseImage(image, 2, 0, 2, 1, view), -1);
    EXPECT_EQ(DeriveBaseImage(image, 0, 0, 5, 1, view), -1);

    BaseImage copy;
    ASSERT_EQ(CloneBaseImage(image, copy), 0);
    // The clone owns its pixels and outlives the original, whereas a freed image can no longer be
    // cloned.
    FreeBaseImage(image);
    EXPECT_THAT(Rows(copy), ElementsAre("....", ".##.", ".##."));
    EXPECT_EQ(CloneBaseImage(image, copy), -1);
}

TEST(BaseImage, ReadsPixelsOfEveryKind) {
    // The masks of the first three are zero; channel count and bits per channel describe them
    // instead.
    ColorFormat half, shorts, bytes, x555;
    SetupColorFormatFromMasks(half, 0, 0, 0, 0, 0, 2, 16, true);
    SetupColorFormatFromMasks(shorts, 0, 0, 0, 0, 0, 4, 16);
    SetupColorFormatFromMasks(bytes, 0, 0, 0, 0, 0, 1, 8);
    SetupColorFormatX1R5G5B5(x555);
    // A half float of 0x4000 is 2.0 and reads as 510, so bright values are not cut at 255. Of
    // 16-bit channels the high byte counts: 0xFF00 reads as 255. Channels that a format lacks read
    // as 0.
    const struct {
        const ColorFormat& format;
        std::vector<uint8_t> pixel;
        ColorRGBA color;
    } cases[] = {
        {half, {0x00, 0x40, 0x00, 0x3C}, {510, 255, 0, 0}},
        {shorts, {0, 0xFF, 0, 1, 0, 2, 0, 3}, {255, 1, 2, 3}},
        {bytes, {7}, {7, 0, 0, 0}},
        {x555, {0xFF, 0x7F}, {255, 255, 255, 0}},
    };
    for (const auto& c : cases) {
        BaseImage image;
        ASSERT_EQ(CreateBaseImageWithFormat(2, 1, c.format, image), 0);
        // Written to the second pixel, so a wrong pixel size would show.
        std::ranges::copy(c.pixel, image.Pixel(1, 0));
        EXPECT_EQ(GetBaseImagePixelRGBA(image, 1, 0), c.color);
        EXPECT_EQ(GetBaseImagePixelRGBA(image, -1, 0), std::nullopt);
        EXPECT_EQ(GetBaseImagePixelRGBA(image, 2, 0), std::nullopt);
        ASSERT_EQ(SetBaseImagePixel(image, 0, 0, 255, 0, 255, 255), 0);
        EXPECT_EQ(GetBaseImagePixelRGBA(image, 0, 0)->red, 255);
        EXPECT_EQ(SetBaseImagePixel(image, 2, 0, 0, 0, 0, 0), -1);
    }

    BaseImage image;
    ASSERT_EQ(CreateBaseImageWithFormat(1, 1, x555, image), 0);
    SetBaseImagePixel(image, 0, 0, 255, 255, 255, 0);
    // This reader only shifts the five bits up, 31 * 8 = 0xF8, while GetBaseImagePixelRGBA
    // stretches them to 255.
    EXPECT_EQ(GetBaseImagePixelARGB(image, 0, 0), 0x00F8F8F8u);
}

TEST(BaseImage, FillsWithinItsEdges) {
    BaseImage image = EmptyImage(4, 3);
    // Starts at -3 with a width of 5, so columns 0 and 1 remain; the height of 9 is cut to the
    // rows there are.
    EXPECT_EQ(FillBaseImageRect(image, -3, 1, 5, 9, 7, 0, 0, 0), 0);
    EXPECT_THAT(Rows(image), ElementsAre("....", "##..", "##.."));
    EXPECT_EQ(*image.Pixel(1, 2), 7);
    EXPECT_EQ(GetBaseImageHighestPaletteIndex(image), 7);
    // Ends just before column 0 and so paints nothing, yet counts as done. Starting at column 4,
    // past the right edge, is refused.
    EXPECT_EQ(FillBaseImageRect(image, -3, 0, 3, 3, 7, 0, 0, 0), 0);
    EXPECT_EQ(FillBaseImageRect(image, 4, 0, 1, 1, 7, 0, 0, 0), -1);
    EXPECT_EQ(ClearBaseImageRect(image, 0, 0, 1, 3), 0);
    EXPECT_THAT(Rows(image), ElementsAre("....", ".#..", ".#.."));

    ASSERT_EQ(CreateBaseImageRGB8(2, 2, image), 0);
    FillBaseImage(image, 1, 2, 3, 0);
    // Memory holds blue, green, red. Six bytes are compared because the row's padding follows
    // them.
    EXPECT_THAT(std::vector(image.Row(1), image.Row(1) + 6), ElementsAre(3, 2, 1, 3, 2, 1));
}

TEST(BaseImage, DrawsCircles) {
    const auto circle = [](int x, int y, int radius, bool fill) {
        BaseImage image = EmptyImage(5, 5);
        DrawCircleOnBaseImage(image, x, y, radius, 255, 255, 255, 0, fill);
        return Rows(image);
    };
    EXPECT_THAT(circle(2, 2, 0, true), ElementsAre(".....", ".....", "..#..", ".....", "....."));
    EXPECT_THAT(circle(2, 2, 1, false), ElementsAre(".....", "..#..", ".#.#.", "..#..", "....."));
    EXPECT_THAT(circle(2, 2, 2, true), ElementsAre(".###.", "#####", "#####", "#####", ".###."));
    // The centre lies left of the image; only the part of the disc from column 0 on is drawn.
    EXPECT_THAT(circle(-1, 2, 2, true), ElementsAre("#....", "##...", "##...", "##...", "#...."));
}

TEST(BaseImage, FlipsAndMirrors) {
    BaseImage image = EmptyImage(3, 3);
    *image.Pixel(0, 0) = 1;
    EXPECT_EQ(FlipBaseImageVertically(image), 0);
    // The mark goes from the top left to the bottom left, and mirroring then takes it to the
    // bottom right.
    EXPECT_THAT(Rows(image), ElementsAre("...", "...", "#.."));
    EXPECT_EQ(MirrorBaseImageHorizontally(image), 0);
    EXPECT_THAT(Rows(image), ElementsAre("...", "...", "..#"));
    FreeBaseImage(image);
    EXPECT_EQ(MirrorBaseImageHorizontally(image), -1);
}

TEST(BaseImage, CopiesWhatLiesInBothImages) {
    BaseImage source = EmptyImage(3, 3), target = EmptyImage(4, 4);
    FillBaseImage(source, 255, 0, 0, 0);
    // The part of the source left of column 0 is not copied but still takes up room: source column
    // 0 lands in target column 2, and row 1 in row 0.
    EXPECT_EQ(CopyBaseImageRect(-2, 1, 4, 9, 0, 0, source, target), 0);
    EXPECT_THAT(Rows(target), ElementsAre("..##", "..##", "....", "...."));
    // Lies wholly to the right of the target, which is no error. The next copy leaves just the
    // source's top right pixel, at column 0 of row 3.
    EXPECT_EQ(CopyBaseImageTo(4, 0, source, target), 0);
    EXPECT_EQ(CopyBaseImageTo(-2, 3, source, target), 0);
    EXPECT_THAT(Rows(target), ElementsAre("..##", "..##", "....", "#..."));
}

}  // namespace
