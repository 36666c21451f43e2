/*
 * Converts between base images, device-independent bitmaps and DIB sections. The two main
 * conversions share one convention: 0 means that the result borrows the pixels of the source, 1
 * that it has its own memory, and -1 failure. Bitmaps made here store the top row first, hence
 * their negative heights. LoadDIBGraphFile runs through the whole chain, from a picture file over
 * a described bitmap to a section.
 */
#include "QzWindowsBitmap.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "QzImageReaders.h"
#include "QzLog.h"
#include "QzWinAPI.h"

namespace qz {

namespace {

constexpr int rowUnit = 4;
constexpr char16_t noBitmapText[] = u"ＤＩＢの作成に失敗しました3\n";

// The format of a bitmap that is made of an image.
ColorFormat BitmapFormat(const ColorFormat& format, bool keepPalette) {
    // Only a palette is kept; everything else becomes 24-bit color.
    if (keepPalette && format.HasPalette()) return format;
    ColorFormat rgb;
    SetupColorFormatRGB8(rgb);
    return rgb;
}

win::BITMAPINFO Describe(const ColorFormat& format, int width, int height) {
    win::BITMAPINFO info = {{.biWidth = width, .biHeight = -height, .biBitCount = format.colorBits}};
    if (format.HasPalette()) std::ranges::transform(format.palette, info.bmiColors, &PaletteEntry::Code);
    return info;
}

// A bitmap is a BMP file without its first bytes, so the reader of those knows every kind.
std::optional<BaseImage> Decode(const win::BITMAPINFO& info, std::span<const uint8_t> bits) {
    // The made-up file is a file header, the whole BITMAPINFO with its color table, and the bits.
    // The offset of the bits is stored low byte first: 1078, or 0x436, would become 0x36 and 0x04.
    constexpr size_t fileHeader = 14, bitsOffsetAt = 10, bitsOffset = fileHeader + sizeof info;
    std::vector<uint8_t> file(bitsOffset);
    file[0] = 'B';
    file[1] = 'M';
    file[bitsOffsetAt] = bitsOffset & 0xFF;
    file[bitsOffsetAt + 1] = bitsOffset >> 8;
    win::BITMAPINFO plain = info;
    // The size is set here, whatever the caller left in that field.
    plain.bmiHeader.biSize = sizeof plain.bmiHeader;
    std::memcpy(&file[fileHeader], &plain, sizeof plain);
    file.insert(file.end(), bits.begin(), bits.end());
    return LoadBmpImage(file);
}

int ConvertToRGB8(const win::BITMAPINFO& info, std::span<const uint8_t> bits, BaseImage& image) {
    const auto decoded = Decode(info, bits);
    if (!decoded) return AddErrorLogTextUtf16(noBitmapText);
    if (CreateBaseImageRGB8(decoded->width, decoded->height, image) != 0) {
        return AddErrorLogTextUtf16(u"２４ビットカラー化したグラフィックを格納するメモリ領域の確保に失敗しました\n");
    }
    CopyBaseImageTo(0, 0, *decoded, image);
    return 1;
}

// Rows of the same format are taken as they are.
void CopyRows(const BaseImage& source, const BaseImage& target) {
    const ColorFormat &from = source.format, &to = target.format;
    // Palettes aren't compared. Both callers give a paletted target the format of its source, so
    // the indices keep their meaning.
    if (from.colorBits != to.colorBits || from.red != to.red || from.green != to.green || from.blue != to.blue) {
        ConvertPixelFormatRect(target, 0, 0, source, {0, 0, source.width, source.height});
        return;
    }
    // Copies the pixels without the padding, since the two pitches may differ. Five pixels of 3
    // bytes are 15 bytes, in rows that may lie 16 apart.
    const size_t rowBytes = static_cast<size_t>(source.width) * from.bytesPerPixel;
    for (int y = 0; y < source.height; ++y) std::memcpy(target.Row(y), source.Row(y), rowBytes);
}

}  // namespace

int ConvertBaseImageToBitmap(const BaseImage& image, win::BITMAPINFO& info, PixelMemory& bits, bool copy,
                             bool force24Bits) {
    const ColorFormat format = BitmapFormat(image.format, !force24Bits);
    const auto bytes = CheckedImageBytes(image.width, image.height, format.bytesPerPixel, rowUnit);
    if (!bytes || image.format.block != BlockFormat::None) return -1;
    info = Describe(format, image.width, image.height);
    // The pitch must match too, because a bitmap has no field for it: Windows rounds each row up
    // to 4 bytes, so 15 bytes become 16.
    const bool fits = image.format.colorBits == format.colorBits && image.format.red == format.red &&
                      image.format.green == format.green && image.pitch == bytes->pitch;
    if (fits && !copy) {
        // The image still owns these pixels and has to outlive the bits.
        bits = BorrowPixels(image.pixels.get());
        return 0;
    }
    auto converted = NewImage(format, image.width, image.height, rowUnit);
    if (!converted) return -1;
    CopyRows(image, *converted);
    bits = std::move(converted->pixels);
    return 1;
}

int ConvertBitmapToBaseImage(const win::BITMAPINFO& info, std::span<uint8_t> bits, BaseImage& image, bool copy) {
    image = {};
    const win::BITMAPINFOHEADER& header = info.bmiHeader;
    const int depth = header.biBitCount;
    const bool masked = header.biCompression == win::BI_BITFIELDS;
    // Bitmaps with the bottom row first, with a palette or with compression take the long way
    // through the BMP reader, and come out as 24-bit copies.
    if (header.biHeight >= 0 || (depth != 16 && depth != 24 && depth != 32) ||
        (!masked && header.biCompression != win::BI_RGB)) {
        return ConvertToRGB8(info, bits, image);
    }
    // Negated in 64 bits, because the lowest 32-bit height has no positive counterpart in 32 bits.
    const auto bytes = CheckedImageBytes(header.biWidth, -int64_t{header.biHeight}, depth / 8, rowUnit);
    // The bits must cover all rows. A 32-bit bitmap is taken only with masks.
    if (!bytes || bytes->size > bits.size() || (depth == 32 && !masked)) return -1;

    BaseImage view = {{}, header.biWidth, -header.biHeight, bytes->pitch, BorrowPixels(bits.data())};
    if (masked) {
        SetupColorFormatFromMasks(view.format, depth, info.bmiColors[0], info.bmiColors[1], info.bmiColors[2], 0);
    } else {
        // Without masks, 16 bits a pixel mean 5 bits for each color.
        depth == 16 ? SetupColorFormatX1R5G5B5(view.format) : SetupColorFormatRGB8(view.format);
    }
    if (copy) return CloneBaseImage(view, image) == 0 ? 1 : -1;
    // The image now points to the caller's bits, which must stay valid while it is used.
    image = std::move(view);
    return 0;
}

int LoadImageToBitmap(const ImageSource& source, win::BITMAPINFO& info, PixelMemory& bits, bool mirror) {
    BaseImage image;
    if (LoadImageToBaseImage(source, image, mirror) != 0 || ExpandDxtBaseImage(image) != 0) return -1;
    const int result = ConvertBaseImageToBitmap(image, info, bits, false, false);
    // Borrowed bits would dangle once the local image is gone, so its memory is handed over. The
    // result then folds 0 and 1 into 0 and keeps -1.
    if (result == 0) bits = std::move(image.pixels);
    return std::min(result, 0);
}

// The caller owns the returned bitmap and frees it with DeleteObject. The bits are copied into the
// section.
win::HBITMAP CreateDIBGraph(const win::BITMAPINFO& info, std::span<const uint8_t> bits) {
    const auto image = Decode(info, bits);
    if (!image) {
        AddLogTextUtf16(noBitmapText);
        return nullptr;
    }
    // A palette survives only from an 8-bit bitmap; one with 4 bits becomes 24-bit.
    const ColorFormat format = BitmapFormat(image->format, info.bmiHeader.biBitCount == 8);
    const win::BITMAPINFO wanted = Describe(format, image->width, image->height);
    void* pixels = nullptr;
    const win::HBITMAP section = WinApi().CreateDIBSection(nullptr, &wanted, win::DIB_RGB_COLORS, &pixels, nullptr, 0);
    if (!section || !pixels) {
        AddLogTextUtf16(section ? u"ＤＩＢの作成に失敗しました2\n" : noBitmapText);
        WinApi().DeleteObject(section);
        return nullptr;
    }
    win::BITMAP made;
    // Asks the section for its real row length, which the copy needs.
    WinGetObject(section, sizeof made, &made);
    CopyRows(*image,
             {format, made.bmWidth, made.bmHeight, made.bmWidthBytes, BorrowPixels(static_cast<uint8_t*>(pixels))});
    return section;
}

win::HBITMAP LoadDIBGraphFile(const std::u16string& fileName) {
    win::BITMAPINFO info;
    PixelMemory bits;
    if (LoadImageToBitmap(fileName, info, bits) != 0) return nullptr;
    const win::BITMAPINFOHEADER& header = info.bmiHeader;
    // PixelMemory doesn't tell its length, so it is worked out again from the header. The height
    // is negative there, hence the minus sign.
    const auto bytes = CheckedImageBytes(header.biWidth, -header.biHeight, header.biBitCount / 8, rowUnit);
    return CreateDIBGraph(info, {bits.get(), bytes->size});
}

}  // namespace qz
