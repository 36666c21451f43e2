/*
 * Loads a picture and then applies what ImageLoadOptions asks for: blocks are expanded first, then
 * alpha is multiplied in or a transparent colour cleared. Both of the latter go through
 * ChangeAsARGB8, which builds a new image and replaces the old one only at its end.
 */
#include "QzImageLoadOptions.h"

#include <utility>

#include "QzColorRecords.h"
#include "QzPixelChange.h"

namespace qz {

namespace {

// The image becomes ARGB8, without mip levels, and each of its pixels what `change` makes of it.
template <class Change>
int ChangeAsARGB8(BaseImage& image, Change change) {
    BaseImage converted;
    if (ExpandDxtBaseImage(image) < 0) return -1;
    const int faces = std::max(image.cubeFaces, 1);
    // The faces of a cube lie below one another in one tall image, so a single pass changes them
    // all: six of 64 rows make 384. The height goes back to that of one face at the end.
    if (CreateBaseImageARGB8(image.width, image.height * faces, converted) < 0) return -1;
    const size_t faceBytes = GetBaseImageDataSize(image) / faces;
    for (int face = 0; face < faces; ++face) {
        const PixelSource source(image.pixels.get() + face * faceBytes, image.pitch, image.format);
        if (ConvertPixelFormatRect(converted, 0, face * image.height, source, {0, 0, image.width, image.height}) < 0)
            return -1;
    }
    ChangePixels(converted, false, change);
    converted.height = image.height;
    converted.cubeFaces = image.cubeFaces;
    image = std::move(converted);
    return 0;
}

int ApplyOptions(BaseImage& image, const ImageLoadOptions& options) {
    if (options.expandBlocks && ExpandDxtBaseImage(image) < 0) return -1;
    if (!options.premultiply) return 0;
    if (image.format.HasAlpha() || !options.transparentColor) return PremultiplyBaseImage(image);
    // Pixels without alpha arrive opaque, so the key needs alpha 255: 0xFF00FF becomes 0xFFFF00FF.
    const uint32_t key = MakeColorU8(0, 0, 0, 255) | *options.transparentColor;
    return ChangeAsARGB8(image, [key](uint32_t pixel) { return pixel == key ? 0 : pixel; });
}

}  // namespace

int PremultiplyBaseImage(BaseImage& image) {
    return image.format.HasAlpha() ? ChangeAsARGB8(image, PremultiplyPixel) : 0;
}

int LoadImageWithOptions(const ImageSource& source, BaseImage& image, const ImageLoadOptions& options) {
    if (LoadImageToBaseImage(source, image, options.mirror) == 0 && ApplyOptions(image, options) == 0) return 0;
    image = {};
    return -1;
}

}  // namespace qz
