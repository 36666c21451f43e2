#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "QzBaseImage.h"
#include "QzPixelMath.h"

// The frames of movies, as decoders give them. U stands for Cb and V for Cr.
namespace qz {

// Where one kind of sample lies in memory.
struct YuvSamples {
    const uint8_t* first = nullptr;
    ptrdiff_t pitch = 0;  // bytes from row to row
    int step = 1;         // bytes from sample to sample

    const uint8_t* Row(int y) const { return first + y * pitch; }
};

// A picture in somebody else's memory. Each side of its chrominance is that of the picture, or half or a quarter of it,
// rounded down.
struct YuvPicture {
    YuvSamples y, u, v;
    int width = 0, height = 0;
    int chromaWidth = 0, chromaHeight = 0;
};

// Converts to opaque colours in the top left corner of a 32-bit image that is large enough. The last pixel of an odd
// side takes the last sample of chrominance.
void YuvPictureToImage(const YuvPicture& picture, YuvRange range, BaseImage& image);

// Copies into a plane of Y with rows of `picture.width` bytes, and one of pairs of U and V.
void YuvPictureToPlanes(const YuvPicture& picture, uint8_t* luma, uint8_t* chroma, ptrdiff_t chromaPitch);

// The layouts of frames that lie in one block of memory, whose rows have no padding.
enum class YuvLayout {
    Yuy2,  // packed: Y0 U Y1 V
    Uyvy,  // packed: U Y0 V Y1
    Yvyu,  // packed: Y0 V Y1 U
    Nv12,  // a plane of Y, then U and V in pairs for 2 x 2 pixels
    Nv11,  // a plane of Y, then U and V in pairs for 4 x 1 pixels
    Yv12,  // a plane of Y, then one of V and one of U for 2 x 2 pixels
};

// The picture in a frame; nothing when the frame is too short.
std::optional<YuvPicture> FindYuvPicture(YuvLayout layout, std::span<const uint8_t> frame, int width, int height);

// Converts to opaque colours in the top left corner of a 32-bit image. The last pixel of an odd side isn't written. -1
// when the frame is too short or the image too small.
int YuvFrameToImage(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, BaseImage& image,
                    YuvRange range = YuvRange::Full);

// Copies into a plane of Y and one of pairs of U and V. The latter has the rows of the layout's own chroma, `width`
// bytes long, or half that for NV11. -1 when the frame is too short.
int YuvFrameToPlanes(YuvLayout layout, std::span<const uint8_t> frame, int width, int height, uint8_t* luma,
                     uint8_t* chroma);

}  // namespace qz
