/*
 * Writes one image, a chain of mip levels or a cube map as a DDS. The first image, once
 * StorableImage has made it storable, determines the format and the header; then the images follow
 * in the order given, with rows packed tightly. Blocks and palettes are never stored as such but
 * expanded to pixels. Channel layouts without a DDS counterpart are refused before the file is
 * opened.
 */
#include <algorithm>

#include "QzDdsFormat.h"
#include "QzLog.h"
#include "QzPictureFile.h"

// Writes DDS files.
namespace qz {

namespace {

// Describes pixels either by masks or, with formatHasFourCC, by a Direct3D number in fourCC; in
// the second case the masks stay 0.
struct StoredFormat {
    uint32_t flags, fourCC = 0, bits = 0, red = 0, green = 0, blue = 0, alpha = 0;
};

// Nothing, with a line in the log, for channels that no DDS has.
std::optional<StoredFormat> StoredFormatOf(const ColorFormat& format) {
    // A channelCount of 0 marks a format described by masks, which are stored unchanged.
    const int count = format.channelCount, bits = format.channelBits;
    if (count == 0) {
        return StoredFormat{dds::formatHasColors | (format.HasAlpha() ? dds::formatHasAlpha : 0),
                            0,
                            format.colorBits,
                            format.red.mask,
                            format.green.mask,
                            format.blue.mask,
                            format.alpha.mask};
    }
    // Channels of 8 bits have no entry in numberedFormats, so they are written as masks, picked by
    // count: two channels become 16 bits with 0xFF00 and 0xFF.
    if (!format.floatChannels && bits == 8) {
        constexpr StoredFormat bytes[] = {{dds::formatHasColors, 0, 8, 0xFF},
                                          {dds::formatHasColors, 0, 16, 0xFF00, 0xFF},
                                          {dds::formatHasColors, 0, 24, 0xFF0000, 0xFF00, 0xFF},
                                          {dds::formatHasColors, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000}};
        return bytes[count - 1];
    }
    // Four float channels of 16 bits find number 113, for example, while three float channels find
    // nothing and end in the log.
    const auto found = std::ranges::find_if(numberedFormats, [&](const NumberedFormat& known) {
        return known.channelCount == count && known.channelBits == bits && known.floats == format.floatChannels;
    });
    if (found != std::end(numberedFormats)) return StoredFormat{dds::formatHasFourCC, found->number};
    if (!format.floatChannels) {
        AddErrorLogTextUtf16(u"ＤＤＳセーブエラー：非対応の整数型1チャンネル16ビットの型チャンネル数です\n");
    } else if (bits != 16 && bits != 32) {
        AddErrorLogTextUtf16(u"ＤＤＳセーブエラー：非対応のfloat型ビット数です\n");
    } else {
        AddErrorLogTextUtf16(u"ＤＤＳセーブエラー：非対応のfloat型チャンネル数です\n");
    }
    return std::nullopt;
}

// What a DDS can hold of an image: blocks are expanded and indices become colours. `storage` keeps what is new; null
// when that fails.
const BaseImage* StorableImage(const BaseImage& original, std::optional<BaseImage>& storage) {
    const BaseImage* image = ImageOfPixels(original, storage);
    if (!image || !image->format.HasPalette()) return image;
    // This replaces whatever `storage` held, which is why the copy below reads from `original`.
    storage.emplace();
    const int result = image->format.HasAlpha() ? CreateBaseImageARGB8(image->width, image->height, *storage)
                                                : CreateBaseImageXRGB8(image->width, image->height, *storage);
    return result == 0 && CopyBaseImageTo(0, 0, original, *storage) == 0 ? &*storage : nullptr;
}

// Writes 128 bytes: the 4 of the signature and the 124 that the header states as its size. The
// pitch is that of rows without padding, as WriteBaseImageDds stores them.
void WriteHeader(PictureFile& file, const BaseImage& image, const StoredFormat& format, bool cubeMap, int mipLevels) {
    constexpr uint32_t usualFlags = 0x100F, texture = 0x1000, alpha = 2;
    const bool hasLevels = mipLevels >= 2;
    file.Write("DDS ", 4);
    file.Numbers(
        4, {124, usualFlags | (hasLevels ? dds::hasLevels : 0), static_cast<uint32_t>(image.height),
            static_cast<uint32_t>(image.width), static_cast<uint32_t>(image.width) * image.format.bytesPerPixel, 0,
            hasLevels ? static_cast<uint32_t>(mipLevels) : 0});
    file.Numbers(4, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    file.Numbers(4,
                 {32, format.flags, format.fourCC, format.bits, format.red, format.green, format.blue, format.alpha});
    // Formats stored by number have no alpha mask, so they never get the alpha flag, even with
    // four channels.
    file.Numbers(
        4, {texture | (hasLevels ? dds::complexWithLevels : 0) | (format.alpha && image.format.HasAlpha() ? alpha : 0),
            cubeMap ? dds::cubeWithAllFaces : 0, 0, 0, 0});
}

}  // namespace

int WriteBaseImageDds(const std::u16string& fileName, std::span<const BaseImage> images, bool cubeMap, int mipLevels) {
    constexpr size_t leastLevelBytes = 8;
    // A level count of 0 counts as 1. A cube map with 3 levels needs 6 * 3 = 18 images, each face
    // followed by its levels as DDS orders them; with fewer images nothing is written.
    const size_t count = static_cast<size_t>(cubeMap ? 6 : 1) * std::max(mipLevels, 1);
    std::optional<BaseImage> storage;
    const BaseImage* first = images.size() >= count ? StorableImage(images[0], storage) : nullptr;
    const auto format = first ? StoredFormatOf(first->format) : std::nullopt;
    if (!format) return -1;

    PictureFile file(fileName);
    if (!file.IsOpen()) return AddErrorLogTextUtf16(u"ＤＤＳセーブ用ファイルのオープンに失敗しました\n");
    // Has to precede the loop, whose first StorableImage call may replace the storage that `first`
    // points to.
    WriteHeader(file, *first, *format, cubeMap, mipLevels);
    for (const BaseImage& original : images.first(count)) {
        // Later images aren't compared with the header, so the caller must pass them in the same
        // format and with the sizes that their levels require.
        const BaseImage* image = StorableImage(original, storage);
        if (!image) return -1;
        const size_t rowBytes = static_cast<size_t>(image->width) * image->format.bytesPerPixel;
        for (int y = 0; y < image->height; ++y) file.Write(image->Row(y), rowBytes);
        // Readers of these files expect the smallest levels to fill 8 bytes.
        const size_t size = rowBytes * image->height;
        // A single pixel of 4 bytes gets 4 zeros. The literal has 7 zeros and its terminator,
        // enough for any gap.
        if (mipLevels >= 2 && size < leastLevelBytes) file.Write("\0\0\0\0\0\0\0", leastLevelBytes - size);
    }
    return file.Finish();
}

}  // namespace qz
