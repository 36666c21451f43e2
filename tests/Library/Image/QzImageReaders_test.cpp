/*
 * Checks the picture readers on small files built byte by byte in memory. The tests of whole
 * pictures hand lists of cases to ExpectPictures, which loads each file through
 * LoadImageToBaseImage and compares the layout of the image and its pixels as colours. Others call
 * one reader directly, where a refusal or a single field matters. Bytes stand in file order, so
 * the blue, green, red triple 3, 2, 1 is expected back as 0x010203. The last two tests cover what
 * happens around the readers: load options, and the search for a second file that holds the alpha.
 */
#include "QzImageReaders.h"

#include <gmock/gmock.h>

#include "PictureFiles.h"
#include "QzColorRecords.h"
#include "QzImageLoadOptions.h"
#include "TemporaryFolder.h"

namespace {

using namespace qz;
using namespace pictures;
using testing::ElementsAre;
using testing::ElementsAreArray;

// The part of a format by which the tests tell layouts apart. xrgb1555 and rgb565, for example,
// both have 16 bits and differ in the red mask alone. Green and blue masks are not compared, so a
// mix-up of those two shows only in the pixels.
struct Layout {
    int colorBits;
    uint32_t red, alpha;
    bool operator==(const Layout&) const = default;
};
constexpr Layout rgb24{24, 0xFF0000, 0};
constexpr Layout argb32{32, 0xFF0000, 0xFF000000};
constexpr Layout xrgb1555{16, 0x7C00, 0};
constexpr Layout rgb565{16, 0xF800, 0};
constexpr Layout rgbx32{32, 0xFF000000, 0};
constexpr Layout palette8{8, 0xFF0000, 0};
// Images described by channels instead of masks have 0 in all three fields. Half floats and single
// bytes therefore look the same here, and only the pixels tell them apart.
constexpr Layout channels{0, 0, 0};
constexpr Layout dxt1{4, 0xFF0000, 0xFF000000};
constexpr Layout dxt3{8, 0xFF0000, 0xFF000000};

// The pixels are colours in the form 0xAARRGGBB, row by row from the top left, whatever the order
// in the file. For indexed images they are the colours found in the palette, not the indices.
struct ReadCase {
    const char* what;
    Bytes file;
    Layout layout;
    std::vector<uint32_t> pixels;
};

// Through the whole chain, so that no reader takes another one's files.
void ExpectPictures(const std::vector<ReadCase>& cases) {
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        BaseImage image;
        // ASSERT leaves only this function, so a file that does not load ends its own list of
        // cases while the calling test goes on.
        ASSERT_EQ(LoadImageToBaseImage(ImageSource(c.file), image), 0);
        EXPECT_EQ((Layout{image.format.colorBits, image.format.red.mask, image.format.alpha.mask}), c.layout);
        EXPECT_THAT(Pixels(image), ElementsAreArray(c.pixels));
    }
}

// Two palette entries in the order blue, green, red and a fourth byte: entry 0 reads as 0x030201,
// entry 1 as 0x060504. The 99 must not show up in pictures from BMP files, but the library's own
// image format keeps it as the top byte, 0x63.
const Bytes twoColors = {1, 2, 3, 99, 4, 5, 6, 99};
// Full tables for four and eight bits: 8 + 56 bytes make 16 entries of four bytes, 8 + 1016 make
// 256.
const Bytes fourBits = FileMaker().U8(twoColors).Zeros(56);
const Bytes eightBits = FileMaker().U8(twoColors).Zeros(1016);

// Rows go from the bottom up unless the height is negative, and each starts at a multiple of four
// bytes, so the 0 after 3, 2, 1 in the first case is padding. Depths of 1, 4 and 8 bits stay
// indexed, while 2 bits come out as 24-bit colour. So do the unusual masks: 0x023F has the
// channels 2, 3 and 15, and each times 17 gives 0x2233FF. In the one-bit case 0x01 and 0x40 set
// the eighth and the tenth bit from the left, so those two pixels take entry 1.
TEST(BmpReader, ReadsEveryKind) {
    // The 8-bit runs also fix what is left unwritten: the move skips the first column of the upper
    // row and the run of two ends before the last, so both keep index 0. The run of four behind
    // the end mark 0, 1 is ignored. In the OS/2 case the headers take 30 bytes and the pixels
    // start at 38, which leaves room for just two palette entries.
    ExpectPictures({
        {"24 bits from the bottom up",
         Bmp({.width = 1, .height = 2, .bits = 24, .pixels = {3, 2, 1, 0, 6, 5, 4}}),
         rgb24,
         {0x040506, 0x010203}},
        {"32 bits with alpha as stored",
         Bmp({.width = 2, .height = -1, .bits = 32, .pixels = {3, 2, 1, 0, 6, 5, 4, 7}}),
         argb32,
         {0x010203, 0x07040506}},
        {"16 bits", Bmp({.width = 1, .height = 1, .bits = 16, .pixels = {0x1F, 0x80}}), xrgb1555, {0xFF}},
        {"5-6-5",
         Bmp({.width = 1,
              .height = 1,
              .bits = 16,
              .compression = 3,
              .tables = FileMaker().U32({0xF800, 0x7E0, 0x1F}),
              .pixels = {0, 0xF8}}),
         rgb565,
         {0xFF0000}},
        {"red in the highest byte",
         Bmp({.width = 1,
              .height = 1,
              .bits = 32,
              .compression = 3,
              .tables = FileMaker().U32({0xFF000000, 0xFF0000, 0xFF00}),
              .pixels = {9, 3, 2, 1}}),
         rgbx32,
         {0x010203}},
        {"unusual masks",
         Bmp({.width = 1,
              .height = 1,
              .bits = 16,
              .compression = 3,
              .tables = FileMaker().U32({0x0F00, 0xF0, 0xF}),
              .pixels = {0x3F, 0x02}}),
         rgb24,
         {0x2233FF}},
        {"1 bit, ten pixels wide",
         Bmp({.width = 10, .height = 1, .bits = 1, .tables = twoColors, .pixels = {0x01, 0x40}}),
         palette8,
         {0x030201, 0x030201, 0x030201, 0x030201, 0x030201, 0x030201, 0x030201, 0x060504, 0x030201, 0x060504}},
        {"2 bits",
         Bmp({.width = 2, .height = 1, .bits = 2, .tables = FileMaker().U8(twoColors).Zeros(8), .pixels = {0x10}}),
         rgb24,
         {0x030201, 0x060504}},
        {"4 bits",
         Bmp({.width = 3, .height = 1, .bits = 4, .tables = fourBits, .pixels = {0x01, 0x10}}),
         palette8,
         {0x030201, 0x060504, 0x060504}},
        {"8 bits",
         Bmp({.width = 2, .height = 1, .bits = 8, .tables = eightBits, .pixels = {1, 0}}),
         palette8,
         {0x060504, 0x030201}},
        {"a palette after a longer header, and no more of it than is used",
         Bmp({.width = 1,
              .height = 1,
              .bits = 8,
              .tables = FileMaker().Zeros(84).U8(twoColors),
              .pixels = {1},
              .headerSize = 124}),
         palette8,
         {0x060504}},
        {"a palette after the short header of OS/2",
         FileMaker().Text("BM").U32({0, 0, 38, 16, 2, 1}).U16({1, 8}).U8(twoColors).U8({1, 0}),
         palette8,
         {0x060504, 0x030201}},
        // A literal of three with its padding, a run past the edge, the next row, a move by one column.
        {"8-bit runs",
         Bmp({.width = 4, .height = 2, .bits = 8, .compression = 1, .tables = eightBits, .pixels = {0, 3, 1, 0, 1, 0, 9,
                                                                                                    1, 0, 0, 0, 2, 1, 0,
                                                                                                    2, 1, 0, 1, 4, 1}}),
         palette8,
         {0x030201, 0x060504, 0x060504, 0x030201, 0x060504, 0x030201, 0x060504, 0x060504}},
        {"4-bit runs from the top down",
         Bmp({.width = 6,
              .height = -1,
              .bits = 4,
              .compression = 2,
              .tables = fourBits,
              .pixels = {3, 0x10, 0, 3, 0x11, 0x00}}),
         palette8,
         {0x060504, 0x030201, 0x060504, 0x060504, 0x060504, 0x030201}},
    });
}

// A plain file of n bits ends at index 2^n - 1, so at 1 for one bit and at 15 for four. The 4-bit
// file in runs reports 255 in spite of its depth. No case names a palette, so the number is not a
// count of the colours given.
TEST(BmpReader, KnowsItsHighestIndex) {
    // The result is used without a check, so the parts must make a file that loads.
    const auto highest = [](const BmpParts& parts) { return LoadBmpImage(Bmp(parts))->format.highestPaletteIndex; };
    EXPECT_EQ(highest({.width = 1, .height = 1, .bits = 1, .pixels = {0}}), 1);
    EXPECT_EQ(highest({.width = 1, .height = 1, .bits = 4, .pixels = {0}}), 15);
    EXPECT_EQ(highest({.width = 1, .height = 1, .bits = 4, .compression = 2, .pixels = {0, 1}}), 255);
}

// The descriptor turns the picture: 0 puts the first row at the bottom, 0x30 runs each row from
// right to left. The head of a packet has the run flag in its top bit and the count less one in
// the rest, so 0x82 repeats the next pixel three times and 0 takes one pixel as it stands.
// mapStart is the index of the first entry in the map; with 5, the indices 5 and 6 name the two
// entries. Mapped pictures come out as 24-bit colour, not as indices.
TEST(TgaReader, ReadsEveryKind) {
    // Used as two pixels and also as two entries of a colour map, each in the order blue, green,
    // red.
    const Bytes two = {3, 2, 1, 6, 5, 4};
    // The id and an unneeded map lie between header and pixels and must be stepped over by their
    // true size: two map entries of 15 bits take four bytes.
    ExpectPictures({
        {"24 bits",
         Tga({.type = 2, .width = 2, .height = 1, .bits = 24, .pixels = two, .id = {7, 7}}),
         rgb24,
         {0x010203, 0x040506}},
        {"from the bottom up",
         Tga({.type = 2, .width = 1, .height = 2, .bits = 24, .descriptor = 0, .pixels = two}),
         rgb24,
         {0x040506, 0x010203}},
        {"from right to left",
         Tga({.type = 2, .width = 2, .height = 1, .bits = 24, .descriptor = 0x30, .pixels = two}),
         rgb24,
         {0x040506, 0x010203}},
        {"16 bits", Tga({.type = 2, .width = 1, .height = 1, .bits = 16, .pixels = {0x1F, 0x80}}), xrgb1555, {0xFF}},
        {"32 bits in runs",
         Tga({.type = 10, .width = 4, .height = 1, .bits = 32, .pixels = {0x82, 3, 2, 1, 9, 0, 6, 5, 4, 8}}),
         argb32,
         {0x09010203, 0x09010203, 0x09010203, 0x08040506}},
        {"true colours after a map that they don't need",
         Tga({.type = 2,
              .width = 2,
              .height = 1,
              .bits = 24,
              .pixels = two,
              .mapBits = 15,
              .mapLength = 2,
              .map = {9, 9, 9, 9}}),
         rgb24,
         {0x010203, 0x040506}},
        {"a colour map",
         Tga({.type = 1,
              .width = 2,
              .height = 1,
              .bits = 8,
              .pixels = {5, 6},
              .mapBits = 24,
              .mapStart = 5,
              .mapLength = 2,
              .map = two}),
         rgb24,
         {0x010203, 0x040506}},
        {"a colour map in runs that end the file",
         Tga({.type = 9,
              .width = 3,
              .height = 1,
              .bits = 8,
              .pixels = {0x81, 1, 0x00, 0},
              .mapBits = 24,
              .mapLength = 2,
              .map = two}),
         rgb24,
         {0x040506, 0x040506, 0x010203}},
    });
}

// A file may end in a footer of 26 bytes, eight for two offsets and 18 for the signature, and
// missing pixels must not be filled from it. The packet 0x81 gives two pixels, enough for a width
// of 2. At a width of 3 one is missing, and the zeros of the footer would pass for a packet with
// one black pixel if the reader ran on into them.
TEST(TgaReader, TakesNoFooterForPixels) {
    const auto loads = [](uint16_t width, uint8_t extensionArea) {
        constexpr char signature[] = "TRUEVISION-XFILE.";
        // extensionArea is the lowest byte of the first offset in the footer. It stands among the
        // pixels only because it follows the packet directly; the next seven bytes complete both
        // offsets.
        Bytes file =
            Tga({.type = 10, .width = width, .height = 1, .bits = 24, .pixels = {0x81, 3, 2, 1, extensionArea}});
        file.resize(file.size() + 7);
        // The loop also takes the zero that closes the literal, which the signature needs as its
        // 18th byte.
        for (const char letter : signature) file.push_back(letter);
        return LoadTgaImage(file).has_value();
    };
    EXPECT_TRUE(loads(2, 0));
    EXPECT_FALSE(loads(3, 0));
    // The same width must load when the byte is 1, which as the head of a packet announces two raw
    // pixels, with seven zeros behind it to fill them.
    EXPECT_TRUE(loads(3, 1));
}

// A format is given by masks, a number or a four-letter code. The 3-3-2 pixel 0xE3 has every bit
// of red and blue and none of green, hence 0xFF00FF. The half floats 0x3C00, 0, 0x3800 and 0x3C00
// are 1, 0, 0.5 and 1 for red, green, blue and alpha, and 0.5 * 255 is cut to 0x7F. With a pitch
// of 4 the last byte of each 24-bit row is skipped. A longer header moves the data on, here by the
// four zeros.
TEST(DdsReader, ReadsEveryKind) {
    const std::vector<uint32_t> rgb = {0xFF0000, 0xFF00, 0xFF, 0};
    // A compressed block of 4 x 4 pixels: the first colour is 0xF800, pure red, the second is
    // black, and all indices are 0, so each pixel takes the first. The pictures are 2 x 2, so four
    // of the sixteen pixels are seen.
    const Bytes redBlock = {0, 0xF8, 0, 0, 0, 0, 0, 0};
    const std::vector<uint32_t> red(4, 0xFFFF0000);
    ExpectPictures({
        {"masks",
         Dds({.width = 1, .height = 1, .formatFlags = 0x41, .bits = 24, .masks = rgb, .data = {3, 2, 1}}),
         rgb24,
         {0x010203}},
        {"a number for 5-6-5",
         Dds({.width = 1, .height = 1, .formatFlags = 4, .fourCC = 23, .data = {0, 0xF8}}),
         rgb565,
         {0xFF0000}},
        {"a number for 3-3-2",
         Dds({.width = 1, .height = 1, .formatFlags = 4, .fourCC = 27, .data = {0xE3}}),
         palette8,
         {0xFF00FF}},
        {"rows longer than the picture",
         Dds({.width = 1,
              .height = 2,
              .formatFlags = 0x40,
              .bits = 24,
              .masks = rgb,
              .data = {3, 2, 1, 0, 6, 5, 4, 0},
              .flags = 0x100F,
              .pitch = 4}),
         rgb24,
         {0x010203, 0x040506}},
        {"half floats",
         Dds({.width = 1, .height = 1, .formatFlags = 4, .fourCC = 113, .data = {0, 0x3C, 0, 0, 0, 0x38, 0, 0x3C}}),
         channels,
         {0xFFFF007F}},
        {"one channel",
         Dds({.width = 1, .height = 1, .formatFlags = 0x40, .bits = 8, .masks = {0xFF, 0, 0, 0}, .data = {7}}),
         channels,
         {0x070000}},
        {"DXT1, with a header longer than usual",
         Dds({.width = 2,
              .height = 2,
              .formatFlags = 4,
              .fourCC = FourCC("DXT1"),
              .data = FileMaker().Zeros(4).U8(redBlock),
              .headerSize = 128}),
         dxt1, red},
        {"DXT3",
         Dds({.width = 2,
              .height = 2,
              .formatFlags = 4,
              .fourCC = FourCC("DXT3"),
              .data = FileMaker().U32({~0u, ~0u}).U8(redBlock)}),
         dxt3, red},
    });
}

// A 4 x 2 picture of 16 bits has levels of 16, 4 and 2 bytes, 22 in all, and each face of a cube
// has its own 22.
TEST(DdsReader, KeepsLevelsAndFaces) {
    // Gives levels, faces and pitch, or three times -1 for a file that is refused. The pitch field
    // says 99, yet 8 is expected, the four pixels of two bytes that a row really takes.
    const auto load = [](uint32_t levels, uint32_t caps2, size_t bytes) {
        const auto image = LoadDdsImage(Dds({.width = 4,
                                             .height = 2,
                                             .formatFlags = 0x40,
                                             .bits = 16,
                                             .masks = {0xF800, 0x7E0, 0x1F, 0},
                                             .data = Bytes(bytes),
                                             .flags = 0x2100F,
                                             .pitch = 99,
                                             .levels = levels,
                                             .caps = 0x401008,
                                             .caps2 = caps2}));
        return image ? std::array{image->mipLevels, image->cubeFaces, image->pitch} : std::array{-1, -1, -1};
    };
    EXPECT_THAT(load(3, 0, 22), ElementsAre(3, 0, 8));
    // Halving 4 x 2 down to 1 x 1 gives three levels, so a count of 900 is brought down to that.
    EXPECT_THAT(load(900, 0, 22), ElementsAre(3, 0, 8));
    // One byte short, the smallest level is dropped and the two whole ones are kept.
    EXPECT_THAT(load(3, 0, 21), ElementsAre(2, 0, 8));  // cut short
    // A cube needs the bits of all six faces and complete data for each. One byte less refuses the
    // whole file, where a flat picture would only lose a level. With one face bit cleared, as in
    // 0x7E00, the file is read as a flat picture.
    EXPECT_THAT(load(3, 0xFE00, 6 * 22), ElementsAre(3, 6, 8));
    EXPECT_THAT(load(3, 0xFE00, 6 * 22 - 1), ElementsAre(-1, -1, -1));
    EXPECT_THAT(load(3, 0x7E00, 22), ElementsAre(3, 0, 8));

    // The DX10 code puts a second header of 20 bytes before the data, here the format number and
    // 16 zeros. The other 16 zeros are the single block of a 4 x 4 picture.
    const auto bc7 = LoadDdsImage(Dds({.width = 4,
                                       .height = 4,
                                       .formatFlags = 4,
                                       .fourCC = FourCC("DX10"),
                                       .data = FileMaker().U32({98}).Zeros(32)}));
    ASSERT_TRUE(bc7);
    EXPECT_EQ(bc7->format.block, BlockFormat::Bc7);
}

Bytes Qbim(uint32_t width, uint32_t pitch, const Bytes& format, const Bytes& pixels, uint32_t size,
           uint32_t levels = 0) {
    // The pixels lie behind the format, so their offset is the mark of 4 bytes, eight numbers of 4
    // bytes and the length of the format.
    const auto start = static_cast<uint32_t>(36 + format.size());
    return FileMaker().Text("QBIM").U32({width, 1, pitch, levels, 0, start, size, 0}).U8(format).U8(pixels);
}

// In the BGRA files the number after the mark gives the bits of each channel. Samples of 16 bits
// have their low byte first and are cut to the high one, so the bytes 0, 3 become 3.
TEST(RawReaders, ReadTheLibrarysOwnFormats) {
    const Bytes packed = FileMaker().U8({0, 0, 0, 0, 3, 24}).Zeros(10).U32({0xFF0000, 0xFF00, 0xFF, 0, 0});
    // The palette keeps its fourth bytes in this format, so index 1 reads as 0x63060504.
    const Bytes indices =
        FileMaker().U8({0, 0, 0, 0, 1, 8}).Zeros(10).U32({0xFF0000, 0xFF00, 0xFF, 0, 0, 1}).U8(eightBits);
    ExpectPictures({
        {"8 bits",
         FileMaker().Text("BGRA").U32({0x08080808, 2, 1}).U8({3, 2, 1, 9, 6, 5, 4, 8}),
         argb32,
         {0x09010203, 0x08040506}},
        {"16 bits",
         FileMaker().Text("BGRA").U32({0x10101010, 1, 1}).U8({0, 3, 0, 2, 0, 1, 0, 9}),
         argb32,
         {0x09010203}},
        {"an image as it stands", Qbim(1, 4, packed, {3, 2, 1, 0}, 4), rgb24, {0x010203}},
        {"one with a palette", Qbim(1, 1, indices, {1}, 1), palette8, {0x63060504}},
    });
}

TEST(TiffReader, ReadsStrips) {
    const Bytes pixels = {1, 2, 3, 4, 5, 6, 7, 8, 9};
    // Three rows give three strips, two or one; with two rows per strip the last strip is a short
    // one.
    for (const uint32_t rowsPerStrip : {1, 2, 3}) {
        ExpectPictures({{"RGB", Tiff(1, 3, rowsPerStrip, pixels), argb32, {0xFF010203, 0xFF040506, 0xFF070809}}});
    }
}

// The last number of the short cases says how alpha relates to the colours. With 2 they are taken
// as they are. With 1 they were already multiplied by alpha, so the reader divides again and cuts
// the fraction: 100 * 255 / 128 gives 199, or 0xC7.
TEST(TiffReader, KnowsAlphaAndOrientation) {
    const Bytes six = {0, 1, 2, 3, 4, 5};
    // Both orientations reverse the six grey values. With a single column only the rows change
    // places; at 2 x 3 each row is turned as well. There the strips hold two rows and one, so a
    // position must be reckoned within the whole picture, not within its strip.
    const std::vector<uint32_t> turned = {0xFF050505, 0xFF040404, 0xFF030303, 0xFF020202, 0xFF010101, 0xFF000000};
    ExpectPictures({
        {"alpha beside the colours", CodedTiff({1, 1, {200, 100, 50, 128}, 4, 2}), argb32, {0x80C86432}},
        {"alpha within the colours", CodedTiff({1, 1, {100, 50, 25, 128}, 4, 1}), argb32, {0x80C76331}},
        {"alpha beside grey", CodedTiff({1, 1, {100, 128}, 2, 2}), argb32, {0x80646464}},
        {"from the bottom up", CodedTiff({.width = 1, .height = 6, .rows = six, .orientation = 4}), argb32, turned},
        {"from the bottom right",
         CodedTiff({.width = 2, .height = 3, .rows = six, .orientation = 3, .rowsPerStrip = 2}), argb32, turned},
    });
}

// Nine million equal bytes in one strip suit LZW best, because each new code can stand for one
// byte more than the last. The file is tiny beside its picture, and that alone must not get it
// refused.
TEST(TiffReader, TakesTheTightestLzw) {
    constexpr uint32_t side = 3000;
    EXPECT_TRUE(LoadTiffImage(CodedTiff(
        {.width = side, .height = side, .rows = Bytes(side * side), .compression = 5, .rowsPerStrip = side})));
}

// Premultiplying needs alpha to act on. A picture that has it ignores the transparent colour, even
// though 0xC86432 is exactly its pixel. One without alpha stays at 24 bits unless a transparent
// colour is given; then it gets 32 bits, the matching pixel becomes 0 and the other opaque. Blocks
// are expanded on request, and for premultiplying even without one.
TEST(ImageLoadOptions, ExpandAndPremultiply) {
    const Bytes withAlpha = Bmp({.width = 1, .height = 1, .bits = 32, .pixels = {50, 100, 200, 128}});
    const Bytes opaque = Bmp({.width = 2, .height = 1, .bits = 24, .pixels = {3, 2, 1, 6, 5, 4}});
    // Each pixel has the alpha nibble 8, which becomes 0x88, and the white of the first colour,
    // 0xFFFF. Premultiplied white equals its alpha, hence 0x88888888.
    const Bytes blocks = Dds({.width = 1,
                              .height = 1,
                              .formatFlags = 4,
                              .fourCC = FourCC("DXT3"),
                              .data = FileMaker().U32({0x88888888, 0x88888888, 0xFFFF, 0})});
    const struct {
        const char* what;
        const Bytes& file;
        ImageLoadOptions options;
        int colorBits;
        std::vector<uint32_t> pixels;
    } cases[] = {
        {"alpha", withAlpha, {.premultiply = true, .transparentColor = 0xC86432}, 32, {MakeColorU8(100, 50, 25, 128)}},
        {"no alpha", opaque, {.premultiply = true}, 24, {0x010203, 0x040506}},
        {"a transparent colour",
         opaque,
         {.mirror = true, .premultiply = true, .transparentColor = 0x010203},
         32,
         {0xFF040506, 0}},
        {"blocks", blocks, {.expandBlocks = true}, 32, {0x88FFFFFF}},
        {"blocks with alpha", blocks, {.premultiply = true}, 32, {0x88888888}},
    };
    // One image serves all the cases, so each load has to replace what the one before it left.
    BaseImage image;
    for (const auto& c : cases) {
        ASSERT_EQ(LoadImageWithOptions(ImageSource(c.file), image, c.options), 0) << c.what;
        EXPECT_EQ(image.format.colorBits, c.colorBits) << c.what;
        EXPECT_EQ(Pixels(image), c.pixels) << c.what;
    }
    // Nine bytes are less than the file header of a BMP. The failed load must also clear the
    // pixels of the last case.
    EXPECT_EQ(LoadImageWithOptions(ImageSource(std::span(opaque).first(9)), image, {}), -1);
    EXPECT_FALSE(image.pixels);
}

class LoadImage : public TemporaryFolder {};

// The result is 0 when picture and alpha are both loaded, 1 when it is the picture alone, and -1
// when there is no picture.
TEST_F(LoadImage, MirrorsAndFindsTheAlphaFile) {
    const Bytes picture = Bmp({.width = 2, .height = 1, .bits = 24, .pixels = {3, 2, 1, 6, 5, 4}});
    Write("face.bmp", picture);
    BaseImage image, alpha;
    EXPECT_EQ(LoadImageWithAlphaFile(u"face.bmp", nullptr, image, &alpha, true), 1);
    EXPECT_THAT(Pixels(image), ElementsAre(0x040506, 0x010203));
    Write("face_a.bmp", picture);
    EXPECT_EQ(LoadImageWithAlphaFile(u"face.bmp", nullptr, image, &alpha), 0);
    EXPECT_THAT(Pixels(alpha), ElementsAre(0x010203, 0x040506));
    // Without a place to put the alpha the result is 1, although the alpha file exists by now.
    EXPECT_EQ(LoadImageWithAlphaFile(u"face.bmp", nullptr, image, nullptr), 1);
    EXPECT_EQ(LoadImageWithAlphaFile(u"no face.bmp", nullptr, image, &alpha), -1);

    // The _a goes before the dot or, if there is none, at the end. A dot in the name of a folder
    // counts too.
    EXPECT_EQ(MakeAlphaFileName(u"img/char.png"), u"img/char_a.png");
    EXPECT_EQ(MakeAlphaFileName(u"char"), u"char_a");
    EXPECT_EQ(MakeAlphaFileName(u"dir.old/char"), u"dir_a.old/char");
}

}  // namespace
