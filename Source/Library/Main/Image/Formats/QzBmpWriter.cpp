/*
 * Writes an image as an uncompressed BMP: palette images with 8-bit indices and 256 palette
 * entries, others as 24-bit colour. ImageOfPixels first supplies an image with plain pixels, and
 * images made of channels are refused before a file is opened.
 */
#include <vector>

#include "QzLog.h"
#include "QzPictureFile.h"
#include "QzPixelAccess.h"

// Writes BMP files.
namespace qz {

namespace {

// One row as blue, green and red bytes.
void ReadColorRow(const BaseImage& image, int y, std::vector<uint8_t>& row) {
    if (image.format.bytesPerPixel == 2) {
        // 16-bit colours keep their bits: zeros fill up the bytes.
        for (int x = 0; x < image.width; ++x) StorePixel(&row[x * 3], 3, GetBaseImagePixelARGB(image, x, y));
        return;
    }
    ColorFormat format;
    SetupColorFormatRGB8(format);
    ConvertPixelFormatRect({row.data(), 0, format}, 0, 0, image, {0, y, image.width, y + 1});
}

}  // namespace

int WriteBaseImageBmp(const std::u16string& fileName, const BaseImage& original) {
    constexpr uint32_t headerSize = 54, infoSize = 40;
    std::optional<BaseImage> storage;
    const BaseImage* image = ImageOfPixels(original, storage);
    if (!image || image->format.channelCount != 0) return -1;
    const bool indices = image->format.HasPalette();
    // Rows are padded to multiples of 4 bytes: three pixels of 3 bytes take 12.
    const auto bytes = CheckedImageBytes(image->width, image->height, indices ? 1 : 3, 4);
    if (!bytes) return -1;

    PictureFile file(fileName);
    if (!file.IsOpen()) return AddErrorLogTextUtf16(u"ＢＭＰセーブ用ファイルのオープンに失敗しました\n");
    // With a palette the pixels start at 54 + 256 * 4 = 1078.
    const uint32_t start = headerSize + (indices ? 1024 : 0);
    file.Write("BM", 2);
    file.Numbers(4, {start + static_cast<uint32_t>(bytes->size), 0, start, infoSize,
                     static_cast<uint32_t>(image->width), static_cast<uint32_t>(image->height)});
    file.Numbers(2, {1, indices ? 8u : 24u});
    file.Numbers(4, {0, 0, 0, 0, 0, 0});
    if (indices) {
        for (const PaletteEntry& entry : image->format.palette) file.Numbers(4, {entry.Code() & 0xFFFFFF});
    }
    // The vector starts as zeros and only the pixels are overwritten, so the padding stays 0.
    std::vector<uint8_t> row(bytes->pitch);
    // The height is written as a positive number, which in a BMP means that the bottom row comes
    // first.
    for (int y = image->height - 1; y >= 0; --y) {
        if (indices) {
            std::memcpy(row.data(), image->Row(y), image->width);
        } else {
            ReadColorRow(*image, y, row);
        }
        file.Write(row.data(), row.size());
    }
    return file.Finish();
}

}  // namespace qz
