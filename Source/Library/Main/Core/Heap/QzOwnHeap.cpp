/*
 * Puts locking, misuse checks and stamping around the functions that find, resize and release
 * blocks. SetupHeap has to run first, because the other calls use the lock, lists and settings
 * that it prepares. A block gets its caller, id and time when it is handed out and again when it
 * is resized. One that can't be resized where it is moves by way of an allocation, a copy and a
 * free.
 */
#include "QzOwnHeap.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace qz {

namespace {

template <class Record>
HeapPool<Record> MakePool(std::span<Record> records) {
    HeapPool<Record> pool{.length = static_cast<int>(records.size())};
    // Runs backwards so that the list begins with the first record: of three, 2 is linked to null,
    // 1 to 2 and 0 to 1.
    for (size_t i = records.size(); i-- > 0;) pool.unused = new (&records[i]) Record{.next = pool.unused};
    return pool;
}

MemTag* Stamp(MemTag* tag, size_t size, bool noDump, std::source_location caller) {
    LibHeap& heap = *tag->memory->heap;
    GiveToUser(tag, size, {.caller = caller, .id = heap.nextId++ % blockIdEnd, .time = heap.time, .noDump = noDump});
    return tag;
}

}  // namespace

int SetupHeap(LibHeap& heap, const HeapSettings& settings) {
    const LibLockGuard guard(heap.lock);
    // RoundUp leaves an alignment of 0 at 0, so the maximum lifts it to blockAlignment.
    heap = {.provider = settings.provider,
            .growthUnit = std::min(settings.growthUnit, largestBlock / 2),
            .mode = settings.mode,
            .alignment = std::max(RoundUp(settings.alignment, blockAlignment), blockAlignment),
            .separateTags = settings.separateTags};
    if (settings.separateTags) {
        if (settings.tags.empty() || settings.memories.empty()) return -1;
        heap.tagPool = MakePool(settings.tags);
        heap.memoryPool = MakePool(settings.memories);
    }
    return settings.firstMemory.empty() ? 0 : InsertHeapMemory(heap, settings.firstMemory);
}

MemTag* AllocateMemory(LibHeap& heap, size_t size, Placement placement, bool noDump, std::source_location caller) {
    const LibLockGuard guard(heap.lock);
    MemTag* tag = size > 0 ? TakePlacedBlock(heap, size, placement) : nullptr;
    return tag ? Stamp(tag, size, noDump, caller) : nullptr;
}

MemTag* ReallocMemory(MemTag* block, size_t size, size_t alignment, std::source_location caller) {
    if (!block) return nullptr;
    RequireTag(block, u"ReallocMemory");
    if (size == 0) return nullptr;
    RequireGuards(block, u"ReallocMemory");
    RequireInUse(block, u"ReallocMemory", u"再確保をしよう");
    LibHeap& heap = *block->memory->heap;
    // AllocateMemory and FreeMemory take this lock again below, so it has to admit the thread that
    // already holds it.
    const LibLockGuard guard(heap.lock);
    if (ResizeBlock(block, size, alignment)) return Stamp(block, size, false, caller);
    MemTag* moved = AllocateMemory(heap, size, {.alignment = alignment}, false, caller);
    if (!moved) return nullptr;
    // Growing from 100 to 300 bytes copies 100, and so does shrinking from 300 to 100.
    std::memcpy(moved->user, block->user, std::min<size_t>(size, block->userSize));
    FreeMemory(block);
    return moved;
}

int FreeMemory(MemTag* block) {
    if (!block) return 0;
    RequireTag(block, u"FreeMemory");
    RequireGuards(block, u"FreeMemory");
    RequireInUse(block, u"FreeMemory", u"再度解放しよう");
    const LibLockGuard guard(block->memory->heap->lock);
    TakeFromUser(block);
    ReleaseBlock(block);
    return 0;
}

int SetHeapTime(LibHeap& heap, int time) {
    const LibLockGuard guard(heap.lock);
    heap.time = static_cast<uint16_t>(time);
    return 0;
}

}  // namespace qz
