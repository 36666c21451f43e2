#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "QzColorFormat.h"
#include "QzMemory.h"
#include "QzTypes.h"

// Pictures in the processor's memory: made, loaded, converted, drawn on and saved. Every function that returns an int
// returns 0, or -1 on failure, unless it says otherwise.
namespace qz {

// Frees pixel memory, unless it belongs to somebody else.
struct PixelDeleter {
    bool owned = true;
    void operator()(uint8_t* pixels) const {
        if (owned) FreeLibMemory(pixels);
    }
};
using PixelMemory = std::unique_ptr<uint8_t[], PixelDeleter>;
inline PixelMemory OwnPixels(LibBuffer<uint8_t> buffer) { return PixelMemory(buffer.release()); }
inline PixelMemory BorrowPixels(uint8_t* pixels) { return PixelMemory(pixels, PixelDeleter{.owned = false}); }

// Rows run from the top down. An image that borrows its pixels is a view: of a part of another image, or of a locked
// texture.
struct BaseImage {
    ColorFormat format{};
    int width = 0;
    int height = 0;
    int pitch = 0;  // bytes from row to row; 0 for blocks
    PixelMemory pixels{};
    int mipLevels = 0;  // 0 or 1: the image alone; else each level follows the one of twice its sides
    int cubeFaces = 0;  // 0, or 6: the faces follow one another, each with its levels

    uint8_t* Row(int y) const { return pixels.get() + static_cast<ptrdiff_t>(y) * pitch; }
    uint8_t* Pixel(int x, int y) const { return Row(y) + static_cast<ptrdiff_t>(x) * format.bytesPerPixel; }
};

struct ImageBytes {
    int pitch;
    size_t size;
};
// The pitch and size in bytes of an image's pixels, with rows rounded up to `rowUnit` bytes. Nothing for a side below 1
// and for 2 GB or more: every size that comes from outside passes through here.
std::optional<ImageBytes> CheckedImageBytes(int64_t width, int64_t height, int bytesPerPixel, int rowUnit = 1);

// Pixels are not initialised, rows are a multiple of 4 bytes long. What the image held before is freed.
int CreateBaseImageARGB8(int width, int height, BaseImage& image);
int CreateBaseImageXRGB8(int width, int height, BaseImage& image);
int CreateBaseImageRGB8(int width, int height, BaseImage& image);
int CreateBaseImagePal8(int width, int height, BaseImage& image, bool withAlpha);
int CreateBaseImageARGBF32(int width, int height, BaseImage& image);
int CreateBaseImageWithFormat(int width, int height, const ColorFormat& format, BaseImage& image);

// A copy with pixels of its own, mip levels and faces included.
int CloneBaseImage(const BaseImage& source, BaseImage& copy);
// A view of the part from (x1, y1) to before (x2, y2); -1 when it isn't inside, and for blocks and mip levels.
int DeriveBaseImage(const BaseImage& source, int x1, int y1, int x2, int y2, BaseImage& view);
void FreeBaseImage(BaseImage& image);

// The bytes of all levels and faces; 0 when they make no sense.
size_t GetBaseImageDataSize(const BaseImage& image);
int GetBaseImageHighestPaletteIndex(const BaseImage& image);  // the highest that occurs; -1 without a palette

// 0xAARRGGBB, the bits of narrow channels at the top of their bytes. The position must be inside.
uint32_t GetBaseImagePixelARGB(const BaseImage& image, int x, int y);
// Nothing outside the image. Float channels may exceed 255. Expands an image of blocks first.
std::optional<ColorRGBA> GetBaseImagePixelRGBA(BaseImage& image, int x, int y);
int SetBaseImagePixel(BaseImage& image, int x, int y, int red, int green, int blue, int alpha);

// Images of one byte a pixel are filled with `red` itself.
void FillBaseImage(BaseImage& image, int red, int green, int blue, int alpha);
int FillBaseImageRect(BaseImage& image, int x, int y, int width, int height, int red, int green, int blue, int alpha);
int ClearBaseImageRect(BaseImage& image, int x, int y, int width, int height);  // to zero bytes
void DrawCircleOnBaseImage(BaseImage& image, int centerX, int centerY, int radius, int red, int green, int blue,
                           int alpha, bool fill);

int FlipBaseImageVertically(BaseImage& image);
int MirrorBaseImageHorizontally(BaseImage& image);

// Turns DXT blocks into ARGB8 in place; an image of pixels stays as it is, BC7 is refused. Only the base level of each
// face is left.
int ExpandDxtBaseImage(BaseImage& image);
std::optional<BaseImage> ExpandedDxtCopy(const BaseImage& image);  // of an image of blocks

// Copies with conversion, clipped to both images. DXT blocks are expanded: the destination's in place, the source's for
// this copy alone.
int CopyBaseImageRect(int sourceX, int sourceY, int width, int height, int x, int y, const BaseImage& source,
                      BaseImage& destination);
int CopyBaseImageTo(int x, int y, const BaseImage& source, BaseImage& destination);

// Pixels in memory for the converter: those of an image, of a part of one, or of a texture.
struct PixelSource {
    const uint8_t* pixels = nullptr;
    int pitch = 0;
    const ColorFormat* format = nullptr;

    PixelSource() = default;
    PixelSource(const void* pixels, int pitch, const ColorFormat& format)
        : pixels(static_cast<const uint8_t*>(pixels)), pitch(pitch), format(&format) {}
    PixelSource(const BaseImage& image) : PixelSource(image.pixels.get(), image.pitch, image.format) {}
};
struct PixelTarget {
    uint8_t* pixels = nullptr;
    int pitch = 0;
    const ColorFormat* format = nullptr;

    PixelTarget(void* pixels, int pitch, const ColorFormat& format)
        : pixels(static_cast<uint8_t*>(pixels)), pitch(pitch), format(&format) {}
    PixelTarget(const BaseImage& image) : PixelTarget(image.pixels.get(), image.pitch, image.format) {}
};

enum class DitherMode { None, Ordered, CarriedError };

struct PixelConversion {
    PixelSource alphaImage{};              // gives alpha by its red channel, read at the source's coordinates
    bool transparentColorToAlpha = false;  // pixels of that colour get alpha 0, all others full alpha
    bool skipTransparentColor = false;     // pixels of that colour are not written
    uint32_t transparentColor = 0;         // 0x00RRGGBB; for the skip, a pixel of the source
    bool remapPalette = false;             // between two palettes: to the nearest colour instead of the same index
    bool mirror = false;
    bool alphaOnly = false;     // red, green and blue are written as 0
    bool alphaFromRed = false;  // alpha is the source's red as it stands
    DitherMode dither = DitherMode::None;
};

// Converts a rectangle between any two formats of pixels, without any clipping: it must lie inside both. -1 when it is
// empty or when no conversion exists. A copy of palette indices returns the highest one.
int ConvertPixelFormatRect(const PixelTarget& destination, int x, int y, const PixelSource& source, const RECT& rect,
                           const PixelConversion& options = {});

// Averages 2 x 2 pixels into one (2 x 1 when a side is 1). The format is the same on both sides, at 16 or 32 bits; -1
// for another one and for odd sides.
int HalveImageRect(const PixelTarget& destination, int x, int y, const PixelSource& source, int sourceX, int sourceY,
                   int width, int height);
// The next mip level, for every format of pixels: of an odd side the last row or column is left out.
void MakeNextMipLevel(const PixelTarget& destination, const PixelSource& source, int width, int height);

// An encoded picture: a file, or bytes that the caller keeps.
struct ImageSource {
    std::u16string fileName;
    std::span<const uint8_t> memory;
    bool fromMemory = false;

    ImageSource(std::u16string fileName) : fileName(std::move(fileName)) {}
    ImageSource(const char16_t* fileName) : fileName(fileName) {}
    ImageSource(std::span<const uint8_t> memory) : memory(memory), fromMemory(true) {}
};

// Any picture that the readers know. On failure the image is empty.
int LoadImageToBaseImage(const ImageSource& source, BaseImage& image, bool mirror = false);

// With `alphaImage`, loads a second picture too: `alphaSource`, or else the file "name_a.ext" beside "name.ext". 0 when
// both were loaded, 1 when only the first was, -1 when none was.
int LoadImageWithAlphaFile(const ImageSource& source, const ImageSource* alphaSource, BaseImage& image,
                           BaseImage* alphaImage, bool mirror = false);
std::u16string MakeAlphaFileName(std::u16string_view fileName);

// The picture writers replace the file. A failed write is a failure, and leaves no file behind. The path is taken as it
// stands: callers see to it that it may be written.
int WriteBaseImageBmp(const std::u16string& fileName, const BaseImage& image);
int WriteBaseImageJpeg(const std::u16string& fileName, const BaseImage& image, int quality);
int WriteBaseImagePng(const std::u16string& fileName, const BaseImage& image, int compressionLevel);
// `images`: each face after the other (6 for a cube map, else 1), each with its `mipLevels` levels (0 counts as 1).
int WriteBaseImageDds(const std::u16string& fileName, std::span<const BaseImage> images, bool cubeMap = false,
                      int mipLevels = 0);

// Part of the library's start and end. -1 when it has happened already.
int InitializeBaseImageModule();
int TerminateBaseImageModule();

}  // namespace qz
