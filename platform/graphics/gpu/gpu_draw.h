#pragma once

#include <cstdint>
#include <span>

#include "gpu_state.h"

// Changing what surfaces hold. What can't be done is reported as an error and left out.
namespace win::gpu {

enum class Topology : uint8_t { Points = 1, Lines, LineStrip, Triangles, TriangleStrip, TriangleFan };

// Vertices or indices. When they lie in plain memory, each draw uploads the range that it reads.
struct Elements {
    std::span<const uint8_t> bytes;
    size_t stride = 0;         // 2 or 4 for indices
    Buffer* buffer = nullptr;  // when the bytes lie in one

    // What the buffer holds from that byte on.
    static Elements Of(Buffer& buffer, size_t offset, size_t stride);
};

// A draw is dropped when it would read past the bytes, or reads a texture that it draws to. A count of 0 is harmless.
// A point is moved to the middle of the pixel that it lies in.
void Draw(const State& state, Topology topology, const Elements& vertices, size_t first, size_t count);
// `baseVertex` is added to each of the `count` indices from `first` on.
void DrawIndexed(const State& state, Topology topology, const Elements& vertices, const Elements& indices, size_t first,
                 size_t count, int baseVertex = 0);

// Both clear the part of the area that lies within the surface.
void Clear(const Surface& target, const RECT& area, const Color& color);
void ClearDepth(const Surface& depthSurface, const RECT& area, float depth);

// Copies an area of a surface onto an area of a target, which cuts it off. It scales, converts the format and averages
// samples as needed. Both may be the same surface.
void Stretch(const Surface& source, const RECT& from, const Surface& target, const RECT& to, bool linear = false);
// Copies an area as it is between surfaces of one format, which need not be one of targets. It must lie within both.
void Copy(const Surface& source, const RECT& from, const Surface& destination, POINT to);

}  // namespace win::gpu
