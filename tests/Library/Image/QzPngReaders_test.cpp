/*
 * Feeds small PNG files to two decoders and compares the pixels that come out. A picture is
 * described by a PngParts, which Png turns into the bytes of a file; a reader decodes them, and
 * Pixels lists the colours of the image. The first test holds both readers against a table of
 * known colours. The second needs no table, since it holds the readers against each other on
 * generated rows.
 */
#include <gmock/gmock.h>

#include "PictureFiles.h"
#include "QzImageReaders.h"

namespace {

using namespace qz;
using namespace pictures;
using testing::ElementsAreArray;

enum ColorType { Grey = 0, Rgb = 2, Palette = 3, GreyAlpha = 4, RgbAlpha = 6 };

TEST(PngReaders, GiveTheRightPixels) {
    // Shared by several cases. Read as 16-bit samples these are 0x1234 and 0x5678, and only the
    // high bytes 0x12 and 0x56 reach the pixels.
    const Bytes one = {0x12, 0x34, 0x56, 0x78};
    const struct {
        const char* what;
        PngParts png;
        int colorBits;
        // As 0xAARRGGBB, with a top byte of 0 where the image has no alpha. Samples smaller than a
        // byte start at its high bits: 0x1B is 00 01 10 11, so 2-bit grey gives 0, 0x55, 0xAA and
        // 0xFF. Palette entries behind the end of the alpha list are opaque: {9, 8} covers entries
        // 0 and 1, so entry 2 gets 0xFF.
        std::vector<uint32_t> pixels;
    } cases[] = {
        {"1-bit grey", {2, 1, Grey, 1, {0x40}}, 8, {0, 0xFFFFFF}},
        {"2-bit grey", {4, 1, Grey, 2, {0x1B}}, 8, {0, 0x555555, 0xAAAAAA, 0xFFFFFF}},
        {"4-bit grey with a key", {3, 1, Grey, 4, {0x12, 0x30}, {0, 2}}, 32, {0xFF111111, 0x00222222, 0xFF333333}},
        {"8-bit grey", {2, 1, Grey, 8, one}, 8, {0x121212, 0x343434}},
        {"16-bit grey, its key compared by the high byte",
         {2, 1, Grey, 16, one, {0x56, 0}},
         32,
         {0xFF121212, 0x00565656}},
        {"RGB", {1, 1, Rgb, 8, one}, 24, {0x123456}},
        {"RGB with a key", {2, 1, Rgb, 8, {1, 2, 3, 1, 2, 4}, {0, 1, 0, 2, 0, 3}}, 32, {0x00010203, 0xFF010204}},
        {"16-bit RGB with a key",
         {2, 1, Rgb, 16, {1, 0, 2, 0, 3, 9, 1, 0, 2, 0, 4, 0}, {1, 7, 2, 0, 3, 0}},
         32,
         {0x00010203, 0xFF010204}},
        {"palette of 2 bits", {4, 1, Palette, 2, {0x1B}}, 8, {0, 0x010203, 0x040506, 0xFFFFFF}},
        {"palette with alpha", {2, 1, Palette, 8, {1, 2}, {9, 8}}, 8, {0x08010203, 0xFF040506}},
        {"grey with alpha", {1, 1, GreyAlpha, 8, one}, 32, {0x34121212}},
        {"16-bit grey with alpha", {1, 1, GreyAlpha, 16, one}, 32, {0x56121212}},
        {"RGB with alpha", {1, 1, RgbAlpha, 8, one}, 32, {0x78123456}},
        {"16-bit RGB with alpha", {1, 1, RgbAlpha, 16, {1, 0, 2, 0, 3, 0, 4, 0}}, 32, {0x04010203}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const Bytes file = Png(c.png);
        for (const ImageReader read : {DecodePngFromMemory, LoadPngImage}) {
            auto image = read(file);
            ASSERT_TRUE(image);
            EXPECT_EQ(image->format.colorBits, c.colorBits);
            EXPECT_THAT(Pixels(*image), ElementsAreArray(c.pixels));
        }
    }
}

// Every kind of row under every filter: the library's own decoder gives what libpng gives.
TEST(PngReaders, AgreeOnEveryFilter) {
    constexpr uint32_t width = 21, height = 37;
    const std::pair<int, int> kinds[] = {{Grey, 1},       {Grey, 4},     {Grey, 8},     {Grey, 16},
                                         {Rgb, 8},        {Rgb, 16},     {Palette, 2},  {GreyAlpha, 8},
                                         {GreyAlpha, 16}, {RgbAlpha, 8}, {RgbAlpha, 16}};
    for (const auto& [colorType, depth] : kinds) {
        const int samples = colorType == Rgb ? 3 : colorType == GreyAlpha ? 2 : colorType == RgbAlpha ? 4 : 1;
        // Each row is rounded up to whole bytes before the height multiplies it: 21 grey pixels of
        // 4 bits are 84 bits, so 11 bytes a row and 407 in all.
        Bytes rows((width * samples * depth + 7) / 8 * height);
        uint32_t random = 1;
        // The seed starts at 1 for each kind, so a failure repeats. The low bits of such a
        // generator have short periods, hence the shift.
        for (auto& byte : rows) byte = static_cast<uint8_t>((random = random * 1103515245 + 12345) >> 16);
        for (const int filter : {8, 16, 32, 64, 128, 0xF8}) {
            SCOPED_TRACE(testing::Message() << "type " << colorType << " depth " << depth << " filter " << filter);
            PngParts png{width, height, colorType, depth, rows, {}, filter};
            auto own = DecodePngFromMemory(Png(png)), other = LoadPngImage(Png(png));
            ASSERT_TRUE(own && other);
            EXPECT_EQ(Pixels(*own), Pixels(*other));

            // The own decoder refuses interlaced files. Its pixels from the plain file are still
            // in `own` and serve as the expected result for the other reader.
            png.interlaced = true;
            EXPECT_FALSE(DecodePngFromMemory(Png(png)));
            other = LoadPngImage(Png(png));
            ASSERT_TRUE(other);
            EXPECT_EQ(Pixels(*own), Pixels(*other));
        }
    }
}

}  // namespace
