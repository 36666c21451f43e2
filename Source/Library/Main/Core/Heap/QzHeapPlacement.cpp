// Blocks in places that somebody chooses: aligned ones, and those of a heap in list mode, from its bottom or its top.
#include <numeric>
#include <optional>

#include "QzHeapSteps.h"

namespace qz {

namespace {

struct Request {
    size_t blockSize;
    size_t alignment;
    bool fromTop;
};

// How much of a free block's start must stay free for the new block to stand as asked: nothing, or enough for a block
// of its own. No value when the new block doesn't fit.
std::optional<size_t> FindGap(const MemTag& free, const Request& request) {
    if (free.size < request.blockSize) return std::nullopt;
    const size_t spare = free.size - request.blockSize, smallest = BlockSize(1, free.isSeparate);
    const uintptr_t user = AddressOf(free.user);
    size_t gap = RoundUp(user, request.alignment) - user;
    if (gap > 0 && gap < smallest) gap += RoundUp(smallest - gap, request.alignment);
    if (gap > spare) return std::nullopt;
    const size_t highest = gap + (spare - gap) / request.alignment * request.alignment;
    return request.fromTop && highest >= smallest ? highest : gap;
}

MemTag* FindInList(const LibHeap& heap, const Request& request) {
    MemTag* found = nullptr;
    for (MemTag* tag = heap.freeLists[0][0]; tag && (!found || request.fromTop); tag = tag->nextFree) {
        if (FindGap(*tag, request)) found = tag;
    }
    return found;
}

// The order of the list: the newest memory first, and within one memory the lowest block.
bool StandsBefore(const MemTag& a, const MemTag& b) {
    if (a.memory == b.memory) return a.user < b.user;
    const HeapMemory* older = a.memory->next;
    while (older && older != b.memory) older = older->next;
    return older != nullptr;
}

}  // namespace

MemTag* FindFreeBlockBefore(const LibHeap& heap, const MemTag* tag) {
    MemTag* before = nullptr;
    for (MemTag* free = heap.freeLists[0][0]; free && StandsBefore(*free, *tag); free = free->nextFree) before = free;
    return before;
}

MemTag* TakePlacedBlock(LibHeap& heap, size_t size, Placement placement) {
    constexpr size_t largestAlignment = 1 << 30;
    if (size > largestBlock / 2 || placement.alignment > largestAlignment || !heap.CanMakeTag()) return nullptr;
    const size_t alignment = std::lcm(heap.alignment, std::max(placement.alignment, blockAlignment));
    if (alignment > largestAlignment) return nullptr;
    const bool inList = heap.mode == HeapMode::List;
    if (!inList && heap.mode != HeapMode::SizeClasses) return nullptr;
    // A block that ends as it begins leaves the next one aligned.
    const Request request = {.blockSize = RoundUp(BlockSize(size, heap.separateTags), heap.alignment),
                             .alignment = alignment,
                             .fromTop = inList && placement.fromTop};
    const size_t largestGap = alignment == blockAlignment ? 0 : alignment + BlockSize(1, heap.separateTags);
    MemTag* tag = inList ? FindInList(heap, request) : FindFreeBlock(heap, request.blockSize + largestGap);
    if (!tag) tag = GrowHeap(heap, RoundUp(size, alignment), request.blockSize + largestGap);
    if (!tag) return nullptr;

    const size_t gap = *FindGap(*tag, request);
    if (gap > 0 && !heap.CanMakeTag()) return nullptr;
    UnlinkFree(heap, tag);
    if (gap > 0) {
        tag = SplitBlock(tag, gap);
        LinkFree(heap, tag->previous);
    }
    UseBlock(heap, tag, request.blockSize);
    return tag;
}

}  // namespace qz
