#pragma once

#include "QzHeap.h"

// The steps that the heap's own files share.
namespace qz {

// The tag of a new block at `start`, behind `previous`. The heap must be able to make one.
MemTag* MakeTag(HeapMemory& memory, std::byte* start, size_t size, MemTag* previous);
MemTag* SplitBlock(MemTag* tag, size_t firstSize);  // gives the second part

void LinkFree(LibHeap& heap, MemTag* tag);
void UnlinkFree(LibHeap& heap, MemTag* tag);

// A free block of at least this size from the lists by size, or null.
MemTag* FindFreeBlock(const LibHeap& heap, size_t blockSize);

// In list mode, the free block that this one has to follow, or null.
MemTag* FindFreeBlockBefore(const LibHeap& heap, const MemTag* tag);

// Marks a block that is in no free list as used, after splitting off its excess.
void UseBlock(LibHeap& heap, MemTag* tag, size_t blockSize);

// Takes memory from the provider for `need` bytes in a block of `blockSize`. Gives the free block that covers the new
// memory, or null.
MemTag* GrowHeap(LibHeap& heap, size_t need, size_t blockSize);
void RemoveHeapMemory(HeapMemory* memory);

}  // namespace qz
