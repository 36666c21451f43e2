#include "QzChar.h"
#include "QzGraphicsTypes.h"
#include "QzHandleLoad.h"
#include "QzMaskScreen.h"
#include "QzStream.h"
#include "QzSystem.h"
#include "QzWindowSystem.h"

// Masks: pictures of which only the blue part counts.
namespace qz {

namespace {

// Fills the mask from the part of the picture that begins at (x, y). All of it must lie within the picture, which holds
// pixels and not blocks.
int TakeBluePart(MaskRecord& mask, const BaseImage& image, int x, int y) {
    constexpr int bytesPerPixel = 3;  // of which the first is blue
    BaseImage picture;
    if (CreateBaseImageRGB8(mask.width, mask.height, picture) < 0 ||
        ConvertPixelFormatRect(picture, 0, 0, image, {x, y, x + mask.width, y + mask.height}) < 0) {
        return -1;
    }
    for (int row = 0; row < mask.height; ++row) {
        const uint8_t* blue = picture.Row(row);
        uint8_t* bytes = mask.pixels.get() + static_cast<ptrdiff_t>(row) * mask.width;
        for (int column = 0; column < mask.width; ++column) bytes[column] = blue[bytesPerPixel * column];
    }
    return 0;
}

int LoadMask(MaskRecord& mask, const std::u16string& path) {
    BaseImage image;
    if (LoadImageToBaseImage(path, image) < 0 || ExpandDxtBaseImage(image) < 0) return -1;
    mask.width = image.width;
    mask.height = image.height;
    mask.pixels = AllocLibBuffer<uint8_t>(static_cast<size_t>(image.width) * image.height);
    return mask.pixels ? TakeBluePart(mask, image, 0, 0) : -1;
}

}  // namespace

int LoadMaskImageFile(const char* path) {
    WaitWhileInactive();
    MaskRecord* mask = FindHandleRecord<MaskRecord>(NewHandle(HandleType::Mask));
    if (!mask) return -1;
    const bool asynchronous = GetUseAsyncLoadFlag();
    const std::u16string name = asynchronous ? MakeFullPath(NarrowToWide(path)) : NarrowToWide(path);
    return LoadNewHandle(mask->handle, asynchronous, [mask, name] { return LoadMask(*mask, name); });
}

int SetMaskImageFromBaseImage(const BaseImage& image, int x, int y, int mask) {
    MaskRecord* record = FindLoadedRecord<MaskRecord>(mask);
    if (!record || x < 0 || y < 0 || x > image.width - record->width || y > image.height - record->height) return -1;
    if (image.format.block == BlockFormat::None) return TakeBluePart(*record, image, x, y);
    const auto expanded = ExpandedDxtCopy(image);
    return expanded ? TakeBluePart(*record, *expanded, x, y) : -1;
}

int DeleteMaskHandle(int mask) { return ReleaseHandle(mask); }
int DeleteAllMaskHandles() { return ReleaseHandlesOfType(HandleType::Mask); }

int QueryMaskSize(int* width, int* height, int mask) {
    const MaskRecord* record = FindLoadedRecord<MaskRecord>(mask);
    if (!record) return -1;
    if (width) *width = record->width;
    if (height) *height = record->height;
    return 0;
}

}  // namespace qz
