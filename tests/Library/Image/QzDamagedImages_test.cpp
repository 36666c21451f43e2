/*
 * Feeds damaged, shortened and overclaiming pictures to the image readers and checks that they are
 * refused at little cost, or at least handled without a stray memory access. The helpers build
 * files byte by byte, or take a finished one and cut or patch it at a known place. One test runs a
 * table of files through their readers and watches the peak memory of the process, one offers a
 * JPEG with thousands of passes, and one flips bits in small files and cuts them short.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <zlib.h>

#include <algorithm>

#include "PictureFiles.h"
#include "QzImageReaders.h"

namespace {

using namespace qz;
using namespace pictures;

// The largest size that is still positive as a signed 32-bit number, so a check for negative
// values alone does not stop it.
constexpr uint32_t most = 0x7FFFFFFF;
const std::vector<uint32_t> rgbMasks = {0xFF0000, 0xFF00, 0xFF, 0};

// A claimedSize of 0 means the true size of the body, so this cannot make a chunk that falsely
// claims to be empty. The size is byte-swapped because PNG stores it with the high byte first.
Bytes Chunk(std::string_view type, const Bytes& body, uint32_t claimedSize = 0) {
    const auto size = claimedSize ? claimedSize : static_cast<uint32_t>(body.size());
    return FileMaker().U32({__builtin_bswap32(size)}).Text(type).U8(body).U32({0});  // nobody reads the checksum
}

// One pixel of RGB with whatever a test says of it.
struct RawPng {
    // The sides fill only the lowest byte of the four that the header has for each, so 255 is the
    // limit.
    uint8_t width = 1, height = 1, colorType = 2, depth = 8;
    // Each row starts with its filter byte: here filter 0, then the three channels of the one
    // pixel.
    Bytes rows = {0, 1, 2, 3};  // with their filters
    // The first goes between the header and the pixel data, the second behind the data. Replacing
    // the second also takes away the end chunk, which a test must then add itself if it wants one.
    Bytes before{}, after = Chunk("IEND", {});
};
// The compressed rows are split after 5 bytes into two IDAT chunks with an empty text between
// them, so the decoder has to join them again. Even an empty zlib stream is longer than 5 bytes,
// so the split stays inside the data.
Bytes Png(const RawPng& png) {
    Bytes compressed(compressBound(png.rows.size()));
    // Goes in as the room in the buffer and comes back as the bytes used, to which the buffer is
    // then trimmed.
    uLongf size = compressed.size();
    compress(compressed.data(), &size, png.rows.data(), png.rows.size());
    compressed.resize(size);
    return FileMaker()
        .U8({0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'})
        .U8(Chunk("IHDR", {0, 0, 0, png.width, 0, 0, 0, png.height, png.depth, png.colorType, 0, 0, 0}))
        .U8(png.before)
        .U8(Chunk("IDAT", {compressed.begin(), compressed.begin() + 5}))
        .U8(Chunk("tEXt", {}))
        .U8(Chunk("IDAT", {compressed.begin() + 5, compressed.end()}))
        .U8(png.after);
}

// The sizes are width, height, bytes per row, mip levels and faces, in this order. There must be
// five of them: 4 + 20 + 12 + 6 + 10 + 20 bytes then make the 72 that the header states, and the
// pixels begin right there.
Bytes Qbim(std::vector<uint32_t> sizes, uint8_t bits, size_t pixelBytes) {
    return FileMaker()
        .Text("QBIM")
        .U32(sizes)
        .U32({72, static_cast<uint32_t>(pixelBytes), 0})
        .U8({0, 0, 0, 0, 3, bits})
        .Zeros(10)
        .U32({0xFF0000, 0xFF00, 0xFF, 0, 0})
        .Zeros(pixelBytes);
}

// Takes the file by value, so the caller's stays whole. It must have at least that many bytes, or
// the subtraction wraps around to a huge size.
Bytes Cut(Bytes file, size_t bytes) {
    file.resize(file.size() - bytes);
    return file;
}

// A JPEG up to its scan of that number, from 0.
Bytes BeforeScan(const Bytes& file, int number) {
    const uint8_t marker[] = {0xFF, 0xDA};
    auto scan = file.begin();
    // Each round starts one byte behind the last hit, or it would find the same marker again.
    // Number 4 makes five rounds and so keeps four complete scans; the file must have at least
    // number + 1 of them.
    do scan = std::search(scan + 1, file.end(), marker, marker + 2);
    while (number-- > 0);
    return {file.begin(), scan};
}

// A JPEG that claims 65,280 x 65,280 pixels.
Bytes HugeJpeg() {
    Bytes file = Jpeg(9, 9, 1, Bytes(9 * 9));
    const uint8_t frameMarker[] = {0xFF, 0xC0};
    const auto frame = std::search(file.begin(), file.end(), frameMarker, frameMarker + 2);
    // Behind the two marker bytes come two of length and one of depth, so the height is at 5 and 6
    // and the width at 7 and 8, high byte first: 0xFF00 is 65,280.
    frame[5] = frame[7] = 0xFF;
    frame[6] = frame[8] = 0;
    return file;
}

// A TIFF of 13 x 9 pixels that claims to be far wider.
Bytes WideTiff() {
    Bytes file = Tiff(13, 9, 4, Bytes(13 * 9 * 3));
    // The offset of the directory is read from its two low bytes, which is enough for a file below
    // 64 KB. The directory starts with a count of 2 bytes, and the value of an entry follows 8
    // bytes of tag, type and length, so this is the value of the first entry, which has to be the
    // width.
    const size_t directory = file[4] | file[5] << 8, width = directory + 10;
    // The third byte counts 65,536 each, so 13 becomes 0xFF000D, or 16,711,693.
    file[width + 2] = 0xFF;
    return file;
}

// A sound header, and the beginning of a chunk that claims 2 GB.
Bytes PngWithEndlessChunk(std::string_view type) {
    // The signature has 8 bytes, and the header chunk 4 of size, 4 of type, 13 of content and 4 of
    // checksum.
    constexpr size_t headerEnd = 33;
    const Bytes sound = Png(PngParts{1, 1, 2, 8, {1, 2, 3}});
    // The cut takes off the checksum, so the file ends right behind the size and the type, and
    // nothing of the claimed content ever comes.
    return FileMaker().U8({sound.begin(), sound.begin() + headerEnd}).U8(Cut(Chunk(type, {}, most), 4));
}

// The 380 zero bytes are passed as rows that are already coded, so the compression is a mere
// claim. At a side of 5000 each of these bytes would have to stand for more than 65,000 pixels.
Bytes TiffWithoutPixels(uint32_t side, uint16_t compression) {
    return CodedTiff(
        {.width = side, .height = side, .rows = Bytes(380), .compression = compression, .rowsAreCoded = true});
}

// Linux counts the peak in kilobytes. It never falls again, so a difference of two calls shows
// just what went beyond the highest point so far.
long PeakMegabytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024;
}

TEST(DamagedImages, AreRefused) {
    // The PNG and QBIM cases below are variations of these two files. If the plain ones did not
    // load, their refusal would prove nothing.
    ASSERT_TRUE(DecodePngFromMemory(Png({})));
    ASSERT_TRUE(LoadQbimImage(Qbim({2, 1, 6, 0, 0}, 24, 6)));
    // Many cases miss their size by the smallest step. A BMP row of one 24-bit pixel is padded to
    // 4 bytes, so three rows need 12 and get 8; two QBIM rows of 6 bytes get 11; a PNG palette of
    // 771 bytes has 257 colours of 3 bytes.
    const struct {
        const char* what;
        ImageReader read;
        Bytes file;
    } cases[] = {
        {"BMP without pixels", LoadBmpImage, Bmp({.width = 1, .height = 1, .bits = 24})},
        {"BMP with a row too few", LoadBmpImage, Bmp({.width = 1, .height = 3, .bits = 24, .pixels = Bytes(8)})},
        {"BMP of the least height", LoadBmpImage,
         Bmp({.width = 1, .height = INT32_MIN, .bits = 24, .pixels = Bytes(8)})},
        {"BMP without width", LoadBmpImage, Bmp({.width = 0, .height = 1, .bits = 24, .pixels = Bytes(8)})},
        {"BMP beyond all memory", LoadBmpImage,
         Bmp({.width = 1 << 30, .height = 1 << 30, .bits = 8, .compression = 1, .pixels = Bytes(8)})},
        {"BMP far larger than its runs", LoadBmpImage,
         Bmp({.width = 30000, .height = 30000, .bits = 8, .compression = 1, .pixels = Bytes(8)})},
        {"BMP of 3 bits", LoadBmpImage, Bmp({.width = 1, .height = 1, .bits = 3, .pixels = Bytes(8)})},
        {"TGA with a pixel too few", LoadTgaImage,
         Tga({.type = 2, .width = 2, .height = 1, .bits = 24, .pixels = Bytes(5)})},
        {"TGA that ends in a packet", LoadTgaImage,
         Tga({.type = 10, .width = 4, .height = 1, .bits = 24, .pixels = {3, 1, 2, 3}})},
        {"TGA far larger than its runs", LoadTgaImage,
         Tga({.type = 10, .width = 9000, .height = 9000, .bits = 32, .pixels = {0xFF, 1, 2, 3, 4}})},
        {"TGA of grey", LoadTgaImage, Tga({.type = 3, .width = 1, .height = 1, .bits = 8, .pixels = Bytes(4)})},
        {"TGA with an origin", LoadTgaImage,
         Tga({.type = 2, .width = 1, .height = 1, .bits = 24, .pixels = Bytes(4), .originX = 5})},
        {"DDS with a header of 3 bytes", LoadDdsImage,
         Dds({.width = 1,
              .height = 1,
              .formatFlags = 0x40,
              .bits = 24,
              .masks = rgbMasks,
              .data = Bytes(9),
              .headerSize = 3})},
        {"DDS with rows beyond its data", LoadDdsImage,
         Dds({.width = 1,
              .height = 2,
              .formatFlags = 0x40,
              .bits = 24,
              .masks = rgbMasks,
              .data = Bytes(9),
              .flags = 8,
              .pitch = most})},
        {"DDS without colours", LoadDdsImage,
         Dds({.width = 1, .height = 1, .formatFlags = 1, .bits = 24, .data = Bytes(9)})},
        {"DDS of 7 bits", LoadDdsImage,
         Dds({.width = 1, .height = 1, .formatFlags = 0x40, .bits = 7, .data = Bytes(9)})},
        {"DDS of endless blocks", LoadDdsImage,
         Dds({.width = most, .height = most, .formatFlags = 4, .fourCC = FourCC("DXT1"), .data = Bytes(9)})},
        {"BGRA with mixed depths", LoadRawBgraImage, FileMaker().Text("BGRA").U32({0x10080808, 1, 1}).Zeros(8)},
        {"BGRA of negative sides", LoadRawBgraImage, FileMaker().Text("BGRA").U32({0x08080808, ~0u, ~0u}).Zeros(8)},
        {"BGRA with a byte too few", LoadRawBgraImage, FileMaker().Text("BGRA").U32({0x08080808, 2, 1}).Zeros(7)},
        {"QBIM with a byte too few", LoadQbimImage, Cut(Qbim({2, 1, 6, 0, 0}, 24, 6), 1)},
        {"QBIM with rows shorter than its width", LoadQbimImage, Qbim({2, 1, 5, 0, 0}, 24, 6)},
        {"QBIM with rows beyond its data", LoadQbimImage, Qbim({2, 2, 6, 0, 0}, 24, 11)},
        {"QBIM with endless levels", LoadQbimImage, Qbim({2, 1, 6, most, 0}, 24, 6)},
        {"QBIM with faces beyond its data", LoadQbimImage, Qbim({2, 1, 6, 0, 6}, 24, 6)},
        {"QBIM with a palette of 4 bits", LoadQbimImage, Qbim({2, 1, 6, 0, 0}, 4, 600)},
        {"PNG with a second header", DecodePngFromMemory, Png({.before = Chunk("IHDR", Bytes(13))})},
        {"PNG without an end", DecodePngFromMemory, Png({.after = {}})},
        {"PNG with a chunk past its end", DecodePngFromMemory, Png({.after = Chunk("IEND", {}, ~0u)})},
        {"PNG with an unknown filter", DecodePngFromMemory, Png({.rows = {5, 1, 2, 3}})},
        {"PNG with a row too few", DecodePngFromMemory, Png({.height = 2})},
        {"PNG with a row too many", DecodePngFromMemory, Png({.rows = Bytes(8)})},
        {"PNG with a palette of 257 colours", DecodePngFromMemory,
         Png({.colorType = 3, .rows = {0, 1}, .before = Chunk("PLTE", Bytes(771))})},
        {"PNG with a 16-bit palette", DecodePngFromMemory,
         Png({.colorType = 3, .depth = 16, .rows = Bytes(3), .before = Chunk("PLTE", Bytes(3))})},
        {"PNG without its palette", DecodePngFromMemory, Png({.colorType = 3, .rows = {0, 1}})},
        {"PNG with half a key", DecodePngFromMemory, Png({.before = Chunk("tRNS", Bytes(5))})},
        {"PNG cut short, for libpng", LoadPngImage, Cut(Png(PngParts{1, 1, 2, 8, {1, 2, 3}}), 20)},
        {"PNG with an endless text", LoadPngImage, PngWithEndlessChunk("tEXt")},
        {"PNG with an endless second palette", LoadPngImage, PngWithEndlessChunk("sPLT")},
        {"JPEG without a picture", LoadJpegImage, {0xFF, 0xD8, 0xFF, 0xD9}},
        {"JPEG far larger than its data", LoadJpegImage, HugeJpeg()},
        {"JPEG of seven channels", LoadJpegImage, BeforeScan(Jpeg(9, 9, 7, Bytes(9 * 9 * 7)), 4)},
        {"TIFF far larger than its data", LoadTiffImage, WideTiff()},
        {"TIFF that is cut short", LoadTiffImage, Cut(Tiff(1, 3, 3, Bytes(9)), 8)},
        {"TIFF with a strip beyond its end", LoadTiffImage, Tiff(30, 30, 30, Bytes(9))},
        {"TIFF whose LZW is none", LoadTiffImage, TiffWithoutPixels(100, 5)},
        {"TIFF whose runs end early", LoadTiffImage, TiffWithoutPixels(100, 32773)},
        {"TIFF as large as only fax coding can be", LoadTiffImage, TiffWithoutPixels(5000, 5)},
    };
    for (const auto& c : cases) {
        // Taken anew for each case, so that memory used by earlier ones is not blamed on this one.
        const long before = PeakMegabytes();
        EXPECT_FALSE(c.read(c.file)) << c.what;
        // Peak memory counts pages once they are touched. Filling the 9000 x 9000 TGA at 4 bytes a
        // pixel would take 324 MB, far beyond this limit.
        EXPECT_LT(PeakMegabytes() - before, 20) << c.what;
    }
}

// The last pass over the picture again and again, at a few bytes each.
TEST(DamagedImages, EndInTime) {
    // One even colour keeps the coded passes tiny, while each still covers 4 million pixels.
    const Bytes whole = Jpeg(2000, 2000, 1, Bytes(2000 * 2000), true);
    const uint8_t scanMarker[] = {0xFF, 0xDA};
    // Searches for the last marker, since a picture in several passes has one before each of them.
    const auto lastPass = std::find_end(whole.begin(), whole.end(), scanMarker, scanMarker + 2);
    Bytes file(whole.begin(), lastPass);
    // Leaves out the two bytes of the end marker, so that a reader does not stop after the first
    // copy. The 5000 copies together ask for 20 billion pixels to be visited.
    for (int i = 0; i < 5000; ++i) file.insert(file.end(), lastPass, whole.end() - 2);
    EXPECT_FALSE(LoadJpegImage(file));
}

// Any file with any byte changed, or cut anywhere: the sanitizers watch over what becomes of it.
TEST(DamagedImages, NeverReachOutsideTheirMemory) {
    // 36 bytes fit three rows of three pixels at 32 bits, and also at 24 bits once each row of 9
    // bytes is padded to 12. In the TGA with a map of two colours, 77 is an index far outside the
    // map.
    const Bytes pixels(3 * 3 * 4, 77);
    // The files are tiny because each of their bytes costs three loads. Their sizes still reach
    // the edge cases: 5 x 5 pixels need four DXT blocks with unused parts, and the TGA runs of 4
    // and 5 pixels cross the ends of rows.
    const Bytes files[] = {
        Bmp({.width = 3, .height = 3, .bits = 24, .pixels = pixels}),
        Bmp({.width = 3,
             .height = 3,
             .bits = 4,
             .compression = 2,
             .tables = Bytes(64),
             .pixels = {3, 1, 0, 0, 0, 3, 1, 2, 0, 2, 1, 1}}),
        Tga({.type = 10,
             .width = 3,
             .height = 3,
             .bits = 24,
             .descriptor = 0,
             .pixels = {0x83, 1, 2, 3, 0x84, 1, 2, 3}}),
        Tga({.type = 1,
             .width = 3,
             .height = 3,
             .bits = 8,
             .pixels = pixels,
             .mapBits = 16,
             .mapLength = 2,
             .map = Bytes(4)}),
        Dds({.width = 5, .height = 5, .formatFlags = 4, .fourCC = FourCC("DXT5"), .data = Bytes(64)}),
        Dds({.width = 3, .height = 3, .formatFlags = 0x40, .bits = 32, .masks = rgbMasks, .data = pixels}),
        Qbim({3, 3, 9, 0, 0}, 24, 27),
        Tiff(3, 3, 2, Bytes(27, 77)),
        Png({.width = 3, .rows = {4, 1, 2, 3, 4, 5, 6, 7, 8, 9}}),
        Png(PngParts{3, 3, 3, 2, Bytes(3, 0x1B), {1, 2}, 0xF8, true}),
        Jpeg(3, 3, 3, Bytes(27, 77)),
    };
    for (const Bytes& file : files) {
        for (size_t i = 0; i < file.size(); ++i) {
            // The lowest bit moves a number by one, the highest makes it large or negative.
            for (const int change : {1, 0x80}) {
                Bytes damaged = file;
                damaged[i] = static_cast<uint8_t>(damaged[i] ^ change);
                BaseImage image;
                const bool loaded = LoadImageToBaseImage(ImageSource(damaged), image) == 0;
                // A buffer too small for the claimed size may show only when the pixels are used.
                // The limit keeps a changed size field from making this step slow.
                if (loaded && image.width < 100 && image.height < 100) Pixels(image);
            }
            BaseImage image;
            // Starts with an empty file and ends one byte short of the whole. The result is
            // ignored, as some cuts may leave a picture that can still be read.
            LoadImageToBaseImage(ImageSource(std::span(file).first(i)), image);
        }
    }
}

}  // namespace
