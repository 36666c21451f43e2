/*
 * Moves pixels between pictures, graphs and draw targets without drawing. Pictures bound for a
 * graph are clipped by FindPicturePlace and uploaded by TransferToImage; TransferAndKeep also
 * records them for a lost device. Copies that involve a draw target, and the fills, go to the back
 * end, with memory work where it can't do the job. Operations on targets first end a pending
 * masked draw, so that its pixels are in place.
 */
#include <algorithm>

#include "QzGraph.h"
#include "QzGraphLoad.h"
#include "QzGraphicsBackEnd.h"
#include "QzGraphicsState.h"
#include "QzLog.h"
#include "QzMaskScreen.h"
#include "QzPixelMath.h"
#include "QzRect.h"

// Pixels that go to draw targets and graphs without being drawn, and back.
namespace qz {

namespace {

// Whether the rectangle still lies within an image of that size when its corner comes to (x, y).
bool Fits(const RECT& area, int x, int y, int width, int height) {
    // The sums are made in 64 bits, since a large x plus a width could overflow an int.
    return x >= 0 && y >= 0 && int64_t{x} + area.right - area.left <= width &&
           int64_t{y} + area.bottom - area.top <= height;
}

// A graph can be a part of a larger image. An operation on the whole image would then hit its
// neighbours too.
bool CoversItsImage(const GraphRecord& graph) {
    return graph.width == graph.source->width && graph.height == graph.source->height;
}

}  // namespace

PicturePlace FindPicturePlace(const GraphRecord& graph, const RECT& area, int64_t x, int64_t y,
                              const BaseImage& image) {
    PicturePlace place{area};
    ClipRectToBounds(place.area, {0, 0, image.width, image.height});
    // The shift from picture to graph coordinates comes from the area as passed, not as clipped,
    // so that cutting off its left edge doesn't move the rest.
    const int64_t moveX = x - area.left, moveY = y - area.top;
    // Clamps before narrowing to int, so that a place far outside gives an empty area and not a
    // wrapped one.
    const auto limit = [](int64_t edge, int size) { return static_cast<int>(std::clamp<int64_t>(edge, 0, size)); };
    // The graph's edges, seen from the picture. With a picture 50 wide, put at x -20 of a graph
    // 100 wide, the limits are 20 and 50: columns 20 to 49 remain and start at the graph's left
    // edge.
    ClipRectToBounds(place.area, {limit(-moveX, image.width), limit(-moveY, image.height),
                                  limit(graph.width - moveX, image.width), limit(graph.height - moveY, image.height)});
    place.x = static_cast<int>(graph.x + place.area.left + moveX);
    place.y = static_cast<int>(graph.y + place.area.top + moveY);
    return place;
}

int TransferToImage(GraphSource& destination, const PicturePlace& place, const BaseImage& image,
                    const BaseImage* alphaImage, bool colorKeyTransparency) {
    // A cube map takes only a picture with six faces, and a picture with six faces goes only into
    // a cube map.
    if (destination.format.isCubeMap != (image.cubeFaces == 6)) return -1;
    // Gives the picture itself, or an expanded copy when the back end can't take its blocks for
    // this image. The copies live in the optionals below, because the pointers must hold until the
    // upload is done. Null means that the expansion failed or that there was no picture, hence the
    // separate test of alphaImage.
    const auto expanded = [&](const BaseImage* picture, std::optional<BaseImage>& copy) -> const BaseImage* {
        if (!picture || !backEnd->NeedsExpansion(destination, picture->format.block)) return picture;
        copy = ExpandedDxtCopy(*picture);
        return copy ? &*copy : nullptr;
    };
    std::optional<BaseImage> imageCopy, alphaCopy;
    const BaseImage* source = expanded(&image, imageCopy);
    const BaseImage* alphaSource = expanded(alphaImage, alphaCopy);
    if (!source || (alphaImage && !alphaSource)) {
        return AddErrorLogTextUtf16(u"標準イメージ用のメモリ確保に失敗しました\n");
    }
    return backEnd->UploadImage(destination, place.x, place.y, *source, alphaSource, place.area, colorKeyTransparency);
}

int TransferAndKeep(GraphSource& destination, const PicturePlace& place, const LoadedPicture& loaded) {
    // Into an image of blocks nothing else can be loaded.
    const BlockFormat block = destination.format.block;
    if (block != BlockFormat::None && block != loaded.picture->image.format.block) return -1;
    const bool colorKey = loaded.settings.colorKeyTransparency;
    if (TransferToImage(destination, place, loaded.picture->image, loaded.picture->Alpha(), colorKey) < 0) return -1;
    // Kept only once the upload has succeeded, so that restoring doesn't bring in a picture that
    // the upload refused.
    return KeepPicture(destination, place, loaded.origin, colorKey);
}

int TransferBaseImageToGraph(const RECT& area, int x, int y, int graph, const BaseImage& image,
                             const BaseImage* alphaImage, bool colorKeyTransparency) {
    const GraphRecord* record = LookupGraph(graph);
    if (!graphicsSystem.running || !record) return -1;
    const PicturePlace place = FindPicturePlace(*record, area, x, y, image);
    // A picture that lies wholly outside the graph is no error.
    if (IsEmptyRect(place.area)) return 0;
    return TransferToImage(*record->source, place, image, alphaImage, colorKeyTransparency);
}

int TransferBitmapToGraph(const BaseImage& image, const BaseImage* alphaImage, int x, int y, int graph) {
    const GraphRecord* record = LookupGraph(graph);
    const PictureOrigin origin{.image = &image, .alphaImage = alphaImage};
    const auto picture = LoadGraphPicture(origin);
    if (!record || !picture) return -1;
    // Here x and y name the point of the picture that comes to the graph's corner: with x = 10,
    // column 10 lands in column 0. They are widened before the sign changes, because the lowest
    // int has no positive counterpart.
    const PicturePlace place = FindPicturePlace(*record, picture->Whole(), -int64_t{x}, -int64_t{y}, image);
    return IsEmptyRect(place.area) ? 0 : TransferAndKeep(*record->source, place, {origin, &*picture, newGraphSettings});
}

// Nothing is clipped: an area that sticks out of the source or the destination makes the whole
// call fail.
int CopyGraphArea(const RenderTarget& source, const RECT& area, int x, int y, int destination) {
    const GraphRecord* record = LookupGraph(destination);
    const auto size = FindTargetSize(source);
    if (!record || !size || !IsWithin(area, {0, 0, size->cx, size->cy}) ||
        !Fits(area, x, y, record->width, record->height))
        return -1;
    EndPendingMaskedDraw();
    return backEnd->CopyGraphArea(source, area, x, y, *record);
}

// x2 and y2 lie just outside the area, so 0 to 640 needs a graph exactly 640 wide.
int CaptureDrawTargetToGraph(int x1, int y1, int x2, int y2, int graph) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record || record->width != int64_t{x2} - x1 || record->height != int64_t{y2} - y1) return -1;
    return CopyGraphArea(drawState.targets[0], {x1, y1, x2, y2}, 0, 0, graph);
}

int CopyDrawTargetToBaseImage(int x1, int y1, int x2, int y2, BaseImage& image, int x, int y) {
    const RECT area{x1, y1, x2, y2};
    BaseImage view;
    if (!Fits(area, x, y, image.width, image.height) || LockDrawTargetPixels(area, view) < 0) return -1;
    // The view begins at the corner of the locked area, hence (0, 0). It is valid until the
    // unlock, which must follow even when the conversion fails.
    const int result = ConvertPixelFormatRect(image, x, y, view, {0, 0, view.width, view.height});
    UnlockDrawTargetPixels();
    return result < 0 ? -1 : 0;
}

int ClearDrawTarget(const RECT* area) {
    EndPendingMaskedDraw();
    // An area with a negative corner is passed on as null, just like no area at all.
    return backEnd->ClearDrawTarget(area && area->left >= 0 && area->top >= 0 ? area : nullptr);
}

int FillGraphColor(int graph, int red, int green, int blue, int alpha) {
    const GraphRecord* record = LookupGraph(graph);
    return record ? FillGraphRect(graph, 0, 0, record->width, record->height, red, green, blue, alpha) : -1;
}

// Tries the back end first. If that isn't possible, a graph that is no texture is filled in
// memory, and a texture gets a plain-coloured image uploaded.
int FillGraphRect(int graph, int x, int y, int width, int height, int red, int green, int blue, int alpha) {
    const GraphRecord* record = LookupGraph(graph);
    if (!record || width < 1 || height < 1 || !Fits({0, 0, width, height}, x, y, record->width, record->height)) {
        return -1;
    }
    EndPendingMaskedDraw();
    const ColorRGBA color{ClampByte(red), ClampByte(green), ClampByte(blue), ClampByte(alpha)};
    const RECT area{x, y, x + width, y + height};
    const bool whole = width == record->width && height == record->height, isTexture = record->source->format.isTexture;
    // The back end is asked only when the graph is its whole image, and, if it is no texture, only
    // for a fill of all of it. When FillGraph gives false, the ways below take over.
    if ((whole || isTexture) && CoversItsImage(*record) && backEnd->FillGraph(*record, area, color)) return 0;
    if (!isTexture) {  // filled opaque, and the rest of the picture keeps its transparent colour
        MemImgFill(record->image, &area, MemImgPackPixel(record->image, {color.red, color.green, color.blue, 255}));
        return 0;
    }

    BaseImage image;
    if (CreateBaseImageARGB8(width, height, image) < 0) return -1;
    FillBaseImage(image, color.red, color.green, color.blue, color.alpha);
    // This way also serves a graph that is part of a larger image, since FindPicturePlace adds the
    // graph's own offset.
    return TransferBaseImageToGraph({0, 0, width, height}, x, y, graph, image);
}

}  // namespace qz
