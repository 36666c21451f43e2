// The pieces of memory that a heap shares out: adding them, growing by them and giving them back.
#include <algorithm>
#include <new>

#include "QzHeapSteps.h"

namespace qz {

namespace {

constexpr size_t smallestGrowth = 1 << 20;

// The part of the pages that begins and ends as blocks do.
std::span<std::byte> AlignedPart(std::span<std::byte> pages) {
    // Both ends move inwards to multiples of blockAlignment. If that is 16, 100 bytes at 0x1008
    // lose 8 in front, and the 92 left give a part of 80. Pages too small to reach the first
    // boundary give an empty part.
    const size_t skipped = RoundUp(AddressOf(pages.data()), blockAlignment) - AddressOf(pages.data());
    if (skipped > pages.size()) return {};
    return pages.subspan(skipped, (pages.size() - skipped) / blockAlignment * blockAlignment);
}

// With separate tags, new memory costs one tag and one HeapMemory record from the pools; otherwise
// both stand in the new pages themselves.
bool CanAddMemory(const LibHeap& heap) { return !heap.separateTags || (heap.tagPool.unused && heap.memoryPool.unused); }

// Gives the free block that fills the new memory.
MemTag* AddMemory(LibHeap& heap, std::span<std::byte> pages, bool isProvided) {
    std::span<std::byte> room = AlignedPart(pages);
    void* place = room.data();
    if (heap.separateTags) {
        place = heap.memoryPool.Take();
    } else {
        AddLeakRoots(pages);
        room = room.subspan(sizeof(HeapMemory));
        ForbidAccess(room.data(), room.size());
    }
    heap.memories = new (place)
        HeapMemory{.heap = &heap, .pages = pages, .room = room, .next = heap.memories, .isProvided = isProvided};
    MemTag* first = heap.memories->first = MakeTag(*heap.memories, room.data(), room.size(), nullptr);
    if (!heap.separateTags) first->SetEndGuard();
    LinkFree(heap, first);
    return first;
}

// Takes a copy of the record, because the record may stand in the pages.
void ReturnPages(HeapMemory memory) {
    if (!memory.heap->separateTags) {
        AllowAccess(memory.room.data(), memory.room.size());
        RemoveLeakRoots(memory.pages);
    }
    // Pages that came through InsertHeapMemory stay with whoever gave them.
    if (memory.isProvided) memory.heap->provider->Free(memory.pages);
}

// A size of a higher class. A search for `size` looks at no more than one block of its own class, since some are too
// small.
size_t PadToNextClass(size_t size) {
    // Each step adds 1 MiB or, above 100 MiB, one percent, until the class changes. A size of 200
    // MiB thus grows by 2 MiB in the first step.
    size_t padded = size;
    while (ClassOf(padded) == ClassOf(size)) padded += std::max(padded / 100, smallestGrowth);
    return padded;
}

// Free neighbours are merged, so a memory without used blocks must be a single free block that
// begins the chain and has no next one. Anything else means damage or a block still in use, and
// ends the process.
void RequireOneFreeBlock(HeapMemory* memory) {
    if (memory->usedBlocks != 0) {
        StopForDamage(nullptr,
                      u"SubHeapMemory Error : 使用しているメモリタグがある状態でヒープメモリを外そうとしました  "
                      u"HeapMemInfo->UseMemTagCount:%d",
                      memory->usedBlocks);
    }
    MemTag* first = memory->first;
    if (!first->isFree) {
        StopForDamage(first, u"SubHeapMemory Error : ヒープメモリを使用している先頭タグが使用メモリタグでした");
    }
    if (first->memory != memory) {
        StopForDamage(first,
                      u"SubHeapMemory Error : ヒープメモリを使用している先頭タグが使用しているヒープメモリ情報と"
                      u"一致しません MemTag->UseHeapMem:0x%016llx  HeapMemInfo:0x%016llx",
                      AddressOf(first->memory), AddressOf(memory));
    }
    if (first->next) {
        StopForDamage(first, u"SubHeapMemory Error : ヒープメモリを使用している使用メモリタグが二つ以上あります");
    }
}

}  // namespace

int InsertHeapMemory(LibHeap& heap, std::span<std::byte> pages) {
    const LibLockGuard guard(heap.lock);
    if (pages.empty() || !CanAddMemory(heap)) return -1;
    constexpr size_t smallest = sizeof(HeapMemory) + BlockSize(1);
    const size_t size = AlignedPart(pages).size();
    if (!heap.separateTags && size < smallest) {
        return AddErrorLogFormatUtf16(u"ヒープのサイズ( %dbyte )が小さすぎます、最低でも %dbyte 必要です",
                                      static_cast<int>(size), static_cast<int>(smallest));
    }
    if (size == 0 || size > largestBlock) return -1;
    AddMemory(heap, pages, false);
    return 0;
}

MemTag* GrowHeap(LibHeap& heap, size_t need, size_t blockSize) {
    if (!heap.provider || !CanAddMemory(heap)) return nullptr;
    const size_t padded = heap.mode == HeapMode::SizeClasses ? PadToNextClass(need) : need;
    size_t unit = heap.growthUnit;
    do {
        // The surplus shrinks when the provider can't give so much: a growthUnit of 4 MiB is
        // followed by 2 MiB and 1 MiB before the heap gives up. The padded need stays in each
        // attempt, and even a smaller unit gets one attempt.
        const size_t wanted = std::max({padded + unit, smallestGrowth, sizeof(HeapMemory) + blockSize});
        // With room to spare, should the pages not begin as a block does.
        const auto pages = heap.provider->Allocate(RoundUp(wanted + blockAlignment, blockAlignment));
        if (!pages.empty()) return AddMemory(heap, pages, true);
        AddLogTextUtf16(u"ヒープ用メモリの確保に失敗しました\n");
        unit /= 2;
    } while (unit >= smallestGrowth);
    return nullptr;
}

// The memory must be in its heap's list, as the walk has no other end. The free block is unlinked
// first, while its tag can still be read; the pages may be gone afterwards.
void RemoveHeapMemory(HeapMemory* memory) {
    RequireOneFreeBlock(memory);
    LibHeap& heap = *memory->heap;
    UnlinkFree(heap, memory->first);
    HeapMemory** link = &heap.memories;
    while (*link != memory) link = &(*link)->next;
    *link = memory->next;
    if (heap.separateTags) {
        heap.tagPool.GiveBack(memory->first);
        heap.memoryPool.GiveBack(memory);
    }
    ReturnPages(*memory);
}

int SubHeapMemory(LibHeap& heap, const void* address) {
    const LibLockGuard guard(heap.lock);
    // The address is compared with the start of the pages as they were given, which may lie before
    // the first block.
    HeapMemory* memory = heap.memories;
    while (memory && memory->pages.data() != address) memory = memory->next;
    if (!memory) {
        StopForDamage(nullptr,
                      u"SubHeapMemory Error : 指定されたメモリアドレスを持つヒープメモリが見つかりません  "
                      u"HeapAddress:0x%016llx",
                      AddressOf(address));
    }
    RemoveHeapMemory(memory);
    return 0;
}

// Used blocks don't stop this, so pointers into them are void afterwards. A record leaves the list
// before its pages go, since it may stand in them. The heap loses its settings as well and must be
// set up again before further use, as TerminateLibMemory does.
int ShutdownHeap(LibHeap& heap) {
    const LibLockGuard guard(heap.lock);
    while (HeapMemory* memory = heap.memories) {
        heap.memories = memory->next;
        ReturnPages(*memory);
    }
    heap = {};
    return 0;
}

}  // namespace qz
