#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>

#include "QzMemory.h"
#include "QzTypes.h"

// The software renderer: pictures in memory, and all that is drawn on them when no graphics device is in use. It runs
// on the drawing thread only. Every draw obeys the draw state below and reports nothing: what can't be drawn is left
// out. Rectangles leave out their right and bottom edges, and colours are pixels of the picture drawn on.
namespace qz {

struct BaseImage;
struct ColorFormat;
struct ColorRGBA;
enum class BlendMode : int;

enum class MemImgColorType : int {
    RGB16 = 0,     // 5-6-5 bits; with alpha 4 bytes a pixel, the third one alpha
    RGB32 = 1,     // 0x00RRGGBB; with alpha 0xAARRGGBB
    Channel8 = 2,  // a single value: blend images
    Channel16 = 3,
};
constexpr bool HasColors(MemImgColorType type) {
    return type == MemImgColorType::RGB16 || type == MemImgColorType::RGB32;
}

// The pixels that views share.
struct MemImgBase {
    int width = 0;
    int height = 0;
    int pitch = 0;  // bytes from row to row
    int pixelBytes = 0;
    MemImgColorType colorType = MemImgColorType::RGB32;
    bool hasPalette = false;  // pixels are indices of one byte; never together with alpha
    bool hasAlpha = false;
    const ColorFormat* format = nullptr;
    bool usesTransparentColor = true;
    uint32_t transparentColor = 0;  // a whole pixel, or an index
    int paletteEntriesUsed = 0;
    std::array<uint32_t, 256> palette{};  // pixels of the colour type
    LibBuffer<uint8_t> memory;            // null when the pixels are the caller's
    LibBuffer<uint8_t> transStream;       // null unless it was asked for; see QzMemImgTransStream.h
    bool transStreamValid = false;        // the stream matches the pixels; every write to them clears this
};

// A view of a picture, the whole of it or a rectangle. A copy is one more view of the same pixels, which live as long
// as their last view.
struct MemImg {
    int width = 0;
    int height = 0;
    uint8_t* pixels = nullptr;  // of the view's first row
    std::shared_ptr<MemImgBase> base;

    uint8_t* Row(int y) const { return pixels + static_cast<ptrdiff_t>(y) * base->pitch; }
    uint8_t* Pixel(int x, int y) const { return Row(y) + static_cast<ptrdiff_t>(x) * base->pixelBytes; }
};

struct MemImgOptions {
    std::optional<MemImgColorType> colorType;  // nothing: the default one
    bool palette = false;                      // only for colours
    bool alpha = false;                        // only for colours without a palette
    uint32_t transparentColor = 0;
    int pitch = 0;              // 0: rows are rounded up to 16 bytes
    uint8_t* pixels = nullptr;  // the caller's own memory, which must outlive every view
    bool transStream = false;   // whole copies from a BaseImage note the runs of transparent pixels
};

// 0, or -1 when the image holds a picture already, for a side below 1, for rows that are too short or don't begin
// at a multiple of the pixel size, and when memory runs out. The pixels are not initialised.
int MemImgCreate(MemImg& image, int width, int height, const MemImgOptions& options);
// The same without palette or alpha; what the image held before is let go.
int MemImgCreateSimple(MemImg& image, int width, int height, std::optional<MemImgColorType> colorType = {});
// Leaves `view` alone when the rectangle reaches outside the image.
void MemImgMakeView(MemImg& view, const MemImg& image, int x, int y, int width, int height);
void MemImgRelease(MemImg& image);
bool MemImgIsValid(const MemImg& image);

// The format of such pixels, for as long as the program runs.
const ColorFormat& MemImgGetColorFormat(MemImgColorType colorType, bool alpha, bool palette);
// The format of an image's own pixels, with its palette.
ColorFormat MemImgGetPixelFormat(const MemImg& image);
// A colour as a pixel of the image: for a palette the nearest index, for a single channel the red.
uint32_t MemImgPackPixel(const MemImg& image, const ColorRGBA& color);

// These three ignore the draw state. Without a rectangle they take the whole image.
void MemImgFill(const MemImg& image, const RECT* rect, uint32_t pixel);
// Converts between formats. Gives 0 or more, or -1 when the rectangle is empty or reaches outside, or no conversion
// exists.
int MemImgCopy(const MemImg& destination, const MemImg& source, const RECT* rect, int x, int y);
// Takes the palette too. `transparent`: the picture's transparent colour is in use.
int MemImgCopyFromBaseImage(const BaseImage& source, const BaseImage* alphaImage, const MemImg& destination,
                            int sourceX, int sourceY, int width, int height, int x, int y, bool transparent);

// The settings of every draw.
struct MemImgDrawState {
    MemImgColorType defaultColorType = MemImgColorType::RGB16;
    RECT drawArea;
    BlendMode blendMode{};
    int blendParameter = 0;  // 0-255
    uint32_t bright = 0;     // 0xRRGGBB; white changes nothing
};
const MemImgDrawState& MemImgGetDrawState();

void MemImgSetDefaultColorType(MemImgColorType colorType);
void MemImgSetDrawArea(const RECT& area);
void MemImgSetBlendMode(BlendMode mode, int parameter);
void MemImgSetBright(uint32_t color);
// How the values of blend images become weights: below the border nothing shows, above it everything, with a ramp of
// `range` between.
void MemImgBuildBlendGraphTable(int borderPosition, int borderRange);
const std::array<uint8_t, 256>& MemImgGetBlendGraphTable();  // by value of the blend image

// Blits. `transparent`: pixels of the transparent colour, or of alpha 0, are left out. A blend image weighs the pixels
// of the source by its own at the same place; it must be at least as large.
void MemImgBlit(const MemImg& destination, const MemImg& source, int x, int y, bool transparent,
                const MemImg* blendImage = nullptr);
// A rectangle with swapped sides mirrors.
void MemImgBlitScaled(const MemImg& destination, const MemImg& source, const RECT& rect, bool transparent,
                      const MemImg* blendImage = nullptr);
// The middle of the source comes to (x, y). A positive angle, in radians, turns clockwise.
void MemImgBlitRotated(const MemImg& destination, const MemImg& source, int x, int y, float angle, float scaleX,
                       float scaleY, bool transparent, bool mirrorX, bool mirrorY, const MemImg* blendImage = nullptr);
// `corners`: where the top left, top right, bottom left and bottom right corner of the source come to.
void MemImgDrawQuad(const MemImg& destination, const MemImg& source, const std::array<POINT, 4>& corners,
                    bool transparent, const MemImg* blendImage = nullptr);

// Lays the source like tiles over the draw area, turned by the angle. (x, y) is where four tiles meet.
void MemImgDrawTiles(const MemImg& destination, const MemImg& source, double x, double y, double angle, double scale,
                     bool transparent, const MemImg* blendImage = nullptr);

struct MemImgTriangleVertex {
    int x = 0, y = 0;  // on the destination
    int u = 0, v = 0;  // on the source
};
// Without a source the triangle is filled with the colour.
void MemImgDrawTriangle(const MemImg& destination, const MemImg* source,
                        const std::array<MemImgTriangleVertex, 3>& corners, bool transparent,
                        const MemImg* blendImage = nullptr, uint32_t color = 0);

// Shapes, one pixel thick where they aren't filled.
void MemImgFillBox(const MemImg& destination, const RECT* rect, uint32_t color);
// The same with a colour for each column. It goes row by row, which takes a fraction of the time that columns would.
void MemImgFillColumns(const MemImg& destination, const RECT& rect, std::span<const uint32_t> colors);
// Leaves out the end point.
void MemImgDrawLine(const MemImg& destination, int x1, int y1, int x2, int y2, uint32_t color);

struct MemImgLineRecord {
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    uint32_t color = 0;
};
void MemImgDrawLines(const MemImg& destination, std::span<const MemImgLineRecord> lines);

void MemImgDrawCircle(const MemImg& destination, int x, int y, int radius, uint32_t color, bool fill);
void MemImgDrawOval(const MemImg& destination, int x, int y, int radiusX, int radiusY, uint32_t color, bool fill);

}  // namespace qz
