/*
 * Reads two simple formats whose headers are followed field by field with a ByteReader. Raw pixels
 * are copied into a new image of 8 bits a channel, and wider channels are cut down on the way. The
 * other format describes a whole BaseImage, levels and faces included: its header is turned back
 * into a ColorFormat, and FilledImage takes the pixels from the place the header names.
 */
#include <algorithm>

#include "QzByteReader.h"
#include "QzImageReaders.h"

// The library's own formats: raw "BGRA" pixels, and "QBIM", a BaseImage as it stands.
namespace qz {

std::optional<BaseImage> LoadRawBgraImage(std::span<const uint8_t> file) {
    ByteReader in(file);
    if (in.U32() != 0x41524742) return std::nullopt;  // "BGRA"
    const uint32_t channelBits = in.U32();
    if (channelBits != 0x08080808 && channelBits != 0x10101010) return std::nullopt;
    const int channelBytes = channelBits == 0x08080808 ? 1 : 2;
    const int width = in.I32(), height = in.I32();
    const auto bytes = CheckedImageBytes(width, height, 4 * channelBytes);
    const auto data = bytes ? in.Take(bytes->size) : std::span<const uint8_t>();
    // Empty data also stands for sides that CheckedImageBytes has refused.
    if (data.empty()) return std::nullopt;

    ColorFormat format;
    SetupColorFormatARGB8(format);
    auto image = NewImage(format, width, height);
    if (!image) return std::nullopt;
    uint8_t* out = image->pixels.get();
    // With 2 bytes a channel this starts at 1 and takes every second byte, so that 34 12 gives 12.
    // With 1 byte it takes them all.
    for (size_t i = channelBytes - 1; i < data.size(); i += channelBytes) *out++ = data[i];  // the high bytes
    return image;
}

std::optional<BaseImage> LoadQbimImage(std::span<const uint8_t> file) {
    ByteReader in(file);
    if (in.U32() != 0x4D494251) return std::nullopt;  // "QBIM"
    BaseImage image;
    image.width = in.I32();
    image.height = in.I32();
    image.pitch = in.I32();
    image.mipLevels = in.I32();
    image.cubeFaces = in.I32();
    const uint32_t dataStart = in.U32();
    const auto dataSize = static_cast<uint32_t>(in.U64());

    const int block = in.U8(), channelCount = in.U8(), channelBits = in.U8();
    const bool floats = in.U8() != 0;
    in.Skip(1);  // bytes a pixel: the rest tells them
    // Must come before the cast below, which would accept any number.
    if (block > static_cast<int>(BlockFormat::Bc7Srgb)) return std::nullopt;
    // The format is told in one of three ways: by a kind of block, by the number and size of
    // channels, or by masks. The first two leave the rest of the header unread, which does no
    // harm, as the pixels are found through `dataStart`.
    if (block != 0) {
        SetupColorFormatBlocks(image.format, static_cast<BlockFormat>(block));
    } else if (channelCount != 0 && channelBits != 0) {
        const bool known = channelBits == 16 || channelBits == (floats ? 32 : 8);
        if (!known || channelCount > 4) return std::nullopt;
        SetupColorFormatFromMasks(image.format, 0, 0, 0, 0, 0, channelCount, channelBits, floats);
    } else {
        const int colorBits = in.U8();
        in.Skip(10);  // shifts and widths, which the masks tell too
        const uint32_t red = in.U32(), green = in.U32(), blue = in.U32(), alpha = in.U32();
        in.Skip(4);
        if (colorBits != 8 && colorBits != 16 && colorBits != 24 && colorBits != 32) return std::nullopt;
        SetupColorFormatFromMasks(image.format, colorBits, red, green, blue, alpha);
        if (colorBits == 8) {
            image.format.highestPaletteIndex = std::clamp(in.I32(), 0, 255);
            for (auto& entry : image.format.palette) {
                // Values in braces are evaluated from left to right, so this is the order of the
                // bytes in the file.
                entry = {.blue = in.U8(), .green = in.U8(), .red = in.U8(), .alpha = in.U8()};
            }
        }
    }
    // The second test keeps the subtraction in the third from wrapping.
    if (!in.Good() || dataStart > file.size() || dataSize > file.size() - dataStart) return std::nullopt;
    return FilledImage(std::move(image), file.subspan(dataStart, dataSize));
}

}  // namespace qz
