/*
 * Serves allocations from two heaps, one for requests of up to 65536 bytes and one for larger
 * ones, both used under memoryLock. A small request first tries the calling thread's own lists,
 * which need no lock, and turns to a heap only when they have no block of that size. Freed blocks
 * go to those lists first as well. Each block handed out is stamped with its caller, number and
 * time, and the user's pointer lies directly behind its tag. A shutdown raises heapLife, which
 * tells the threads that their kept blocks are gone.
 */
#include "QzMemory.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>

#include "QzHeap.h"
#include "QzMemoryDebug.h"
#include "QzSystem.h"

namespace qz {

namespace {

constexpr size_t largestSmallSize = 65536;

// This lock is not recursive, so functions that run under it, such as DumpHeaps, must not call the
// public ones that take it.
std::mutex memoryLock;
constexpr LibHeap EmptyHeap(size_t growthUnit) { return {.provider = &osPages, .growthUnit = growthUnit}; }
constexpr size_t smallGrowthUnit = 4 << 20, bigGrowthUnit = 32 << 20;
// Constant initialization lets the constructors of global objects allocate already.
constinit LibHeap smallHeap = EmptyHeap(smallGrowthUnit);
constinit LibHeap bigHeap = EmptyHeap(bigGrowthUnit);
std::atomic<uint32_t> heapLife = 0;    // counts the shutdowns
std::atomic<uint16_t> memoryTime = 0;  // in seconds
std::atomic<uint32_t> nextIds = 0;

// What a thread has for itself, so that it needs no lock: small blocks that it freed lately and takes again, and
// numbers for its allocations.
class ThreadMemory {
public:
    // Otherwise the blocks that an ending thread kept would stay used in the heap.
    ~ThreadMemory() {
        const std::lock_guard guard(memoryLock);
        ReturnBlocks();
    }

    MemTag* Take(size_t blockSize) {
        // After a shutdown the lists may point into pages that are gone, so nothing is read from
        // them.
        if (blockSize >= sizeEnd || heapLife.load(std::memory_order_relaxed) != life_) return nullptr;
        List& list = lists_[blockSize / blockAlignment];
        MemTag* tag = list.first;
        if (tag) {
            list.first = tag->nextFree;
            --list.count;
        }
        return tag;
    }

    bool Keep(MemTag* tag) {
        if (tag->size >= sizeEnd) return false;
        if (heapLife.load(std::memory_order_relaxed) != life_) Forget();
        List& list = lists_[tag->size / blockAlignment];
        if (list.count == maximumCount) return false;
        // The heap still counts the block as used and has it in no free list, so `nextFree` can
        // serve as the link here.
        tag->nextFree = list.first;
        list.first = tag;
        ++list.count;
        return true;
    }

    // The caller holds the memory lock.
    void ReturnBlocks() {
        if (heapLife != life_) Forget();
        for (List& list : lists_) {
            while (list.first) {
                // The list moves on before the release, since the heap may then change `nextFree`
                // or merge the block.
                MemTag* tag = list.first;
                list.first = tag->nextFree;
                ReleaseBlock(tag);
            }
            list.count = 0;
        }
    }

    // Numbers come in runs of 256, so a thread touches the shared counter only once per run: the
    // first one gets 0 to 255, the next 256 to 511. Only the result is cut to the range below
    // blockIdEnd, so numbers repeat in time, and they don't show the order across threads.
    uint32_t NewId() {
        constexpr uint32_t idsAtOnce = 256;
        if (nextId_ % idsAtOnce == 0) nextId_ = nextIds.fetch_add(idsAtOnce, std::memory_order_relaxed);
        return nextId_++ % blockIdEnd;
    }

private:
    static constexpr size_t sizeEnd = 2048;
    static constexpr int maximumCount = 16;
    struct List {
        MemTag* first = nullptr;
        int count = 0;
    };

    // Drops the blocks of heaps that have been shut down.
    void Forget() {
        std::ranges::fill(lists_, List());
        life_ = heapLife;
    }

    List lists_[sizeEnd / blockAlignment];
    uint32_t life_ = 0;
    uint32_t nextId_ = 0;
};
constinit thread_local ThreadMemory threadMemory;

[[gnu::always_inline]] inline void Stamp(MemTag* tag, size_t size, bool noDump, std::source_location caller) {
    const uint16_t time = memoryTime.load(std::memory_order_relaxed);
    GiveToUser(tag, size, {.caller = caller, .id = threadMemory.NewId(), .time = time, .noDump = noDump});
}

MemTag* TagOf(void* block) { return static_cast<MemTag*>(block) - 1; }

bool IsWatched() { return libMemoryIsWatched.load(std::memory_order_relaxed); }

// The number of blocks in use, and the bytes that were asked for. The caller holds the memory lock, here and in all
// functions down to CheckHeaps.
BlockTotals CountUsedBlocks() {
    BlockTotals totals;
    for (const LibHeap* heap : {&smallHeap, &bigHeap}) {
        ForEachBlock(*heap, [&](MemTag& tag) {
            const size_t size = tag.userSize;
            totals.count += size > 0;
            totals.size += size;
        });
    }
    return totals;
}

void LogTotal() {
    const auto [count, size] = CountUsedBlocks();
    AddLogFormatUtf16(u"\tTotal size:%lld(%.3fkb)  Alloc num:%d", size, Kilobytes(size), count);
}

void DumpHeaps() {
    AddLogTextUtf16(u"\n");
    AddLogTextUtf16(u"Alloc memory dump\n");
    DumpHeapInfo(smallHeap);
    DumpHeapInfo(bigHeap);
    LogTotal();
    AddLogTextUtf16(u"\n");
}

void CheckHeaps() {
    HeapErrorCheck(smallHeap);
    HeapErrorCheck(bigHeap);
}

MemTag* TakeFromHeaps(size_t size, size_t alignment) {
    const std::lock_guard guard(memoryLock);
    LibHeap& heap = size <= largestSmallSize ? smallHeap : bigHeap;
    MemTag* tag = alignment > blockAlignment ? TakePlacedBlock(heap, size, {alignment}) : TakeBlock(heap, size);
    if (!tag) {
        // The dump comes first, because CheckHeaps ends the process at a fault.
        DumpHeaps();
        CheckHeaps();
    }
    return tag;
}

[[gnu::noinline]] void ReturnToHeap(MemTag* tag) {
    const std::lock_guard guard(memoryLock);
    ReleaseBlock(tag);
}

[[gnu::always_inline]] inline void* Allocate(size_t size, size_t alignment, bool noDump, std::source_location caller) {
    // Size 0 counts as 1, so that a block in use has a user size above 0, as CountUsedBlocks
    // expects.
    size = std::max<size_t>(size, 1);
    // A kept block promises no more than blockAlignment, so stricter requests go to the heap.
    const bool isPlain = size <= largestSmallSize && alignment <= blockAlignment;
    MemTag* tag = isPlain ? threadMemory.Take(BlockSize(size)) : nullptr;
    if (!tag) [[unlikely]] {
        tag = TakeFromHeaps(size, alignment);
        if (!tag) return nullptr;
    }
    Stamp(tag, size, noDump, caller);
    if (IsWatched()) [[unlikely]] {
        WatchNewBlock(u"mem alloc  ", tag);
    }
    return tag + 1;
}

// The block stays with the thread that frees it, whichever thread allocated it. The tag must not
// be touched after this.
[[gnu::always_inline]] inline void Release(MemTag* tag) {
    TakeFromUser(tag);
    if (!threadMemory.Keep(tag)) [[unlikely]] {
        ReturnToHeap(tag);
    }
}

bool ResizeInPlace(MemTag* tag, size_t size, size_t alignment) {
    const std::lock_guard guard(memoryLock);
    return ResizeBlock(tag, size, alignment);
}

}  // namespace

void* AllocLibMemory(size_t size, std::source_location caller) { return Allocate(size, 0, false, caller); }

void* AllocLibMemoryAligned(size_t size, size_t alignment, bool noDump, std::source_location caller) {
    return Allocate(size, alignment, noDump, caller);
}

void* AllocLibMemoryZeroed(size_t size, std::source_location caller) {
    void* block = AllocLibMemory(size, caller);
    if (block) std::memset(block, 0, size);
    return block;
}

void* ReallocLibMemory(void* block, size_t size, std::source_location caller) {
    return ReallocLibMemoryAligned(block, size, 0, caller);
}

void* ReallocLibMemoryAligned(void* block, size_t size, size_t alignment, std::source_location caller) {
    if (!block) return AllocLibMemoryAligned(size, alignment, false, caller);
    MemTag* const old = TagOf(block);
    const size_t oldSize = GetAllocSize(old);
    RequireGuards(old, u"ReallocMemory");
    if (size == 0) {
        DumpLibMemory();
        return nullptr;
    }
    MemTag* tag = ResizeInPlace(old, size, alignment) ? old : TakeFromHeaps(size, alignment);
    if (!tag) return nullptr;
    Stamp(tag, size, false, caller);
    if (tag != old) {
        // Growing from 100 to 300 bytes copies 100, and so does shrinking from 300 to 100. The
        // release comes last, as the copy still reads the old block.
        std::memcpy(tag->user, block, std::min(size, oldSize));
        Release(old);
    }
    if (IsWatched()) WatchNewBlock(u"mem realloc  ", tag);
    return tag->user;
}

void FreeLibMemory(void* block) {
    if (!block) return;
    MemTag* tag = TagOf(block);
    GetAllocSize(tag);  // stops the process unless the block is in use
    if (!tag->AreGuardsIntact()) StopForBrokenGuards(tag, u"FreeMemory");
    if (IsWatched()) [[unlikely]] {
        // The watch sees the tag while it is still in place; WatchAfterFree gets none, because the
        // block may be gone by then.
        WatchBeforeFree(tag);
        Release(tag);
        return WatchAfterFree();
    }
    Release(tag);
}

int GetLibMemoryBlockCount() {
    const std::lock_guard guard(memoryLock);
    return CountUsedBlocks().count;
}

size_t GetLibMemoryTotalSize() {
    const std::lock_guard guard(memoryLock);
    return CountUsedBlocks().size;
}

void LogLibMemoryTotal() {
    const std::lock_guard guard(memoryLock);
    LogTotal();
}

int DumpLibMemory() {
    const std::lock_guard guard(memoryLock);
    DumpHeaps();
    return 0;
}

int CheckLibMemory() {
    const std::lock_guard guard(memoryLock);
    CheckHeaps();
    return 0;
}

int TickLibMemory() {
    const uint16_t seconds = GetMillisecondCount() / 1000;
    // Only the thread that first sees a new second goes on, and it returns just its own kept
    // blocks. The test is for a change, not a larger value, so the wrap from 65535 to 0 does no
    // harm.
    if (memoryTime.exchange(seconds, std::memory_order_relaxed) == seconds) return 0;
    const std::lock_guard guard(memoryLock);
    threadMemory.ReturnBlocks();
    return 0;
}

// Voids all blocks that were handed out. heapLife rises under the lock, so a thread that returns
// its kept blocks later drops them instead. ShutdownHeap clears the settings too, hence the fresh
// heaps, which can serve allocations again.
int TerminateLibMemory() {
    const std::lock_guard guard(memoryLock);
    ++heapLife;
    ShutdownHeap(smallHeap);
    ShutdownHeap(bigHeap);
    smallHeap = EmptyHeap(smallGrowthUnit);
    bigHeap = EmptyHeap(bigGrowthUnit);
    return 0;
}

}  // namespace qz
