#include "QzHeap.h"

#include <bit>
#include <new>

#include "QzHeapSteps.h"

namespace qz {

namespace {

// Makes one block of this one and the next.
inline void JoinNext(LibHeap& heap, MemTag* tag) {
    MemTag* joined = tag->next;
    tag->size += joined->size;
    tag->next = joined->next;
    if (tag->next) tag->next->previous = tag;
    if (heap.separateTags) heap.tagPool.GiveBack(joined);
}

bool IsFree(const MemTag* tag) { return tag && tag->isFree; }

// Takes the block out of the used ones, and joins it with the block behind it if that is free.
inline void OpenBlock(LibHeap& heap, MemTag* tag) {
    heap.used.Remove(*tag);
    --tag->memory->usedBlocks;
    if (!IsFree(tag->next)) return;
    UnlinkFree(heap, tag->next);
    JoinNext(heap, tag);
}

}  // namespace

SizeClass ClassOf(size_t blockSize) {
    const int first = std::bit_width(blockSize | 1) - 1;
    return {static_cast<uint8_t>(first),
            static_cast<uint8_t>((blockSize << SizeClass::secondBits >> first) % SizeClass::secondLevels)};
}

MemTag* MakeTag(HeapMemory& memory, std::byte* start, size_t size, MemTag* previous) {
    const bool separate = memory.heap->separateTags;
    if (!separate) AllowAccess(start, sizeof(MemTag));
    void* place = separate ? static_cast<void*>(memory.heap->tagPool.Take()) : start;
    auto* tag = new (place) MemTag{.isSeparate = separate,
                                   .size = size,
                                   .user = separate ? start : start + sizeof(MemTag),
                                   .previous = previous,
                                   .next = previous ? previous->next : nullptr,
                                   .memory = &memory};
    if (previous) previous->next = tag;
    if (tag->next) tag->next->previous = tag;
    return tag;
}

MemTag* SplitBlock(MemTag* tag, size_t firstSize) {
    MemTag* rest = MakeTag(*tag->memory, tag->Start() + firstSize, tag->size - firstSize, tag);
    tag->size = firstSize;
    if (!tag->isSeparate) tag->SetEndGuard();
    return rest;
}

void LinkFree(LibHeap& heap, MemTag* tag) {
    const bool byPlace = heap.mode == HeapMode::List;
    const auto [first, second] = tag->sizeClass = byPlace ? SizeClass() : ClassOf(tag->size);
    MemTag* before = byPlace ? FindFreeBlockBefore(heap, tag) : nullptr;
    MemTag*& link = before ? before->nextFree : heap.freeLists[first][second];
    tag->isFree = true;
    tag->previousFree = before;
    tag->nextFree = link;
    if (link) link->previousFree = tag;
    link = tag;
    heap.firstLevel |= uint64_t{1} << first;
    heap.secondLevel[first] |= uint32_t{1} << second;
    heap.free.Add(*tag);
}

void UnlinkFree(LibHeap& heap, MemTag* tag) {
    heap.free.Remove(*tag);
    tag->isFree = false;
    if (tag->nextFree) tag->nextFree->previousFree = tag->previousFree;
    if (tag->previousFree) {
        tag->previousFree->nextFree = tag->nextFree;
        return;
    }
    const auto [first, second] = tag->sizeClass;
    heap.freeLists[first][second] = tag->nextFree;
    if (tag->nextFree) return;
    heap.secondLevel[first] &= ~(uint32_t{1} << second);
    if (!heap.secondLevel[first]) heap.firstLevel &= ~(uint64_t{1} << first);
}

MemTag* FindFreeBlock(const LibHeap& heap, size_t blockSize) {
    // The class of the size itself has blocks that are too small. But its latest was often freed with this very size.
    const SizeClass own = ClassOf(blockSize);
    if (MemTag* latest = heap.freeLists[own.first][own.second]; latest && latest->size >= blockSize) return latest;

    // Rounded up to the next class, so that every block of the class found is large enough.
    const size_t classWidth = std::bit_floor(blockSize) / SizeClass::secondLevels;
    auto [first, second] = ClassOf(blockSize + classWidth - 1);
    uint32_t seconds = heap.secondLevel[first] & (~uint32_t{0} << second);
    if (!seconds) {
        const uint64_t firsts = heap.firstLevel & (~uint64_t{1} << first);
        if (!firsts) return nullptr;
        first = static_cast<uint8_t>(std::countr_zero(firsts));
        seconds = heap.secondLevel[first];
    }
    MemTag* tag = heap.freeLists[first][std::countr_zero(seconds)];
    if (tag->size < blockSize) {
        StopForDamage(nullptr, u"TLSF カテゴリ構造エラー %d  MemTag->Size %d", heap.separateTags ? 1 : 2,
                      static_cast<int>(tag->size));
    }
    return tag;
}

void UseBlock(LibHeap& heap, MemTag* tag, size_t blockSize) {
    const bool restIsABlock = tag->size >= blockSize + BlockSize(1, heap.separateTags);
    if (restIsABlock && heap.CanMakeTag()) LinkFree(heap, SplitBlock(tag, blockSize));
    heap.used.Add(*tag);
    ++tag->memory->usedBlocks;
}

MemTag* TakeBlock(LibHeap& heap, size_t size) {
    if (size > largestBlock) return nullptr;
    const size_t blockSize = BlockSize(size);
    MemTag* tag = FindFreeBlock(heap, blockSize);
    if (!tag) tag = GrowHeap(heap, RoundUp(size, blockAlignment), blockSize);
    if (!tag) return nullptr;
    UnlinkFree(heap, tag);
    UseBlock(heap, tag, blockSize);
    return tag;
}

void ReleaseBlock(MemTag* tag) {
    HeapMemory* memory = tag->memory;
    LibHeap& heap = *memory->heap;
    OpenBlock(heap, tag);
    if (IsFree(tag->previous)) {
        tag = tag->previous;
        UnlinkFree(heap, tag);
        JoinNext(heap, tag);
    }
    LinkFree(heap, tag);
    if (memory->usedBlocks == 0 && memory->isProvided) RemoveHeapMemory(memory);
}

bool ResizeBlock(MemTag* tag, size_t size, size_t alignment) {
    if (size > largestBlock || (alignment != 0 && AddressOf(tag->user) % alignment != 0)) return false;
    const size_t blockSize = BlockSize(size, tag->isSeparate);
    if (blockSize > tag->size + (IsFree(tag->next) ? tag->next->size : 0)) return false;
    LibHeap& heap = *tag->memory->heap;
    OpenBlock(heap, tag);
    UseBlock(heap, tag, blockSize);
    return true;
}

}  // namespace qz
