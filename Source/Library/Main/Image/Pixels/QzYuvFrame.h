#pragma once

#include <cstdint>
#include <span>

#include "QzBaseImage.h"

// The frames of movies, as decoders give them: rows without padding, U for Cb and V for Cr.
namespace qz {

enum class YuvLayout {
    Yuy2,  // packed: Y0 U Y1 V
    Uyvy,  // packed: U Y0 V Y1
    Yvyu,  // packed: Y0 V Y1 U
    Nv12,  // a plane of Y, then U and V in pairs for 2 x 2 pixels
    Nv11,  // a plane of Y, then U and V in pairs for 4 x 1 pixels
    Yv12,  // a plane of Y, then one of V and one of U for 2 x 2 pixels
};

// Into the top left corner of a 32-bit image as opaque colours. What is left over of an odd side isn't written. -1 when
// the frame is too short or the image too small.
int YuvFrameToImage(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, BaseImage& image);

// Into a plane of Y and one of pairs of U and V. The latter has the rows of the layout's own chroma, `width` bytes
// long, or half that for NV11. -1 when the frame is too short.
int YuvFrameToPlanes(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, uint8_t* luma,
                     uint8_t* chroma);

}  // namespace qz
