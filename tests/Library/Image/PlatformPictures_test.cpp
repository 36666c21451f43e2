/*
 * Loads small GIF, BMP, DDS, WebP and tiled TIFF files through the library's usual entry point and
 * compares the pixels that come out. The fixture builds the files and keeps the image module
 * running for the length of a test; Decode joins loading and flattening. Further tests feed in cut
 * and altered files, and look at the process's memory map to see when the decoding libraries are
 * brought in.
 */
#include <gmock/gmock.h>
#include <tiffio.h>

#include "PictureFiles.h"
#include "TemporaryFolder.h"

// The kinds of pictures that only the system's decoder knows.
namespace {

using namespace pictures;
using Colors = std::vector<uint32_t>;

class PlatformPictures : public TemporaryFolder {
protected:
    PlatformPictures() { qz::InitializeBaseImageModule(); }
    ~PlatformPictures() override { qz::TerminateBaseImageModule(); }

    // A failed load gives an empty list, so comparing with Colors{} asks whether the file was
    // refused.
    static Colors Decode(const Bytes& file) {
        qz::BaseImage image;
        return qz::LoadImageToBaseImage(qz::ImageSource(file), image) == 0 ? Pixels(image) : Colors{};
    }

    // Red, green and a transparent pixel; a second frame follows.
    static Bytes Gif(uint16_t width = 3) {
        const Bytes frame =
            FileMaker().U8({0x21, 0xF9, 4, 1, 0, 0, 3, 0}).Text(",").U16({0, 0, 3, 1}).U8({0, 2, 2, 0x44, 0x56, 0});
        return FileMaker()
            .Text("GIF89a")
            .U16({width, width == 3 ? uint16_t{1} : width})
            .U8({0x81, 0, 0})
            .U8({255, 0, 0, 0, 255, 0, 0, 0, 255, 9, 9, 9})
            .U8(frame)
            .U8(frame)
            .Text(";");
    }

    static Bytes OldBmp(uint16_t bits, const Bytes& palette, const Bytes& row) {
        // The file header takes 14 bytes and this older info header 12, hence 26. A palette of two
        // colours, three bytes each, moves the row to 32.
        const auto start = static_cast<uint32_t>(26 + palette.size()), size = static_cast<uint32_t>(start + row.size());
        return FileMaker().Text("BM").U32({size, 0, start, 12}).U16({2, 1, 1, bits}).U8(palette).U8(row);
    }

    static Bytes NewDds() {
        // Dds writes only the classic header, so the five values of the DX10 extension lead the
        // data. The block after them holds two 16-bit colours, red and blue, and its zero indices
        // pick the first for all 16 pixels.
        constexpr uint32_t hasFourCC = 4, bc1 = 71, flat = 3;
        return Dds({.width = 4,
                    .height = 4,
                    .formatFlags = hasFourCC,
                    .fourCC = FourCC("DX10"),
                    .data = FileMaker().U32({bc1, flat, 0, 1, 0}).U16({0xF800, 0x001F}).U32({0})});
    }

    // Red, green and a transparent pixel.
    static Bytes WebP() {
        const Bytes pixels = {0x2F, 2,    0,    0,    0x10, 0x17, 0x20, 0x10, 0x48, 0xDA, 0x1F, 0x7A,
                              0x8D, 0xF9, 0x8F, 0xF9, 0x0F, 0x6C, 0xA1, 6,    0x11, 0xFD, 0x0F, 0};
        // The outer length 36 counts "WEBP", "VP8L", the inner length and the 24 bytes of pixels.
        // The inner length is 23, because the last byte only pads the chunk to an even size.
        return FileMaker().Text("RIFF").U32({36}).Text("WEBPVP8L").U32({23}).U8(pixels);
    }

    // Of 17 x 1 pixels in two tiles: the last is half transparent.
    static Bytes TiledTiff(uint16_t alphaKind) {
        TIFF* tiff = TIFFOpen("tiles.tif", "w");
        for (const auto& [tag, value] : {std::pair{TIFFTAG_IMAGEWIDTH, 17},
                                         {TIFFTAG_IMAGELENGTH, 1},
                                         {TIFFTAG_TILEWIDTH, 16},
                                         {TIFFTAG_TILELENGTH, 16},
                                         {TIFFTAG_BITSPERSAMPLE, 8},
                                         {TIFFTAG_SAMPLESPERPIXEL, 4},
                                         {TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB},
                                         {TIFFTAG_COMPRESSION, COMPRESSION_LZW}}) {
            TIFFSetField(tiff, tag, value);
        }
        // This tag takes a count and a pointer, so it cannot go through the loop above.
        TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &alphaKind);
        // Each tile is full size, 16 x 16 = 256 pixels, though only one column of the second lies
        // in the picture. The bytes go red first in memory: 0xFF030201 reads back as 0xFF010203,
        // and 0x80000040 is red 0x40 with alpha 0x80.
        for (const uint32_t x : {0, 16})
            TIFFWriteTile(tiff, Colors(256, x == 0 ? 0xFF030201 : 0x80000040).data(), x, 0, 0, 0);
        TIFFClose(tiff);
        const std::string file = Read("tiles.tif");
        return {file.begin(), file.end()};
    }
};

TEST_F(PlatformPictures, LoadWithTheirPixels) {
    using testing::ElementsAre;
    // The colour of the transparent pixel is left open; only its alpha has to be 0.
    EXPECT_THAT(Decode(Gif()), ElementsAre(0xFFFF0000, 0xFF00FF00, testing::Lt(0x01000000u)));
    EXPECT_THAT(Decode(OldBmp(24, {}, {1, 2, 3, 4, 5, 6, 0, 0})), ElementsAre(0x030201, 0x060504));
    // The highest bit is the left pixel, so 0x80 picks entry 1 and then entry 0. Palette entries
    // are stored blue first.
    EXPECT_THAT(Decode(OldBmp(1, {1, 2, 3, 4, 5, 6}, {0x80, 0, 0, 0})), ElementsAre(0xFF060504, 0xFF030201));
    EXPECT_EQ(Decode(NewDds()), Colors(16, 0xFFFF0000));
    EXPECT_THAT(Decode(WebP()), ElementsAre(0xFFFF0000, 0xFF00FF00, 0));
    // Colours already multiplied by alpha are divided again: 0x40 * 255 / 0x80 is 127, or 0x7F.
    // Otherwise 0x40 stays.
    for (const auto& [alphaKind, last] :
         {std::pair{EXTRASAMPLE_UNASSALPHA, 0x80400000}, {EXTRASAMPLE_ASSOCALPHA, 0x807F0000}}) {
        Colors expected(16, 0xFF010203);
        expected.push_back(last);
        EXPECT_EQ(Decode(TiledTiff(alphaKind)), expected);
    }
}

TEST_F(PlatformPictures, AreRefusedWhenDamaged) {
    EXPECT_EQ(Decode(Gif(4'100)), Colors{});
    for (const Bytes& whole : {Gif(), OldBmp(24, {}, Bytes(8)), NewDds(), WebP(), TiledTiff(EXTRASAMPLE_UNASSALPHA)}) {
        EXPECT_EQ(Decode({whole.begin(), whole.begin() + whole.size() / 3}), Colors{});
        for (size_t place = 0; place < whole.size(); ++place) {
            Bytes changed = whole;
            // Alters one byte at a time. The result is not compared, as a changed colour still
            // makes a valid picture; loading just has to come back.
            changed[place] ^= 0x81;
            qz::BaseImage image;
            qz::LoadImageToBaseImage(qz::ImageSource(changed), image);
        }
    }
}

TEST_F(PlatformPictures, OtherKindsDoNotLoadTheDecodingLibraries) {
    // Linux lists the mapped files of the process here, so a loaded library shows up by its path.
    const auto areLoaded = [] { return Read("/proc/self/maps").find("libavcodec") != std::string::npos; };
    Bytes png = Png({1, 1, 0, 8, {7}});
    EXPECT_NE(Decode(png), Colors{});
    // Signature and header chunk take 33 bytes, so the cut file can still be told to be a PNG. It
    // has to fail without the other decoder being tried.
    png.resize(40);
    EXPECT_EQ(Decode(png), Colors{});
    // Has to come before the GIF is decoded, and needs a process in which nothing has mapped the
    // library yet.
    EXPECT_FALSE(areLoaded());
    Decode(Gif());
    EXPECT_TRUE(areLoaded());
}

}  // namespace
