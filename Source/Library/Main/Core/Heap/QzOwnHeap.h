#pragma once

#include "QzHeap.h"

// A private heap, perhaps over memory that its owner provides. A block is named by its tag, and its bytes begin at
// `tag->user`. Any thread may call these functions. Misuse of a block stops the process, with the reason in the log.
namespace qz {

struct HeapSettings {
    HeapMode mode = HeapMode::SizeClasses;
    size_t alignment = 0;              // of every block; rounded up to a multiple of 16
    PageProvider* provider = nullptr;  // null for a heap that never grows
    size_t growthUnit = 0;
    std::span<std::byte> firstMemory;

    // With separate tags the heap writes nothing into the memory that it manages, but into these two arrays.
    bool separateTags = false;
    std::span<MemTag> tags;
    std::span<HeapMemory> memories;
};

// 0, or -1 when separate tags lack an array or the first memory is refused. ShutdownHeap ends the heap.
int SetupHeap(LibHeap& heap, const HeapSettings& settings);

// Null for a size of 0, for a heap of an unknown mode, and when memory or tags run out. With `noDump` the log never
// shows the block.
MemTag* AllocateMemory(LibHeap& heap, size_t size, Placement placement = {}, bool noDump = false,
                       std::source_location caller = std::source_location::current());

// The block at its new size, perhaps elsewhere; null when that fails, and the old block stays as it was.
MemTag* ReallocMemory(MemTag* block, size_t size, size_t alignment = 0,
                      std::source_location caller = std::source_location::current());

int FreeMemory(MemTag* block);             // 0, also for null
int SetHeapTime(LibHeap& heap, int time);  // later blocks carry its low 16 bits; 0

}  // namespace qz
