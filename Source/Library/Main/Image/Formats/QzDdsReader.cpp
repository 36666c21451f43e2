/*
 * Turns a DDS in memory into an image of masked colours, channels, palette indices or compressed
 * blocks. LoadDdsImage passes one ByteReader through the steps: ReadHeader consumes the header,
 * FindFormat the extension that some formats add, and what remains is the pixel data. The order is
 * therefore fixed, because in.Rest() means the pixels only after both have run. Sizes and level
 * counts from the header are limited before FilledImage receives the data.
 */
#include <algorithm>
#include <array>
#include <bit>

#include "QzByteReader.h"
#include "QzDdsFormat.h"
#include "QzImageReaders.h"

// Reads DDS files: pixels or blocks, with their mip levels and cube faces.
namespace qz {

namespace {

// The first character takes the lowest byte, as in the file: "DDS " becomes 0x20534444.
constexpr uint32_t FourCC(const char (&text)[5]) {
    return static_cast<uint32_t>(text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24);
}

struct Header {
    uint32_t flags, height, width, pitch, mipLevels, formatFlags, fourCC, colorBits, red, green, blue, alpha, caps,
        caps2;
};

std::optional<Header> ReadHeader(ByteReader& in) {
    constexpr uint32_t usualSize = 124;
    // Only the first three characters are compared; the fourth may be anything.
    if ((in.U32() & 0xFFFFFF) != (FourCC("DDS ") & 0xFFFFFF)) return std::nullopt;
    const uint32_t size = in.U32();
    // The size includes its own four bytes, so a smaller one would wrap around in the subtraction
    // below.
    if (size < 4) return std::nullopt;
    // What a shorter header lacks is 0.
    std::array<uint8_t, usualSize - 4> bytes{};
    // A size of 76 copies 72 bytes and leaves the other 48 as zeros. Of a longer header the
    // surplus is skipped, so that the reader ends up behind it.
    std::ranges::copy(in.Take(std::min(size, usualSize) - 4), bytes.begin());
    if (size > usualSize) in.Skip(size - usualSize);
    if (!in.Good()) return std::nullopt;

    ByteReader fields(bytes);
    Header header{};
    for (auto* field : {&header.flags, &header.height, &header.width, &header.pitch}) *field = fields.U32();
    fields.Skip(4);
    header.mipLevels = fields.U32();
    // Passes 44 reserved bytes and the 4-byte size of the pixel format.
    fields.Skip(48);
    for (auto* field : {&header.formatFlags, &header.fourCC, &header.colorBits, &header.red, &header.green,
                        &header.blue, &header.alpha, &header.caps, &header.caps2}) {
        *field = fields.U32();
    }
    return header;
}

// Only DX10 moves the reader: its extension has 20 bytes, of which the first four name the format.
// The other codes leave the reader at the pixels.
std::optional<BlockFormat> FindBlockFormat(uint32_t fourCC, ByteReader& in) {
    switch (fourCC) {
        case FourCC("DXT1"):
            return BlockFormat::Dxt1;
        case FourCC("DXT2"):
            return BlockFormat::Dxt2;
        case FourCC("DXT3"):
            return BlockFormat::Dxt3;
        case FourCC("DXT4"):
            return BlockFormat::Dxt4;
        case FourCC("DXT5"):
            return BlockFormat::Dxt5;
        case FourCC("DX10"):
            break;
        default:
            return std::nullopt;
    }
    const uint32_t format = in.U32();
    in.Skip(16);
    if (format == 98) return BlockFormat::Bc7;
    if (format == 99) return BlockFormat::Bc7Srgb;
    return std::nullopt;
}

// A pixel of one byte is an index everywhere in the library, so the masks of one become a palette.
ColorFormat PaletteOfMasks(const ColorFormat& masks) {
    // Each possible byte is unpacked as if it were a pixel. With masks 0xE0, 0x1C and 0x3, entry
    // 0xE0 gets full red and no green or blue.
    ColorFormat format;
    SetupColorFormatPal8(format, masks.HasAlpha());
    for (uint32_t i = 0; i < 256; ++i) {
        const ColorRGBA color = UnpackColorForFormat(masks, i);
        format.palette[i] = {.blue = static_cast<uint8_t>(color.blue),
                             .green = static_cast<uint8_t>(color.green),
                             .red = static_cast<uint8_t>(color.red),
                             .alpha = static_cast<uint8_t>(color.alpha)};
    }
    return format;
}

std::optional<ColorFormat> FindFormat(const Header& header, ByteReader& in) {
    ColorFormat format;
    // Direct3D numbers share the field with the four-character codes, so they are looked up first.
    // They can't be confused, as the table's numbers stay below 256 while a code of four letters
    // is far larger.
    if (header.formatFlags == dds::formatHasFourCC) {
        const auto found = std::ranges::find(numberedFormats, header.fourCC, &NumberedFormat::number);
        if (found != std::end(numberedFormats)) {
            SetupColorFormatFromMasks(format, found->colorBits, found->red, found->green, found->blue, found->alpha,
                                      found->channelCount, found->channelBits, found->floats);
            return format.colorBits == 8 ? PaletteOfMasks(format) : format;
        }
    }
    if (header.formatFlags & dds::formatHasFourCC) {
        if (const auto block = FindBlockFormat(header.fourCC, in)) {
            SetupColorFormatBlocks(format, *block);
            return format;
        }
    }
    if (!(header.formatFlags & dds::formatHasColors)) return std::nullopt;
    const uint32_t bits = header.colorBits;
    if (bits != 8 && bits != 16 && bits != 24 && bits != 32) return std::nullopt;
    // These masks are the ones that the DDS writer stores for one and two channels of 8 bits, so
    // such images come back as channels and not as colours.
    const bool oneChannel = bits == 8 && header.red == 0xFF;
    const bool twoChannels = bits == 16 && header.red == 0xFF00 && header.green == 0xFF;
    SetupColorFormatFromMasks(format, static_cast<int>(bits), header.red, header.green, header.blue, header.alpha,
                              oneChannel    ? 1
                              : twoChannels ? 2
                                            : 0,
                              8);
    return format.colorBits == 8 ? PaletteOfMasks(format) : format;
}

}  // namespace

std::optional<BaseImage> LoadDdsImage(std::span<const uint8_t> file) {
    ByteReader in(file);
    const auto header = ReadHeader(in);
    const auto format = header ? FindFormat(*header, in) : std::nullopt;
    // Counting at least one byte per pixel lets the check of the dimensions work for block formats
    // as well.
    const auto rows = format ? CheckedImageBytes(header->width, header->height, std::max<int>(format->bytesPerPixel, 1))
                             : std::nullopt;
    if (!rows || !in.Good()) return std::nullopt;

    // A file with only some of the cube's faces is treated as a plain image.
    BaseImage image{.format = *format,
                    .width = static_cast<int>(header->width),
                    .height = static_cast<int>(header->height),
                    .cubeFaces = (header->caps2 & dds::cubeWithAllFaces) == dds::cubeWithAllFaces ? 6 : 0};
    if (header->flags & dds::hasLevels && (header->caps & dds::complexWithLevels) == dds::complexWithLevels) {
        // A full chain halves the longer side down to 1: 256 by 64 gives bit_width(256) = 9
        // levels. A larger number in the header is cut to that.
        const auto fullChain = std::bit_width(std::max(header->width, header->height));
        image.mipLevels = static_cast<int>(std::min<uint32_t>(header->mipLevels, fullChain));
    }
    if (format->block == BlockFormat::None) {
        image.pitch = rows->pitch;
        // A stored pitch can only widen the rows, never make them shorter than their pixels, and
        // it is ignored when there are several levels.
        if (header->flags & dds::hasPitch && image.mipLevels < 2 && header->pitch <= INT32_MAX) {
            image.pitch = std::max(image.pitch, static_cast<int>(header->pitch));
        }
    }
    // A file may end before its last levels.
    while (image.cubeFaces == 0 && image.mipLevels > 1 && GetBaseImageDataSize(image) > in.Rest().size()) {
        --image.mipLevels;
    }
    return FilledImage(std::move(image), in.Rest());
}

}  // namespace qz
