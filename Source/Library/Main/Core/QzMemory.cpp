/*
 * Hands out memory blocks from two heaps, one for requests up to 64 KB and one for larger ones.
 * Each block begins with a MemTag, and the caller gets the address right behind it; a user size of
 * 0 in the tag marks a block as freed. Small freed blocks first go to lists of the freeing thread,
 * where later requests find them without a lock, while the heaps themselves are touched under
 * memoryLock. TickLibMemory gives the calling thread's lists back to the heaps, and
 * TerminateLibMemory makes every thread's lists stale by raising heapLife.
 */
#include "QzMemory.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <mutex>

#include "QzHeap.h"
#include "QzHeapAccess.h"
#include "QzSystem.h"

namespace qz {

namespace {

constexpr size_t largestSmallSize = 65536;

std::mutex memoryLock;
// Constant initialisation lets the constructors of other files' globals allocate already.
constinit LibHeap smallHeap(osPages, 4 << 20);
constinit LibHeap bigHeap(osPages, 32 << 20);
std::atomic<uint32_t> heapLife = 0;  // counts the shutdowns
std::atomic<uint32_t> memoryTime = 0;
std::atomic<uint32_t> nextIds = 0;

// What a thread has for itself, so that it needs no lock: small blocks that it freed lately and takes again, and
// numbers for its allocations.
class ThreadMemory {
public:
    ~ThreadMemory() {
        // A thread that ends must give its blocks back, as no other thread can reach its lists.
        const std::lock_guard guard(memoryLock);
        ReturnBlocks();
    }

    MemTag* Take(size_t blockSize) {
        // After a shutdown the lists still point into heaps that are gone. Null sends the caller
        // on to the heap.
        if (blockSize >= sizeEnd || heapLife.load(std::memory_order_relaxed) != life_) return nullptr;
        List& list = lists_[blockSize / 16];
        MemTag* tag = list.first;
        if (tag) {
            list.first = tag->nextFree;
            --list.count;
        }
        return tag;
    }

    // On false the caller still owns the block and must free it to its heap: the block is too
    // large, or its list already holds 16.
    bool Keep(MemTag* tag) {
        if (tag->size >= sizeEnd) return false;
        // Stale entries go first, or the new block would be linked to memory that no longer
        // exists.
        if (heapLife.load(std::memory_order_relaxed) != life_) Forget();
        List& list = lists_[tag->size / 16];
        if (list.count == maximumCount) return false;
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
                MemTag* tag = list.first;
                list.first = tag->nextFree;
                tag->memory->heap->Free(tag);
            }
            list.count = 0;
        }
    }

    // After 16,777,215 they start again.
    uint32_t NewId() {
        constexpr uint32_t idsAtOnce = 256, idEnd = 1 << 24;
        // The shared counter moves in steps of 256, so each range begins at a multiple of 256 and
        // the test notices when it is used up. One thread may have 0 to 255 and the next 256 to
        // 511, so the order of ids across threads isn't the order of allocation.
        if (nextId_ % idsAtOnce == 0) nextId_ = nextIds.fetch_add(idsAtOnce, std::memory_order_relaxed);
        return nextId_++ % idEnd;
    }

private:
    static constexpr size_t sizeEnd = 2048;
    static constexpr int maximumCount = 16;
    struct List {
        MemTag* first = nullptr;
        int count = 0;
    };

    // The heaps of these blocks are gone.
    void Forget() {
        std::ranges::fill(lists_, List());
        life_ = heapLife;
    }

    List lists_[sizeEnd / 16];
    uint32_t life_ = 0;
    uint32_t nextId_ = 0;
};
constinit thread_local ThreadMemory threadMemory;

void* GiveToUser(MemTag* tag, size_t size, std::source_location caller) {
    // The fields are atomic because a dump may read them under the lock while this thread writes
    // them without it.
    tag->caller.store(caller, std::memory_order_relaxed);
    tag->id.store(threadMemory.NewId(), std::memory_order_relaxed);
    tag->time.store(memoryTime.load(std::memory_order_relaxed), std::memory_order_relaxed);
    tag->userSize.store(size, std::memory_order_relaxed);
    // Everything is forbidden first and then the requested part is opened, so the rest stays
    // closed: 20 bytes in a block with room for 32 leave 12 forbidden. The other order would close
    // the user's bytes too.
    ForbidAccess(tag->User(), tag->size - sizeof *tag);
    AllowAccess(tag->User(), size);
    return tag->User();
}

// The tag of a block in use. Anything else stops the process.
MemTag* FindTag(void* block) {
    MemTag* tag = static_cast<MemTag*>(block) - 1;
    if (tag->magic != MemTag::magicId) {
        StopForDamage(nullptr,
                      u"GetAllocSize Error : メモリタグの MagicID が不正です、"
                      u"誤ったメモリアドレスが渡されたか、メモリが破壊されています");
    }
    if (tag->userSize.load(std::memory_order_relaxed) == 0) {
        StopForDamage(tag, u"GetAllocSize Error : 解放済みのメモリに対して確保メモリサイズの取得を行おうとしました");
    }
    return tag;
}

// The caller holds the memory lock. Blocks waiting in a thread's list have a user size of 0 and
// are passed over.
void ForEachUsedBlock(const std::function<void(MemTag&)>& visit) {
    for (const LibHeap* heap : {&smallHeap, &bigHeap}) {
        heap->ForEachBlock([&](MemTag& tag) {
            if (tag.userSize > 0) visit(tag);
        });
    }
}

// Runs under the memory lock, which isn't recursive, so nothing called from here may lock it
// again.
void DumpHeaps() {
    int blocks = 0;
    size_t size = 0;
    AddLogTextUtf16(u"\n");
    AddLogTextUtf16(u"Alloc memory dump\n");
    ForEachUsedBlock([&](MemTag& tag) {
        LogMemoryTagInfo(tag);
        ++blocks;
        size += tag.userSize;
    });
    AddLogFormatUtf16(u"\tTotal size:%lld(%.3fkb)  Alloc num:%d", static_cast<long long>(size), Kilobytes(size),
                      blocks);
    AddLogTextUtf16(u"\n");
}

void CheckHeaps() {
    smallHeap.Check();
    bigHeap.Check();
}

}  // namespace

void* AllocLibMemory(size_t size, std::source_location caller) {
    // A user size of 0 would look like a freed block.
    size = std::max<size_t>(size, 1);
    // An absurd size skips BlockSize and asks for more than a heap can have.
    const size_t blockSize = size > PTRDIFF_MAX ? SIZE_MAX : BlockSize(size);
    MemTag* tag = threadMemory.Take(blockSize);
    if (!tag) {
        const std::lock_guard guard(memoryLock);
        // The requested size decides, not the block's: 65536 bytes still go to the small heap,
        // 65537 to the big one.
        tag = (size <= largestSmallSize ? smallHeap : bigHeap).Allocate(blockSize);
        if (!tag) {
            DumpHeaps();
            CheckHeaps();
            return nullptr;
        }
    }
    return GiveToUser(tag, size, caller);
}

void* AllocLibMemoryZeroed(size_t size, std::source_location caller) {
    void* block = AllocLibMemory(size, caller);
    if (block) std::memset(block, 0, size);
    return block;
}

void* ReallocLibMemory(void* block, size_t size, std::source_location caller) {
    if (!block) return AllocLibMemory(size, caller);
    MemTag* tag = FindTag(block);
    if (!tag->AreGuardsIntact()) {
        StopForDamage(tag,
                      u"ReallocMemory Error : "
                      u"デバッグ領域の破壊を確認しました、メモリの不正なアクセスが発生したことが考えられます");
    }
    {
        const std::lock_guard guard(memoryLock);
        // The old block stays allocated and belongs to the caller, as it does when the move below
        // fails.
        if (size == 0) {
            DumpHeaps();
            return nullptr;
        }
        // The tag leads to the heap that owns the block, so the size needn't tell which one it is.
        if (size <= PTRDIFF_MAX && tag->memory->heap->Resize(tag, BlockSize(size)))
            return GiveToUser(tag, size, caller);
    }
    // The lock is released by now, because both calls below may take it themselves.
    void* moved = AllocLibMemory(size, caller);
    if (moved) {
        std::memcpy(moved, block, tag->userSize);
        FreeLibMemory(block);
    }
    return moved;
}

void FreeLibMemory(void* block) {
    if (!block) return;
    MemTag* tag = FindTag(block);
    if (!tag->AreGuardsIntact()) {
        StopForDamage(tag,
                      u"FreeMemory Error : "
                      u"デバッグ領域の破壊を確認しました、メモリの不正なアクセスが発生したことが考えられます");
    }
    ForbidAccess(block, tag->userSize);
    // From here on a second free of this block stops in FindTag. The line above needs the old
    // size, so it comes first.
    tag->userSize.store(0, std::memory_order_relaxed);
    if (threadMemory.Keep(tag)) return;
    const std::lock_guard guard(memoryLock);
    tag->memory->heap->Free(tag);
}

int GetLibMemoryBlockCount() {
    const std::lock_guard guard(memoryLock);
    int blocks = 0;
    ForEachUsedBlock([&](MemTag&) { ++blocks; });
    return blocks;
}

size_t GetLibMemoryTotalSize() {
    const std::lock_guard guard(memoryLock);
    size_t size = 0;
    ForEachUsedBlock([&](MemTag& tag) { size += tag.userSize; });
    return size;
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
    // A repeated call within the same second ends here. Only a difference counts, so the wrap of
    // the 16 bits from 65535 to 0 is just another new second.
    if (memoryTime.exchange(seconds, std::memory_order_relaxed) == seconds) return 0;
    const std::lock_guard guard(memoryLock);
    // Before the heaps look for idle memory, so that these blocks no longer hold it. Other
    // threads' lists stay as they are.
    threadMemory.ReturnBlocks();
    smallHeap.ReleaseIdleMemory();
    bigHeap.ReleaseIdleMemory();
    return 0;
}

int TerminateLibMemory() {
    const std::lock_guard guard(memoryLock);
    // Threads read this without the lock, and it alone tells them that the blocks in their lists
    // are gone.
    ++heapLife;
    smallHeap.Shutdown();
    bigHeap.Shutdown();
    return 0;
}

}  // namespace qz
