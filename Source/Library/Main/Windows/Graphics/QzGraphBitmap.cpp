/*
 * Makes graphs of Windows bitmaps, or copies them into existing graphs. Bitmaps that describe
 * themselves are converted to base images first, while bitmap objects are wrapped in views that
 * borrow their bits. The bits must therefore stay valid until the call returns.
 */
#include "QzGraphBitmap.h"

#include "QzGraph.h"
#include "QzPictureOrigin.h"
#include "QzWindowsBitmap.h"

namespace qz {

namespace {

// False without bits, and when the rows are too short for the width.
bool MakeView(const ColorFormat& format, const win::BITMAP& bitmap, BaseImage& view) {
    constexpr int rowUnit = 4;
    // The row length in bytes stands in for the width, at one byte a pixel, so padding is counted
    // too.
    const auto bytes = CheckedImageBytes(bitmap.bmWidthBytes, bitmap.bmHeight, 1, rowUnit);
    if (!bytes || !bitmap.bmBits || format.bytesPerPixel == 0) return false;
    // Dividing avoids an overflow of width times pixel size. A pitch of 300 at 3 bytes a pixel
    // allows a width of 100, but not 101.
    if (bitmap.bmWidth < 1 || bitmap.bmWidth > bytes->pitch / format.bytesPerPixel) return false;
    view = {format, bitmap.bmWidth, bitmap.bmHeight, bytes->pitch, BorrowPixels(static_cast<uint8_t*>(bitmap.bmBits))};
    return true;
}

std::optional<GraphPicture> MakeViews(const ColorFormat& format, const win::BITMAP& bitmap,
                                      const win::BITMAP* alphaBitmap) {
    GraphPicture views;
    if (!MakeView(format, bitmap, views.image)) return std::nullopt;
    if (alphaBitmap && !MakeView(format, *alphaBitmap, views.alphaImage)) return std::nullopt;
    const BaseImage* alpha = views.Alpha();
    if (alpha && (alpha->width != bitmap.bmWidth || alpha->height != bitmap.bmHeight)) return std::nullopt;
    return views;
}

}  // namespace

int BuildGraphFromBitmap(const DescribedBitmap& bitmap, const DescribedBitmap* alphaBitmap, int reusedGraph) {
    GraphPicture picture;
    // Success is 0 for borrowed bits or 1 for own memory, so only a negative result is a failure.
    if (ConvertBitmapToBaseImage(bitmap.info, bitmap.bits, picture.image, false) < 0) return -1;
    if (alphaBitmap && ConvertBitmapToBaseImage(alphaBitmap->info, alphaBitmap->bits, picture.alphaImage, false) < 0)
        return -1;
    return BuildGraphFromBaseImage(picture.image, picture.Alpha(), reusedGraph);
}

int TransferBitmapToGraph(const ColorFormat& format, const win::BITMAP& bitmap, const win::BITMAP* alphaBitmap, int x,
                          int y, int graph) {
    const auto views = MakeViews(format, bitmap, alphaBitmap);
    // Calls the overload for base images, not itself.
    return views ? TransferBitmapToGraph(views->image, views->Alpha(), x, y, graph) : -1;
}

int TransferBitmapRectToGraph(const ColorFormat& format, const win::BITMAP& bitmap, const win::BITMAP* alphaBitmap,
                              const RECT& area, int x, int y, int graph) {
    const auto views = MakeViews(format, bitmap, alphaBitmap);
    if (!views) return -1;
    return TransferBaseImageToGraph(area, x, y, graph, views->image, views->Alpha(),
                                    newGraphSettings.colorKeyTransparency);
}

}  // namespace qz
