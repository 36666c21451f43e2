/*
 * Supplies image tests with picture files and with a plain list of the pixels that come out of
 * them. BMP, TGA, DDS and simple TIFF files are put together here byte by byte with FileMaker,
 * from structs whose defaults describe an ordinary file. PNG, JPEG and coded TIFF files come from
 * the real libraries. Header fields are mostly written as given and not checked against the data,
 * so a test can also describe a file that contradicts itself. Pixels goes the other way and
 * flattens a loaded image for comparison.
 */
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "QzBaseImage.h"

// Picture files made by hand.
namespace pictures {

using Bytes = std::vector<uint8_t>;

// Little-endian values one after another.
class FileMaker {
public:
    FileMaker& U8(const std::vector<uint8_t>& values) {
        bytes_.insert(bytes_.end(), values.begin(), values.end());
        return *this;
    }
    FileMaker& U16(const std::vector<uint16_t>& values) { return Numbers(values); }
    FileMaker& U32(const std::vector<uint32_t>& values) { return Numbers(values); }
    FileMaker& Text(std::string_view text) { return U8({text.begin(), text.end()}); }
    FileMaker& Zeros(size_t count) { return U8(Bytes(count)); }
    // Lets a chain of calls be returned directly where Bytes are expected.
    operator Bytes() const { return bytes_; }

private:
    template <class Number>
    FileMaker& Numbers(const std::vector<Number>& values) {
        for (const Number value : values) {
            // Shifting instead of copying memory puts the low byte first on any machine: 0x1234
            // becomes 34 12.
            for (size_t i = 0; i < sizeof value; ++i) bytes_.push_back(static_cast<uint8_t>(value >> (8 * i)));
        }
        return *this;
    }
    Bytes bytes_;
};

struct BmpParts {
    int width, height, bits;
    uint32_t compression = 0;
    Bytes tables{};  // masks and palette
    Bytes pixels{};
    uint32_t headerSize = 40;
};
inline Bytes Bmp(const BmpParts& bmp) {
    // File header and info header take 14 + 40 bytes, so 8 bytes of tables put the pixels at 62.
    // headerSize changes only the field in the file; the further bytes of a longer header have to
    // come from tables.
    const auto start = static_cast<uint32_t>(54 + bmp.tables.size());
    // A negative height keeps its bit pattern in the cast, which is how BMP marks rows stored from
    // the top down.
    return FileMaker()
        .Text("BM")
        .U32({0, 0, start, bmp.headerSize, static_cast<uint32_t>(bmp.width), static_cast<uint32_t>(bmp.height)})
        .U16({1, static_cast<uint16_t>(bmp.bits)})
        .U32({bmp.compression, 0, 0, 0, 0, 0})
        .U8(bmp.tables)
        .U8(bmp.pixels);
}

struct TgaParts {
    uint8_t type;
    uint16_t width, height;
    // Bit 5 of the descriptor says that the rows start at the top.
    uint8_t bits, descriptor = 0x20;
    Bytes pixels{};
    uint8_t mapBits = 0;
    uint16_t mapStart = 0, mapLength = 0, originX = 0;
    Bytes map{};
    Bytes id{};
};
// The id length has one byte, so an id may have 255 bytes at most. The flag for a colour map
// follows mapLength and not the map itself, so the two can be made to disagree.
inline Bytes Tga(const TgaParts& tga) {
    return FileMaker()
        .U8({static_cast<uint8_t>(tga.id.size()), tga.mapLength != 0, tga.type})
        .U16({tga.mapStart, tga.mapLength})
        .U8({tga.mapBits})
        .U16({tga.originX, 0, tga.width, tga.height})
        .U8({tga.bits, tga.descriptor})
        .U8(tga.id)
        .U8(tga.map)
        .U8(tga.pixels);
}

struct DdsParts {
    uint32_t width, height;
    uint32_t formatFlags, fourCC = 0, bits = 0;
    // Must stay four values long, or everything behind the masks moves.
    std::vector<uint32_t> masks = {0, 0, 0, 0};
    Bytes data{};
    uint32_t flags = 0x1007, pitch = 0, levels = 0, caps = 0x1000, caps2 = 0, headerSize = 124;
};
// The fields after the four letters add up to 28 + 44 + 16 + 16 + 20 = 124 bytes, so data starts
// at byte 128.
inline Bytes Dds(const DdsParts& dds) {
    return FileMaker()
        .Text("DDS ")
        .U32({dds.headerSize, dds.flags, dds.height, dds.width, dds.pitch, 0, dds.levels})
        .Zeros(44)
        .U32({32, dds.formatFlags, dds.fourCC, dds.bits})
        .U32(dds.masks)
        .U32({dds.caps, dds.caps2, 0, 0, 0})
        .U8(dds.data);
}
// The first letter lands in the lowest byte, so U32 writes the letters in reading order: "DX10" is
// 0x30315844. The array type admits only texts of four letters.
constexpr uint32_t FourCC(const char (&text)[5]) {
    return static_cast<uint32_t>(text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24);
}

// Uncompressed RGB in one strip or more.
inline Bytes Tiff(uint32_t width, uint32_t height, uint32_t rowsPerStrip, const Bytes& pixels) {
    // Rounds up: 5 rows at 2 a strip need 3 strips.
    const uint32_t strips = (height + rowsPerStrip - 1) / rowsPerStrip;
    // The file holds 8 bytes of header, a table of offsets and one of sizes with 4 bytes a strip
    // each, 6 bytes for the three sample depths, the pixels and then the directory. One strip puts
    // the pixels at 22.
    const uint32_t stripBytes = rowsPerStrip * width * 3, tables = 8, pixelStart = tables + 8 * strips + 6;
    // An odd number of pixel bytes gets one more, as a TIFF directory must start at an even
    // offset.
    const uint32_t directory = pixelStart + static_cast<uint32_t>(pixels.size()) + pixels.size() % 2;
    std::vector<uint32_t> offsets, sizes;
    for (uint32_t i = 0; i < strips; ++i) {
        offsets.push_back(pixelStart + i * stripBytes);
        // The last strip holds only the rows left over: with 5 rows of 4 pixels and 2 rows a
        // strip, the sizes are 24, 24 and 12.
        sizes.push_back(i + 1 < strips ? stripBytes : (height - i * rowsPerStrip) * width * 3);
    }
    FileMaker file;
    file.Text("II")
        .U16({42})
        .U32({directory})
        .U32(offsets)
        .U32(sizes)
        .U16({8, 8, 8})
        .U8(pixels)
        .Zeros(pixels.size() % 2);
    // A value of type 3 is a 16-bit number, yet writing all 32 bits is right for it too, because
    // the low half comes first.
    const auto entry = [&](uint16_t tag, uint16_t type, uint32_t count, uint32_t value) {
        file.U16({tag, type}).U32({count, value});
    };
    // The number of entries below, which must keep rising by tag. Change both together.
    file.U16({9});
    entry(256, 4, 1, width);
    entry(257, 4, 1, height);
    // Three depths do not fit into the four bytes of an entry, so it points behind the two strip
    // tables.
    entry(258, 3, 3, tables + 8 * strips);
    entry(259, 3, 1, 1);
    entry(262, 3, 1, 2);
    // A single offset stands in the entry itself; several are found through the table. The sizes
    // below work alike.
    entry(273, 4, strips, strips == 1 ? offsets[0] : tables);
    entry(277, 3, 1, 3);
    entry(278, 4, 1, rowsPerStrip);
    entry(279, 4, strips, strips == 1 ? sizes[0] : tables + 4 * strips);
    return file.U32({0});
}

// Through libtiff, 8 bits a sample. Three or four samples are RGB, one or two grey.
struct TiffParts {
    uint32_t width, height;
    Bytes rows;
    uint16_t samples = 1;
    uint16_t alphaKind = 0;  // 1 multiplied into the colours, 2 not
    uint16_t orientation = 1;
    uint16_t compression = 1;
    // Ignored when rowsAreCoded is set, since the picture is then one strip.
    uint32_t rowsPerStrip = 4;
    bool rowsAreCoded = false;  // they are the one strip as it stands in the file
};
Bytes CodedTiff(TiffParts tiff);

// Through libpng. `rows` holds them packed as PNG stores them.
struct PngParts {
    uint32_t width, height;
    int colorType, depth;
    Bytes rows;
    Bytes transparency{};  // as tRNS stores it
    int filters = 0xF8;    // libpng's bits: 8 none, 16 sub, 32 up, 64 average, 128 Paeth
    bool interlaced = false;
    Bytes palette{0, 0, 0, 1, 2, 3, 4, 5, 6, 255, 255, 255};
};
Bytes Png(const PngParts& png);

// Through libjpeg. One, three or four channels a pixel.
Bytes Jpeg(uint32_t width, uint32_t height, int channels, const Bytes& rows, bool progressive = false);

// Every pixel as 0xAARRGGBB.
inline std::vector<uint32_t> Pixels(qz::BaseImage& image) {
    std::vector<uint32_t> pixels;
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) {
            const auto color = qz::GetBaseImagePixelRGBA(image, x, y).value_or(qz::ColorRGBA{});
            pixels.push_back(static_cast<uint32_t>(color.alpha) << 24 | color.red << 16 | color.green << 8 |
                             color.blue);
        }
    }
    return pixels;
}

}  // namespace pictures
