/*
 * Decodes a BMP held in memory into a new image, or gives nothing when the bytes don't fit
 * together. LoadBmpImage reads the header once, and its compression and bit count then choose
 * between run-length codes, packed palette indices and whole-byte colours. The header only views
 * the file through spans, so the file's bytes must outlive the decoding; the resulting image holds
 * its own copy. Uncompressed rows go through FindRows, which hides whether the file stores them
 * upwards or downwards.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "QzByteReader.h"
#include "QzImageReaders.h"
#include "QzPixelRows.h"

// Reads BMP files.
namespace qz {

namespace {

// The order gives the file's own numbers 0 to 3, so the raw field can be compared directly. The
// field itself stays a uint32_t because a file may hold other values.
enum Compression : uint32_t { None, Rle8, Rle4, BitFields };

// The masks stay 0 unless the compression is BitFields. Both spans run to the end of the file, so
// whoever reads them has to check how much they need.
struct Header {
    int width, height;
    bool bottomUp;
    int bitCount;
    uint32_t compression;
    uint32_t red = 0, green = 0, blue = 0;  // masks
    std::span<const uint8_t> palette;
    std::span<const uint8_t> pixels;
};

std::optional<Header> ReadHeader(std::span<const uint8_t> file) {
    constexpr size_t infoStart = 14, usualInfoSize = 40;
    constexpr size_t leastInfoSize = 16;  // of the short form of OS/2, which may end after the bit count
    ByteReader in(file);
    if (in.U8() != 'B' || in.U8() != 'M') return std::nullopt;
    in.Skip(8);  // the size of the file, and a reserved word
    const uint32_t pixelStart = in.U32();
    // A claimed size below 16 counts as 40, which puts the palette at 14 + 40 = 54.
    const size_t claimedSize = in.U32(), infoSize = claimedSize < leastInfoSize ? usualInfoSize : claimedSize;
    const size_t paletteStart = infoStart + infoSize;
    Header header{};
    header.width = in.I32();
    const int64_t height = in.I32();
    header.bottomUp = height > 0;
    in.Skip(2);  // the planes
    header.bitCount = in.U16();
    // The short form has 4 + 4 + 4 + 2 + 2 = 16 bytes, so only from 20 bytes on is there a
    // compression field to read.
    header.compression = infoSize >= leastInfoSize + sizeof(uint32_t) ? in.U32() : None;
    if (header.compression == BitFields) {
        // After the compression field the reader stands at byte 34. Skipping 40 - 16 - 4 = 20
        // bytes leads to the masks at byte 54, however long the header claims to be.
        in.Skip(usualInfoSize - leastInfoSize - sizeof(uint32_t));
        header.red = in.U32();
        header.green = in.U32();
        header.blue = in.U32();
    }
    // One check covers all the reads above. INT32_MIN is refused because its absolute value
    // doesn't fit the int that holds the height.
    if (!in.Good() || height == INT32_MIN || pixelStart >= file.size()) return std::nullopt;
    header.height = static_cast<int>(std::abs(height));
    if (paletteStart < file.size()) header.palette = file.subspan(paletteStart);
    header.pixels = file.subspan(pixelStart);
    return header;
}

// The picture's rows as the file stores them. The last one may lack its padding.
struct StoredRows {
    const uint8_t* top;
    ptrdiff_t pitch;
    const uint8_t* operator[](int y) const { return top + y * pitch; }
};

// Works in 64 bits, since width times bit count can exceed an int. Three pixels of 24 bits take
// (72 + 7) / 8 = 9 bytes and a pitch of 12; two such rows need at least 24 - 12 + 9 = 21 bytes.
std::optional<StoredRows> FindRows(const Header& header) {
    const int64_t rowBytes = (int64_t{header.width} * header.bitCount + 7) / 8;
    const auto bytes = CheckedImageBytes(rowBytes, header.height, 1, 4);
    if (!bytes || header.pixels.size() < bytes->size - bytes->pitch + rowBytes) return std::nullopt;
    const uint8_t* first = header.pixels.data();
    if (!header.bottomUp) return StoredRows{first, bytes->pitch};
    // The top row is stored last, so a negative pitch walks back from there to the start of the
    // pixels.
    return StoredRows{first + bytes->size - bytes->pitch, -ptrdiff_t{bytes->pitch}};
}

// The file's palette. Some files leave out the entries that they don't use.
ColorFormat PaletteFormat(const Header& header, int entries) {
    // Entries that the file lacks keep what SetupColorFormatPalette gave them.
    ColorFormat format;
    SetupColorFormatPalette(format);
    ByteReader in(header.palette);
    for (int i = 0; i < entries && in.Rest().size() >= 4; ++i) {
        // The braces evaluate their members in order, which matches the file's order of blue,
        // green and red. The fourth byte is skipped and alpha is set to 0.
        format.palette[i] = {.blue = in.U8(), .green = in.U8(), .red = in.U8(), .alpha = 0};
        in.Skip(1);
    }
    return format;
}

// Follows pairs of bytes: a count above 0 repeats the value, while a count of 0 makes the value a
// code for the end of a row, the end of the picture, a move, or a number of literals. Data that
// ends early still gives the image as far as it was decoded.
std::optional<BaseImage> ReadRuns(const Header& header) {
    const bool nibbles = header.compression == Rle4;
    const auto bytes = CheckedImageBytes(header.width, header.height, 1);
    if (!bytes || !MayUnpackTo(header.pixels.size(), bytes->size)) return std::nullopt;
    auto image = NewImage(PaletteFormat(header, nibbles ? 16 : 256), header.width, header.height, 4);
    if (!image) return std::nullopt;
    // Codes can jump over pixels or stop before the last row, and the pixels they leave out keep
    // this cleared value.
    ClearBaseImageRect(*image, 0, 0, image->width, image->height);

    // Runs may leave the picture on the right; the codes end with the last row.
    int64_t x = 0, y = 0;
    // Pixels beyond the right edge are dropped but still counted in x. The row needs no check
    // here, because y changes only in codes that put no pixels, and the loop tests it again before
    // the next code.
    const auto put = [&](int index) {
        if (x < image->width)
            *image->Pixel(x, header.bottomUp ? image->height - 1 - y : y) = static_cast<uint8_t>(index);
        ++x;
    };
    // The high half comes first: a count of 3 with the byte 0x12 puts 1, 2, 1.
    const auto half = [](int byte, int i) { return i % 2 == 0 ? byte >> 4 : byte & 15; };
    ByteReader in(header.pixels);
    while (y < image->height) {
        const int count = in.U8(), value = in.U8();
        if (!in.Good()) break;
        if (count > 0) {
            for (int i = 0; i < count; ++i) put(nibbles ? half(value, i) : value);
        } else if (value == 0) {
            x = 0;
            ++y;
        } else if (value == 1) {
            break;
        } else if (value == 2) {
            x += in.U8();
            y += in.U8();
        } else {
            // Literals fill an even number of bytes. Five nibbles take (5 + 1) / 2 = 3 bytes and
            // one more is skipped; without that skip the next pair would be read one byte off.
            const auto literals = in.Take(nibbles ? (value + 1) / 2 : value);
            if (!in.Good()) break;
            for (int i = 0; i < value; ++i) put(nibbles ? half(literals[i / 2], i) : literals[i]);
            if (literals.size() % 2 != 0) in.Skip(1);
        }
    }
    return image;
}

// Spreads indices of 1, 2, 4 or 8 bits to a byte each. The rows are checked before the image is
// made, so a file that is too short costs no allocation.
std::optional<BaseImage> ReadIndices(const Header& header) {
    const int bits = header.bitCount, entries = 1 << bits;
    const auto rows = FindRows(header);
    auto image = rows ? NewImage(PaletteFormat(header, entries), header.width, header.height, 4) : std::nullopt;
    if (!image) return std::nullopt;
    image->format.highestPaletteIndex = entries - 1;
    for (int y = 0; y < image->height; ++y) UnpackPixelBits(image->Row(y), (*rows)[y], image->width, bits);
    return image;
}

// Chooses a format that matches the stored bytes, so that rows can be copied unchanged. For
// uncompressed 32-bit files this means that the fourth byte lands in the alpha channel.
std::optional<BaseImage> ReadColors(const Header& header) {
    ColorFormat format;
    if (header.compression == BitFields) {
        SetupColorFormatFromMasks(format, header.bitCount, header.red, header.green, header.blue, 0);
    } else if (header.bitCount == 16) {
        SetupColorFormatX1R5G5B5(format);
    } else if (header.bitCount == 24) {
        SetupColorFormatRGB8(format);
    } else {
        SetupColorFormatARGB8(format);
    }
    const auto rows = FindRows(header);
    auto image = rows ? NewImage(format, header.width, header.height, 4) : std::nullopt;
    if (!image) return std::nullopt;
    const size_t rowBytes = static_cast<size_t>(image->width) * format.bytesPerPixel;
    // Copies only the pixels and not the pitch, since the last stored row may end without padding.
    for (int y = 0; y < image->height; ++y) std::memcpy(image->Row(y), (*rows)[y], rowBytes);
    return image;
}

// Layouts listed here stay as they are in memory; LoadBmpImage converts all others to RGB8.
bool HasUsualMasks(const Header& header) {
    constexpr uint32_t usual[][4] = {{32, 0xFF000000, 0xFF0000, 0xFF00},
                                     {32, 0xFF0000, 0xFF00, 0xFF},
                                     {16, 0xF800, 0x7E0, 0x1F},
                                     {16, 0x7C00, 0x3E0, 0x1F}};
    return std::ranges::any_of(usual, [&](const uint32_t(&masks)[4]) {
        return masks[0] == static_cast<uint32_t>(header.bitCount) && masks[1] == header.red &&
               masks[2] == header.green && masks[3] == header.blue;
    });
}

// Takes an optional so that a failed read passes straight through as a failure.
std::optional<BaseImage> InRGB8(const std::optional<BaseImage>& image) {
    BaseImage converted;
    if (!image || CreateBaseImageRGB8(image->width, image->height, converted) != 0) return std::nullopt;
    CopyBaseImageTo(0, 0, *image, converted);
    return converted;
}

}  // namespace

std::optional<BaseImage> LoadBmpImage(std::span<const uint8_t> file) {
    const auto header = ReadHeader(file);
    if (!header) return std::nullopt;
    const int bits = header->bitCount;
    if (header->compression == Rle8 || header->compression == Rle4) return ReadRuns(*header);
    if (header->compression == BitFields && (bits == 16 || bits == 32)) {
        return HasUsualMasks(*header) ? ReadColors(*header) : InRGB8(ReadColors(*header));
    }
    // BitFields with a bit count other than 16 or 32 also ends here.
    if (header->compression != None) return std::nullopt;
    if (bits == 1 || bits == 4 || bits == 8) return ReadIndices(*header);
    if (bits == 2) return InRGB8(ReadIndices(*header));
    if (bits == 16 || bits == 24 || bits == 32) return ReadColors(*header);
    return std::nullopt;
}

}  // namespace qz
