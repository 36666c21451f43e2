#pragma once

#include <cstddef>

namespace win::gpu {

// Channels are named from the lowest bits up. An X is unused: it reads as alpha 1, also as a factor of a blend.
enum class Format {
    Rgba8,
    Rgbx8,
    Bgra8,
    Bgrx8,
    Bgr565,
    Bgra5551,
    Bgrx5551,
    Bgra4,
    Bgrx4,
    Rgba16,
    Rgba16Float,
    Rgba32Float,
    R8,
    R16,
    R16Float,
    R32Float,
    Rg8,
    Rg16,
    Rg16Float,
    Rg32Float,
    Grey8,  // the grey ones read the same in red, green and blue, and are no targets
    Grey16,
    GreyAlpha8,
    Dxt1,
    Dxt3,
    Dxt5,
    Bc7,
    Bc7Srgb,
    Depth16,  // shaders read a depth in red
    Depth24,
    Depth32Float,
    Count
};

// How a format lies in memory. A block is one texel, or 4 x 4 in the compressed formats.
struct Layout {
    int blockBytes;
    int blockSide = 1;

    int Blocks(int texels) const { return (texels + blockSide - 1) / blockSide; }
    size_t RowBytes(int width) const { return static_cast<size_t>(Blocks(width)) * blockBytes; }
    size_t OffsetOf(int x, int y, size_t pitch) const { return Blocks(y) * pitch + RowBytes(x); }
    // Copies an area of that size. A pitch is the bytes from one row of blocks to the next.
    void CopyRows(int width, int height, const void* from, size_t fromPitch, void* to, size_t toPitch) const;
};
Layout LayoutOf(Format format);

bool HasAlpha(Format format);
bool IsDepth(Format format);

// Whether the card has textures of the format.
bool CanSample(Format format);
// Whether it can draw into them with that many samples; for a depth format, whether it can test depth in them.
bool CanDrawTo(Format format, int samples = 1);

}  // namespace win::gpu
