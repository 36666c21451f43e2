#pragma once

#include <cstdint>
#include <optional>

#include "QzBaseImage.h"

// What may be done to a picture as it is loaded. Each function returns 0, or -1 on failure.
namespace qz {

struct ImageLoadOptions {
    bool mirror = false;
    bool expandBlocks = false;
    bool premultiply = false;
    // 0xRRGGBB. A premultiplied load turns a picture without alpha into ARGB8, and its pixels of this colour into 0.
    std::optional<uint32_t> transparentColor{};
};

// On failure the image is empty.
int LoadImageWithOptions(const ImageSource& source, BaseImage& image, const ImageLoadOptions& options);

// Turns an image with alpha into ARGB8 and multiplies its colours by it. One without alpha stays as it is.
int PremultiplyBaseImage(BaseImage& image);

}  // namespace qz
