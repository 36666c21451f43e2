#pragma once

#include <cstdint>

#include "QzMemory.h"

// A queue of bytes, first in, first out. The buffer grows and never shrinks; an empty value `{}` frees it.
namespace qz {

struct RingBuffer {
    LibBuffer<uint8_t> data;
    int64_t size = 0;
    int64_t readPosition = 0;  // of the oldest byte; the others follow and wrap around
    int64_t storedBytes = 0;
};

// Makes room for that many more bytes. -1 when memory runs out, and then the buffer is empty.
int ReserveRingBuffer(RingBuffer& ring, int64_t length);

int WriteRingBuffer(RingBuffer& ring, const void* source, int64_t length);  // 0, or -1 when there is no room

// Takes bytes out, or only looks at them with `peek`. -1 when fewer are stored, and then nothing happens.
int ReadRingBuffer(RingBuffer& ring, void* destination, int64_t length, bool peek = false);

}  // namespace qz
