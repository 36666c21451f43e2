#include "QzChar.h"
#include "QzGraphicsTypes.h"
#include "QzMaskScreen.h"
#include "QzWindowSystem.h"

// Masks: pictures of which only the blue part counts.
namespace qz {

namespace {

// Pixels of three bytes, the first of them blue.
int LoadMaskPicture(const char* path, BaseImage& picture) {
    BaseImage image;
    if (LoadImageToBaseImage(ImageSource(NarrowToWide(path)), image) < 0 || ExpandDxtBaseImage(image) < 0) return -1;
    if (CreateBaseImageRGB8(image.width, image.height, picture) < 0) return -1;
    return ConvertPixelFormatRect(picture, 0, 0, image, {0, 0, image.width, image.height});
}

}  // namespace

int LoadMaskImageFile(const char* path) {
    WaitWhileInactive();
    BaseImage picture;
    if (LoadMaskPicture(path, picture) < 0) return -1;
    auto pixels = AllocLibBuffer<uint8_t>(static_cast<size_t>(picture.width) * picture.height);
    MaskRecord* mask = pixels ? FindHandleRecord<MaskRecord>(NewHandle(HandleType::Mask)) : nullptr;
    if (!mask) return -1;

    for (int y = 0; y < picture.height; ++y) {
        const uint8_t* blue = picture.Row(y);
        uint8_t* row = pixels.get() + static_cast<ptrdiff_t>(y) * picture.width;
        for (int x = 0; x < picture.width; ++x) row[x] = blue[3 * x];
    }
    mask->width = picture.width;
    mask->height = picture.height;
    mask->pixels = std::move(pixels);
    return mask->handle;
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
