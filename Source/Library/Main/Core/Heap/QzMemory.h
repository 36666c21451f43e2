#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <source_location>

// The library's memory. Each block remembers who asked for it, and those still alive when the library ends are listed
// in the log. Blocks are aligned to 16 bytes. Pixels and other bulk data live here; small bookkeeping may use the
// standard containers.
namespace qz {

// The block, or null when memory runs out. A size of 0 counts as 1.
void* AllocLibMemory(size_t size, std::source_location caller = std::source_location::current());
void* AllocLibMemoryZeroed(size_t size, std::source_location caller = std::source_location::current());

// The block at its new size, perhaps elsewhere; null when that fails, and the old block stays as it was.
void* ReallocLibMemory(void* block, size_t size, std::source_location caller = std::source_location::current());

// The same at a multiple of `alignment`, which counts as 16 when it is less. With `noDump` the log never shows the
// block, so that it can't give away what a game keeps encrypted.
void* AllocLibMemoryAligned(size_t size, size_t alignment, bool noDump = false,
                            std::source_location caller = std::source_location::current());
void* ReallocLibMemoryAligned(void* block, size_t size, size_t alignment,
                              std::source_location caller = std::source_location::current());

void FreeLibMemory(void* block);

int GetLibMemoryBlockCount();
size_t GetLibMemoryTotalSize();  // the sum of the requested sizes
void LogLibMemoryTotal();

int DumpLibMemory();   // lists every block in the log
int CheckLibMemory();  // returns only when both heaps are intact; a damaged one stops the process
int TickLibMemory();   // once a frame

// Gives everything back, blocks in use as well. The next allocation starts anew.
int TerminateLibMemory();

struct LibMemoryDeleter {
    void operator()(void* block) const { FreeLibMemory(block); }
};

// A block that frees itself.
template <class Element>
using LibBuffer = std::unique_ptr<Element[], LibMemoryDeleter>;

// Room for `count` elements, or null when memory runs out or the size makes no sense.
template <class Element>
LibBuffer<Element> AllocLibBuffer(size_t count, std::source_location caller = std::source_location::current()) {
    static_assert(std::is_trivial_v<Element>);
    if (count > PTRDIFF_MAX / sizeof(Element)) return nullptr;
    return LibBuffer<Element>(static_cast<Element*>(AllocLibMemory(count * sizeof(Element), caller)));
}
template <class Element>
LibBuffer<Element> AllocLibBufferZeroed(size_t count, std::source_location caller = std::source_location::current()) {
    static_assert(std::is_trivial_v<Element>);
    if (count > PTRDIFF_MAX / sizeof(Element)) return nullptr;
    return LibBuffer<Element>(static_cast<Element*>(AllocLibMemoryZeroed(count * sizeof(Element), caller)));
}

}  // namespace qz
