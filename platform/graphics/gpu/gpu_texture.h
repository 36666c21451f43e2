#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "gpu_device.h"
#include "gpu_format.h"
#include "types.h"

namespace win::gpu {

enum class Shape { Flat, Cube, Volume };

struct TextureDescription {
    Format format = Format::Rgba8;
    int width = 0, height = 0;
    int depth = 1;  // of a volume
    Shape shape = Shape::Flat;
    int levels = 1;
    int samples = 1;                     // with more than one it is a flat target of one level that no shader reads
    bool missingChannelsAreOne = false;  // else green and blue read 0 in a format without them
};

int LargestTexture(Shape shape);  // in texels a side
// The number of levels from that size down to one texel.
int CountLevels(int width, int height, int depth = 1);

// One level of one face. The faces of a cube are +x, -x, +y, -y, +z, -z.
struct Subresource {
    int level = 0, face = 0;
    bool operator==(const Subresource&) const = default;
};

// Texels on the card. Any texture is a target if CanDrawTo says so of its format. A new one holds zeros.
class Texture : LiveObject {
public:
    // Null when the card lacks the format, the size or the memory.
    static std::shared_ptr<Texture> Create(const TextureDescription& description);
    ~Texture();

    const TextureDescription& Description() const { return description_; }
    RECT Area(int level = 0) const;  // all of that level
    bool Has(Subresource part) const;
    // Whether the area lies within that level, and on the borders of blocks where it doesn't end with the level.
    bool Has(Subresource part, const RECT& area) const;

    // `pixels` is the first texel of the area, and `pitch` the bytes from one row of blocks to the next.
    void Write(Subresource part, const RECT& area, const void* pixels, size_t pitch);
    // The same for the slices of a volume from `front` to before `back`.
    void WriteSlices(int level, const RECT& area, int front, int back, const void* pixels, size_t pitch,
                     size_t slicePitch);
    // Waits for the card. Samples are averaged. Not for volumes.
    void Read(Subresource part, const RECT& area, void* pixels, size_t pitch);

    // OpenGL's name of it, for a use that shows its texels.
    unsigned Use();

private:
    explicit Texture(const TextureDescription& description);
    bool Allocate();
    void Erase(Subresource part);
    void Send(Subresource part, const RECT& area, int slice, const void* pixels, size_t pitch);

    const TextureDescription description_;
    unsigned name_ = 0;
    std::vector<Subresource> unwritten_;  // cleared only at the first use, since most are written whole before it
};

// What is drawn to, cleared or copied.
struct Surface {
    std::shared_ptr<Texture> texture;
    Subresource part;

    RECT Area() const { return texture->Area(part.level); }
    bool operator==(const Surface&) const = default;
};

}  // namespace win::gpu
