#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "gpu_device.h"

namespace win::gpu {

// Vertices, indices or constants that outlast a draw. They lie in plain memory, and the card's copy catches up at the
// next draw that reads them. What changes with every draw needs no buffer: see Elements in gpu_draw.h.
class Buffer : LiveObject {
public:
    // It holds zeros. Null for a size of 0, and when there is no memory.
    static std::shared_ptr<Buffer> Create(size_t size);
    ~Buffer();

    std::span<const uint8_t> Bytes() const { return bytes_; }
    // Costs the card nothing when the bytes are the same as before. What would lie outside is an error.
    void Write(size_t offset, const void* bytes, size_t count);
    // For the caller to write into until the next draw. Empty when the range lies outside.
    std::span<uint8_t> Edit(size_t offset, size_t count);

    // OpenGL's name of the card's copy, which is up to date and filled up with zeros to `atLeast` bytes.
    unsigned Use(size_t atLeast = 0);

private:
    explicit Buffer(size_t size) : bytes_(size) {}

    std::vector<uint8_t> bytes_;
    unsigned name_ = 0;
    size_t sizeOnCard_ = 0;
    size_t changedFrom_ = 0, changedTo_ = 0;
};

}  // namespace win::gpu
