/*
 * Creates, copies and edits images whose pixels are either their own or borrowed from another
 * image. The creators choose a format and meet in CreateBaseImageWithFormat, which takes its size
 * from CheckedImageBytes and allocates, while DeriveBaseImage points into pixels that exist
 * already. GetBaseImagePixelRGBA, SetBaseImagePixel and CopyBaseImageRect expand DXT blocks before
 * they do anything else, because Row and Pixel compute addresses from a pitch and a pixel size,
 * which don't apply to blocks.
 */
#include "QzBaseImage.h"

#include <algorithm>
#include <cstring>

#include "QzPixelAccess.h"
#include "QzPixelRows.h"
#include "QzRect.h"

namespace qz {

std::optional<ImageBytes> CheckedImageBytes(int64_t width, int64_t height, int bytesPerPixel, int rowUnit) {
    if (width < 1 || height < 1 || width > INT32_MAX || height > INT32_MAX) return std::nullopt;
    // Rounds up to whole units: 5 pixels of 3 bytes are 15 bytes, which a unit of 4 turns into a
    // pitch of 16.
    const int64_t pitch = (width * bytesPerPixel + rowUnit - 1) / rowUnit * rowUnit;
    // Dividing the limit tests the product without computing it first. What passes fits an int,
    // both as pitch and as size.
    if (pitch > INT32_MAX / height) return std::nullopt;
    return ImageBytes{static_cast<int>(pitch), static_cast<size_t>(pitch * height)};
}

int CreateBaseImageWithFormat(int width, int height, const ColorFormat& format, BaseImage& image) {
    // The assignment frees the old pixels before new ones are allocated, so the two needn't fit in
    // memory together. On failure the image is left with the new format and sides but without
    // pixels.
    image = {.format = format, .width = width, .height = height};
    const auto bytes = CheckedImageBytes(width, height, format.bytesPerPixel, 4);
    if (!bytes) return -1;
    image.pitch = bytes->pitch;
    image.pixels = OwnPixels(AllocLibBuffer<uint8_t>(bytes->size));
    return image.pixels ? 0 : -1;
}

static int CreateBaseImage(int width, int height, void (*setup)(ColorFormat&), BaseImage& image) {
    ColorFormat format;
    setup(format);
    return CreateBaseImageWithFormat(width, height, format, image);
}

int CreateBaseImageARGB8(int width, int height, BaseImage& image) {
    return CreateBaseImage(width, height, SetupColorFormatARGB8, image);
}

int CreateBaseImageXRGB8(int width, int height, BaseImage& image) {
    return CreateBaseImage(width, height, SetupColorFormatXRGB8, image);
}

int CreateBaseImageRGB8(int width, int height, BaseImage& image) {
    return CreateBaseImage(width, height, SetupColorFormatRGB8, image);
}

int CreateBaseImagePal8(int width, int height, BaseImage& image, bool withAlpha) {
    ColorFormat format;
    SetupColorFormatPal8(format, withAlpha);
    return CreateBaseImageWithFormat(width, height, format, image);
}

int CreateBaseImageARGBF32(int width, int height, BaseImage& image) {
    ColorFormat format;
    SetupColorFormatFromMasks(format, 0, 0, 0, 0, 0, 4, 32, true);
    return CreateBaseImageWithFormat(width, height, format, image);
}

int CloneBaseImage(const BaseImage& source, BaseImage& copy) {
    const size_t size = GetBaseImageDataSize(source);
    auto pixels = size && source.pixels ? AllocLibBuffer<uint8_t>(size) : nullptr;
    if (!pixels) return -1;
    std::memcpy(pixels.get(), source.pixels.get(), size);
    // The copy is replaced last: when the size makes no sense or memory runs out, it keeps what it
    // held.
    copy = {.format = source.format,
            .width = source.width,
            .height = source.height,
            .pitch = source.pitch,
            .pixels = OwnPixels(std::move(pixels)),
            .mipLevels = source.mipLevels,
            .cubeFaces = source.cubeFaces};
    return 0;
}

int DeriveBaseImage(const BaseImage& source, int x1, int y1, int x2, int y2, BaseImage& view) {
    if (x1 < 0 || y1 < 0 || x1 >= x2 || y1 >= y2 || x2 > source.width || y2 > source.height) return -1;
    if (source.format.block != BlockFormat::None || source.mipLevels > 1) return -1;
    // The view keeps the source's pitch, so its rows step over the pixels beside it. It borrows
    // the memory and must not be used after the source has freed its pixels. x2 and y2 lie just
    // outside: (2, 1) to (5, 3) gives 3 x 2 pixels.
    view = {.format = source.format,
            .width = x2 - x1,
            .height = y2 - y1,
            .pitch = source.pitch,
            .pixels = BorrowPixels(source.Pixel(x1, y1))};
    return 0;
}

void FreeBaseImage(BaseImage& image) { image = {}; }

size_t GetBaseImageDataSize(const BaseImage& image) {
    const auto& format = image.format;
    uint64_t size = 0;
    for (int level = 0; level < std::max(image.mipLevels, 1); ++level) {
        // Sides halve from level to level and stop at 1. The shift is limited to 31 because a
        // larger one is undefined for an int.
        const int64_t width = std::max(image.width >> std::min(level, 31), 1);
        const int64_t height = std::max(image.height >> std::min(level, 31), 1);
        if (format.block != BlockFormat::None) {
            // Blocks cover 4 x 4 pixels, and partly used ones count in full: 5 x 5 pixels take 2 x
            // 2 blocks.
            size += (width + 3) / 4 * ((height + 3) / 4) * BytesPerBlock(format.block);
        } else {
            // Padding counts at the base level alone: 5 x 3 pixels of 3 bytes with a pitch of 16
            // take 48 bytes, and the next level of 2 x 1 adds 6.
            size += (level == 0 ? image.pitch : width * format.bytesPerPixel) * height;
        }
        if (size > INT32_MAX) return 0;
    }
    // The sum is below 2^31 here, so the product with the faces can't overflow 64 bits.
    size *= std::max(image.cubeFaces, 1);
    return size > INT32_MAX ? 0 : size;
}

int GetBaseImageHighestPaletteIndex(const BaseImage& image) {
    if (image.format.block != BlockFormat::None || image.format.bytesPerPixel != 1) return -1;
    uint8_t highest = 0;
    for (int y = 0; y < image.height; ++y) highest = std::max(highest, HighestIndex(image.Row(y), image.width));
    return highest;
}

uint32_t GetBaseImagePixelARGB(const BaseImage& image, int x, int y) {
    const auto& format = image.format;
    if (!image.pixels || format.bytesPerPixel < 2 || format.bytesPerPixel > 4) return 0;
    const uint32_t code = LoadPixel(image.Pixel(x, y), format.bytesPerPixel);
    const auto topBits = [&](const ColorChannel& channel) {
        // A 5-bit value of 31 becomes 248 and not 255, as the low bits stay 0. A 10-bit value of
        // 1023 loses its two lowest bits and becomes 255.
        return channel.width <= 8 ? channel.Of(code) << (8 - channel.width) : channel.Of(code) >> (channel.width - 8);
    };
    return topBits(format.alpha) << 24 | topBits(format.red) << 16 | topBits(format.green) << 8 | topBits(format.blue);
}

std::optional<ColorRGBA> GetBaseImagePixelRGBA(BaseImage& image, int x, int y) {
    // This comes before the test of the position, so an image of blocks stays expanded even when
    // the position turns out to be outside.
    if (ExpandDxtBaseImage(image) != 0) return std::nullopt;
    if (x < 0 || y < 0 || x >= image.width || y >= image.height) return std::nullopt;
    return ReadPixelRGBA(image.format, image.Pixel(x, y));
}

int SetBaseImagePixel(BaseImage& image, int x, int y, int red, int green, int blue, int alpha) {
    if (ExpandDxtBaseImage(image) != 0) return -1;
    if (x < 0 || y < 0 || x >= image.width || y >= image.height) return -1;
    WritePixelRGBA(image.format, image.Pixel(x, y), {red, green, blue, alpha});
    return 0;
}

int FlipBaseImageVertically(BaseImage& image) {
    if (image.format.block != BlockFormat::None) return -1;
    if (image.format.bytesPerPixel > 4) return 0;
    // Counts the bytes of the pixels and not the pitch, so that flipping a view leaves its
    // neighbours in the shared rows alone. The middle row of an odd height stays where it is.
    const int rowBytes = image.width * image.format.bytesPerPixel;
    for (int top = 0, bottom = image.height - 1; top < bottom; ++top, --bottom) {
        std::swap_ranges(image.Row(top), image.Row(top) + rowBytes, image.Row(bottom));
    }
    return 0;
}

int MirrorBaseImageHorizontally(BaseImage& image) {
    if (image.width == 0 || image.height == 0) return -1;
    const int bytes = image.format.bytesPerPixel;
    if (bytes > 4) return 0;
    for (int y = 0; y < image.height; ++y) {
        uint8_t* left = image.Row(y);
        uint8_t* right = image.Pixel(image.width - 1, y);
        // Swaps whole pixels from both ends inwards, which keeps the order of the bytes within a
        // pixel. Of 5 pixels the third stays.
        for (; left < right; left += bytes, right -= bytes) std::swap_ranges(left, left + bytes, right);
    }
    return 0;
}

int CopyBaseImageRect(int sourceX, int sourceY, int width, int height, int x, int y, const BaseImage& source,
                      BaseImage& destination) {
    if (source.format.block != BlockFormat::None) {
        const auto expanded = ExpandedDxtCopy(source);
        // The expanded copy consists of pixels, so this call doesn't repeat itself a second time.
        return expanded ? CopyBaseImageRect(sourceX, sourceY, width, height, x, y, *expanded, destination) : -1;
    }
    if (ExpandDxtBaseImage(destination) != 0) return -1;

    const int toDestinationX = x - sourceX, toDestinationY = y - sourceY;
    RECT rect{sourceX, sourceY, sourceX + width, sourceY + height};
    ClipRectToBounds(rect, {0, 0, source.width, source.height});
    // The rectangle stays in source coordinates, so the destination's bounds are shifted into
    // them. Copying 8 columns from source column 10 to column -3 shifts by -13: the bounds start
    // at 13, columns 13 to 17 remain, and they land on 0 to 4.
    ClipRectToBounds(rect, {-toDestinationX, -toDestinationY, destination.width - toDestinationX,
                            destination.height - toDestinationY});
    // Nothing left to copy counts as success, whereas the converter would return -1 for an empty
    // rectangle.
    if (IsEmptyRect(rect)) return 0;
    ConvertPixelFormatRect(destination, rect.left + toDestinationX, rect.top + toDestinationY, source, rect,
                           {.remapPalette = true});
    return 0;
}

int CopyBaseImageTo(int x, int y, const BaseImage& source, BaseImage& destination) {
    return CopyBaseImageRect(0, 0, source.width, source.height, x, y, source, destination);
}

}  // namespace qz
