/*
 * Makes the textures behind graphs and writes pictures into them, converting pixels where the
 * formats differ. UploadImage cuts the rectangle to each texture part and runs one Upload for each
 * part and cube face it touches. Upload::Run then chooses between compressed blocks, a single
 * level, the picture's own mip levels and levels halved from the first; these paths meet in Write,
 * which hands the rows to the device. A failure midway leaves what was already written in place.
 */
#include <algorithm>
#include <cstring>

#include "QzDeviceBackEnd.h"
#include "QzGraph.h"
#include "QzGraphTexture.h"
#include "QzLog.h"
#include "QzRect.h"

// The textures of graphs: how they are made, and how pictures get into them.
namespace qz {

namespace {

// Rounds up, since a started block is stored whole: 5 pixels need 2 blocks.
int CountBlocks(int pixels) { return (pixels + 3) / 4; }
int BytesOfBlock(const ColorFormat& format) { return format.block == BlockFormat::Dxt1 ? 8 : 16; }

// Only the first format, the picture's, is checked for a palette: its bytes would be indices and
// not colours.
bool HaveSamePixels(const ColorFormat& a, const ColorFormat& b) {
    return a.bytesPerPixel == b.bytesPerPixel && a.channelCount == b.channelCount &&
           a.floatChannels == b.floatChannels && a.red == b.red && a.green == b.green && a.blue == b.blue &&
           a.alpha == b.alpha && !a.HasPalette();
}

// One level of one face of a picture. The rows of a picture of blocks are rows of blocks.
PixelSource LevelOf(const BaseImage& image, int face, int level) {
    const int faces = std::max(image.cubeFaces, 1);
    // A face the picture doesn't have falls back to its first, so a flat picture fills all six
    // sides of a cube map.
    const uint8_t* pixels =
        image.pixels.get() + (face > 0 && face < faces ? GetBaseImageDataSize(image) / faces * face : 0);
    const bool blocks = image.format.block != BlockFormat::None;
    for (int passed = 0;; ++passed) {
        const SIZE size = CalcMipLevelSize(image.width, image.height, passed);
        // Only the first level may have spare bytes at the end of its rows.
        const int rowOfPixels = passed == 0 ? image.pitch : size.cx * image.format.bytesPerPixel;
        const int pitch = blocks ? CountBlocks(size.cx) * BytesOfBlock(image.format) : rowOfPixels;
        if (passed == level) return {pixels, pitch, image.format};
        pixels += static_cast<ptrdiff_t>(pitch) * (blocks ? CountBlocks(size.cy) : size.cy);
    }
}

// A picture on its way into one face of one texture.
class Upload {
public:
    // These refer to the caller's objects, so an Upload must not outlive the call that made it.
    DeviceBackEnd& device;
    const GraphSource& destination;
    const ColorFormat& format;  // of the texture
    const TexturePart& part;
    TextureBlit blit;
    int face;
    const BaseImage& image;
    const BaseImage* alphaImage;
    bool colorKey;

    int Run() const {
        if (format.block != BlockFormat::None) return SendBlocks();
        if (Levels() == 1) return SendLevel(0, blit.source, blit.destination, Padding());
        // The picture's own levels serve only if it is used whole and a separate alpha picture has
        // enough levels too.
        const bool bringsLevels = image.mipLevels >= Levels() && (!alphaImage || alphaImage->mipLevels >= Levels()) &&
                                  blit.source == RECT{0, 0, image.width, image.height};
        if (!bringsLevels || !CoversTexture()) return SendHalvedLevels();
        for (int level = 0; level < Levels(); ++level) {
            if (SendLevel(level, WholeLevel(level), WholeLevel(level), {}) < 0) return -1;
        }
        return 0;
    }

private:
    int Levels() const { return std::max(destination.format.mipLevels, 1); }

    RECT WholeLevel(int level) const {
        // The size is that of the texture, which can be larger than the part of the image it
        // holds.
        const SIZE size = CalcMipLevelSize(part.textureWidth, part.textureHeight, level);
        return {0, 0, size.cx, size.cy};
    }
    bool CoversTexture() const { return IsWithin(WholeLevel(0), blit.destination); }

    // Where the image ends before its texture does, its last texels stand twice: filtering reads past them.
    SIZE Padding() const {
        // Each side is 0 or 1. A part 100 wide in a texture 128 wide gets one extra column when
        // the upload reaches 100, and none when it ends at 60.
        return {part.width < part.textureWidth && blit.destination.right == part.width,
                part.height < part.textureHeight && blit.destination.bottom == part.height};
    }

    int Write(int level, const RECT& area, const uint8_t* pixels, int pitch) const {
        const bool blocks = format.block != BlockFormat::None;
        // For blocks, the rows and their bytes are counted in blocks: an area of 8 by 8 pixels has
        // 2 rows.
        const int rows = blocks ? CountBlocks(Height(area)) : Height(area);
        const int rowBytes =
            blocks ? CountBlocks(Width(area)) * BytesOfBlock(format) : Width(area) * format.bytesPerPixel;
        return device.WriteTexture(*TextureOf(part), {face, level, area, pixels, pitch, rows, rowBytes});
    }

    int MakeStaging(int width, int height, BaseImage& staging) const {
        if (CreateBaseImageWithFormat(width, height, format, staging) == 0) return 0;
        AddErrorLogTextUtf16(
            device.Api() == GraphicsApi::Direct3D11
                ? u"テクスチャに画像を転送するためのメモリの確保に失敗しました[D3D11_GrowUploadBuffer]\n"
                : u"テクスチャへ転送する画像を一時的に格納するメモリ領域の確保に失敗しました\n");
        return -1;
    }

    // A separate alpha picture takes the place of the transparent colour, and a texture without
    // alpha has nowhere to put the result.
    bool KeysOutColor() const { return colorKey && format.HasAlpha() && !alphaImage; }

    int Convert(int level, const RECT& area, const BaseImage& staging) const {
        const PixelConversion conversion{.alphaImage = alphaImage ? LevelOf(*alphaImage, face, level) : PixelSource(),
                                         .transparentColorToAlpha = KeysOutColor(),
                                         .transparentColor = destination.transparentColor,
                                         .alphaFromRed = destination.format.isBlendImage};
        return ConvertPixelFormatRect(staging, 0, 0, LevelOf(image, face, level), area, conversion) < 0 ? -1 : 0;
    }

    int SendLevel(int level, const RECT& from, RECT to, SIZE padding) const {
        const ptrdiff_t bytes = format.bytesPerPixel;
        const bool asItIs = !alphaImage && !KeysOutColor() && !destination.format.isBlendImage;
        // Rows can go straight from the picture only if nothing is added: the doubled texels need
        // a copy with room for them.
        if (asItIs && padding == SIZE{} && HaveSamePixels(image.format, format)) {
            const PixelSource source = LevelOf(image, face, level);
            return Write(level, to, source.pixels + ptrdiff_t{from.top} * source.pitch + from.left * bytes,
                         source.pitch);
        }

        const int width = Width(from), height = Height(from);
        BaseImage staging;
        if (MakeStaging(width + padding.cx, height + padding.cy, staging) < 0 || Convert(level, from, staging) < 0)
            return -1;
        // The column is doubled before the row, so that copying the last row also fills the new
        // corner.
        for (int y = 0; padding.cx > 0 && y < height; ++y)
            std::memcpy(staging.Pixel(width, y), staging.Pixel(width - 1, y), bytes);
        if (padding.cy > 0) std::memcpy(staging.Row(height), staging.Row(height - 1), staging.width * bytes);
        to.right += padding.cx;
        to.bottom += padding.cy;
        return Write(level, to, staging.pixels.get(), staging.pitch);
    }

    // The first level is converted to the texture's format once, and each smaller one is made from
    // the level before it.
    int SendHalvedLevels() const {
        BaseImage picture;
        if (MakeStaging(Width(blit.source), Height(blit.source), picture) < 0 || Convert(0, blit.source, picture) < 0)
            return -1;
        for (int level = 0;;) {
            const RECT whole = WholeLevel(level);
            // Rounding could push a small picture over the edge. In a texture 5 wide, whose next
            // level is 2, a picture 1 wide at 4 would land at 2, so it is drawn back to 1.
            const int left = std::min(blit.destination.left >> level, whole.right - picture.width);
            const int top = std::min(blit.destination.top >> level, whole.bottom - picture.height);
            if (Write(level, {left, top, left + picture.width, top + picture.height}, picture.pixels.get(),
                      picture.pitch) < 0)
                return -1;
            // Leaves in the middle of the loop, so that no picture is halved after the last level.
            if (++level == Levels()) return 0;

            const SIZE size = CalcMipLevelSize(picture.width, picture.height, 1);
            BaseImage halved;
            if (MakeStaging(size.cx, size.cy, halved) < 0) return -1;
            MakeNextMipLevel(halved, picture, picture.width, picture.height);
            picture = std::move(halved);
        }
    }

    // Blocks go only where they fill the texture with all its levels. Anything else is left out, and is no failure.
    int SendBlocks() const {
        // Blocks cover 4 by 4 pixels and are copied unopened, so the source has to start on a
        // block's corner.
        const bool fits = image.format.block == format.block && CoversTexture() && blit.source.left % 4 == 0 &&
                          blit.source.top % 4 == 0 && std::max(image.mipLevels, 1) >= Levels();
        if (!fits) {
            AddErrorLogTextUtf16(u"DXTフォーマットのテクスチャに標準形式のイメージを転送することはできません\n");
            return 0;
        }
        for (int level = 0; level < Levels(); ++level) {
            const RECT whole = WholeLevel(level);
            const SIZE size = CalcMipLevelSize(image.width, image.height, level);
            // From a left edge of 16, the columns on levels 0 to 3 are 4, 2, 1 and 0.
            const int column = (blit.source.left >> level) / 4, row = (blit.source.top >> level) / 4;
            // When the picture has too few blocks left on a level, this and the smaller levels are
            // skipped and the call still succeeds.
            if (column + CountBlocks(whole.right) > CountBlocks(size.cx) ||
                row + CountBlocks(whole.bottom) > CountBlocks(size.cy))
                break;
            const PixelSource source = LevelOf(image, face, level);
            const uint8_t* first = source.pixels + ptrdiff_t{row} * source.pitch + column * BytesOfBlock(format);
            if (Write(level, whole, first, source.pitch) < 0) return -1;
        }
        return 0;
    }
};

}  // namespace

int DeviceBackEnd::CreateGraphImage(GraphSource& source) {
    if (!IsDeviceCreated()) return -1;
    if (!TextureColorFormat(source)) {
        AddErrorLogTextUtf16(u"指定のフォーマットで作成できるテクスチャフォーマットがありませんでした\n");
        return -1;
    }
    FlushDrawBatch();
    for (TexturePart& part : source.parts) {
        // Textures that exist are kept, so the call can be repeated after a failure and makes only
        // what is lacking.
        if (!part.texture) part.texture = CreateTexture(source, part);
        if (!part.texture) return -1;
    }
    return 0;
}

bool DeviceBackEnd::NeedsExpansion(const GraphSource& destination, BlockFormat block) const {
    if (block == BlockFormat::None) return false;
    const ColorFormat* format = IsDeviceCreated() ? TextureColorFormat(destination) : nullptr;
    // Blocks can be sent as they are only to a texture of the same block format; with no device or
    // no format the answer is also to expand.
    return !format || format->block != block;
}

int DeviceBackEnd::UploadImage(GraphSource& destination, int x, int y, const BaseImage& image,
                               const BaseImage* alphaImage, const RECT& area, bool colorKeyTransparency) {
    const ColorFormat* format = IsDeviceCreated() ? TextureColorFormat(destination) : nullptr;
    if (!format) return -1;
    FlushDrawBatch();
    // An alpha picture without pixels counts as none, which lets the transparent colour apply
    // again.
    if (alphaImage && !alphaImage->pixels) alphaImage = nullptr;
    for (const TexturePart& part : destination.parts) {
        const auto blit = ComputeBlitRects(part, area, x, y, image.format.block != BlockFormat::None);
        if (!blit) continue;
        // Only a part that the rectangle touches needs its texture; the others were skipped above.
        if (!part.texture) return -1;
        for (int face = 0; face < (destination.format.isCubeMap ? 6 : 1); ++face) {
            const Upload upload{*this,      destination,         *format, part, *blit, face, image,
                                alphaImage, colorKeyTransparency};
            if (upload.Run() < 0) return -1;
        }
    }
    return 0;
}

}  // namespace qz
