/*
 * Reads TGA pictures of true colours or with a colour map, plain or run-length packed. ReadHeader
 * takes the header and leaves the reader at the map or the pixels, and ReadColorMap then loads the
 * map if there is one. LoadTgaImage makes sure that the data could fill the picture, writes the
 * pixels in the file's order, and turns the image the right way round at the end. The parts of the
 * file must be read in this order, since they simply follow one another.
 */
#include <algorithm>
#include <vector>

#include "QzByteReader.h"
#include "QzImageReaders.h"

// Reads TGA files.
namespace qz {

namespace {

// Bits of the image type, of the descriptor, and of the byte before each packet.
constexpr int mappedType = 1, trueColorType = 2, runLengthBit = 8;
constexpr int rightToLeftBit = 0x10, topDownBit = 0x20;
constexpr int repeatBit = 0x80, longestPacket = 128;

struct Header {
    bool colorMapped, runLengths;
    int mapStart, mapLength;
    int bytesPerPixel;
    int width, height;
    bool rightToLeft, bottomUp;
};

std::optional<Header> ReadHeader(ByteReader& in) {
    constexpr int largestSide = 32768;
    Header header{};
    const int idLength = in.U8();
    const bool hasMap = in.U8() == 1;
    // The run-length bit is split off first, so that types 9 and 10 are handled as 1 and 2.
    const int type = in.U8(), kind = type & ~runLengthBit;
    header.colorMapped = kind == mappedType;
    header.runLengths = type & runLengthBit;
    header.mapStart = in.U16();
    header.mapLength = in.U16();
    const int entryBits = in.U8();
    const int originX = in.U16(), originY = in.U16();
    header.width = in.U16();
    header.height = in.U16();
    // For a mapped picture the depth is that of the map's entries, because these become the
    // pixels; what is stored for a pixel is an index of one byte.
    const int pixelBits = in.U8(), depth = header.colorMapped ? entryBits : pixelBits;
    header.bytesPerPixel = depth / 8;
    const int descriptor = in.U8();
    header.rightToLeft = descriptor & rightToLeftBit;
    header.bottomUp = !(descriptor & topDownBit);
    in.Skip(idLength);
    // The map lies between the header's text and the pixels, so it has to be stepped over even
    // when unused. Entries take whole bytes: 15 bits count as 2.
    if (hasMap && !header.colorMapped) in.Skip(header.mapLength * ((entryBits + 7) / 8));  // true colours need none
    if (!in.Good() || (kind != mappedType && kind != trueColorType)) return std::nullopt;
    if (originX != 0 || originY != 0 || header.width > largestSide || header.height > largestSide) return std::nullopt;
    if (depth != 16 && depth != 24 && depth != 32) return std::nullopt;
    return header;
}

// A footer that points at no extension area follows the pixels at once, and must not be taken for packets.
std::span<const uint8_t> WithoutFooter(std::span<const uint8_t> rest) {
    constexpr size_t footerSize = 26;
    constexpr char signature[] = "TRUEVISION-XFILE.";
    // The signature's closing zero is part of the file too, so `sizeof` gives the right 18 bytes.
    if (rest.size() < footerSize || !std::ranges::equal(rest.last(sizeof signature), signature)) return rest;
    return ByteReader(rest.last(footerSize)).U32() == 0 ? rest.first(rest.size() - footerSize) : rest;
}

ColorFormat PixelFormat(int bytesPerPixel) {
    ColorFormat format;
    if (bytesPerPixel == 2) SetupColorFormatX1R5G5B5(format);
    if (bytesPerPixel == 3) SetupColorFormatRGB8(format);
    if (bytesPerPixel == 4) SetupColorFormatARGB8(format);
    return format;
}

// The colours of a map, as pixels; black where it has none.
std::vector<uint8_t> ReadColorMap(ByteReader& in, const Header& header) {
    const int bytes = header.bytesPerPixel;
    // Has room for all 256 values of an index, so a lookup can't leave the map, whatever the
    // pixels say.
    std::vector<uint8_t> map(256 * bytes);
    // Takes the whole map, even entries that won't fit, to bring the reader to the pixels.
    const auto stored = in.Take(header.mapLength * bytes);
    const size_t start = std::min<size_t>(header.mapStart * bytes, map.size());
    // With 3 bytes an entry, a start of 250 and a length of 10, the copy begins at 750 and keeps
    // 18 bytes, which are the first 6 entries.
    std::copy_n(stored.begin(), std::min(stored.size(), map.size() - start), map.begin() + start);
    return map;
}

}  // namespace

std::optional<BaseImage> LoadTgaImage(std::span<const uint8_t> file) {
    ByteReader in(file);
    const auto header = ReadHeader(in);
    if (!header) return std::nullopt;
    const int bytes = header->bytesPerPixel;
    std::vector<uint8_t> map;
    if (header->colorMapped) map = ReadColorMap(in, *header);
    if (header->runLengths && in.Good()) in = ByteReader(WithoutFooter(in.Rest()));

    // Refuses what the data can't fill before it takes any memory.
    const int storedBytes = header->colorMapped ? 1 : bytes;
    const size_t count = static_cast<size_t>(header->width) * header->height;
    // The best a packet can do is 128 pixels from one byte and one stored pixel. For 24 bits, 100
    // bytes allow 25 packets, or 3200 pixels at most.
    const size_t most =
        header->runLengths ? in.Rest().size() / (1 + storedBytes) * longestPacket : in.Rest().size() / storedBytes;
    auto image = count <= most ? NewImage(PixelFormat(bytes), header->width, header->height) : std::nullopt;
    if (!image) return std::nullopt;

    uint8_t* out = image->pixels.get();
    uint8_t* const end = out + count * bytes;
    const auto put = [&](std::span<const uint8_t> stored) {
        if (header->colorMapped) {
            for (const uint8_t index : stored) out = std::copy_n(&map[index * bytes], bytes, out);
        } else {
            out = std::ranges::copy(stored, out).out;
        }
    };
    // The check above has made sure of enough data, so plain pixels fill the image here and the
    // loop below has nothing to do.
    if (!header->runLengths) put(in.Take(count * storedBytes));
    while (out < end) {
        const int packet = in.U8();
        // The low seven bits are the length less one: 0x83 repeats a pixel 4 times. A last packet
        // that goes on past the picture is cut to the room left, so nothing is written behind
        // `end`.
        const int length = std::min<int>((packet & ~repeatBit) + 1, static_cast<int>((end - out) / bytes));
        if (packet & repeatBit) {
            const auto pixel = in.Take(storedBytes);
            for (int i = 0; i < length; ++i) put(pixel);
        } else {
            put(in.Take(length * storedBytes));
        }
        // Ends the loop when the packets run out before the picture is full.
        if (!in.Good()) return std::nullopt;
    }

    if (header->bottomUp) FlipBaseImageVertically(*image);
    if (header->rightToLeft) MirrorBaseImageHorizontally(*image);
    return image;
}

}  // namespace qz
